#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "base/Deployment.h"
#include "base/Wait.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/login/QelLoginManager.h"
#include "sdk/link/request/testing/TestPhone.h"
#include "sdk/link/request/testing/TestReports.h"
#include "sdk/link/request/testing/TransferRecorder.h"
#include "sdk/link/session/QelSessionManager.h"
#include "sdk/link/universal/LinkAssembly.h"

/// How often a business request has ended.
inline int ends(const TransferRecorder& request) {
  return request.successes + request.failures;
}

/// The response to a business request, for a thread that waits for it.
struct Arrival final : QelTransferCallback {
  const base::Signal ended;
  /// These may be read once it has ended.
  std::string data;
  bool succeeded = false;

  void didReceviedData(const QelDataPtr& response, const QelErrorInfos&) override {
    data = response->data;
    succeeded = true;
    ended.raise();
  }
  void didSendDataFail(int64_t, const QelErrorInfos&) override { ended.raise(); }
};

/// How a sign-in has ended.
struct LoginOutcome : QelLoginCallback {
  int successes = 0;
  int failures = 0;
  int logouts = 0;
  QelErrorInfos error;
  QelLoginInfo info;
  std::vector<std::string> relogins;

  void loginSucceed(QelLoginType, const QelLoginInfo& given) override {
    ++successes;
    info = given;
  }
  void loginFail(const QelErrorInfos& given, const QelLoginInfo&) override {
    ++failures;
    error = given;
  }
  void logoutSucceed() override { ++logouts; }
  void logoutFail(const QelErrorInfos& given) override {
    ++logouts;
    error = given;
  }
  void needReLogin(const std::string& message) override { relogins.push_back(message); }
};

/// The link as the application has it, without its facade. Make and destroy it inside a program.
class WholeLink {
 public:
  WholeLink(std::shared_ptr<TestPhone> phone, const std::filesystem::path& folder,
            const base::Deployment& deployment);
  ~WholeLink();

  /// Signs in by an authorisation of the chat app.
  std::shared_ptr<LoginOutcome> signIn(const std::string& code);
  /// Takes up the account of an earlier start.
  void signInAgain(const std::string& uin);
  /// From now on the link signs in this way.
  template <class Manager>
  std::shared_ptr<Manager> useLogin(QelLoginType type) {
    loginManager = makeLoginManager(context, type);
    context.setLogin(loginManager);
    return std::static_pointer_cast<Manager>(loginManager);
  }

  std::shared_ptr<TransferRecorder> ask(const std::string& command, const std::string& data,
                                        base::Millis timeout = std::chrono::seconds(30),
                                        int retries = 1);
  void send(const std::string& command, const std::string& data,
            std::shared_ptr<QelTransferCallback> callback,
            base::Millis timeout = std::chrono::seconds(30), int retries = 1);
  /// "networkstatus" and "apn" as the phone tells them; the change is announced.
  void setNetwork(const std::string& status, const std::string& apn, const std::string& bssid);
  void onTask(const std::function<void()>& step);

  QelContext context;
  const std::shared_ptr<TestPhone> phone;
  const std::shared_ptr<TestReports> reports = std::make_shared<TestReports>();
  std::shared_ptr<QelSessionManager> sessions;
  std::shared_ptr<QelLoginManager> loginManager;

 private:
  std::shared_ptr<LoginOutcome> listener_;
};
