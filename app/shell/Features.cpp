#include "app/shell/Features.h"

#include "app/account/CloudSettingManager.h"
#include "app/account/ZVConfigManager.h"
#include "app/account/ZVUserManager.h"
#include "app/account/reports/ZVStatisticsReportManager.h"
#include "app/backup/engine/ZVAlbumBackupManager.h"
#include "app/backup/filter/ZVPhotoFilterManager.h"
#include "app/backup/reminders/ZVLocalPushManager.h"
#include "app/clipboard/Routes.h"
#include "app/clipboard/ZVClipboard.h"
#include "app/common/CloudUserDefaultsUtils.h"
#include "app/common/NotificationNames.h"
#include "app/feed/ZVFeedListViewController.h"
#include "app/files/Routes.h"
#include "app/files/ZVTypeFrameViewController.h"
#include "app/files/openin/OpenInSaveFileViewController.h"
#include "app/images/TZImageLoader.h"
#include "app/lock/Routes.h"
#include "app/lock/screen/ZVVerifyScreenLockViewController.h"
#include "app/login/LoginScene.h"
#include "app/login/ZVOauthViewController.h"
#include "app/notes/Routes.h"
#include "app/notes/ZVNoteEditViewController.h"
#include "app/notices/ZVActivityManager.h"
#include "app/notices/ZVYellowBarManager.h"
#include "app/photos/Routes.h"
#include "app/photos/cleaner/ZVPhotoCleanerViewController.h"
#include "app/photos/cleaner/ZVPhotoFilterViewController.h"
#include "app/photos/timeline/JXRBackupedCollectionViewController.h"
#include "app/picker/ZVImagePickerViewController.h"
#include "app/preview/Viewers.h"
#include "app/preview/media/ZVPreviewAudioPlayerViewController.h"
#include "app/preview/media/ZVPreviewCloudVideoPreloadViewController.h"
#include "app/preview/office/ZVPreviewDocumentFileViewController.h"
#include "app/routes/Routes.h"
#include "app/screens/WebViewController.h"
#include "app/search/ZVSearchResultViewController.h"
#include "app/settings/Routes.h"
#include "app/settings/ZVFavouriteViewController.h"
#include "app/settings/bin/ZVRecyclebinViewController.h"
#include "app/settings/me/ToolBoxTableViewController.h"
#include "app/settings/pages/ZVSettingFeedbackViewController.h"
#include "app/share/ZVShareDocGroupsManager.h"
#include "app/sharedfolders/ZVShareDocGroupsViewController.h"
#include "app/shell/background/ZVBackgroundManager.h"
#include "app/shell/launch/ZVPreloadManager.h"
#include "app/shell/links/Pages.h"
#include "app/shell/links/ZVSchemeManager.h"
#include "app/shell/overlay/ZVOverlayManager.h"
#include "app/shell/prompts/ZVRatingManager.h"
#include "app/shell/prompts/ZVUpgradeManager.h"
#include "app/shell/push/ZVRemoteNotificationCenter.h"
#include "app/shell/tabs/MainFrameViewController.h"
#include "app/tasks/TaskStartup.h"
#include "app/tasks/download/ZVDownloadManager.h"
#include "app/tasks/notes/ZVNoteTaskManager.h"
#include "app/tasks/upload/ZVUploadManager.h"
#include "app/tasks/upload/ZelvarUploadContext.h"
#include "app/transfers/ZVClientParamERRCodeTip.h"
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
  ZVShareDocGroupsViewController::join(params, topViewController);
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

// One entry a line, each with its comma.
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
