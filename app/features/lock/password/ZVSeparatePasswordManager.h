#pragma once

#include <QByteArray>
#include <functional>
#include <memory>

#include "platform/foundation/Error.h"

/// The service's state differs from the stored one, which is replaced right afterwards. User info:
/// "new_status" and "old_status".
inline const QString kSeparatePasswordSwitched = QStringLiteral("USER_SEPARATE_PASSWORD_SWITCHED");
/// checkSeparatePassword() has found the password on.
inline const QString kUserOpenedSeparatePassword = QStringLiteral("USER_OPENED_SEPARATE_PASSWORD");
/// Posted by the pages.
inline const QString kSeparatePasswordOpenSuccess =
    QStringLiteral("SEPARATE_PASSWORD_OPEN_SUCCESS");
inline const QString kSeparatePasswordCloseSuccess =
    QStringLiteral("SEPARATE_PASSWORD_CLOSE_SUCCESS");

/// Talks to the service about the account's separate password, and keeps this phone's switch and
/// counters in step with the answers. Main thread, the callbacks too. Each request has its own
/// callback, which may be empty; an answer that comes after the user has changed is dropped. A
/// change whose answer was lost succeeds when the service turns out to have made it.
class ZVSeparatePasswordManager : public std::enable_shared_from_this<ZVSeparatePasswordManager> {
 public:
  using Error = platform::Error;
  using Done = std::function<void(const Error&)>;
  /// The pages that count wrong passwords, each for itself.
  enum class Counter { modify, close };

  static constexpr int kAlreadySet = 1908;

  static const std::shared_ptr<ZVSeparatePasswordManager>& sharedManager();

  /// What is sent in the place of the password.
  static QByteArray digestOf(const QString& password);
  /// The service has judged the password. Any other failure says nothing about it.
  static bool isWrongPassword(const Error& error);

  bool separatePwdOpened() const;
  void setSeparatePwdOpened(bool opened);
  static int64_t wrongCount(Counter counter);
  static void setWrongCount(Counter counter, int64_t count);
  static void resetWrongCounts();
  /// After the password was given at a login.
  void resetSetting();

  void pwdQuery(std::function<void(bool isOn, const Error&)> done = {});
  void pwdAdd(const QByteArray& digest, Done done);
  void pwdDelete(const QByteArray& digest, bool force, Done done);
  void pwdModify(const QByteArray& oldDigest, const QByteArray& newDigest, Done done);
  void pwdVerify(const QByteArray& digest, Done done);
  /// For a login that is under way: keeps no signature, and calls resetSetting() after a success.
  void pwdVerifyLogin(const QByteArray& digest, Done done);

  /// Passes at once without a password, else with the next successful pwdVerify().
  void checkSeparatePassword(std::function<void(bool passed)> completion);
  void cancelCheckSeparatePassword();

 private:
  using Answer = std::function<void(const QByteArray& signature, const Error& error)>;

  /// The handler as a block for the cloud SDK.
  template <class Handler>
  auto answer(Handler handler);
  void didGetPwdQuery(bool isOn);
  void change(const std::function<void(Answer)>& send, const Done& done);
  void finishCheck(bool passed);

  std::function<void(bool)> checkCompletion_;
};
