#include "app/shell/AppDelegate.h"

#include "app/common/LogModules.h"
#include "app/features/files/openin/OpenInLeftovers.h"
#include "app/services/account/reports/ZVBackupSizeManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/services/backup/engine/ZVAlbumBackupManager.h"
#include "app/services/backup/reminders/ZVLocalNotificationCenter.h"
#include "app/services/backup/reminders/ZVLocalPushManager.h"
#include "app/shell/Features.h"
#include "app/shell/Masked.h"
#include "app/shell/ZVLaunchingManager.h"
#include "app/shell/background/ZVBackgroundManager.h"
#include "app/shell/launch/StartUp.h"
#include "app/shell/links/ZVSchemeManager.h"
#include "app/shell/overlay/ZVOverlayManager.h"
#include "app/shell/patches/FixoraMgr.h"
#include "app/shell/patches/HotPatches.h"
#include "app/shell/push/ZVRemoteNotificationCenter.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/Log.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

using platform::FetchResult;
using shell::masked;

namespace {

constexpr double kBackgroundFetchSeconds = 43'200;
constexpr int64_t kBackgroundFetchEvent = 40001;
constexpr int64_t kSilentPushEvent = 40002;
constexpr std::pair<ZVReminder, int64_t> kReminderEvents[] = {
    {ZVReminder::inactive, 37001},
    {ZVReminder::backupOk, 37002},
    {ZVReminder::manyUnbackup, 37003},
    {ZVReminder::manyNewUnbackup, 37004},
};

void openLinkOf(const QVariantMap& payload) {
  ZVSchemeManager::sharedInstance()->handleOpenURL(ZVSchemeManager::linkOf(payload), false,
                                                   payload);
}

}  // namespace

void AppDelegate::launch(ui::Window& window, const platform::LaunchOptions& options) {
  ZVLaunchingManager::sharedInstance();  // takes the launch time, unless main() has done so
  shell::initPages();
  const auto& delegate = base::shared<AppDelegate>();
  delegate->scenes_ = std::make_shared<shell::Scenes>(window);
  platform::Application::shared()->setDelegate(delegate);
  platform::Application::shared()->launch(options);
}

void AppDelegate::didFinishLaunchingWithOptions(const platform::LaunchOptions& options) {
  shell::initFixora();
  // What the last starts have crashed of may be the hot patch.
  const bool hasCrashed = ZVLaunchingManager::shouldShowResetPage();
  const int64_t suspect = hasCrashed ? FixoraMgr::sharedInstance()->localVersion() : 0;
  QStringList copies = openin::copiesOfEarlierRuns();
  copies.removeOne(options.url.path());
  ZVLaunchingManager::sharedInstance()->showResetPageIfNeeded([this, options, copies, suspect] {
    // Not earlier: a reset of the app forgets it.
    if (suspect > 0) FixoraMgr::sharedInstance()->leaveOut(suspect);
    openin::removeUnneeded(copies);
    continueLaunch(options);
  });
}

void AppDelegate::continueLaunch(const platform::LaunchOptions& options) {
  shell::commonInit();
  shell::initQel();
  shell::initGXApi();
  NewQelSdkHelper::sharedInstance()->getConfig(transferServers_);
  ZVServiceManager::sharedInstance()->setServices(shell::features().services());
  scenes_->doAutoLogin();
  ZVSchemeManager::sharedInstance()->handleLaunchOptions(options);
  shell::reportLaunch();
}

// ---- The life cycle.

void AppDelegate::applicationWillResignActive() {
  ZVLaunchingManager::sharedInstance()->appWillResignActive();
}

void AppDelegate::applicationDidBecomeActive() {
  platform::logInfo(kModuleNone, "applicationDidBecomeActive");
  ZVLoginManager::sharedInstance()->refreshLoginTicketWithCompletionHandler({});
  ZVBackgroundManager::sharedInstance()->becomeActive();
}

void AppDelegate::applicationWillEnterForeground() {
  platform::logInfo(kModuleNone, "applicationWillEnterForeground");
  backgroundFetch_.cancel();
  ZVOverlayManager::sharedInstance()->lockIfNeeded();
  ZVLocalPushManager::enterForeGround();
}

void AppDelegate::applicationDidEnterBackground() {
  platform::logInfo(kModuleNone, "applicationDidEnterBackground");
  ZVOverlayManager::sharedInstance()->lockIfNeeded();
  ZVBackgroundManager::sharedInstance()->enterBackground();
  ZVLocalPushManager::enterBackGround();
  backgroundFetch_.repeat(kBackgroundFetchSeconds,
                          [] { platform::Application::shared()->fetchInBackground(); });
}

void AppDelegate::applicationWillTerminate() {
  platform::logInfo(kModuleNone, "applicationWillTerminate");
  ZVLaunchingManager::sharedInstance()->subCrashCounting();
}

void AppDelegate::performFetchWithCompletionHandler(const platform::FetchDone& done) {
  platform::logInfo(kModuleNone, "performFetchWithCompletionHandler");
  reportTouch(kBackgroundFetchEvent);
  ZVBackgroundManager::sharedInstance()->resetRunningState();
  ZVLocalPushManager::cancelInactivePushNotification();
  if (!ZVAlbumBackupManager::enableAutoBackup()) ZVLocalPushManager::showUnbackupPush();
  done(FetchResult::noData);
}

void AppDelegate::didReceiveLocalNotification(const platform::LocalNotification& notification) {
  platform::logInfo(kModuleNone, "Did receive Local notification:" + notification.alertBody);
  const ZVReminder type = ZVLocalNotificationCenter::localNotificationTpye(notification);
  if (type == ZVReminder::cleanSpace) {
    ZVBackupSizeManager::cleanUploadImageSize();
    ZVSchemeManager::sharedInstance()->openURL("zelvar://photocleaner", ZVTransitionType::push);
  }
  for (const auto& [reminder, event] : kReminderEvents) {
    if (reminder == type) reportTouch(event);
  }
}

// ---- Links.

bool AppDelegate::openURL(const platform::Url& url, const QVariantMap& options) {
  return ZVSchemeManager::sharedInstance()->handleOpenURL(url, false, options);
}

void AppDelegate::performActionForShortcutItem(const QString& type, const QVariantMap& info,
                                               const std::function<void(bool)>& done) {
  platform::logInfo(kModuleNone, QString("performActionForShortcutItem type:%1 userInfo:%2")
                                     .arg(masked(platform::Url(type)), masked(info)));
  done(ZVSchemeManager::sharedInstance()->openURL(type, ZVTransitionType::modal));
}

// ---- Remote notifications.

void AppDelegate::didRegisterForRemoteNotificationsWithDeviceToken(const QByteArray& token) {
  platform::logInfo(kModuleNone, QString("Register Remote Notification. (%1)").arg(masked(token)));
  ZVRemoteNotificationCenter::defaultCenter()->registeredRemoteNotificationWithDeviceToken(token);
}

void AppDelegate::didFailToRegisterForRemoteNotificationsWithError(const platform::Error& error) {
  platform::logError(kModuleNone,
                     "Register Remote Notification Failed:" + platform::describe(error));
}

void AppDelegate::didReceiveRemoteNotification(const QVariantMap& payload) {
  platform::logInfo(kModuleNone, "Receive Remote Notification:" + masked(payload));
  if (ZVRemoteNotificationCenter::handleRemoteNotification(payload) == 0) openLinkOf(payload);
}

void AppDelegate::didReceiveRemoteNotification(const QVariantMap& payload,
                                               const platform::FetchDone& done) {
  platform::logInfo(
      kModuleNone,
      QString("Receive Silent RemoteNotification %1, state:%2")
          .arg(masked(payload),
               QString::number(static_cast<int>(platform::Application::shared()->state()))));
  reportTouch(kSilentPushEvent);
  ZVBackgroundManager::sharedInstance()->resetRunningState();
  const auto& link = NewQelSdkHelper::sharedInstance();
  if (!link->connectionAvailable()) link->resetQelConnection(true);
  openLinkOf(payload);
  done(FetchResult::newData);
}
