// The list and the selection. The bars, the upload and the preview are in
// ZVImagePickerViewControllerUpload.cpp.

#include "app/shared/picker/ZVImagePickerViewController.h"

#include "app/common/NotificationNames.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/services/backup/filter/ZVPhotoFilterManager.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shared/picker/UnusableAssets.h"
#include "app/shared/picker/UploadAlbumAuthorizationViewController.h"
#include "app/shared/picker/ZVUploadThumbCell.h"
#include "app/shared/views/bars/ZVCustomNavigationBar.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationController.h"

using Picker = ZVImagePickerViewController;
using Reason = UnusableAssets::Reason;

namespace {

constexpr int64_t kBackupPhotosBit = 1;
constexpr double kEmptyViewRise = 64;

ZVAssetsGroupInfo::Records filterResult(ZVAssetInfoList ZVPhotoFilterManager::Result::*list) {
  const auto result = ZVPhotoFilterManager::sharedInstance()->result();
  return {result, &(*result.*list)};
}

/// Asks the library again, and tells the user why the asset cannot be used.
bool checkUsable(const ZVAssetInfo& asset, const QString& onlyInCloud, const QString& damaged) {
  asset.refreshAssetInfo();
  const Reason reason = UnusableAssets::reasonFor(asset);
  if (reason != Reason::none)
    ZVMessageTip::error(reason == Reason::damaged ? damaged : onlyInCloud);
  return reason == Reason::none;
}

}  // namespace

std::shared_ptr<ui::NavigationController> Picker::inNavigation(Options options) {
  return std::make_shared<ui::NavigationController>(std::make_shared<Picker>(std::move(options)),
                                                    std::make_shared<ZVCustomNavigationBar>());
}

ui::PagePtr Picker::viewControllerWithUserInfos(const QVariantMap&) {
  return std::make_shared<Picker>(Options{});
}

Picker::ZVImagePickerViewController(Options options) : options_(std::move(options)) {
  selectedUseCheckButton = true;
  shouldUseSlideSelect = true;
  topEmptySectionCount = 1;
  setHidesBottomBarWhenPushed(true);
  setTitle(options_.title);
}

bool Picker::isBackupOn() {
  return (CloudSettingManager::sharedManager()->backupAssetType() & kBackupPhotosBit) != 0;
}

ZVAssetsGroupInfo::Records Picker::notBackedUp() {
  const auto records = filterResult(&ZVPhotoFilterManager::Result::unbackupAssetInfos);
  QSet<QString> coming;
  for (const ZVTaskInfoPtr& task : ZVUploadManager::sharedInstance()->processList()) {
    const auto upload = std::dynamic_pointer_cast<ZVUploadTaskInfo>(task);
    if (!upload || upload->uploadChannel() == ZVUploadChannel::shareAlbum) continue;
    if (const auto asset = upload->assetInfo()) coming.insert(asset->localID());
  }
  if (coming.isEmpty()) return records;
  ZVAssetInfoList left;
  std::ranges::copy_if(*records, std::back_inserter(left), [&](const ZVAssetInfoPtr& asset) {
    return !coming.contains(asset->localID());
  });
  return std::make_shared<const ZVAssetInfoList>(std::move(left));
}

void Picker::viewDidLoad() {
  ZVCollectionViewController::viewDidLoad();
  for (const QString& name :
       {kZVLoadPhotoAssetsFinishNotification, kZVPhotoFilterCloudFinishNotification}) {
    observer_.observe(name, [this](const auto&) { loadData(); });
  }
  // Another phone of the user may have backed up the same photos meanwhile.
  ZVPhotoFilterManager::sharedInstance()->doRefreshCloudAlbum();
  navigationItem()->setBackTitle("");
  navigationItem()->setRightItem(
      ui::BarItem::text("取消", weakly([this](ui::BarItem&) { close(); })));
  if (options_.passBackedupFile) {
    selectAllButton_ =
        checkedAllBarButtonItemWithTaget(weakly([this](ui::BarItem&) { selectAllAction(); }));
    navigationItem()->setLeftItem(selectAllButton_);
  }
  restoreLastDestination();
  setupBars();
  setEditing(true);
  loadData();
}

void Picker::viewWillAppear(bool animated) {
  ZVCollectionViewController::viewWillAppear(animated);
  reportTouch(34018);
  thumbReloadSelectedStyleAnimated(false);
}

void Picker::viewDidAppear(bool animated) {
  ZVCollectionViewController::viewDidAppear(animated);
  if (options_.passBackedupFile && isBackupOn()) close();
}

/// The base leaves edit mode when a link opens a page.
void Picker::setEditing(bool, bool animated, ui::Finished completion) {
  ZVCollectionViewController::setEditing(true, animated, std::move(completion));
}

// --- The list ---

void Picker::loadData() {
  checkAuthorization();
  reloadCloudMarks();
  if (options_.passBackedupFile) return showAssets(notBackedUp());
  if (options_.selectedGroup) return showAssets(options_.selectedGroup->photoAssets());
  const auto& scanner = ZVAlbumsManager::sharedInstance();
  if (const ZVAssetsGroupInfoList groups = scanner->groups(); !groups.empty()) {
    showAssets(groups.front()->photoAssets());
  } else if (scanner->albumsStatus() == ZVAlbumsManager::Status::complete) {
    showAssets(std::make_shared<const ZVAssetInfoList>());
  }
}

/// Lists of records never change, so the same list needs no grouping.
void Picker::showAssets(ZVAssetsGroupInfo::Records assets) {
  if (std::exchange(allPhotos_, assets) == assets) return;
  const auto show = weakly([this, assets](ListSections& sections, const QStringList& titles) {
    if (assets == allPhotos_) showDays(std::move(sections), titles);
  });
  platform::Queue::global().async([assets, show, filter = options_.filter] {
    const auto days = ZVAlbumFileListHandleForIPhone(*assets, filter).fileList();
    const auto sections = std::make_shared<ListSections>();
    for (const ZVAssetInfoList& day : days.sections) sections->emplace_back(day.begin(), day.end());
    base::postToMain([show, sections, titles = days.titles] { show(*sections, titles); });
  });
}

void Picker::showDays(ListSections sections, const QStringList& titles) {
  ItemSet gone = selectedSet();
  for (const ListSection& day : sections) {
    if (!gone.isEmpty()) gone.removeAll(day);
  }
  selectedSet().removeAll(gone.items());
  editSections([&](ListSections& shown) { shown = std::move(sections); });
  setHeadersArray({titles.begin(), titles.end()});
  updateEmptyView();
  reloadThumbData();
  updateBeginUploadButtonTitle();
}

void Picker::reloadCloudMarks() {
  if (options_.hideCloudIcon) return;
  const auto inCloud = filterResult(&ZVPhotoFilterManager::Result::inCloudAssetInfos);
  const auto known = std::exchange(backupAssetInfos_, inCloud);
  if (known && *known == *inCloud) return;
  backupAssetInfoSet_.clear();
  for (const ZVAssetInfoPtr& asset : *inCloud) backupAssetInfoSet_.insert(asset.get());
  // Not by a reload, which would decode the visible thumbnails again at each upload.
  for (const ui::ViewPtr& child : collectionView()->children()) {
    if (auto* const cell = dynamic_cast<ZVUploadThumbCell*>(child.get())) {
      cell->setBackup(backupAssetInfoSet_.contains(cell->currentCellItem().model()));
    }
  }
}

void Picker::updateEmptyView() {
  if (emptyView_) std::exchange(emptyView_, nullptr)->removeFromParent();
  if (hasData()) return;
  emptyView_ = collectionView()->add(
      ZVEmptyView::initWithEmptyImage(ui::Image::named("upload_logo.png"), "相册为空", {}));
  emptyView_->setCenter({view()->width() / 2, view()->height() / 2 - kEmptyViewRise});
}

void Picker::checkAuthorization() {
  if (ZVAlbumsManager::albumLibraryAccessible() || authorizationViewController_) return;
  authorizationViewController_ = UploadAlbumAuthorizationViewController::showOver(*this);
}

ListViewClass Picker::cellClass() const {
  return ListViewClass::of<ZVUploadThumbCell>();
}

std::shared_ptr<ZVCollectionViewFlowLayout> Picker::makeLayout() const {
  const auto layout = ZVCollectionViewController::makeLayout();
  layout->setSectionInset(layout->sectionInset() + QMarginsF(0, 0, 0, 10));
  return layout;
}

ui::CellPtr Picker::cellForItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) {
  const auto cell = std::static_pointer_cast<ZVUploadThumbCell>(
      ZVCollectionViewController::cellForItemAtIndexPath(list, path));
  cell->setBackup(backupAssetInfoSet_.contains(cell->currentCellItem().model()));
  return cell;
}

// --- The selection ---

ZVAssetInfoList Picker::selectedAssets() {
  ZVAssetInfoList assets;
  for (const ListItem& item : selectedSet().items()) assets.push_back(item.as<ZVAssetInfo>());
  return assets;
}

bool Picker::hasSelectedVideo() {
  return std::ranges::any_of(selectedAssets(), [](const ZVAssetInfoPtr& asset) {
    return asset->type() == ZVAssetInfo::Type::video;
  });
}

void Picker::thumbReloadSelectedStyleAnimated(bool animated) {
  ZVCollectionViewController::thumbReloadSelectedStyleAnimated(animated);
  if (isViewLoaded()) updateBeginUploadButtonTitle();
}

void Picker::thumbSelectItemWithIndexPath(ui::IndexPath path) {
  const auto asset = itemAt(path).as<ZVAssetInfo>();
  if (!asset) return;
  // What has become unreadable since it was chosen can still be taken out.
  if (selectedSet().contains(asset) ||
      checkUsable(*asset, "该图片尚未从iCloud下载\n请在系统相册中下载到本地后重新尝试",
                  "该图片已损坏，无法备份该照片")) {
    ZVCollectionViewController::thumbSelectItemWithIndexPath(path);
  }
}

void Picker::didSelectItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) {
  const auto asset = itemAt(path).as<ZVAssetInfo>();
  if (asset && checkUsable(*asset, "该图片尚未从iCloud下载，请在系统相册中下载到本地后重新尝试",
                           "该图片已损坏，无法预览")) {
    ZVCollectionViewController::didSelectItemAtIndexPath(list, path);
  }
}

void Picker::didSelectedWithSectionIndex(ZVCollectionResuableHeaderView& header, int section,
                                         bool isSelected) {
  ZVCollectionViewController::didSelectedWithSectionIndex(header, section, isSelected);
  if (!isSelected || !itemAt({section, 0})) return;
  ZVMessageTip::loading("加载图片数据中");
  const auto checked =
      platform::onMain(weakly([this](const UnusableAssets& unusable) { deselect(unusable); }));
  platform::Queue::global().async([day = sectionArray()[section], checked] {
    for (const ListItem& item : day) item.as<ZVAssetInfo>()->refreshAssetInfo();
    const auto unusable = UnusableAssets::among(day);
    ZVMessageTip::hide(true);
    checked(unusable);
  });
}

void Picker::sliderMutableSelectDidReloadData() {
  deselect(UnusableAssets::among(selectedSet().items()));
}

void Picker::deselect(const UnusableAssets& unusable) {
  selectedSet().removeAll(unusable.items);
  if (!unusable.items.empty()) ZVMessageTip::error(unusable.message);
  thumbReloadSelectedStyleAnimated(false);
}

void Picker::selectAllAction() {
  if (selectedSet().size() == itemCount()) {
    selectedSet().clear();
  } else {
    selectedSet().addAll(itemArray());
  }
  thumbReloadSelectedStyleAnimated(false);
}

void Picker::tellDelegate() {
  if (const auto delegate = options_.delegate.lock()) {
    delegate->didSelectedWithAllSeletcedInfos(selectedAssets(), needCompress());
  }
}
