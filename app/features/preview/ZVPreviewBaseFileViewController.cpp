#include "app/features/preview/ZVPreviewBaseFileViewController.h"

#include "app/common/NotificationNames.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/features/preview/FileChanges.h"
#include "app/services/account/reports/ZVUserOperateNotifyUtils.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/files/Files.h"

bool ZVPreviewBaseFileViewController::isFileNeedDownload(const ZelvarFile& file) {
  return !ZVLocalFileManager::hasLocalFile(file) && !ZVLocalFileManager::hasTempFile(file) &&
         !ZVDownloadManager::sharedInstance()->containProcessTask(file);
}

void ZVPreviewBaseFileViewController::viewDidLoad() {
  observer_.observe(kFileStatusChangedNotification,
                    [this](const auto& note) { fileStatusChange(note); });
  observer_.observe(kCloudNetworkStatusChange, [this](const auto&) { loadAgain(); });
}

void ZVPreviewBaseFileViewController::setPreviewItem(const ListItem& item) {
  clean();
  ZVPreviewBaseViewController::setPreviewItem(item);
  currentFile_ = item.as<ZelvarFile>();
  if (!currentFile_) return;
  setTitle(currentFile_->name());
  setUpBars();
  if (showsEmptyView()) return;
  if (shouldAutoDownload() && !ZVLocalFileManager::hasLocalFile(*currentFile_)) {
    return showDownloadViewController();
  }
  showContent();
}

void ZVPreviewBaseFileViewController::clean() {
  currentFile_ = nullptr;
  ++fileNumber_;
  onceCurrent_ = nullptr;
  isFileMoved_ = false;
  owesPreviewReport_ = false;
  hideDownloadView();
  hideUnreadable();
}

void ZVPreviewBaseFileViewController::showContent() {
  owesPreviewReport_ = isPreviewNeedNotifyServer();
  reloadContentView();
}

/// A neighbour that only peeks in during a drag has not been looked at.
void ZVPreviewBaseFileViewController::willDisplay() {
  if (const base::Block block = std::exchange(onceCurrent_, nullptr)) block();
  if (!std::exchange(owesPreviewReport_, false)) return;
  reportOperation(ZVUserOperateNotifyUtils::previewed);
}

void ZVPreviewBaseFileViewController::onceCurrent(base::Block block) {
  if (isCurrentPage() || !container()) return block();
  onceCurrent_ = std::move(block);
}

void ZVPreviewBaseFileViewController::reportOperation(int type) {
  ZVUserOperateNotifyUtils::notifyOperateWithFiles({currentFile_}, type);
}

bool ZVPreviewBaseFileViewController::isCurrentPage() const {
  return container() && container()->currentPreviewViewController() == this;
}

void ZVPreviewBaseFileViewController::fileStatusChange(const platform::Notification& note) {
  const QString name = currentFile_ ? preview::newNameIn(note, *currentFile_) : QString();
  if (name.isNull()) return;
  currentFile_->setName(name);
  setTitleAndParentTitle(name);
}

// --- Content that cannot be shown ---

QString ZVPreviewBaseFileViewController::localPathOrComplain() const {
  const QString path = ZVLocalFileManager::localFilePathWithExtention(*currentFile_);
  if (platform::files::exists(path)) return path;
  ZVMessageTip::error("文件不存在!");
  return {};
}

void ZVPreviewBaseFileViewController::showUnreadable(const QString& detail) {
  if (unreadableView_) return;
  isUnreachable_ = !CloudNetworkUtils::isNetworkEnable();
  unreadableView_ = view()->add(
      ZVEmptyView::initWithEmptyImage(ui::Image::named("img_empty_doc"), "无法预览此文件", detail));
  unreadableView_->setTakesTouches(true);
  unreadableView_->setFrame(view()->bounds());
  unreadableView_->setResizing(ui::kFills);
}

void ZVPreviewBaseFileViewController::hideUnreadable() {
  isUnreachable_ = false;
  if (unreadableView_) std::exchange(unreadableView_, nullptr)->removeFromParent();
}

void ZVPreviewBaseFileViewController::loadAgain() {
  if (!currentFile_ || showsEmptyView() || showsDownloadPage()) return;
  if (!lacksNetwork() || !CloudNetworkUtils::isNetworkEnable()) return;
  hideUnreadable();
  reloadContentView();
}

// --- Downloading ---

void ZVPreviewBaseFileViewController::containerDownloadAction() {
  if (!currentFile_) return;
  if (ZVLocalFileManager::hasLocalFile(*currentFile_)) {
    return ZVMessageTip::success("文件本地已存在");
  }
  if (!CloudNetworkUtils::isNetworkEnable()) {
    return ZVMessageTip::error(CloudNetworkUtils::noNetworkErrorDescription());
  }
  if (!ZVPreviewFileDownloadViewController::checkFreeSpace(*currentFile_)) return;
  showDownloadViewController();
}

void ZVPreviewBaseFileViewController::showDownloadViewController() {
  hideDownloadView();
  downloadViewController_ = std::make_shared<ZVPreviewFileDownloadViewController>(this);
  downloadViewController_->setFile(*currentFile_, 0);
  addFillingChild(downloadViewController_);
  onceCurrent([this] {
    if (!downloadViewController_) return;  // the file came by a download begun elsewhere
    reportOperation(ZVUserOperateNotifyUtils::downloaded);
    downloadViewController_->startDownloadFile();
  });
}

void ZVPreviewBaseFileViewController::addFillingChild(const ui::PagePtr& child) {
  addChild(child);
  child->view()->setFrame(view()->bounds());
  child->view()->setResizing(ui::kFills);
  view()->add(child->view());
}

void ZVPreviewBaseFileViewController::hideDownloadView() {
  if (const auto page = std::exchange(downloadViewController_, nullptr)) page->removeFromParent();
}

/// Another viewer may take the file now, so the container chooses again: unless the file has left
/// its list, or the user is dragging this page in or out.
void ZVPreviewBaseFileViewController::previewFileDownloadViewControllerDownloadComplete(
    const ZelvarFile& file) {
  hideDownloadView();
  currentFile_->setSha(file.sha());
  currentFile_->setSize(file.size());
  if (isFileMoved_ || !isCurrentPage()) return showContent();
  container()->reloadData();
}
