#include "app/shared/transfers/TaskActions.h"

#include "app/common/LogModules.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/device/ZVUtil.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/routes/FolderChooser.h"
#include "app/routes/Routes.h"
#include "app/services/backup/engine/ZVAlbumBackupManager.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/download/ZVDownloadUtil.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/Log.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace transfers {
namespace {

using Status = ZVAlbumBackupManager::Status;

Status backupStatus() {
  return ZVAlbumBackupManager::enableAutoBackup()
             ? ZVAlbumBackupManager::sharedInstance()->getStatus()
             : Status::off;
}

void tellBoth(void (ZVTaskManager::*operation)()) {
  (*ZVUploadManager::sharedInstance().*operation)();
  (*ZVDownloadManager::sharedInstance().*operation)();
}

void restart(void (ZVTaskManager::*operation)()) {
  tellBoth(operation);
  if (CloudNetworkUtils::is3G()) tellBoth(&ZVTaskManager::confirmForceTranfer);
}

bool isUpload(const ZVTaskInfoPtr& task) {
  return dynamic_cast<const ZVUploadTaskInfo*>(task.get()) != nullptr;
}

ZVTaskManager& managerOf(const ZVTaskInfoPtr& task) {
  if (isUpload(task)) return *ZVUploadManager::sharedInstance();
  return *ZVDownloadManager::sharedInstance();
}

void startTask(const ZVTaskInfoPtr& task) {
  if (!isUpload(task) &&
      !ZVUtil::isFreeDiskSpaceEnough(ZVDownloadUtil::missingSize(*task->file()))) {
    return ZVMessageTip::warnning("设备存储空间不足，无法进行下载");
  }
  managerOf(task).startTaskConfirm(task);
}

bool lacksFolder(const ZVTaskInfoPtr& task) {
  const auto* const upload = dynamic_cast<const ZVUploadTaskInfo*>(task.get());
  return upload && upload->lacksFolder();
}

void chooseFolder(const ZVTaskInfoPtr& task, ui::ViewController& page) {
  const auto chosen = [task](const ZelvarDirPtr& dir) {
    ZVUploadManager::sharedInstance()->startInFolder(dir, task);
    if (CloudNetworkUtils::is3G()) ZVUploadManager::sharedInstance()->confirmForceTranfer();
  };
  routes::open(page, route::FolderChooser{.confirmTitle = "上传", .chosen = chosen});
}

void continueBackup() {
  if (backupStatus() == Status::paused)
    return ZVAlbumBackupManager::sharedInstance()->resumeBackup();
  if (backupStatus() == Status::finished &&
      !ZVAlbumBackupManager::sharedInstance()->failedAssetItems().isEmpty())
    ZVAlbumBackupManager::sharedInstance()->restartBackup();
}

}  // namespace

void startAll() {
  restart(&ZVTaskManager::restartAll);
  continueBackup();
}

void pauseAll() {
  tellBoth(&ZVTaskManager::pauseAll);
  if (backupStatus() == Status::waiting || backupStatus() == Status::backingUp)
    ZVAlbumBackupManager::sharedInstance()->pauseBackup();
}

void clearFinished() {
  tellBoth(&ZVTaskManager::cleanFinishTask);
}

void clearFailed() {
  tellBoth(&ZVTaskManager::cleanAllFailedTask);
  ZVAlbumBackupManager::sharedInstance()->cleanFailedAssetItems();
}

void retryFailed() {
  restart(&ZVTaskManager::restartAllFailedTask);
  ZVAlbumBackupManager::sharedInstance()->restartBackup();
}

void toggle(const ZVTaskInfoPtr& task, ui::ViewController& page) {
  const ZVTaskStatus status = task->status();
  if (status == ZVTaskStatus::finished || status == ZVTaskStatus::succeeded) return;
  if (lacksFolder(task)) return chooseFolder(task, page);
  if (task->isActive()) return managerOf(task).pauseTask(task);
  if (status == ZVTaskStatus::failed || CloudNetworkUtils::isNetworkEnable())
    return startTask(task);
  ZVMessageTip::tip(ZelvarErrorMessage::errorMessgeForCode(ZelvarErrorCode::noNetwork));
  managerOf(task).pauseTask(task);
}

void remove(const ZVTaskInfoPtr& task) {
  managerOf(task).removeTask(task);
}

void toggleBackup() {
  platform::logDebug(kModuleGalleryBackup, "didClickedAutoBackupStateButton");
  if (backupStatus() == Status::backingUp)
    return ZVAlbumBackupManager::sharedInstance()->pauseBackup();
  if (backupStatus() != Status::waiting) return continueBackup();
  if (const platform::Error error = ZVAlbumBackupManager::sharedInstance()->backupError())
    ZVMessageTip::error(error.text);
}

}  // namespace transfers
