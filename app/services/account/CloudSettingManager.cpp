#include "app/services/account/CloudSettingManager.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/services/account/LastLogin.h"
#include "app/services/account/ZVLoginManager.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/text/Convert.h"
#include "platform/keys/Keychain.h"
#include "sdk/link/facade/QelSDK.h"
#include "sdk/patch/runtime/Stubs.h"

namespace {

using Defaults = CloudUserDefaultsUtils;
using platform::Keychain;

/// The places of the lock's counts in their file, one digit each. It is overwritten in place, which
/// a full disk takes: if the counts stood still there, each restart would give new tries, and a
/// removed lock would come back.
enum LockCount : uint8_t {
  kModifyCount,
  kCloseCount,
  kEnterAppCount,
  kLimitReached,
  kLockRemoved,
  kLockCounts
};

/// Where earlier versions kept them.
constexpr std::pair<LockCount, const char*> kOldLockCounts[] = {
    {kModifyCount, "USER_SCREEN_LOCK_MODIFY_VERIFY_COUNT"},
    {kCloseCount, "USER_SCREEN_LOCK_CLOSE_VERIFY_COUNT"},
    {kEnterAppCount, "USER_SCREEN_LOCK_ENTER_APP_VERIFY_COUNT"},
    {kLimitReached, "USER_SCREEN_LOCK_LIMIT_REACHED"}};

QString lockCountsPath() {
  return platform::libraryFolder() + '/' + Defaults::getUserCfgKey("USER_SCREEN_LOCK_COUNTS");
}

char digitOf(int64_t value) {
  return static_cast<char>('0' + std::clamp<int64_t>(value, 0, 9));
}

/// None when the file is missing or damaged.
std::optional<QByteArray> storedLockCounts() {
  const auto digits = platform::files::read(lockCountsPath(), kLockCounts);
  const auto isDigit = [](char letter) { return letter >= '0' && letter <= '9'; };
  const bool isWhole =
      digits && digits->size() == kLockCounts && std::ranges::all_of(*digits, isDigit);
  return isWhole ? digits : std::nullopt;
}

QByteArray lockCounts() {
  if (const auto stored = storedLockCounts()) return *stored;
  QByteArray digits(kLockCounts, '0');
  if (platform::files::exists(lockCountsPath())) return digits;
  for (const auto& [count, key] : kOldLockCounts) {
    digits[count] = digitOf(Defaults::integerForUserKey(key));
  }
  return digits;
}

bool storeLockCounts(const QByteArray& digits) {
  const auto stored = storedLockCounts();
  if (stored == digits) return true;
  if (!stored) return platform::files::replace(lockCountsPath(), digits, base::Durable::machine);
  const auto file = platform::files::open(lockCountsPath(), base::FileMode::readWrite);
  return file && file->writeAt(0, platform::viewOf(digits)) && file->sync();
}

int64_t lockCount(LockCount count) {
  return lockCounts()[count] - '0';
}

bool setLockCount(LockCount count, int64_t value) {
  QByteArray digits = lockCounts();
  digits[count] = digitOf(value);
  return storeLockCounts(digits);
}

}  // namespace

const std::shared_ptr<CloudSettingManager>& CloudSettingManager::sharedManager() {
  return base::shared<CloudSettingManager>();
}

CloudSettingManager::CloudSettingManager() {
  observer_.observe(kQelLoguploadResultNotify, [](const platform::Notification& note) {
    const auto result = note.object.as<QVariant>();
    const bool hasArrived = result && result->toInt() == 0;
    platform::logInfo(kModuleNone, hasArrived ? "上传日志成功" : "上传日志失败");
  });
}

void CloudSettingManager::willLogin() {
  // Only the login scene leads to a login by hand.
  if (ZVLoginManager::sharedInstance()->inLoginScene()) return removeScreenLock();
  // An earlier version's lock needs the file, too, before the disk is full.
  if (!screenLockStr().isNull()) storeLockCounts(lockCounts());
}

void CloudSettingManager::willLogout() {
  // A logout that could not be stored leaves a login to the next start: no lock, and anybody has
  // it.
  if (!account::LastLogin::shared().mayBeResumed()) removeScreenLock();
  allowNetworkType_ = 0;
}

void CloudSettingManager::removeScreenLock() {
  setScreenLockStr({});
  QByteArray digits(kLockCounts, '0');
  digits[kLockRemoved] = '1';
  storeLockCounts(digits);
}

// ---- The screen lock. The defaults only say that there is one, so a reset of the app ends it.

QString CloudSettingManager::screenLockStr() const {
  if (!Defaults::objectForUserKey(kScreenLock).isValid() || lockCount(kLockRemoved) != 0) return {};
  const Keychain::Item item = Keychain::shared()->load(Defaults::getUserCfgKey(kScreenLock));
  return item.state == Keychain::State::found ? QString::fromUtf8(item.bytes) : "unreadable";
}

bool CloudSettingManager::setScreenLockStr(const QString& code) {
  const QString key = Defaults::getUserCfgKey(kScreenLock);
  if (code.isEmpty()) {
    setLockCount(kLockRemoved, 1);
    Defaults::removeObjectForKey(key);
    Keychain::shared()->remove(key);
    return screenLockStr().isNull();
  }
  // There has to be a file of the counts before the disk is full.
  if (!storeLockCounts(lockCounts())) return false;
  if (!Keychain::shared()->replace(key, code.toUtf8())) return false;
  Defaults::setBool(true, key);
  return Defaults::boolForKey(key) && setLockCount(kLockRemoved, 0);
}

int64_t CloudSettingManager::screenLockModifyVerifyCount() const {
  return lockCount(kModifyCount);
}

bool CloudSettingManager::setScreenLockModifyVerifyCount(int64_t count) {
  return setLockCount(kModifyCount, count);
}

int64_t CloudSettingManager::screenLockCloseVerifyCount() const {
  return lockCount(kCloseCount);
}

bool CloudSettingManager::setScreenLockCloseVerifyCount(int64_t count) {
  return setLockCount(kCloseCount, count);
}

int64_t CloudSettingManager::screenLockEnterAppVerifyCount() const {
  return lockCount(kEnterAppCount);
}

bool CloudSettingManager::setScreenLockEnterAppVerifyCount(int64_t count) {
  return setLockCount(kEnterAppCount, count);
}

bool CloudSettingManager::screenLockLimitReached() const {
  return lockCount(kLimitReached) != 0;
}

bool CloudSettingManager::setScreenLockLimitReached(bool reached) {
  return setLockCount(kLimitReached, reached ? 1 : 0);
}

// ---- The settings.

void CloudSettingManager::setBackupSetting(const QVariant& value, const QString& key) {
  Defaults::setUserObject(value, key);
  platform::NotificationCenter::shared()->postLater(ZVAlbumBackupSettingDidChangedNotification);
}

std::optional<int64_t> CloudSettingManager::storedNumber(const QString& key) {
  const QVariant value = Defaults::objectForUserKey(key);
  return value.isValid() ? std::optional<int64_t>(value.toLongLong()) : std::nullopt;
}

int64_t CloudSettingManager::backupAssetType() const {
  PATCHABLE(CloudSettingManager::backupAssetType);
  return Defaults::integerForUserKey(kAssetType);
}

bool CloudSettingManager::autoBackupAllNet() const {
  PATCHABLE(CloudSettingManager::autoBackupAllNet);
  return Defaults::boolForUserKey(kAllNetworks);
}

bool CloudSettingManager::compressVideoBackup() const {
  PATCHABLE(CloudSettingManager::compressVideoBackup);
  return Defaults::boolForUserKey(kCompressVideo);
}

bool CloudSettingManager::intelligentFilter() const {
  PATCHABLE(CloudSettingManager::intelligentFilter);
  return Defaults::boolForUserKey(kIntelligentFilter);
}

bool CloudSettingManager::backupEnableWhenLowBattery() const {
  PATCHABLE(CloudSettingManager::backupEnableWhenLowBattery);
  return Defaults::boolForUserKey(kLowBattery);
}

uint64_t CloudSettingManager::userAllowedUploadNetwork() {
  if (reloadAllowNetworkType_.exchange(false)) {
    allowNetworkType_ = storedNumber(kAllowedNetwork).value_or(1) == 1 ? 1 : 0;
  }
  return allowNetworkType_;
}
