#include "app/features/lock/password/ZVSeparatePasswordManager.h"

#include "app/common/LogModules.h"
#include "app/common/files/Coding.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZVUserManager.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

namespace {

using Counter = ZVSeparatePasswordManager::Counter;
using platform::NotificationCenter;

constexpr int kNothingToDelete = 101;
constexpr int kWrongPassword = 1913;
constexpr int kLockedAfterFailures = 1914;

ZelvarSDK& cloud() {
  return *base::shared<ZelvarSDK>();
}

ZVUserManager& users() {
  return *ZVUserManager::sharedInstance();
}

/// The user's record outlives a logout, so the login's state belongs to it.
std::pair<int64_t, ZVLoginState> currentUser() {
  return {users().uin(), ZVLoginManager::sharedInstance()->loginState()};
}

QString keyOf(Counter counter) {
  return counter == Counter::modify ? "USER_SEPARATE_PASSWORD_MODIFY_VERIFY_COUNT"
                                    : "USER_SEPARATE_PASSWORD_CLOSE_VERIFY_COUNT";
}

/// The user has shown to know the password, so that the next start need not ask for it.
void keepProof(const QByteArray& signature) {
  CloudUserDefaultsUtils::setUserObject(signature, "USER_DEFAULTS_CS_SIG");
  users().setUser(QString::number(users().uin()), true);
}

}  // namespace

const std::shared_ptr<ZVSeparatePasswordManager>& ZVSeparatePasswordManager::sharedManager() {
  return base::shared<ZVSeparatePasswordManager>();
}

QByteArray ZVSeparatePasswordManager::digestOf(const QString& password) {
  return hexStringToBinary(MD5(password));
}

bool ZVSeparatePasswordManager::isWrongPassword(const Error& error) {
  return error && (error.code == kWrongPassword || error.code == kLockedAfterFailures);
}

// ---- What this phone keeps.

bool ZVSeparatePasswordManager::separatePwdOpened() const {
  return users().separatePwdOpened();
}

void ZVSeparatePasswordManager::setSeparatePwdOpened(bool opened) {
  users().setSeparatePwdOpened(opened);
}

int64_t ZVSeparatePasswordManager::wrongCount(Counter counter) {
  return CloudUserDefaultsUtils::integerForUserKey(keyOf(counter));
}

void ZVSeparatePasswordManager::setWrongCount(Counter counter, int64_t count) {
  if (count != wrongCount(counter)) CloudUserDefaultsUtils::setUserInteger(count, keyOf(counter));
}

void ZVSeparatePasswordManager::resetWrongCounts() {
  setWrongCount(Counter::modify, 0);
  setWrongCount(Counter::close, 0);
}

void ZVSeparatePasswordManager::resetSetting() {
  platform::logInfo(kModuleAccount, "Reset separate password settings!");
  resetWrongCounts();
  setSeparatePwdOpened(true);
}

// ---- Requests.

template <class Handler>
auto ZVSeparatePasswordManager::answer(Handler handler) {
  return platform::answerOn(
      platform::Queue::main(), weak_from_this(),
      [asker = currentUser()] { return asker == currentUser(); }, handler);
}

void ZVSeparatePasswordManager::pwdQuery(std::function<void(bool, const Error&)> done) {
  cloud().queryPassword(answer([this, done](bool isOn, const Error& error) {
    if (!error) didGetPwdQuery(isOn);
    if (done) done(isOn, error);
  }));
}

void ZVSeparatePasswordManager::didGetPwdQuery(bool isOn) {
  const bool wasOn = separatePwdOpened();
  if (isOn != wasOn) {
    NotificationCenter::shared()->post(kSeparatePasswordSwitched, {},
                                       QVariantMap{{"new_status", isOn}, {"old_status", !isOn}});
  }
  setSeparatePwdOpened(isOn);
  // One that was set elsewhere has still to be given here: the next start asks for it.
  if (!isOn || !wasOn) users().setUser(QString::number(users().uin()), !isOn);
}

/// Sends it once more when no answer has come: what is set already can be set again.
void ZVSeparatePasswordManager::change(const std::function<void(Answer)>& send, const Done& done) {
  const auto ended = [=, this](const QByteArray& signature, const Error& error) {
    if (error.code == kAlreadySet) didGetPwdQuery(true);
    if (!error) {
      keepProof(signature);
      setSeparatePwdOpened(true);
    }
    if (done) done(error);
  };
  send(answer([=, this](const QByteArray& signature, const Error& error) {
    ZelvarErrorMessage::isUnanswered(error) ? send(answer(ended)) : ended(signature, error);
  }));
}

void ZVSeparatePasswordManager::pwdAdd(const QByteArray& digest, Done done) {
  change([=](Answer answered) { cloud().addPassword(digest, std::move(answered)); }, done);
}

void ZVSeparatePasswordManager::pwdDelete(const QByteArray& digest, bool force, Done done) {
  const auto deleted = [this, done](const Error& error) {
    if (error && error.code != kNothingToDelete) {
      // Perhaps only the answer was lost.
      return pwdQuery([=](bool isOn, const Error& failure) {
        if (done) done(isOn || failure ? error : Error());
      });
    }
    setSeparatePwdOpened(false);
    if (done) done({});
  };
  cloud().deletePassword(digest, force, answer(deleted));
}

void ZVSeparatePasswordManager::pwdModify(const QByteArray& oldDigest, const QByteArray& newDigest,
                                          Done done) {
  change(
      [=](Answer answered) { cloud().modifyPassword(oldDigest, newDigest, std::move(answered)); },
      done);
}

void ZVSeparatePasswordManager::pwdVerify(const QByteArray& digest, Done done) {
  const auto verified = [this, done](const QByteArray& signature, const Error& error) {
    if (!error) {
      keepProof(signature);
      resetWrongCounts();
    }
    if (done) done(error);
    if (!error) finishCheck(true);
  };
  cloud().verifyPassword(digest, {}, answer(verified));
}

void ZVSeparatePasswordManager::pwdVerifyLogin(const QByteArray& digest, Done done) {
  const auto verified = [this, done](const QByteArray&, const Error& error) {
    if (!error) resetSetting();
    if (done) done(error);
  };
  cloud().verifyPassword(digest, {}, answer(verified));
}

// ---- The check.

void ZVSeparatePasswordManager::checkSeparatePassword(std::function<void(bool)> completion) {
  platform::logInfo(kModuleAccount, "Start to check separate password!");
  checkCompletion_ = std::move(completion);
  pwdQuery([this](bool isOn, const Error& error) {
    if (isOn) return NotificationCenter::shared()->postLater(kUserOpenedSeparatePassword);
    platform::logError(kModuleNone, error ? "checkSeparatePassword fail"
                                          : "checkSeparatePassword ok, and isPwdOn is NO");
    finishCheck(!error);
  });
}

void ZVSeparatePasswordManager::cancelCheckSeparatePassword() {
  platform::logInfo(kModuleNone, "cancelCheckSeparatePassword");
  checkCompletion_ = nullptr;
}

void ZVSeparatePasswordManager::finishCheck(bool passed) {
  if (const auto completion = std::exchange(checkCompletion_, {})) completion(passed);
}
