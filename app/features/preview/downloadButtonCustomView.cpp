#include "app/features/preview/downloadButtonCustomView.h"

#include "app/common/NotificationNames.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/records/ZVDownloadTaskInfo.h"
#include "platform/ui/view/Screen.h"

downloadButtonCustomView::downloadButtonCustomView(const QRectF& frame)
    : View(frame),
      downloadButton_(add(std::make_shared<ui::Button>())),
      progressView_(add(std::make_shared<CircleProgressView>(QRectF(0, 0, 27, 27)))) {
  downloadButton_->setFrame(bounds());
  downloadButton_->setHitInsets({-10, -10, -10, -10});
  downloadButton_->onTap(weakly([this](ui::Control&) { buttonPressedAction(); }));
  progressView_->setCenter(bounds().center());
  progressView_->setStrokeWidth(1 + ui::Screen::main().pixel());
  progressView_->setStrokeColor({55, 149, 245});
  progressView_->setTrackColor(Qt::transparent);
  progressView_->setTakesTouches(false);
  updateState();

  calls_.later("load", 0.5, [this] { loadTask(); });
  for (const QString& name :
       {kCloudTaskStatusChangedNotification, kCloudTaskProgressChangedNotification}) {
    observer_.observe(name, [this](const platform::Notification& note) {
      const auto task = note.object.as<ZVTaskInfo>();
      if (!isOfCurrentFile(task)) return;
      taskInfo_ = task;
      updateState();
    });
  }
}

bool downloadButtonCustomView::isOfCurrentFile(const ZVTaskInfoPtr& task) const {
  const auto viewer = currentVC_.lock();
  const auto file = viewer ? viewer->previewItem().as<ZelvarFile>() : nullptr;
  if (!file || !std::dynamic_pointer_cast<ZVDownloadTaskInfo>(task) || !task->file()) return false;
  return task->file()->fid() == file->fid();
}

void downloadButtonCustomView::loadTask() {
  const ZVTaskInfoList tasks = ZVDownloadManager::sharedInstance()->processList();
  const auto found = std::ranges::find_if(tasks, [&](auto& task) { return isOfCurrentFile(task); });
  taskInfo_ = found == tasks.end() ? nullptr : *found;
  updateState();
}

void downloadButtonCustomView::showIcon(const char* name, bool isTemplate) {
  downloadButton_->setImage(ui::Image::named(name));
  downloadButton_->imageView()->setTemplate(isTemplate);
}

void downloadButtonCustomView::updateState() {
  if (!taskInfo_) {
    progressView_->setHidden(true);
    return showIcon("bottombar_ic_download", true);
  }
  const bool isWhite = tintColor() == Qt::white;
  switch (const ZVTaskStatus status = taskInfo_->status()) {
    case ZVTaskStatus::waiting:
      return showIcon("navbar_ic_pause", true);
    case ZVTaskStatus::running:
    case ZVTaskStatus::paused:
      progressView_->setHidden(false);
      progressView_->setProgress(taskInfo_->progress());
      return showIcon(status == ZVTaskStatus::running ? "navbar_ic_pause" : "navbar_ic_play", true);
    case ZVTaskStatus::failed:
      progressView_->setHidden(true);
      return showIcon(isWhite ? "ic_download_white_failed" : "ic_download_bule_failed", false);
    case ZVTaskStatus::finished:
      taskInfo_ = nullptr;
      progressView_->setHidden(true);
      return showIcon(isWhite ? "ic_download_white_succes" : "ic_download_bule_success", false);
    default:
      return;
  }
}

void downloadButtonCustomView::buttonPressedAction() {
  if (isOfCurrentFile(taskInfo_) && taskInfo_->status() == ZVTaskStatus::running) {
    return ZVDownloadManager::sharedInstance()->pauseTask(taskInfo_);
  }
  if (const auto action = action_) action();
}
