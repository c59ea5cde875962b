#include "app/features/photos/timeline/JXRBackupedCollectionViewController.h"

#include <algorithm>

#include "app/common/NotificationNames.h"
#include "app/common/items/PlaceCache.h"
#include "app/features/photos/timeline/PhotoDays.h"
#include "app/services/backup/filter/ZVPhotoFilterManager.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shared/picker/ZVImagePickerViewController.h"
#include "app/shared/picker/ZVUploadActionViewController.h"
#include "app/shared/transfers/ZVTaskBarButtonItemManager.h"
#include "app/shared/views/Colors.h"
#include "base/Process.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

using Timeline = JXRBackupedCollectionViewController;

namespace {

constexpr double kBackupBarHeight = 44;
/// By then the filter knows of the last upload.
constexpr double kAfterUploadsSeconds = 5;

struct DefaultTimeline {
  std::weak_ptr<Timeline> page;
};

}  // namespace

std::shared_ptr<Timeline> Timeline::make() {
  const auto page = std::make_shared<Timeline>();
  base::shared<DefaultTimeline>()->page = page;
  page->observeChanges();
  page->startLoad(true);
  return page;
}

std::shared_ptr<Timeline> Timeline::defaultViewController() {
  return base::shared<DefaultTimeline>()->page.lock();
}

Timeline::JXRBackupedCollectionViewController() {
  shouldUseYellowBar = true;
}

void Timeline::viewDidLoad() {
  setTitle("照片");
  PhotoGridViewController::viewDidLoad();
  taskItem_ = ZVTaskBarButtonItemManager::instance()->taskBarButtonItem();
  plusItem_ = ZVUploadActionViewController::plusItemOf(*this);
  setupNormalNavigationItem();
  addBackupBar();
}

void Timeline::setupNormalNavigationItem() {
  navigationItem()->setLeftItem(taskItem_);
  navigationItem()->setRightItems({defaultEditButtonItem(), plusItem_});
}

void Timeline::setupEditNavigationItem() {
  navigationItem()->setRightItem(defaultEditButtonItem());
}

ZVEmptyView::Ptr Timeline::makeEmptyView() {
  return ZVEmptyView::initWithEmptyImage(
      ui::Image::named("img_empty_photo"), "还没有照片",
      ZVImagePickerViewController::isBackupOn() ? QString() : "开启相册备份，节约手机空间");
}

// --- Loading ---

/// There are no pages: one request brings all.
void Timeline::beginLoadData(bool refresh) {
  if (!refresh) return;
  PhotoGridViewController::beginLoadData(true);
  load([](const ListLoader::Reply& reply) {
    base::shared<ZelvarSDK>()->fetchFileListRecursively(
        kPicturesAndVideos,
        [reply](ZelvarFileList files, bool, bool finished, ZelvarDataFrom, platform::Error error) {
          reply({.finished = finished, .error = error},
                [files] { return photos::groupByDayAndPlace(files); });
        });
  });
  // Another phone may have brought what the bar counts.
  if (backupBar_ && !backupBar_->isHidden()) {
    ZVPhotoFilterManager::sharedInstance()->doRefreshCloudAlbum();
  }
}

void Timeline::observeChanges() {
  const auto observe = [this](const QString& name, std::function<void()> handler) {
    observer_.observe(name, [handler](const auto&) { handler(); });
  };
  observe(kZVPhotoFilterFinishNotification, [this] { updateBackupBar(); });
  // Also when access to the photos is given or taken away, which the filter does not tell.
  observe(kZVLoadPhotoAssetsFinishNotification, [this] { updateBackupBar(); });
  observe(ZVAlbumBackupSettingDidChangedNotification, [this] {
    updateBackupBar();
    closeEmptyView();  // its advice may be out of date
    reloadThumbData();
  });
  for (const QString& name :
       {kCloudTaskListRunningStateNotification, kCloudTaskListChangedNotification}) {
    observe(name, [this] {
      if (ZVUploadManager::sharedInstance()->runningStatus()) return updateBackupBar();
      afterUploads_.once(kAfterUploadsSeconds, [this] { updateBackupBar(); });
    });
  }
  // The first request may have come before the sign-in had ended.
  observe(kCloudAlbumFetchFinishedNotification, [this] {
    if (hasLoadFailed()) startLoad(true);
  });
}

// --- Photos that only the phone has ---

void Timeline::addBackupBar() {
  const auto choose = [this](ui::Control&) {
    navigationController()->present(ZVImagePickerViewController::inNavigation(
                                        {.title = "选择未上传照片", .passBackedupFile = true}),
                                    true);
  };
  backupBar_ = view()->add(std::make_shared<ui::Button>(QString(), weakly(choose)));
  backupBar_->setBackgroundColor(colors::tip);
  backupBar_->setTitleColor(colors::button);
  backupBar_->setFont(ui::systemFont(14));
  backupBar_->setHidden(true);
  updateBackupBar();
}

/// Shows only while photos wait for the user: the automatic backup needs no help.
void Timeline::updateBackupBar() {
  if (!backupBar_) return;
  const auto& filter = ZVPhotoFilterManager::sharedInstance();
  // While uploads run, the filter is always a few photos behind them.
  const bool mayShow = !isEditing() && ZVAlbumsManager::albumLibraryAccessible() &&
                       filter->cloudAssetFilterComplete() &&
                       !ZVImagePickerViewController::isBackupOn() &&
                       !ZVUploadManager::sharedInstance()->runningStatus();
  const qsizetype count = mayShow ? std::ssize(*ZVImagePickerViewController::notBackedUp()) : 0;
  if (count > 0) backupBar_->setTitle(QString("手机里有%1项未备份，去备份").arg(count));
  if (backupBar_->isHidden() == (count == 0)) return;
  backupBar_->setHidden(count == 0);
  collectionView()->addToInset({0, 0, 0, count == 0 ? -kBackupBarHeight : kBackupBarHeight});
}

void Timeline::viewDidLayoutSubviews() {
  PhotoGridViewController::viewDidLayoutSubviews();
  const double bottom = view()->height() - bottomGuideLength();
  backupBar_->setFrame({0, bottom - kBackupBarHeight, view()->width(), kBackupBarHeight});
}

void Timeline::setEditing(bool editing, bool animated, ui::Finished completion) {
  PhotoGridViewController::setEditing(editing, animated, std::move(completion));
  updateBackupBar();
}

// --- For other screens ---

ListSections Timeline::sectionObjectsForPoi(const QString& text) const {
  ListSections found;
  if (text.isEmpty()) return found;
  std::ranges::copy_if(sectionArray(), std::back_inserter(found), [&](const ListSection& section) {
    return !section.empty() &&
           PlaceCache::shared()->poiStringWithFile(*section[0].as<ZelvarFile>()).contains(text);
  });
  return found;
}

void Timeline::contentDidChange() {
  platform::NotificationCenter::shared()->post(kPhotoTimelineChangedNotification);
}

void Timeline::tabBarControllerDidAgainSelected() {
  scrollToTop();
}

void Timeline::showNewest() {
  startLoad(true);
  tabBarControllerDidAgainSelected();
}
