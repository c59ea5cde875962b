#pragma once

#include <QByteArray>
#include <QVariantMap>
#include <array>
#include <atomic>
#include <functional>
#include <memory>

#include "app/services/account/LoginHistory.h"
#include "platform/foundation/Error.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/Url.h"
#include "sdk/link/facade/login/QelLoginProtocol.h"

class NewQelLoginDelegate;
class NewQelSdkHelper;
namespace ui {
class Image;
}

// All of these are posted on main.
/// At most once between two logouts. User info: the login information, the user id under the key 3.
inline const QString kLoginSuccessedNotification = QStringLiteral("__LoginSuccessedNotification__");
/// User info: the platform::Error under kZVErrorKey.
inline const QString kLoginFailedNotification = QStringLiteral("__LoginFailedNotification__");
/// User info: kZVUserIDKey and kLogoutDescKey, where known.
inline const QString kLogoutFinishedNotification = QStringLiteral("__LogoutFinishedNotification__");
inline const QString kLogoutDescKey = QStringLiteral("LogoutDescKey");
/// User info: the ui::Image under kZVVerificationCodeKey.
inline const QString kLoginNeedVerficationNotification =
    QStringLiteral("__NeedVerificationNotification__");
inline const QString kLoginNeedSeperatePasswordNotification =
    QStringLiteral("__NeedSeperatePasswordNotification__");

enum class ZVLoginState { loggedOut = 0, loggingIn = 1, loggedIn = 2, loggingOut = 3 };
/// A messenger account logs in by password or through its app, a chat-app account by a code.
enum class ZVLoginType { none = 0, kx = 1, gabblo = 2 };

class ZVLoginManagerDelegate {
 public:
  virtual ~ZVLoginManagerDelegate() = default;
  /// On main: asks the user for the account's separate password, and calls the completion after the
  /// right one. To give up, cancel the login.
  virtual void doSeparatePwdVerification(std::function<void()> completion) = 0;
};

/// Knows whether a user is signed in, and drives every way in and out. Any thread. The state lives
/// on the login queue: operations are queued there, and getters wait for it, so hold no lock.
///
/// Each attempt has a number. A cancel, a failure, a logout or another attempt ends it, and
/// whatever it still brings is dropped.
class ZVLoginManager : public std::enable_shared_from_this<ZVLoginManager> {
 public:
  using Error = platform::Error;
  /// Called once, on the login queue. A cancelled login has no error.
  using LoginCallback =
      std::function<void(bool success, const Error& error, const QelLoginDictionary& userInfo)>;
  using PictureCallback = std::function<void(const ui::Image& picture)>;
  using TicketHandler = std::function<void(const QByteArray& ticket, const Error& error)>;

  static const std::shared_ptr<ZVLoginManager>& sharedInstance();
  ZVLoginManager();

  /// Held weakly. Without one, an account that has a separate password cannot log in.
  void setDelegate(std::weak_ptr<ZVLoginManagerDelegate> delegate);
  /// The login screens are the window's root: a forced logout then shows no alert.
  void setInLoginScene(bool inLoginScene) { inLoginScene_ = inLoginScene; }
  bool inLoginScene() const { return inLoginScene_; }

  // ---- Signing in. The outcome is always posted, too.

  /// Resumes the last login, without the network where the account is known. The callback comes on
  /// main; after true, a notification follows.
  void autoLogin(std::function<void(bool resumed)> callback);
  void loginWithAccount(const QString& account, const QString& password);
  /// Whether a kLoginFailedNotification tells of one.
  static bool isWrongPassword(const platform::Notification& failure);
  /// These two report success and change nothing while a login runs or stands.
  void loginWithGabbloCode(const QString& code, LoginCallback completion);
  void loginWithKXUrl(const platform::Url& url, LoginCallback completion);
  bool canKXLogin();
  /// Opens the messenger app, which comes back with a link for loginWithKXUrl().
  bool kxLogin();
  /// These three on main. The chat app comes back with a code for loginWithGabbloCode().
  static bool canGabbloLogin();
  static bool gabbloLogin();
  /// Any app or page can send a code, also a stranger's: take one only when this is true. It is so
  /// once, for some minutes after gabbloLogin(), and for the state that was sent.
  static bool closeGabbloRequest(const QString& state);
  /// The callbacks get the next picture, on main. After the right code there is none. Without a
  /// running login, both fail like one.
  void fetchVerificationCodeWithCompletion(PictureCallback completion);
  void submitVerificationCode(const QString& code, PictureCallback completion);
  /// Ends the running login; signs out when it has succeeded already.
  void cancelLogin();

  /// The one way to sign the user out. A tip is shown in an alert first. Further calls are dropped
  /// until the logout is done.
  void logoutWithTips(const QString& tips = {});

  // ---- State. Outside a login, and for the other type of account, these are null or 0.

  /// A user is signed in, and may go on: false from the moment when the login begins to end, before
  /// its requests fail. Doesn't wait.
  bool hasSession() const { return hasSession_; }
  ZVLoginState loginState() const;
  ZVLoginType loginType() const;
  bool isAutoLogin() const;
  QString uid() const;

  QByteArray a2KeyData() const { return kxTicket(QelLoginInfoType::A2); }
  QByteArray skeyData() const { return kxTicket(QelLoginInfoType::SKey); }
  QByteArray vkeyData() const { return kxTicket(QelLoginInfoType::VKey); }
  QByteArray stWebKeyData() const { return kxTicket(QelLoginInfoType::StWeb); }
  QByteArray stKeyData() const { return kxTicket(QelLoginInfoType::StKey); }

  QString openId() const { return gabbloToken(QelLoginInfoType::OpenId); }
  QString refreshToken() const { return gabbloToken(QelLoginInfoType::RefreshToken); }
  QString accessToken() const { return gabbloToken(QelLoginInfoType::AccessToken); }
  QByteArray gabbloTicket() const;
  int32_t gabbloKeyType() const;

  // ---- Fresh tickets. Handlers are called on main.

  /// The ticket for web pages, whichever the account has. Does nothing outside a login.
  void refreshLoginTicketWithCompletionHandler(TicketHandler handler);
  void refreshStKeyWithCompletionHandler(TicketHandler handler);
  void refreshSKeyWithCompletionHandler(TicketHandler handler);
  void refreshStWebWithCompletionHandler(TicketHandler handler);
  /// A failure keeps the ticket that is held.
  void refreshGabbloTicketWithCompletionHandler(TicketHandler handler);

  // ---- What this phone remembers. These don't wait.

  static QString lastestUid();
  static ZVLoginType lastestLoginType();
  /// The accounts that have signed in here, the newest first.
  ZelvarUserList loginHistory() { return history_.users(); }
  void addLoginHistory(const ZelvarUserPtr& user) { history_.add(user); }
  void deleteLoginHistory(const ZelvarUserPtr& user) { history_.remove(user); }
  /// The last account of a password login, to fill in the login screen. Waits.
  QString lastAuthexUser();

  void performBlockOnLoginQueue(platform::Block block) const { queue_.async(std::move(block)); }
  /// The login stays as it is while the block runs.
  void performBlockOnLoginQueueAndWait(const platform::Block& block) const { queue_.sync(block); }

 private:
  class Attempt;
  using Start = std::function<int(NewQelSdkHelper&, std::shared_ptr<NewQelLoginDelegate>)>;
  enum KXTicket { stKey, skey, stWeb };

  /// Queues a step. The second form gives a callable for any thread that queues it, unless the
  /// current attempt has ended by then.
  void queued(platform::Block step);
  template <class Step>
  auto ofThisAttempt(Step step);
  template <class Read>
  auto onQueue(const Read& read) const;

  // The steps, all on the login queue.
  void beginAttempt(LoginCallback callback);
  void endAttempt();
  void startLogin(ZVLoginType type, LoginCallback callback, const Start& start);
  /// Null when the stored login is current now, else why it is not.
  QString resumeLastLogin();
  void userLoginSucceed(const QelLoginDictionary& info, bool isAutoLogin);
  void userInfoRefreshed(const Error& error);
  void finishIfRecordArrived();
  void verifySeparatePassword();
  void finishLogin();
  void keepTicketsFresh();
  void loginFailed(const QelErrorDictionary& errorInfo, const QelLoginDictionary& reqInfo);
  void failLogin(const Error& error, const QelLoginDictionary& info);
  void notifyLoginSuccess();
  void needRelogin(const QString& summary);
  void needVerifyCode(const QByteArray& picture);
  void askForPicture(PictureCallback completion, std::function<void()> request);
  void confirmLogout(const QString& tips);
  void logout(const QString& tips);
  bool selectKXLogin();

  bool isLoggedInAs(ZVLoginType type) const;
  QByteArray kxTicket(QelLoginInfoType key) const;
  QString gabbloToken(QelLoginInfoType key) const;
  void refreshKXTicket(KXTicket kind, TicketHandler handler);
  void exchangeSigEnded(bool success);
  void refreshGabbloUserInfo();

  const platform::Queue queue_{"ZVLoginManagerQueue"};
  LoginHistory history_;
  std::atomic<bool> inLoginScene_ = false;
  std::atomic<bool> logoutAlertLock_ = false;
  std::atomic<bool> hasSession_ = false;

  // These belong to the queue.
  std::weak_ptr<ZVLoginManagerDelegate> delegate_;
  ZVLoginState state_ = ZVLoginState::loggedOut;
  uint64_t attempt_ = 0;
  /// What belongs to one attempt and the login that comes of it.
  struct Login {
    ZVLoginType type = ZVLoginType::none;
    QString uid;
    QelLoginDictionary info;
    bool isAutoLogin = false;
    /// Resumed from the stored record; its last steps follow when the server's arrives.
    bool awaitsRecord = false;
    LoginCallback callback;
    PictureCallback pictureCallback;
    QByteArray gabbloTicket;
    int32_t gabbloKeyType = 0;
    std::array<std::vector<TicketHandler>, 3> ticketHandlers;
  } login_;

  platform::Observer observer_{this};
};

template <class Step>
auto ZVLoginManager::ofThisAttempt(Step step) {
  return platform::answerOn(
      queue_, weak_from_this(), [this, number = attempt_] { return attempt_ == number; }, step);
}

template <class Read>
auto ZVLoginManager::onQueue(const Read& read) const {
  decltype(read()) value{};
  queue_.sync([&] { value = read(); });
  return value;
}
