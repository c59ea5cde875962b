#include "app/shared/transfers/TaskListAutoBackupViewController.h"

#include <algorithm>
#include <iterator>

#include "app/common/NotificationNames.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/routes/BackupSettings.h"
#include "app/routes/Link.h"
#include "app/routes/Routes.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/services/backup/engine/ZVAlbumBackupManager.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/transfers/SectionHeader.h"
#include "app/shared/transfers/ZVTaskTableViewCell.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

using Page = TaskListAutoBackupViewController;
using platform::photos::Authorization;
using platform::photos::PhotoLibrary;

const std::string kBackupCell = "cell";

/// What the history knows of a photo or video, until the cloud has told more.
ZelvarFilePtr cloudFileOf(const ZVBackupAssetItem& item) {
  const auto file = std::make_shared<ZelvarFile>();
  file->setFid(item.fileId());
  file->setName(item.fileName());
  file->setSize(item.fileSize());
  file->setType(ZVFileUtils::isVideoFile(item.fileName()) ? ZelvarFile::video
                                                          : ZelvarFile::picture);
  return file;
}

/// Not before its upload when it has left the phone, or the app may not see the phone's photos.
bool canBeShown(const ZVBackupAssetItemPtr& item) {
  return !item->fileId().isEmpty() || transfers::onPhone(item->assetInfo());
}

QString whyHidden() {
  const bool isAllowed = PhotoLibrary::shared()->authorization() == Authorization::authorized;
  return isAllowed ? "照片已从手机中删除" : "没有访问照片的权限";
}

}  // namespace

void Page::viewDidLoad() {
  TablePage::viewDidLoad();
  navigationItem()->setRightItem(ui::BarItem::text("设置", weakly([this](ui::BarItem&) {
                                                     reportTouch(34015);
                                                     routes::open(*this, route::BackupSettings{});
                                                   })));
  tableView().setRowHeight(52);
  tableView().registerCell<ZVTaskTableViewCell>(kBackupCell);

  for (const QString& name :
       {ZVAlbumBackupStatusDidChangedNotification, ZVAlbumBackupDidStartedNotification,
        ZVAlbumBackupDidFinishedNotification, ZVAlbumBackupDidFailedNotification}) {
    observer_.observe(name, [this](const auto&) { plan("reload", 0, &Page::processLoadTask); });
  }
  observer_.observe(ZVAlbumBackupDidChangedNotification,
                    [this](const auto&) { plan("progress", 0.1, &Page::refreshRunningRow); });
}

void Page::viewWillAppear(bool) {
  processLoadTask();
  const auto fetched = platform::onMain(weakly([this](const QHash<QString, ZelvarFilePtr>& files) {
    cloudFiles_ = files;
    tableView().reload();
  }));
  base::shared<ZelvarSDK>()->fetchFileListRecursively(
      kPicturesAndVideos, [fetched](const ZelvarFileList& files, bool, bool finished, auto,
                                    const platform::Error& error) {
        if (!finished || error) return;
        QHash<QString, ZelvarFilePtr> byId;
        byId.reserve(files.size());
        for (const ZelvarFilePtr& file : files) byId.insert(file->fid(), file);
        fetched(byId);
      });
}

void Page::plan(const std::string& name, double seconds, void (Page::*step)()) {
  if (!calls_.isPlanned(name)) calls_.later(name, seconds, [this, step] { (this->*step)(); });
}

void Page::processLoadTask() {
  const auto& backup = ZVAlbumBackupManager::sharedInstance();
  const auto add = [this](const char* title, size_t count, const ZVBackupAssetItemList& items) {
    if (count > 0) sections_.push_back({QString("%1(%2)").arg(title).arg(count), items});
  };
  filtered_ = ZVAlbumBackupManager::enableAutoBackup() ? transfers::FilteredCounts::current()
                                                       : transfers::FilteredCounts();
  const ZVBackupAssetItemList open = backup->backupAssetItems() + backup->failedAssetItems();
  const ZVBackupAssetItemList done = backup->successAssetItems();
  sections_.clear();
  add("过滤照片", filtered_.total(), {ZVBackupAssetItemPtr()});
  add("进行中", open.size(), open);
  add("已完成", done.size(), done);
  tableView().reload();
  updateEmptyView();
}

void Page::updateEmptyView() {
  if (emptyView_) std::exchange(emptyView_, nullptr)->removeFromParent();
  if (!sections_.empty()) return;
  using Status = ZVAlbumBackupManager::Status;
  const Status status = ZVAlbumBackupManager::sharedInstance()->getStatus();
  const bool isDone = status == Status::backingUp || transfers::isBackupComplete();
  emptyView_ = tableView().add(ZVEmptyView::initWithEmptyText(
      isDone ? "自动备份完成" : "等待备份中...", ui::Image::named("img_logo.png")));
  const QRectF free = view()->bounds().marginsRemoved(tableView().inset());
  emptyView_->setFrame(QRectF(QPointF(), free.size()));
  emptyView_->setResizing(ui::kFills);
}

void Page::refreshRunningRow() {
  const int section = filtered_.total() > 0 ? 1 : 0;
  const auto cell =
      std::dynamic_pointer_cast<ZVTaskTableViewCell>(tableView().cellAt({section, 0}));
  if (cell) cell->updateTaskDetail();
}

int Page::numberOfRowsInSection(ui::TableView&, int section) {
  return static_cast<int>(sections_[section].items.size());
}

ui::CellPtr Page::cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) {
  const auto cell = table.dequeue<ZVTaskTableViewCell>(kBackupCell);
  const ZVBackupAssetItemPtr item = sections_[path.section].items.at(path.item);
  item ? cell->setBackupAssetItem(item, shownItemOf(*item)) : cell->showFilteredPhotos(filtered_);
  // Only a failed item shows the button.
  cell->accessoryButtonAction = [] { ZVAlbumBackupManager::sharedInstance()->restartBackup(); };
  return cell;
}

ui::ViewPtr Page::viewForHeaderInSection(ui::TableView&, int section) {
  return std::make_shared<transfers::SectionHeader>(sections_[section].header);
}

void Page::didTapRow(ui::IndexPath path) {
  if (path.section >= std::ssize(sections_)) return;
  const ZVBackupAssetItemList& items = sections_[path.section].items;
  const ZVBackupAssetItemPtr tapped = items.at(path.item);
  if (!tapped) return routes::open(*this, route::Link{"zelvar://backupfilter"});
  if (!canBeShown(tapped)) return ZVMessageTip::tip(whyHidden());
  currentPreviewItems_.clear();
  std::ranges::copy_if(items, std::back_inserter(currentPreviewItems_), canBeShown);
  const auto container = std::make_shared<ZVContainerViewController>();
  container->setDataSource(this);
  container->setCurrentPreviewItemIndex(static_cast<int>(currentPreviewItems_.indexOf(tapped)));
  container->setDefaultStyle(0);
  navigationController()->push(container, true);
}

int Page::numberOfItemsInContainerViewController(ZVContainerViewController&) {
  return static_cast<int>(currentPreviewItems_.size());
}

ListItem Page::previewItemAtIndexPath(ZVContainerViewController&, ui::IndexPath path) {
  const ZVBackupAssetItemPtr item = currentPreviewItems_.value(path.item);
  return item ? shownItemOf(*item) : ListItem();
}

ListItem Page::shownItemOf(const ZVBackupAssetItem& item) const {
  if (const ZVAssetInfoPtr asset = transfers::onPhone(item.assetInfo())) return asset;
  const ZelvarFilePtr file = cloudFiles_.value(item.fileId());
  return file ? file : cloudFileOf(item);
}
