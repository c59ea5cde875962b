#include "app/shell/launch/StartUp.h"

#include "app/common/LogModules.h"
#include "app/common/device/ZVUtil.h"
#include "app/features/preview/media/UWProgressView.h"
#include "app/services/account/AccountStartup.h"
#include "app/services/account/reports/CrashReportHelper.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/shared/screens/ThemeConstant.h"
#include "app/shared/screens/ZVOrientationManager.h"
#include "app/shared/views/bars/ZVNavigationItem.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "app/shell/Features.h"
#include "app/shell/ZVLaunchingManager.h"
#include "app/shell/launch/ScreenHooks.h"
#include "app/shell/links/ZVGabbloSchemeHandler.h"
#include "app/shell/push/ZVOLPushManager.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/ui/view/Drawing.h"
#include "sdk/analytics/TallyoBaseInterface.h"
#include "sdk/chatapp/GXApi.h"
#include "sdk/crash/CrashReporter.h"
#include "sdk/link/facade/NewQelSdkHelper.h"
#include "sdk/transfer/download/TZDownloadStrategyManager.h"

namespace shell {
namespace {

constexpr auto kDefaultCrashKey = "com.marvane.zelvar";
/// Names the product; it is no secret.
constexpr auto kAnalyticsKey = "7KD41MRWT82PAEV6";
constexpr auto kLaunchEvent = "1002";
constexpr int kDetailedLog = 3;

int crashReportCallback() {
  const auto& trail = CrashReportHelper::shareInstance();
  if (trail->hasAttachLog()) CrashReporter::sharedInstance()->setAttachLog(trail->attachLog());
  return 0;
}

void installCrashReporter() {
  const QString key = ZVUtil::getBundleID();
  CrashReportHelper::shareInstance();  // not to be made during a crash
  CrashReporter::sharedInstance()->installWithAppkey(key.isEmpty() ? kDefaultCrashKey : key);
  CrashReporter::setCrashCallback(crashReportCallback);
}

void startAnalytics() {
  TallyoBaseInterface::enableAnalytics("");
  TallyoBaseInterface::setAppKey(kAnalyticsKey);
  TallyoBaseInterface::setChannelId("appstore");
}

}  // namespace

void initPages() {
  NewQelSdkHelper::sharedInstance();
  applyAppearance();
  UWProgressView::setLineColor(ui::rgb(0xFFFFFF, 0.9));
  ZVNavigationItem::install();
  ZVMessageTip::showNotified();
  ScreenHooks::install([](const QString& name, int64_t elapseMs, const QVariantMap& params) {
    TallyoBaseInterface::onUserAction(name, true, elapseMs, 0, params);
  });
}

void commonInit() {
  ZVLaunchingManager::sharedInstance()->addCrashCounting();
  installCrashReporter();
  startAnalytics();
  for (const Step& step : features().startSteps) step();
  if (ZVAlbumsManager::albumLibraryAccessible()) ZVAlbumsManager::sharedInstance();
  ZVOrientationManager::sharedInstance();
}

void initQel() {
  const auto& link = NewQelSdkHelper::sharedInstance();
  account::startCloudAccess();
  if (ZVUtil::isInternalBuild()) {
    const QString testServer = platform::UserDefaults::standard()->text("QelIPv2");
    if (!testServer.isEmpty()) link->setDebugIP(testServer, 0);
  }
  link->setLogLevel(kDetailedLog);
  link->setAuthexLogLevel(ZVUtil::isInternalBuild() ? kDetailedLog : 0);
  link->registerPushReceiver(ZVOLPushManager::sharedInstance(), false);
  TZDownloadStrategyManager::shareInstance()->setCarrierType(
      [] { return static_cast<int32_t>(NewQelSdkHelper::sharedInstance()->getQelCarrierType()); });
  platform::logInfo(kModuleNone, "app PUV:" + ZVUtil::getPUV());
}

void initGXApi() {
  GXApi::registerApp(ZVGabbloSchemeHandler::scheme(), "Zelvar");
}

void reportLaunch() {
  const int64_t elapsedMs = ZVLaunchingManager::sharedInstance()->millisecondsSinceLaunch();
  TallyoBaseInterface::onUserAction(kLaunchEvent, true, elapsedMs, 0);
}

}  // namespace shell
