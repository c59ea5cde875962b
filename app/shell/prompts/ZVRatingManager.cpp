#include "app/shell/prompts/ZVRatingManager.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/files/ZVFileManager.h"
#include "app/services/account/ZVConfigManager.h"
#include "app/services/notices/ZVAdvenoEngine.h"
#include "app/services/notices/ZVRatingPolicyModel.h"
#include "app/shell/prompts/ZVAlertItem.h"
#include "app/shell/prompts/ZVUpgradeManager.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/UserDefaults.h"
#include "sdk/cloud/model/ZelvarCloudConfig.h"

namespace {

const QString kSwitchKey = "GRADE_OPEN_FLAGE";
const QString kInfoKey = "GRADE_INFO";
const QString kBuildKey = "GRADE_VERSION";
const QString kCountKey = "GRADE_OPEN_APP_COUNT";
const QString kThresholdKey = "GRADE_APP_LAUNCH_ALERT_COUNT";
constexpr qlonglong kFirstThreshold = 4;
constexpr qlonglong kLoginsAfterCancel = 20;
constexpr double kPromptDelaySeconds = 90;

platform::UserDefaults& defaults() {
  return *platform::UserDefaults::standard();
}

qlonglong threshold() {
  return defaults().integer(kThresholdKey);
}

void storeInfoWithLaunchCount(qlonglong count) {
  const qlonglong build = CloudDeviceManager::appCurrentVersion();
  defaults().set(kInfoKey, QVariantMap{{kBuildKey, build}, {kCountKey, count}});
}

void resetRatingCounting() {
  defaults().set(kThresholdKey, kFirstThreshold);
  storeInfoWithLaunchCount(1);
}

std::shared_ptr<ZVRatingPolicyModel> getRatingPolicyModel() {
  if (auto stored = ZVFileManager::ratingPolicy<ZVRatingPolicyModel>()) return stored;
  const auto builtIn = std::make_shared<ZVRatingPolicyModel>();
  builtIn->setExtdata({{"on_off", true},
                       {"version", 0},
                       {"forced2show", false},
                       {"title", "给个支持好不好！"},
                       {"message", "Zelvar在努力，梦想成为最好用的网盘！\n跪求，么么哒: )"},
                       {"cancel_title", "伦家很忙"},
                       {"item1_title", "好的，么么哒！"},
                       {"item1_link", ZVUpgradeManager::storePage()},
                       {"item2_title", "还要努力哦~"},
                       {"item2_link", "zelvar://feedback"}});
  return builtIn;
}

void postpone(const QString& url, std::optional<int64_t> statCode) {
  ZVAlertItem::reportAndOpen(url, statCode);
  defaults().set(kThresholdKey, threshold() + kLoginsAfterCancel);
}

void alertWithRatingPolicy(const ZVRatingPolicyModel& policy) {
  std::vector<ZVAlertItem> items;
  for (const auto& [title, link, statCode] : policy.buttons()) {
    items.push_back({title, ZVAlertItem::reportAndOpen, link, statCode});
  }
  const ZVAlertItem cancel{policy.cancelTitle(), postpone, {}, policy.cancelStatCode()};
  alertWithItems(policy.title(), policy.message(), cancel, items)->show();
}

}  // namespace

const std::shared_ptr<ZVRatingManager>& ZVRatingManager::sharedInstance() {
  return base::shared<ZVRatingManager>();
}

ZVRatingManager::ZVRatingManager() {
  defaults().setFallback(kThresholdKey, kFirstThreshold);
  observer_.observe(kZVCloudConfigDidChangeNotification, [](const platform::Notification& note) {
    if (const auto config = note.object.as<ZelvarCloudConfig>()) {
      updateGradeOpenFlag(config->zvAppStoreGradeOpen());
    }
  });
}

void ZVRatingManager::updateGradeOpenFlag(bool isOpen) {
  defaults().set(kSwitchKey, isOpen);
  platform::logDebug(kModuleAccount, QString("update grade flag:%1").arg(isOpen));
}

void ZVRatingManager::willLogin() {
  const bool isOpen = defaults().boolean(kSwitchKey);
  if (isOpen) checkAndShowGradeAlert();
  platform::logInfo(kModuleNone, QString("grade open flag:%1").arg(isOpen));

  ZVAdvenoEngine::getRatingStrategy(
      [this, login = ++login_](const platform::Error& error, const auto& policies) {
        if (login != login_) return;
        if (!error && !policies.isEmpty()) return handleRatingPolicy(policies.first());
        ZVFileManager::removeRatingPolicyCache();
      });
}

void ZVRatingManager::willLogout() {
  ++login_;
  prompt_.cancel();
  question_.cancel();
}

void ZVRatingManager::checkAndShowGradeAlert() {
  const QVariantMap info = defaults().value(kInfoKey).toMap();
  if (info.isEmpty()) return storeInfoWithLaunchCount(1);
  if (info[kBuildKey].toLongLong() != CloudDeviceManager::appCurrentVersion()) {
    return resetRatingCounting();
  }
  const int64_t count = info[kCountKey].toLongLong();
  if (count != threshold()) return storeInfoWithLaunchCount(count + 1);
  prompt_.once(kPromptDelaySeconds, [count] { showGradeAlertViewWithLaunchCount(count + 1); });
}

void ZVRatingManager::handleRatingPolicy(const std::shared_ptr<ZVRatingPolicyModel>& policy) {
  if (policy->version() == getRatingPolicyModel()->version()) return;
  ZVFileManager::storageRatingPolicy(policy);
  if (policy->showAtOnce()) {
    question_.ask([] { showGradeAlertViewWithLaunchCount(threshold() + 1); });
  } else if (policy->showNextTime()) {
    resetRatingCounting();
  }
}

void ZVRatingManager::showGradeAlertViewWithLaunchCount(int64_t count) {
  const auto policy = getRatingPolicyModel();
  if (!OwnQuestion::mayCome() || !policy->isOn()) return;
  storeInfoWithLaunchCount(count);
  alertWithRatingPolicy(*policy);
}
