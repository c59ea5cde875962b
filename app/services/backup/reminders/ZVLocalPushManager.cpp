#include "app/services/backup/reminders/ZVLocalPushManager.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/services/account/ZVConfigManager.h"
#include "app/services/account/reports/ZVBackupSizeManager.h"
#include "app/services/backup/engine/ZVAlbumBackupManager.h"
#include "app/services/backup/filter/ZVPhotoFilterManager.h"
#include "app/services/backup/reminders/ReminderRules.h"
#include "app/services/backup/reminders/ZVLocalNotificationCenter.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/text/Dates.h"

using platform::Application;
using platform::logInfo;
using platform::logWarning;
using platform::now;
using Center = ZVLocalNotificationCenter;

namespace {

const QString kPushBackupDateKey = QStringLiteral("__PushBackupDate__");
const QString kCleanSpacePushTimeKey = QStringLiteral("__cleanSpacePushTime");
const QString kBackupPhotoCountKey = QStringLiteral("autoBackupPhotoCount");
constexpr int64_t kDaySeconds = 86'400;
constexpr uint64_t kBackupOkTag = 1;
constexpr double kCleanSpaceDelaySeconds = 10;

ZVLocalPushManager& manager() {
  return *base::shared<ZVLocalPushManager>();
}

bool isActive() {
  return Application::shared()->state() == Application::State::active;
}

/// None as well for a date in the future, left by a clock that was wrong: it holds nothing back.
std::optional<int64_t> secondsSince(const QString& userKey) {
  const QDateTime date = CloudUserDefaultsUtils::objectForUserKey(userKey).toDateTime();
  const int64_t seconds = date.secsTo(now());
  return date.isValid() && seconds > -kDaySeconds ? std::optional(seconds) : std::nullopt;
}

bool hasAdd50PhotosIn7Days(const ZVAssetInfoList& assets, const ReminderRules& rules) {
  if (std::ssize(assets) < rules.newUnbackupPhotosCount) return false;
  const int64_t sinceMs = now().toMSecsSinceEpoch() - rules.newUnbackupDay * kDaySeconds * 1000;
  const int64_t recent = std::ranges::count_if(assets, [&](const ZVAssetInfoPtr& asset) {
    return asset->takenDate().toMSecsSinceEpoch() >= sinceMs;
  });
  if (recent >= rules.newUnbackupPhotosCount) return true;
  logInfo(kModuleNone, QString("7天内仅有未备份照片:%1").arg(recent));
  return false;
}

bool isUnbackupPushTimeOk(const ReminderRules& rules) {
  const auto seconds = secondsSince(kPushBackupDateKey);
  return !seconds || *seconds / kDaySeconds >= rules.unbackupPushIntervalDay;
}

int64_t deviceFreeSpace() {
  const auto bytes = platform::files::freeBytes(platform::photosFolder());
  return bytes ? static_cast<int64_t>(*bytes) : -1;
}

bool shouldPushCleanSpacePush(int64_t backedUpBytes) {
  const ReminderRules rules = ReminderRules::current();
  const auto seconds = secondsSince(kCleanSpacePushTimeKey);
  if (seconds && *seconds < rules.cleanupPushIntervalDay * kDaySeconds) return false;
  return rules.isWorthCleaning(backedUpBytes, deviceFreeSpace());
}

}  // namespace

void ZVLocalPushManager::registeNotifications() {
  manager().observer_.remove(ZVAlbumBackupDidFinishedNotification);
  manager().observer_.observe(ZVAlbumBackupDidFinishedNotification, [](const auto& note) {
    manager().backupFininshedNotification(note);
  });
}

void ZVLocalPushManager::enterForeGround() {
  manager().backedUpCount_ = 0;
  CloudUserDefaultsUtils::setInteger(0, kBackupPhotoCountKey);
  cancelInactivePushNotification();
  Center::cancelLocalNotificationType(ZVReminder::backupOk);
  Center::cancelLocalNotificationType(ZVReminder::cleanSpace);
}

void ZVLocalPushManager::enterBackGround() {
  if (!Application::shared()->isBackgroundRefreshAvailable()) scheduleInactivePushNotification();
  manager().calls_.later("clean space", kCleanSpaceDelaySeconds, showCleanSpacePush);
}

void ZVLocalPushManager::showUnbackupPush() {
  platform::Observer& observer = manager().observer_;
  observer.remove(kZVPhotoFilterFinishNotification);
  if (isActive()) return;
  const auto& filter = ZVPhotoFilterManager::sharedInstance();
  if (const auto status = filter->filterStatus(); status != ZVPhotoFilterManager::Status::done) {
    logInfo(kModuleNone, QString("当前扫描还未完成，状态为：%1").arg(static_cast<int>(status)));
    return observer.observe(kZVPhotoFilterFinishNotification,
                            [](const auto&) { showUnbackupPush(); });
  }
  const ZVPhotoFilterManager::ResultPtr lists = filter->result();
  const int64_t count = std::ssize(lists->unbackupAssetInfos);
  logInfo(kModuleNone, QString("未备份照片总数为:%1").arg(count));
  const ReminderRules rules = ReminderRules::current();
  const bool areMany = count >= rules.unbackupPhotosAlertCount;
  if (!areMany && !hasAdd50PhotosIn7Days(lists->unbackupAssetInfos, rules)) return;
  if (!isUnbackupPushTimeOk(rules) || ZVAlbumBackupManager::enableAutoBackup()) return;
  logInfo(kModuleNone, "符合弹push条件，弹出本地push");
  Center::scheduleLocalNotificationType(
      areMany ? ZVReminder::manyUnbackup : ZVReminder::manyNewUnbackup,
      QString("您有%1张新增照片，备份到Zelvar，永不丢失。").arg(count), now());
  CloudUserDefaultsUtils::setUserObject(now(), kPushBackupDateKey);
}

void ZVLocalPushManager::backupFininshedNotification(const platform::Notification& note) {
  ++backedUpCount_;
  if (note.value(kBackupRemainCountKey).toLongLong() != 0) return;
  const uint64_t count = std::exchange(backedUpCount_, 0);
  if (Application::shared()->state() != Application::State::background) return;
  showBackupOkNotification(count);
  showCleanSpacePush();
}

void ZVLocalPushManager::showBackupOkNotification(uint64_t count) {
  if (count == 0) return;
  const auto mergeSeconds = ZVConfigManager::sharedInstance()->backOkPushMergeTime();
  QDateTime date = now().addSecs(static_cast<int64_t>(mergeSeconds));
  const auto pending = Center::localNotificationOfTpye(ZVReminder::backupOk, kBackupOkTag);
  if (pending && pending->fireDate > now()) {
    count += CloudUserDefaultsUtils::integerForKey(kBackupPhotoCountKey);
    date = std::min(date, pending->fireDate);  // it is further off once the clock was set back
  }
  Center::cancelLocalNotificationType(ZVReminder::backupOk, kBackupOkTag);
  CloudUserDefaultsUtils::setInteger(static_cast<int64_t>(count), kBackupPhotoCountKey);
  Center::scheduleLocalNotificationType(
      ZVReminder::backupOk, QString("%1张新照片已帮您备份至Zelvar").arg(count), date, kBackupOkTag);
}

void ZVLocalPushManager::showCleanSpacePush() {
  if (isActive() || !shouldPushCleanSpacePush(ZVBackupSizeManager::uploadImageSize())) return;
  if (!ZVPhotoFilterManager::sharedInstance()->cloudAssetFilterComplete()) {
    return logWarning(kModuleNone, "本地照片已备份过滤尚未完成");
  }
  const int64_t bytes = ZVPhotoFilterManager::backupSuccessfilesSizeTotal();
  if (bytes == 0)
    return logWarning(kModuleNone, "当前拿到的已备份总大小为0，说明还没计算出数据，此次不弹push");
  CloudUserDefaultsUtils::setUserObject(now(), kCleanSpacePushTimeKey);
  Center::scheduleLocalNotificationType(
      ZVReminder::cleanSpace,
      QString("清理本地已备份照片，可节省%1空间").arg(formatFileSize(bytes)), now());
}

void ZVLocalPushManager::scheduleInactivePushNotification() {
  cancelInactivePushNotification();
  QStringList intervals;
  QDateTime date = now();
  for (const int64_t days : ReminderRules::current().unuseAlertInterval) {
    intervals << QString::number(days);
    date = date.addSecs(days * kDaySeconds);
    Center::scheduleLocalNotificationType(ZVReminder::inactive,
                                          "最近拍了很多照片吧！备份到Zelvar，永久保存！", date);
  }
  logInfo(kModuleNone, "添加本地push，时间间隔：" + intervals.join('|'));
}

void ZVLocalPushManager::cancelInactivePushNotification() {
  logInfo(kModuleNone, "取消本地push");
  Center::cancelLocalNotificationType(ZVReminder::inactive);
}

QString ZVLocalPushManager::formatFileSize(int64_t bytes) {
  constexpr int64_t kMiB = 1 << 20;
  constexpr int64_t kGiB = 1 << 30;
  if (bytes < kMiB) return QString::number(bytes) + 'B';
  const float value = static_cast<float>(bytes) / static_cast<float>(bytes < kGiB ? kMiB : kGiB);
  return QString::asprintf(bytes < kGiB ? "%.1fM" : "%.1fG", double{value});
}
