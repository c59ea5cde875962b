#include "app/services/tasks/download/ZVDownloadManager.h"

#include "app/common/LogModules.h"
#include "app/common/device/ZVUtil.h"
#include "app/common/files/ZVFileManager.h"
#include "app/services/local/LocalMedia.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/tasks/download/ZVDownloadUtil.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/HttpClient.h"
#include "platform/photos/PhotoLibrary.h"
#include "sdk/transfer/download/DownloadErrors.h"

using platform::Error;

namespace {

constexpr double kRoomCheckSeconds = 30;

bool isNetError(const Error& error) {
  return error.code == platform::httpOffline || error.code == platform::httpConnectionLost;
}

bool isCancelError(const Error& error) {
  return error.code == platform::httpCancelled;
}

ZVDownloadTaskInfoPtr asDownload(const ZVTaskInfoPtr& task) {
  return std::dynamic_pointer_cast<ZVDownloadTaskInfo>(task);
}

/// The album, which gets a copy, may lie on another disk.
bool hasRoomFor(const ZVDownloadTaskInfo& task) {
  const ZelvarFilePtr file = task.file();
  if (ZVUtil::freeDiskSpace() < ZVDownloadUtil::missingSize(*file)) return false;
  return !task.hasFlag(ZVDownloadTaskInfo::saveToAlbum) ||
         platform::files::freeBytes(platform::photosFolder()).value_or(0) >= file->size();
}

/// In the user info of a finished task, until the album has its file.
const QString kIsMissingInAlbum = QStringLiteral("isMissingInAlbum");
/// Beside it, once the user has taken the task out of the list.
const QString kIsCleared = QStringLiteral("isCleared");

/// Of a task whose file the album has not taken. The app has a text for each.
int errorCodeFor(const Error& refusal) {
  constexpr int kNoPhotoAccess = 90000002;
  constexpr int kNotForAlbum = 90000003;
  if (refusal.code == platform::photos::kDiskFailed) return ZVDownloadUtil::kNoFreeSpace;
  return refusal.code == platform::photos::kNoAccess ? kNoPhotoAccess : kNotForAlbum;
}

bool isMedia(const ZVTaskInfo& task) {
  return albumTypeOf(task.fileName()) != ZVAssetInfo::Type::unknown;
}

bool isMissingInAlbum(const ZVTaskInfo& task) {
  return task.userInfo().contains(kIsMissingInAlbum);
}

bool isCleared(const ZVTaskInfo& task) {
  return task.userInfo().contains(kIsCleared);
}

void mark(ZVTaskInfo& task, const QString& key) {
  QVariantMap info = task.userInfo();
  info[key] = true;
  task.setUserInfo(info);
}

void albumIsDone(ZVTaskInfo& task) {
  QVariantMap info = task.userInfo();
  info.remove(kIsMissingInAlbum);
  info.remove(kIsCleared);
  task.setUserInfo(info);
}

}  // namespace

const std::shared_ptr<ZVDownloadManager>& ZVDownloadManager::sharedInstance() {
  return base::shared<ZVDownloadManager>();
}

/// Works on the queue of the transfers: between two small files nothing has to change threads.
ZVDownloadManager::ZVDownloadManager() : ZVTaskManager(ZVDownloadUtil::downloadQueue()) {}

QString ZVDownloadManager::taskDBName() const {
  return ZVFileManager::downloadTaskDBName();
}

void ZVDownloadManager::startTask(const ZVTaskInfoPtr& given) {
  if (!asDownload(given) || !given->file()) {
    return platform::logError(kModuleTask, "下载传入的文件异常!");
  }
  onQueue([this, given] {
    if (!openLists()) return;
    const bool isNew = !findTask(*given);
    if (isNew) appendTask(given);
    const ZVTaskInfoPtr task = internalTask(given);
    const auto download = asDownload(task);
    // What the user wants of a file that is queued already counts too.
    if (download) {
      download->setDownloadFlag(download->downloadFlag() | asDownload(given)->downloadFlag());
    }
    if (download && download->hasFlag(ZVDownloadTaskInfo::priority)) moveToFront(task);
    if (!runs_.contains(task->taskId())) task->setStatus(ZVTaskStatus::waiting);
    forgetHold(*task);
    saveDBTask(task);
    processNextTask();
    if (isNew) taskListChanged();
  });
}

void ZVDownloadManager::processNextTask() {
  const auto task = asDownload(firstAvaibleTask());
  setRunningStatus(task != nullptr);
  if (task && (runs_.isEmpty() || task->hasFlag(ZVDownloadTaskInfo::priority))) run(task);
}

void ZVDownloadManager::run(const ZVDownloadTaskInfoPtr& task) {
  const uint64_t number = runs_[task->taskId()] = ++lastRun_;
  const auto stands = [this, id = task->taskId(), number] { return runs_.value(id) == number; };
  ZVDownloadUtil::downloadFile(
      task->file(), task->downloadType(),
      guarded(stands, [task](uint64_t at, uint64_t total) { task->setProgressOffset(at, total); }),
      guarded(stands, [this, task](const QString&, const Error& error) { runEnded(task, error); }));
  // The rest has time while the file is on its way.
  task->setStatus(ZVTaskStatus::running);
  for (const ZVTaskInfoPtr& next : firstAvaibleTasks(ZVDownloadUtil::kLinksAhead)) {
    ZVDownloadUtil::prepareLink(next->file(), asDownload(next)->downloadType());
  }
}

void ZVDownloadManager::runEnded(const ZVDownloadTaskInfoPtr& task, const Error& error) {
  runs_.remove(task->taskId());
  if (!error) {
    // The next one starts first, so that the line does not wait for the records of this one.
    task->onlySetStatus(ZVTaskStatus::succeeded);
    processNextTask();
    return processTaskSuccess(task);
  }
  // A hotspot's page gives way in time; a file that is damaged at the service does not.
  const bool isHopeless = error.details.value(kOtherContentKey).toBool() && wasHeldLongest(*task);
  if (isCancelError(error)) {
    // Not by this manager, whose own cancels end the run first.
    platform::logInfo(kModuleTask, "任务被取消 taskID:" + task->taskId());
    task->setStatus(ZVTaskStatus::waiting);
  } else if ((isNetError(error) && !isHopeless) || !isTaskAvaible(task)) {
    platform::logInfo(kModuleTask, "网络无链接，任务变为等待中。taskID:" + task->taskId());
    task->setStatus(ZVTaskStatus::waiting);
    holdBack(*task);
  } else {
    platform::logError(
        kModuleDownload,
        QString("下载失败 fileName:%1, error:%2").arg(task->fileName(), platform::describe(error)));
    task->setErrorCode(error.code);
    task->setStatus(ZVTaskStatus::failed);
    retryWithRoom(task);
  }
  processNextTask();
}

/// Nothing tells when a full phone has room again.
void ZVDownloadManager::retryWithRoom(const ZVTaskInfoPtr& task) {
  if (task->errorCode() != ZVDownloadUtil::kNoFreeSpace) return;
  taskQueue().after(kRoomCheckSeconds, ofThisLogin([this, task] {
                      if (task->status() != ZVTaskStatus::failed || !findTask(*task)) return;
                      hasRoomFor(*asDownload(task)) ? startTask(task) : retryWithRoom(task);
                    }));
}

void ZVDownloadManager::processTaskSuccess(const ZVDownloadTaskInfoPtr& task) {
  const bool isForAlbum = task->hasFlag(ZVDownloadTaskInfo::saveToAlbum);
  if (isForAlbum && isMedia(*task)) mark(*task, kIsMissingInAlbum);
  finishTask(task);
  if (isForAlbum) trySaveToAlbum(task);
}

void ZVDownloadManager::trySaveToAlbum(const ZVTaskInfoPtr& task) {
  const auto hasCopy = [task] { return ZVLocalFileManager::hasLocalFile(*task->file()); };
  if (isMissingInAlbum(*task) && !hasCopy()) return fetchForAlbum(task);
  saveFileToPhotoAlbum(
      *task->file(), ofThisLogin([this, task, hasCopy](bool success, const Error& error) {
        if (!success) {
          platform::logError(
              kModuleDownload,
              QString("保存文件到系统相册失败! error:%1 %2").arg(error.code).arg(error.text));
        }
        if (!isMissingInAlbum(*task)) return;
        if (!success && !hasCopy()) return fetchForAlbum(task);
        albumIsDone(*task);
        if (!success) return albumRefused(task, error);
        if (isInFinishList(task)) return saveDBTask(task);
        if (!isListed(*task)) forgetTask(task);
        discardFiles({task});
      }));
}

/// The task has not done what the user asked for after all. Started again, it goes on with the copy
/// that is there.
void ZVDownloadManager::albumRefused(const ZVTaskInfoPtr& task, const Error& reason) {
  if (findTask(*task)) return;  // it has been asked for anew
  forgetTask(task);
  appendTask(task);
  task->setErrorCode(errorCodeFor(reason));
  task->setStatus(ZVTaskStatus::failed);
  saveDBTask(task);
  taskListChanged();
  retryWithRoom(task);
}

/// The copy is gone before the album has its file.
void ZVDownloadManager::fetchForAlbum(const ZVTaskInfoPtr& task) {
  albumIsDone(*task);
  startTask(task);
}

/// Goes on where a kill or a logout has come before the album, or before there was room.
void ZVDownloadManager::listsLoaded() {
  for (const ZVTaskInfoPtr& task : processList()) retryWithRoom(task);
  for (const ZVTaskInfoPtr& task : finishList()) {
    if (!isMissingInAlbum(*task)) continue;
    if (isCleared(*task)) takeOut(*task);
    trySaveToAlbum(task);
  }
}

void ZVDownloadManager::cancelProcessTask() {
  runs_.clear();
  ZVDownloadUtil::cancelAllFiles();
}

void ZVDownloadManager::cancelTask(const ZVTaskInfoPtr& task) {
  if (runs_.remove(task->taskId())) ZVDownloadUtil::cancel(*task->file());
}

void ZVDownloadManager::discardFiles(const ZVTaskInfoList& tasks) {
  // Files of the same content share one copy on the phone.
  QSet<QByteArray> needed;
  for (const ZVTaskInfoList& list : {processList(), finishList()}) {
    for (const ZVTaskInfoPtr& task : list) {
      if (const ZelvarFilePtr file = task->file()) needed.insert(file->sha());
    }
  }
  // Also while the album has yet to get it. The record stays too, since a kill may come first.
  ZVTaskInfoList forAlbum;
  std::ranges::copy_if(tasks, std::back_inserter(forAlbum), [](const ZVTaskInfoPtr& task) {
    return task->file() && isMissingInAlbum(*task);
  });
  for (const ZVTaskInfoPtr& task : forAlbum) {
    needed.insert(task->file()->sha());
    mark(*task, kIsCleared);
  }
  if (!forAlbum.empty()) saveDBTasks(forAlbum);
  for (const ZVTaskInfoPtr& task : tasks) {
    const ZelvarFilePtr file = task->file();
    if (!file || needed.contains(file->sha())) continue;
    ZVLocalFileManager::deleteTempFile(*file);
    ZVLocalFileManager::deleteLocalFile(*file);
  }
}
