#include "app/features/preview/ZVPreviewFileDownloadViewController.h"

#include "app/common/NotificationNames.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/device/ZVUtil.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/common/items/CloudItems.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/download/ZVDownloadUtil.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/model/ZelvarFile.h"

using ui::Image;

namespace {

void explainStop(const ZVTaskInfo& task) {
  if (!CloudNetworkUtils::isNetworkEnable()) {
    ZVMessageTip::tip(CloudNetworkUtils::noNetworkErrorDescription());
  } else if (CloudNetworkUtils::is3G() && !task.forceTransfer()) {
    ZVMessageTip::tip(CloudNetworkUtils::noWifiWarningDescription());
  } else if (task.status() == ZVTaskStatus::failed) {
    ZVMessageTip::error(task.showInfo());
  }
}

}  // namespace

bool ZVPreviewFileDownloadViewController::checkFreeSpace(const ZelvarFile& file) {
  if (ZVUtil::isFreeDiskSpaceEnough(ZVDownloadUtil::missingSize(file))) return true;
  ZVMessageTip::warnning("设备存储空间不足，无法进行下载");
  return false;
}

std::shared_ptr<LinearProgressView> ZVPreviewFileDownloadViewController::makeProgressBar() {
  auto bar = std::make_shared<LinearProgressView>();
  bar->setFrame({0, 0, 150, 18});
  bar->setBgImage(stretchableImageByCenter(Image::named("downloading_progress_bg")));
  bar->setPgressImage(stretchableImageByCenter(Image::named("downloading_progress_blue")));
  return bar;
}

void ZVPreviewFileDownloadViewController::viewDidLoad() {
  view()->setBackgroundColor({246, 249, 251});
  summary_->setFrame(view()->bounds());
  view()->add(summary_);
  summary_->button()->setTitle("继续下载");
  summary_->button()->onTap(weakly([this](ui::Control&) { checkIfFileNeedDownload(); }));
  buildProgressRow();
  observer_.observe(kCloudTaskProgressChangedNotification, [this](const auto& note) {
    const ZVTaskInfoPtr task = ownTask(note);
    if (task && task->isActive()) continueDownloadUI(task->progress());
  });
  observer_.observe(kCloudTaskStatusChangedNotification, [this](const auto& note) {
    if (const ZVTaskInfoPtr task = ownTask(note)) downloadStatusChange(*task);
  });
}

/// The bar lies in the middle of the row; the room of the pause button is left free before it too.
void ZVPreviewFileDownloadViewController::buildProgressRow() {
  const QRectF bar({44, 13}, progressView_->size());
  progressRow_->setFrame({0, 0, bar.right() + 44, 44});
  progressRow_->add(progressView_)->setFrame(bar);

  fileProgressLabel_ = progressView_->add(
      std::make_shared<ui::Label>(QString(), ui::systemFont(10), QColor(25, 32, 45, 128)));
  fileProgressLabel_->setAlignment(Qt::AlignHCenter);
  fileProgressLabel_->setFrame(progressView_->bounds());

  const auto pause = progressRow_->add(std::make_shared<ui::Button>(
      Image::named("downloading_ic_cancel"), weakly([this](ui::Control&) { pauseDownload(); })));
  pause->setImage(Image::named("downloading_ic_cancel_pressed"), ui::ButtonState::highlighted);
  pause->setFrame({bar.right(), 0, 44, 44});
  summary_->setAccessory(progressRow_);
}

void ZVPreviewFileDownloadViewController::setFile(const ZelvarFile& file, int64_t type) {
  int32_t flags = ZVDownloadTaskInfo::priority;
  if (type == 0 && isVideoFile(file)) flags |= ZVDownloadTaskInfo::saveToAlbum;
  downloadTask_ = std::make_shared<ZVDownloadTaskInfo>(copyOf(file), flags);
  downloadTask_->setDownloadType(type);
  view();  // observes from now on
  summary_->setFile(file);
  pauseDownloadUI();
}

void ZVPreviewFileDownloadViewController::startDownloadFile() {
  ZVDownloadManager::sharedInstance()->startTaskConfirm(downloadTask_);
}

void ZVPreviewFileDownloadViewController::checkIfFileNeedDownload() {
  if (!checkFreeSpace(*downloadTask_->file())) return pauseDownload();
  if (CloudNetworkUtils::isNetworkEnable()) return startDownloadFile();
  ZVMessageTip::error(ZelvarErrorMessage::errorMessgeForCode(ZelvarErrorCode::noNetwork));
  pauseDownload();
}

void ZVPreviewFileDownloadViewController::pauseDownload() {
  ZVDownloadManager::sharedInstance()->pauseTask(downloadTask_);
  pauseDownloadUI();
}

ZVTaskInfoPtr ZVPreviewFileDownloadViewController::ownTask(
    const platform::Notification& note) const {
  const auto task = std::dynamic_pointer_cast<ZVDownloadTaskInfo>(note.object.as<ZVTaskInfo>());
  return task && downloadTask_ && task->taskId() == downloadTask_->taskId() ? task : nullptr;
}

void ZVPreviewFileDownloadViewController::downloadStatusChange(const ZVTaskInfo& task) {
  switch (task.status()) {
    case ZVTaskStatus::finished:
      if (const auto delegate = std::exchange(delegate_, nullptr).lock()) {
        delegate->previewFileDownloadViewControllerDownloadComplete(*task.file());
      }
      return;
    case ZVTaskStatus::waiting:
    case ZVTaskStatus::paused:
    case ZVTaskStatus::failed:
      pauseDownloadUI();
      return explainStop(task);
    case ZVTaskStatus::running:
      return continueDownloadUI(task.progress());
    default:
      return;
  }
}

void ZVPreviewFileDownloadViewController::pauseDownloadUI() {
  const auto openType = ZVFileUtils::getFileOpenTypeByFileName(downloadTask_->file()->name());
  summary_->setHint(openType == ZVFileUtils::preview ? "" : FileSummaryView::kDownloadFirstHint);
  summary_->button()->setHidden(false);
  progressRow_->setHidden(true);
}

void ZVPreviewFileDownloadViewController::continueDownloadUI(double progress) {
  if (!std::isfinite(progress)) progress = 0;
  summary_->setHint({});
  summary_->button()->setHidden(true);
  progressRow_->setHidden(false);
  progressView_->setProgress(progress);
  fileProgressLabel_->setText(QString::asprintf("%.0f%%", progress * 100));
}
