#include "app/services/backup/reminders/ReminderRules.h"

#include "app/services/account/ZVConfigManager.h"
#include "platform/foundation/text/Text.h"

namespace {

constexpr int64_t kMiB = 1 << 20;
/// The values are multiplied into seconds and bytes.
constexpr int64_t kLargestValue = 1 << 30;

int64_t configValue(const QString& config, int index, int64_t fallback) {
  const int64_t value = platform::integerValue(config.section('|', index, index));
  return value != 0 ? std::clamp(value, -kLargestValue, kLargestValue) : fallback;
}

}  // namespace

ReminderRules ReminderRules::current() {
  const auto& config = ZVConfigManager::sharedInstance();
  return {config->unbackupPushConfig(), config->cleanPushConfig(), config->unbackupPushAwakeTime()};
}

ReminderRules::ReminderRules(const QString& unbackupPushConfig, const QString& cleanPushConfig,
                             const QString& unbackupPushAwakeTime)
    : unbackupPushIntervalDay(configValue(unbackupPushConfig, 0, 7)),
      unbackupPhotosAlertCount(configValue(unbackupPushConfig, 1, 100)),
      newUnbackupDay(configValue(unbackupPushConfig, 2, 7)),
      newUnbackupPhotosCount(configValue(unbackupPushConfig, 3, 50)),
      cleanupPushIntervalDay(configValue(cleanPushConfig, 0, 3)),
      cleanAlertSize(configValue(cleanPushConfig, 1, 500) * kMiB),
      lessSpaceSize(configValue(cleanPushConfig, 2, 1024) * kMiB),
      lessSpaceCleanAlertSize(configValue(cleanPushConfig, 3, 150) * kMiB) {
  const QString days =
      unbackupPushAwakeTime.isEmpty() ? "7|15|30|30|30|30|30" : unbackupPushAwakeTime;
  for (const QString& part : days.split('|'))
    unuseAlertInterval.push_back(configValue(part, 0, 30));
}

bool ReminderRules::isWorthCleaning(int64_t backedUpBytes, int64_t freeBytes) const {
  if (backedUpBytes == 0) return false;
  return backedUpBytes >= cleanAlertSize ||
         (freeBytes < lessSpaceSize && backedUpBytes >= lessSpaceCleanAlertSize);
}
