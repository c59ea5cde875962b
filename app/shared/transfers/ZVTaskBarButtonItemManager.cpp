#include "app/shared/transfers/ZVTaskBarButtonItemManager.h"

#include "app/common/NotificationNames.h"
#include "app/services/backup/engine/ZVAlbumBackupManager.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shared/transfers/ZVTaskTableViewController.h"
#include "base/Process.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TabBarController.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Window.h"

namespace {

using Status = ZVTaskBarButtonItem::Status;

constexpr double kSide = 36;
constexpr double kBadgeSide = 14;

void taskItemAction(ui::Control& button) {
  ui::ViewController* page = button.window()->rootController().get();
  if (auto* const tabs = dynamic_cast<ui::TabBarController*>(page)) page = tabs->selectedPage();
  if (auto* const stack = dynamic_cast<ui::NavigationController*>(page)) {
    stack->push(std::make_shared<ZVTaskTableViewController>(), true);
  }
}

}  // namespace

ZVTaskBarButtonItem::ZVTaskBarButtonItem()
    : countLabel_(add(std::make_shared<ui::Label>(QString(), ui::systemFont(10), Qt::white))),
      warningIcon_(
          add(std::make_shared<ui::ImageView>(ui::Image::named("navbar_ic_upload_fail")))) {
  setFrame(QRectF(0, 0, kSide, kSide));
  setDimsWhenPressed(false);
  countLabel_->setAlignment(Qt::AlignCenter);
  countLabel_->setBackgroundColor(Qt::red);
  countLabel_->setCornerRadius(kBadgeSide / 2);
  countLabel_->setClips(true);
  const QSizeF icon = warningIcon_->image().size();
  warningIcon_->setFrame(QRectF(QPointF(kSide - icon.width(), 2), icon));
}

void ZVTaskBarButtonItem::setTaskStatus(Status status, qsizetype count) {
  setImage(ui::Image::named(status == Status::running ? "navbar_ic_upload_uploading"
                                                      : "navbar_ic_upload_default"));
  warningIcon_->setHidden(status != Status::failed);
  countLabel_->setHidden(count <= 0);
  countLabel_->setText(QString::number(count));
  const double width = std::max(countLabel_->sizeThatFits({}).width() + 8, kBadgeSide);
  countLabel_->setFrame(QRectF(kSide - width, 0, width, kBadgeSide));
}

const std::shared_ptr<ZVTaskBarButtonItemManager>& ZVTaskBarButtonItemManager::instance() {
  return base::shared<ZVTaskBarButtonItemManager>();
}

ZVTaskBarButtonItemManager::ZVTaskBarButtonItemManager()
    : recompute_(platform::Queue("TaskButtonQueue"), platform::MergingTrigger::Merge::add,
                 [](uint64_t) { fetchCounts(); }) {
  for (const QString& name :
       {kCloudTaskStatusChangedNotification, kCloudTaskListChangedNotification,
        ZVAlbumBackupStatusDidChangedNotification, ZVAlbumBackupDidStartedNotification,
        ZVAlbumBackupDidFinishedNotification, ZVAlbumBackupDidFailedNotification}) {
    observer_.observe(name, [this](const platform::Notification&) { recompute_.merge(); });
  }
}

std::shared_ptr<ui::BarItem> ZVTaskBarButtonItemManager::taskBarButtonItem() {
  const auto button = std::make_shared<ZVTaskBarButtonItem>();
  button->setTaskStatus(status_, count_);
  button->onTap(taskItemAction);
  std::erase_if(buttons_, [](const auto& weak) { return weak.expired(); });
  buttons_.push_back(button);
  recompute_.merge();
  return ui::BarItem::custom(button);
}

std::shared_ptr<ZVTaskBarButtonItem> ZVTaskBarButtonItemManager::currentShowBarButtonItem() const {
  for (const auto& weak : buttons_) {
    if (const auto button = weak.lock(); button && button->window()) return button;
  }
  return nullptr;
}

void ZVTaskBarButtonItemManager::fetchCounts() {
  Counts counts;
  const std::shared_ptr<ZVTaskManager> managers[] = {ZVUploadManager::sharedInstance(),
                                                     ZVDownloadManager::sharedInstance()};
  for (const auto& manager : managers) {
    for (const ZVTaskInfoPtr& task : manager->processList()) {
      task->status() == ZVTaskStatus::failed ? void(counts.hasFailed = true) : void(++counts.open);
    }
  }
  platform::Queue::main().async([counts] { instance()->processButtonItem(counts); });
}

void ZVTaskBarButtonItemManager::processButtonItem(Counts tasks) {
  using Backup = ZVAlbumBackupManager;
  const auto& backup = Backup::sharedInstance();
  const bool backupHasFailed = Backup::enableAutoBackup() && !backup->failedAssetItems().isEmpty();
  const bool backupIsBusy = backup->getStatus() == Backup::Status::waiting ||
                            backup->getStatus() == Backup::Status::backingUp;
  const qsizetype total =
      tasks.open + (Backup::enableAutoBackup() ? backup->backupAssetItems().size() : 0);
  const bool showsFailure = backupHasFailed || (tasks.hasFailed && total == 0);
  status_ = showsFailure                ? Status::failed
            : total > 0 || backupIsBusy ? Status::running
                                        : Status::idle;
  count_ = showsFailure ? 0 : total;
  for (const auto& weak : buttons_) {
    if (const auto button = weak.lock()) button->setTaskStatus(status_, count_);
  }
}
