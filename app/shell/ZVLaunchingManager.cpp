#include "app/shell/ZVLaunchingManager.h"

#include "app/common/LogModules.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "app/shell/links/ZVSchemeManager.h"
#include "app/shell/overlay/ZVOverlayManager.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/Log.h"
#include "platform/ui/pages/Alert.h"

namespace {

const QString kCrashCountKey = "__ContinuousCrashCounting__";
constexpr int64_t kToleratedCrashes = 2;
constexpr double kSecondsUntilStable = 15;
constexpr double kResetSeconds = 2;

int64_t crashCount() {
  return CloudUserDefaultsUtils::integerForKey(kCrashCountKey);
}

void setCrashCount(int64_t count) {
  CloudUserDefaultsUtils::setInteger(std::max<int64_t>(count, 0), kCrashCountKey);
}

}  // namespace

const std::shared_ptr<ZVLaunchingManager>& ZVLaunchingManager::sharedInstance() {
  return base::shared<ZVLaunchingManager>();
}

int64_t ZVLaunchingManager::millisecondsSinceLaunch() const {
  return (base::clock().monotonicUs() - launchTimeUs_) / 1000;
}

// ---- The crash-loop guard.

bool ZVLaunchingManager::shouldShowResetPage() {
  return crashCount() > kToleratedCrashes;
}

void ZVLaunchingManager::showResetPageIfNeeded(const std::function<void()>& continuation) {
  if (!shouldShowResetPage()) return continuation();
  const auto alert =
      ui::Alert::make("应用异常提示", "检测到您上次异常退出，建议重置应用后重新登录");
  alert->addCancel("取消");
  const int reset = alert->addButton("重置应用");
  // Also when it is closed by code: the start must go on.
  alert->setGone([this, reset, continuation](int index) {
    if (index == reset) return resetApp(continuation);
    resetCrashCounting();
    continuation();
  });
  alert->show();
}

void ZVLaunchingManager::resetApp(const std::function<void()>& continuation) {
  ZVMessageTip::loading("正在清理本地数据..");
  CloudSettingManager::sharedManager()->resetApp([this, continuation] {
    calls_.later("reset", kResetSeconds, [continuation] {
      ZVMessageTip::hide(true);
      continuation();
    });
  });
}

void ZVLaunchingManager::addCrashCounting() {
  if (safeguardOff_) return;
  isCounted_ = true;
  setCrashCount(crashCount() + 1);
}

void ZVLaunchingManager::subCrashCounting() {
  if (isCounted_ && !safeguardOff_) setCrashCount(crashCount() - 1);
}

void ZVLaunchingManager::resetCrashCounting() {
  setCrashCount(0);
}

void ZVLaunchingManager::setSafeguardOff() {
  safeguardOff_ = true;
  resetCrashCounting();
}

// ---- The scenes.

void ZVLaunchingManager::loginVcWillAppear() {
  mainVcDidshow_ = false;
}

void ZVLaunchingManager::mainVcWillAppear() {
  platform::logInfo(kModuleNone, "mainVcWillAppear");
  ZVOverlayManager::sharedInstance()->showOverlayWindowIfNeeded(ZVOverlayReason::mainWillAppear);
}

void ZVLaunchingManager::mainVcDidAppear() {
  if (mainVcDidshow_.exchange(true)) return;
  platform::logInfo(kModuleNone, "mainVcDidAppear");
  platform::Application::shared()->registerForRemoteNotifications();
  ZVSchemeManager::sharedInstance()->startPendingHandler();
  calls_.later("stable", kSecondsUntilStable, [this] { setSafeguardOff(); });
}

void ZVLaunchingManager::appWillResignActive() {
  ZVOverlayManager::sharedInstance()->showOverlayWindowIfNeeded(ZVOverlayReason::resignActive);
}
