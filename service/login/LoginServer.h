#pragma once

#include <mutex>

#include "base/net/HttpServer.h"
#include "sdk/login/wire/NoticePackage.h"
#include "sdk/login/wire/TransportBody.h"
#include "service/common/ReportFolder.h"
#include "service/login/DeviceLocks.h"
#include "service/login/LoginKeys.h"
#include "service/login/LoginSteps.h"
#include "service/login/PasswordResetPage.h"
#include "service/login/QRCodeLogins.h"
#include "service/login/Registration.h"

namespace service {

/// The server at the other end of the login SDK: the login steps, the side channel, the notice
/// service and the endpoint for logs. Knows frames and posts, not sockets. Any thread.
class LoginServer {
 public:
  /// Takes up the accounts that an earlier run left in the folder. The settings are those that the
  /// keys have described. `durable` is what a new account or password has to survive.
  LoginServer(const std::filesystem::path& folder, Cloud& cloud, LoginKeys keys,
              std::string ticketSecret, const base::Deployment& settings,
              base::Durable durable = base::Durable::process);

  static std::filesystem::path databasePath(const std::filesystem::path& folder);

  /// The size of the frame that begins with these three bytes; none when they begin no frame.
  static std::optional<size_t> frameSize(std::string_view start);
  /// Empty for a damaged frame, which ends its connection.
  std::string answer(std::string_view frame);
  /// Serves a connection whose first byte begins a frame, until it ends.
  void serve(base::Connection& connection);

  /// By path: the proxy for frames, the notice service, the endpoint for logs, the reset pages.
  std::map<std::string, std::function<base::HttpResponse(const base::HttpRequest&)>> postHandlers();

  /// Gives the account's number. Its password is in no file.
  uint32_t addAccount(const LoginAccount& account, const QString& password);
  std::optional<LoginAccount> account(uint32_t uin);
  void updateAccount(const LoginAccount& account);
  /// What an app that is signed in hands to another one, which signs the same user in with it.
  std::string handedOver(uint32_t uin) const;

  /// What a person would read off a phone or a screen.
  QString lastSmsCode(const QString& phone) const;
  QString lastPictureLetters() const;
  QString lastQrText() const;
  /// The logs and reports that clients have sent, a file each.
  std::filesystem::path reportFolder() const { return reports_.path(); }

  /// With a message, clients show it in place of every refusal and every demand.
  void setNotice(Notice notice);

 private:
  /// Both give the plain body of the reply; null for a damaged request.
  QByteArray answerStep(const RequestFrame& frame);
  QByteArray answerChannel(const TransportRequest& request);
  QByteArray answerRole(uint32_t role, uint32_t user, const QByteArray& data);
  base::HttpResponse answerNotice(const base::HttpRequest& request) const;
  bool keepReport(const std::string& kind, std::string_view bytes);

  ReportFolder reports_;
  const LoginKeys keys_;
  const LoginTickets tickets_;

  mutable std::mutex mutex_;
  LoginAccounts accounts_;
  SmsOutbox outbox_;
  LoginSteps steps_{accounts_, tickets_, outbox_};
  Registration registration_{accounts_, outbox_};
  DeviceLocks deviceLocks_{accounts_, outbox_};
  QRCodeLogins qrCodes_;
  PasswordResetPage passwordReset_;
  PasswordResetPage separatePasswordReset_;
  Notice notice_;
};

}  // namespace service
