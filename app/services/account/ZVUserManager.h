#pragma once

#include <QVariantMap>
#include <functional>
#include <mutex>

#include "app/services/account/ZVServiceManager.h"
#include "platform/foundation/Error.h"
#include "platform/foundation/text/Url.h"
#include "sdk/cloud/model/ModelTypes.h"

class QelAuthexUserInfo;

/// Stands for the user in reports while nobody is signed in.
inline constexpr int64_t kNobody = 10'000;

/// Keeps the record of the signed-in user, and with it whose settings and files are the current
/// ones. Any thread; completions come on main.
class ZVUserManager final : public ZVServiceProtocol,
                            public std::enable_shared_from_this<ZVUserManager> {
 public:
  /// The parts of refreshUserConfigFrom().
  static constexpr int64_t kAllConfigParts = 63;
  static constexpr int64_t kUploadFlowPart = 8;

  static const std::shared_ptr<ZVUserManager>& sharedInstance();

  /// None before the first login. It stays after a logout, until the next login replaces it.
  ZelvarUserPtr user() const;
  void setUser(ZelvarUserPtr user);
  int64_t uin() const;
  /// The record has come from the server since the last logout.
  bool userInfoHasBeenUpdated() const;
  /// Milliseconds since 1970: by the service's clock when the record tells it, else by the phone's.
  int64_t serverTime() const;
  /// The name of the login type's picture.
  QString userLoginTypeLogo() const;

  /// Posts kZVUserInfoRefreshNotification when the record is replaced. A failure is tried again a
  /// few times while the record is not fresh.
  void refreshUserInfoWithCompletion(std::function<void(const platform::Error&)> completion = {});
  void refreshUserConfigFrom(
      int64_t parts, std::function<void(const ZelvarUserConfigPtr&, bool success)> completion = {});

  /// Fills "${clientuin}" and "${clientkey}" into a link; invalid for an empty text. The key is a
  /// secret: only for hosts that are trusted.
  static platform::Url webURLByAppendingUserState(const QString& url);

  // ---- For the login.

  /// Begins the account's session, with its record from the login history when there is one.
  bool loadCachedUserIfExists(const QString& uid);
  /// Names and pictures that are empty change nothing.
  void updateUserInfoWithQelInfo(const QelAuthexUserInfo& info);
  void updateUserInfoWithGabbloInfo(const QVariantMap& info);
  /// The account has finished a login, with its separate password where it has one, and has not
  /// logged out since.
  bool isUserCheckedPassword(const QString& uid) const;
  void setUser(const QString& uid, bool checkedPassword);
  /// This phone knows that the current user has a separate password.
  bool separatePwdOpened() const;
  void setSeparatePwdOpened(bool opened);

  void willLogout() override;

 private:
  uint64_t session() const;
  /// False when the answer belongs to an earlier session.
  bool adopt(const ZelvarUserPtr& fresh, uint64_t session);
  void retryLater(uint64_t session);
  void updateProfile(const QString& name, const QString& logo);

  mutable std::mutex mutex_;
  ZelvarUserPtr user_;
  /// When the service sent the record; 0 for one of an earlier start.
  int64_t arrivedMs_ = 0;
  /// Changes with each login and logout.
  uint64_t session_ = 0;
  bool userInfoHasBeenUpdated_ = false;
  int retryCount_ = 0;
};
