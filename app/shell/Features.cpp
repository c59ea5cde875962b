#include "app/shell/Features.h"

#include "app/common/NotificationNames.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/features/clipboard/Routes.h"
#include "app/features/clipboard/ZVClipboard.h"
#include "app/features/feed/ZVFeedListViewController.h"
#include "app/features/files/Routes.h"
#include "app/features/files/ZVTypeFrameViewController.h"
#include "app/features/files/openin/OpenInSaveFileViewController.h"
#include "app/features/lock/Routes.h"
#include "app/features/lock/screen/ZVVerifyScreenLockViewController.h"
#include "app/features/login/LoginScene.h"
#include "app/features/login/ZVOauthViewController.h"
#include "app/features/notes/Routes.h"
#include "app/features/notes/ZVNoteEditViewController.h"
#include "app/features/photos/Routes.h"
#include "app/features/photos/cleaner/ZVPhotoCleanerViewController.h"
#include "app/features/photos/cleaner/ZVPhotoFilterViewController.h"
#include "app/features/photos/timeline/JXRBackupedCollectionViewController.h"
#include "app/features/preview/Viewers.h"
#include "app/features/preview/media/ZVPreviewAudioPlayerViewController.h"
#include "app/features/preview/media/ZVPreviewCloudVideoPreloadViewController.h"
#include "app/features/preview/office/ZVPreviewDocumentFileViewController.h"
#include "app/features/search/ZVSearchResultViewController.h"
#include "app/features/settings/Routes.h"
#include "app/features/settings/ZVFavouriteViewController.h"
#include "app/features/settings/bin/ZVRecyclebinViewController.h"
#include "app/features/settings/me/ToolBoxTableViewController.h"
#include "app/features/settings/pages/ZVSettingFeedbackViewController.h"
#include "app/features/sharedfolders/ZVShareDocGroupsViewController.h"
#include "app/routes/Routes.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVConfigManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/services/backup/engine/ZVAlbumBackupManager.h"
#include "app/services/backup/filter/ZVPhotoFilterManager.h"
#include "app/services/backup/reminders/ZVLocalPushManager.h"
#include "app/services/notices/ZVActivityManager.h"
#include "app/services/notices/ZVYellowBarManager.h"
#include "app/services/tasks/TaskStartup.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/services/tasks/upload/ZelvarUploadContext.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/picker/ZVImagePickerViewController.h"
#include "app/shared/screens/web/WebViewController.h"
#include "app/shared/share/ZVShareDocGroupsManager.h"
#include "app/shared/transfers/ZVClientParamERRCodeTip.h"
#include "app/shell/ShownPage.h"
#include "app/shell/background/ZVBackgroundManager.h"
#include "app/shell/launch/ZVPreloadManager.h"
#include "app/shell/links/ZVSchemeManager.h"
#include "app/shell/overlay/ZVOverlayManager.h"
#include "app/shell/prompts/ZVRatingManager.h"
#include "app/shell/prompts/ZVUpgradeManager.h"
#include "app/shell/push/ZVRemoteNotificationCenter.h"
#include "app/shell/tabs/MainFrameViewController.h"
#include "base/Process.h"
#include "platform/ui/pages/NavigationController.h"

namespace shell {
namespace {

template <class Page>
ui::PagePtr make() {
  return std::make_shared<Page>();
}

/// Transfers come before the backup that feeds them; statistics come last, to leave first.
ZVServiceManager::Services allServices() {
  // clang-format off
  return {
      ZVConfigManager::sharedInstance(),
      ZelvarUploadContext::sharedInstance(),
      ZVUploadManager::sharedInstance(),
      ZVPhotoFilterManager::sharedInstance(),
      ZVAlbumBackupManager::sharedInstance(),
      ZVActivityManager::sharedManager(),
      CloudSettingManager::sharedManager(),
      ZVUserManager::sharedInstance(),
      ZVYellowBarManager::share(),
      ZVDownloadManager::sharedInstance(),
      ZVPreloadManager::sharedInstance(),
      ZVUpgradeManager::sharedInstance(),
      ZVRatingManager::sharedInstance(),
      ZVNoteTaskManager::sharedInstance(),
      ZVRemoteNotificationCenter::defaultCenter(),
      ZVShareDocGroupsManager::sharedInstance(),
      ZVClipboard::sharedInstance(),
      ZVClientParamERRCodeTip::sharedInstance(),
      ZVStatisticsReportManager::sharedInstance(),
  };
  // clang-format on
}

ui::PagePtr makeRecentPage() {
  return std::make_shared<ZVFeedListViewController>(FeedLaunch{
      .takePreloaded = [] { return ZVPreloadManager::sharedInstance()->takeFeedPreloadDatas(); },
      .isOverlayShowing =
          [] { return ZVOverlayManager::sharedInstance()->isOverlayWindowShowing(); },
  });
}

void addSearchRoutes() {
  ZVSearchResultViewController::addRoutes([](const QString& text) -> std::optional<ListSections> {
    const auto timeline = JXRBackupedCollectionViewController::defaultViewController();
    if (!timeline) return std::nullopt;
    return timeline->sectionObjectsForPoi(text);
  });
}

LinkTarget openSearch(const QVariantMap&) {
  platform::NotificationCenter::shared()->post(kZVWillOpenUrlPage);
  if (ui::ViewController* const top = topViewController()) routes::open(*top, route::Search{});
  return {.isDone = true};
}

bool isBackingUp() {
  return ZVAlbumBackupManager::sharedInstance()->getStatus() ==
         ZVAlbumBackupManager::Status::backingUp;
}

LinkTarget joinSharedFolder(const QVariantMap& params) {
  ZVShareDocGroupsViewController::askToJoin(params, topViewController);
  return {.isDone = true};
}

struct MusicObserver : platform::Observer {};

void followMusic() {
  const auto& observer = base::shared<MusicObserver>();
  observer->observe(kMusicDidStartNotification,
                    [](const auto&) { ZVBackgroundManager::sharedInstance()->startPlayMusic(); });
  observer->observe(kMusicDidStopNotification,
                    [](const auto&) { ZVBackgroundManager::sharedInstance()->stopPlayMusic(); });
}

void announceNetDiskMessage() {
  platform::NotificationCenter::shared()->post(kZVDidReceiveNetDiskRemoteNotification);
}

}  // namespace

Features::Features() {
  loginScene = login::makeLoginScene;
  tabs = {
      {Tab::recent, makeRecentPage},
      {Tab::files, make<ZVTypeFrameViewController>},
      {Tab::photos, JXRBackupedCollectionViewController::make},
      {Tab::me, make<ToolBoxTableViewController>},
  };
  redDots = {
      {kZVShareDocGroupsRefreshNotification,
       [] { return ZVShareDocGroupsManager::sharedInstance()->showAtTopThumb(); }},
      {kUserDefaultsActivityRedDotKey,
       [] { return CloudUserDefaultsUtils::boolForUserKey(kUserDefaultsActivityRedDotKey); }},
  };
  screenLock = make<ZVVerifyScreenLockViewController>;
  startSteps = {
      TZImageConfig::config, ZVSchemeManager::addRoutes,
      tasks::startTransfers, files::addRoutes,
      lock::addRoutes,       photos::addRoutes,
      preview::start,        followMusic,
      notes::addRoutes,      ZVShareDocGroupsViewController::addRoutes,
      settings::addRoutes,   ZVLocalPushManager::registeNotifications,
      addSearchRoutes,       clipboard::addRoutes,
  };
  services = allServices;
  runningWork = {
      [] { return ZVPhotoFilterManager::sharedInstance()->isRunningStatus(); },
      [] { return ZVDownloadManager::sharedInstance()->hasRunningTask(); },
      [] { return ZVUploadManager::sharedInstance()->hasRunningTask(); },
      isBackingUp,
  };
  linkHosts = {
      {"action", {.open = MainFrameViewController::performAction}},
      {"noteeditor", pageHost<ZVNoteEditViewController>()},
      {"group_join", {.open = joinSharedFolder}},
      {"share_group", pageHost<ZVShareDocGroupsViewController>()},
      {"save", pageHost<OpenInSaveFileViewController>()},
      {"savefile", pageHost<OpenInSaveFileViewController>()},
      {"docpreview", pageHost<ZVPreviewDocumentFileViewController>()},
      {"oauth", pageHost<ZVOauthViewController>()},
      {"backup", pageHost<ZVImagePickerViewController>()},
      {"backupfilter", pageHost<ZVPhotoFilterViewController>()},
      {"outlink_video", pageHost<ZVPreviewCloudVideoPreloadViewController>()},
      {"photocleaner", pageHost<ZVPhotoCleanerViewController>()},
      {"favorite", pageHost<ZVFavouriteViewController>()},
      {"feedback", pageHost<ZVSettingFeedbackViewController>()},
      {"recyclebin", pageHost<ZVRecyclebinViewController>()},
      {"search", {.open = openSearch}},
      {"web", pageHost<WebViewController>()},
  };
  remoteMessages = {
      {101, announceNetDiskMessage},
      {120, [] { ZVActivityManager::sharedManager()->refreshActivitys(); }},
  };
  onlineMessages = {
      {2, [] { ZVShareDocGroupsManager::sharedInstance()->refreshShareAlbumRedhot(); }},
  };
}

Features& features() {
  return *base::shared<Features>();
}

}  // namespace shell
