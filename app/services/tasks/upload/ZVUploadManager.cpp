#include "app/services/tasks/upload/ZVUploadManager.h"

#include <QDir>
#include <QFileInfo>

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/files/Coding.h"
#include "app/common/files/ZVFileManager.h"
#include "app/common/items/CloudItems.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/account/reports/ZVBackupSizeManager.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/tasks/compress/ZVCompressManager.h"
#include "app/services/tasks/upload/UploadRun.h"
#include "base/Clock.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/photos/PhotoLibrary.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "sdk/patch/runtime/Stubs.h"
#include "sdk/transfer/download/DownloadCache.h"

using platform::Error;
using platform::photos::AssetPtr;
using platform::photos::PhotoLibrary;

namespace {

constexpr double kRefreshPauseSeconds = 1;
/// While a file of at most this size is sent, the service is asked about the next ones. With a
/// larger one there is too much time for the user to think again.
constexpr uint64_t kMostSentMeanwhile = 256 << 10;

ZVUploadTaskInfoPtr asUpload(const ZVTaskInfoPtr& task) {
  return std::dynamic_pointer_cast<ZVUploadTaskInfo>(task);
}

/// One record for each asset; `address` says where it goes.
ZVTaskInfoList tasksOf(const ZVAssetInfoList& assets, bool force, ZVUploadQuality quality,
                       const std::function<void(ZVUploadTaskInfo&)>& address) {
  ZVTaskInfoList tasks;
  for (const ZVAssetInfoPtr& asset : assets) {
    if (!asset) continue;
    const auto task = std::make_shared<ZVUploadTaskInfo>();
    task->setAssetInfo(asset);
    task->setAssetId(asset->localID());
    task->setForceTransfer(force);
    if (quality == ZVUploadQuality::compressed && asset->phasset() &&
        asset->type() == ZVAssetInfo::Type::video) {
      task->setUploadQuality(quality);
      task->setCompressStatus(ZVCompressStatus::needed);
    }
    address(*task);
    tasks.push_back(task);
  }
  return tasks;
}

QString pathOfDir(const QByteArray& dirkey) {
  ZelvarDir dir;
  dir.setDirkey(dirkey);
  return fullPath(dir);
}

/// A photo or video that was saved anew since it was queued is another asset: null until the
/// library has it. Nullopt when it is still the same, or gone.
std::optional<AssetPtr> editedAsset(const ZVUploadTaskInfo& task) {
  if (task.assetId().isEmpty()) return std::nullopt;
  const auto current = PhotoLibrary::shared()->assetAt(ZVCompressManager::sourceOf(task));
  const bool isSame = current && *current && (*current)->localIdentifier == task.assetId();
  return isSame ? std::nullopt : current;
}

/// Null when the photo or video lies where it was queued from, or nowhere.
AssetPtr movedAsset(const ZVUploadTaskInfo& task) {
  if (task.assetId().isEmpty()) return nullptr;
  return PhotoLibrary::shared()->movedAsset(task.assetId(), ZVCompressManager::sourceOf(task));
}

/// False when there is nothing to change.
bool followAsset(ZVUploadTaskInfo& task) {
  const AssetPtr edited = editedAsset(task).value_or(nullptr);
  const AssetPtr current = edited ? edited : movedAsset(task);
  if (!current) return false;
  ZVUploadManager::removeHighVideoWith(task);
  if (edited) task.setUserInfo({});  // how the earlier content was compressed
  const ZVAssetInfoPtr asset = ZVAssetInfo::assetInfoWithPHAsset(current);
  task.setAssetInfo(asset);
  task.setAssetId(current->localIdentifier);
  task.setFileName(asset->filename());
  task.setUrl(asset->url());
  task.setFile(nullptr);
  return true;
}

/// The copy of another app's file becomes the download of the cloud file: it still opens at once,
/// and goes with the cache when the user clears that.
void keepAsDownload(const ZVUploadTaskInfo& task) {
  if (!task.assetId().isEmpty()) return;  // the user's own photo
  const QString path = task.url().path();
  if (!path.startsWith(ZVFileManager::openInCacheDir() + '/')) return;
  if (DownloadKeyCache::sharedInstance().cacheFile(path, downloadKey(*task.file()))) {
    ZVFileManager::removeOpenInCopy(path);  // its folder
  }
}

void moveTo(const ZelvarDir& dir, ZVUploadTaskInfo& task) {
  task.setUploadChannel(ZVUploadChannel::directory);
  task.assetId().isEmpty() ? task.setDirKey(dir.dirkey()) : task.setPdirKey(dir.dirkey());
  task.setDirPath({});
  if (!task.file()) return;
  const ZelvarFilePtr file = copyOf(*task.file());
  file->setPdirkey(dir.dirkey());
  task.setFile(file);
}

QString madeBatchID() {
  return QString("%1_%2").arg(ZVUserManager::sharedInstance()->uin()).arg(base::clock().wallMs());
}

}  // namespace

const std::shared_ptr<ZVUploadManager>& ZVUploadManager::sharedInstance() {
  return base::shared<ZVUploadManager>();
}

ZVUploadManager::ZVUploadManager()
    : ZVTaskManager(platform::Queue("com.zelvar.uploadManager_processUp")) {
  libraryObserver_.observe(platform::photos::kPhotoLibraryDidChange,
                           [this](const auto&) { onQueue([this] { processNextTask(); }); });
}

QString ZVUploadManager::taskDBName() const {
  return ZVFileManager::uploadTaskDBName();
}

void ZVUploadManager::willLogout() {
  taskQueue().sync([this] {
    ZVTaskManager::willLogout();
    isRefreshing_ = needsRefresh_ = false;
    // A reset of the app follows a logout and empties its folders.
    ZVLocalFileManager::sharedInstance()->closeDatabase();
  });
}

// ---- Queueing.

void ZVUploadManager::uploadAssets(const ZVAssetInfoList& assets, bool force,
                                   ZVUploadQuality quality) {
  startTasks(tasksOf(assets, force, quality, [](ZVUploadTaskInfo& task) {
    task.setUploadChannel(ZVUploadChannel::backup);
  }));
}

void ZVUploadManager::uploadAssets(const ZVAssetInfoList& assets,
                                   const QByteArray& destinationDirKey, bool force,
                                   ZVUploadQuality quality) {
  if (assets.empty()) return;
  const ZelvarUserPtr user = ZVUserManager::sharedInstance()->user();
  const bool isMain = destinationDirKey.isNull() && user;
  const QByteArray key = isMain ? user->mainkey() : destinationDirKey;
  startTasks(tasksOf(assets, force, quality, [&](ZVUploadTaskInfo& task) {
    platform::logDebug(kModuleUpload,
                       QString(isMain ? "info:%1 \n mainkey:%2" : "info:%1 \n pdirkey:%2")
                           .arg(task.assetId(), co_hexString(key)));
    task.setPdirKey(key);
  }));
}

void ZVUploadManager::uploadShareAlbumList(const ZVAssetInfoList& assets, const ZelvarDirPtr& toDir,
                                           const ZelvarDirPtr& rootDir, bool force,
                                           ZVUploadQuality quality) {
  PATCHABLE(ZVUploadManager::uploadShareAlbumList, assets, toDir, rootDir, force, quality);
  if (!toDir || !rootDir) return;
  // Each record stores the directory, so without its listings and members.
  const auto root = std::make_shared<ZelvarDir>();
  root->setDirkey(rootDir->dirkey());
  root->setName(rootDir->name());
  root->setCreateUser(rootDir->createUser());
  const QString batch = madeBatchID();
  uint64_t index = 0;
  startTasks(tasksOf(assets, force, quality, [&](ZVUploadTaskInfo& task) {
    task.setUploadChannel(ZVUploadChannel::shareAlbum);
    task.setPdirKey(toDir->dirkey());
    task.setDirPath(toDir->name());
    task.setRootDir(root);
    task.setBatchID(batch);
    task.setIndex(++index);
    task.setTotal(assets.size());
  }));
}

void ZVUploadManager::uploadFile(const QString& path, const QString& name,
                                 const QByteArray& inDirKey, bool force) {
  PATCHABLE(ZVUploadManager::uploadFile, path, name, inDirKey, force);
  if (path.isNull()) return;
  const auto file = std::make_shared<ZelvarFile>();
  file->setName(name);
  file->setPdirkey(inDirKey);
  file->setThumbUrl(path);
  file->setSize(platform::files::size(path));
  const auto task = std::make_shared<ZVUploadTaskInfo>();
  task->setFile(file);
  task->setFileName(name);
  task->setFileSize(file->size());
  task->setUrl(platform::Url::fromFile(path));
  task->setDirKey(inDirKey);
  task->setForceTransfer(force);
  startTask(task);
}

void ZVUploadManager::startTasks(ZVTaskInfoList given) {
  std::erase_if(given, [](const ZVTaskInfoPtr& task) { return !asUpload(task); });
  if (given.empty()) return;
  onQueue([this, given = std::move(given)] {
    if (!openLists()) return;
    ZVTaskInfoList tasks;
    bool hasNew = false;
    for (const ZVTaskInfoPtr& each : given) {
      if (!findTask(*each)) {
        appendTask(each);
        hasNew = true;
      }
      const ZVTaskInfoPtr task = tasks.emplace_back(internalTask(each));
      if (!current_ || current_->task() != task) task->setStatus(ZVTaskStatus::waiting);
      forgetHold(*task);
    }
    saveDBTasks(tasks);
    processNextTask();
    if (hasNew) taskListChanged();
  });
}

void ZVUploadManager::startInFolder(const ZelvarDirPtr& dir, const ZVTaskInfoPtr& given) {
  onQueue([this, dir, given] {
    const ZVUploadTaskInfoPtr chosen = asUpload(findTask(*given));
    if (!chosen || !chosen->lacksFolder()) return;
    const auto tasks = tasksWhere([folder = chosen->folderKey()](const ZVTaskInfo& each) {
      const auto& task = dynamic_cast<const ZVUploadTaskInfo&>(each);
      return task.lacksFolder() && task.folderKey() == folder;
    });
    for (const ZVTaskInfoPtr& each : tasks) moveTo(*dir, *asUpload(each));
    startTasks(tasks);
  });
}

// ---- Running.

void ZVUploadManager::processNextTask() {
  if (current_) return;
  const ZVUploadTaskInfoPtr task = asUpload(firstAvaibleTask());
  setRunningStatus(task != nullptr);
  if (!task) return;
  if (followAsset(*task)) saveDBTask(task);
  // The record may have been stored before its compressed file was dropped.
  if (task->compressStatus() == ZVCompressStatus::ready &&
      !platform::files::isFile(task->url().path())) {
    removeHighVideoWith(*task);
  }
  task->setStatus(ZVTaskStatus::running);
  const auto ahead = std::ranges::find(ahead_, task, &UploadRun::task);
  // It may end, and be forgotten, before start() returns.
  const auto run = current_ = ahead == ahead_.end() ? makeRun(task) : *ahead;
  std::erase(ahead_, run);
  run->start();
  findPath(task);
  const ZVUploadTaskInfoPtr next = asUpload(firstAvaibleTask());
  if (next && next->compressStatus() != ZVCompressStatus::needed) {
    ZVUploadUtil::prepareSHA(next->fileId(), next->url().path());
  }
}

/// Only the list of what has been sent shows it. So it is found while the file is on its way, and
/// nobody waits for the cache.
void ZVUploadManager::findPath(const ZVUploadTaskInfoPtr& task) {
  if (task->uploadChannel() != ZVUploadChannel::directory || !task->dirPath().isNull()) return;
  const auto found = ofThisLogin([this, task](const QString& path) {
    task->setDirPath(path);
    if (isInFinishList(task)) saveDBTask(task);
  });
  const QByteArray key = task->folderKey();
  platform::Queue::global().async([key, found] { found(pathOfDir(key)); });
}

/// An edited or moved photo waits until the library has it. The queue does not wait for the first
/// look at all photos, because screens wait for the queue.
bool ZVUploadManager::isHeldBack(const ZVTaskInfo& task) const {
  if (ZVTaskManager::isHeldBack(task)) return true;
  const auto* const upload = dynamic_cast<const ZVUploadTaskInfo*>(&task);
  if (!upload || upload->assetId().isEmpty()) return false;
  if (!PhotoLibrary::shared()->isReady()) {
    awaitLibrary();
    return true;
  }
  const auto edited = editedAsset(*upload);
  return edited ? !*edited : PhotoLibrary::shared()->isLookingFor(upload->assetId());
}

void ZVUploadManager::awaitLibrary() const {
  if (isAwaitingLibrary_.exchange(true)) return;
  platform::Queue::global().async([] {
    PhotoLibrary::shared()->snapshot();
    const auto& manager = sharedInstance();
    manager->onQueue([manager] {
      manager->isAwaitingLibrary_ = false;
      manager->processNextTask();
    });
  });
}

std::shared_ptr<UploadRun> ZVUploadManager::makeRun(const ZVUploadTaskInfoPtr& task) {
  return std::make_shared<UploadRun>(
      task, UploadRun::Owner{.queue = taskQueue(),
                             .mayUseNetwork = [this, task] { return isTaskAvaible(task); },
                             .save =
                                 [this, task] {
                                   saveDBTask(task);
                                   return !hasUnwritten();
                                 },
                             .ended = [this, task](const Error& error) { runEnded(task, error); },
                             .sending = [this] { askAhead(); }});
}

void ZVUploadManager::askAhead() {
  ZVUploadTaskInfoPtr before = current_->task();
  for (const ZVTaskInfoPtr& next : firstAvaibleTasks(ZVUploadUtil::kMostPrepared)) {
    const ZVUploadTaskInfoPtr task = asUpload(next);
    if (std::exchange(before, task)->fileSize() > kMostSentMeanwhile ||
        task->uploadChannel() != ZVUploadChannel::directory ||
        task->compressStatus() != ZVCompressStatus::none) {
      return;
    }
    if (std::ranges::find(ahead_, task, &UploadRun::task) != ahead_.end()) continue;
    ahead_.push_back(makeRun(task));
    ahead_.back()->askAhead();
  }
}

void ZVUploadManager::runEnded(const ZVUploadTaskInfoPtr& task, const Error& error) {
  current_.reset();
  if (!error) {
    // The next one starts first, so that the line does not wait for the records of this one.
    task->onlySetStatus(ZVTaskStatus::succeeded);
    processNextTask();
    return uploadFileSuccessWithTaskInfo(task);
  }
  // The error of a lost network may come before the news of it.
  const bool isItsOwn = error != UploadRun::interruption() && isTaskAvaible(task) &&
                        !editedAsset(*task) && !isHeldBack(*task) && !movedAsset(*task);
  const bool isUnanswered = isItsOwn && ZelvarErrorMessage::isUnanswered(error);
  const bool hasFailed = isItsOwn && !isUnanswered;
  // The next try sends the same compressed video.
  isUnanswered ? holdBack(*task) : removeHighVideoWith(*task);
  if (hasFailed) task->setErrorCode(error.code);
  task->setStatus(hasFailed ? ZVTaskStatus::failed : ZVTaskStatus::waiting);
  processNextTask();
}

void ZVUploadManager::uploadFileSuccessWithTaskInfo(const ZVUploadTaskInfoPtr& task) {
  removeHighVideoWith(*task);
  ZVAssetInfoPtr asset = task->assetInfo();
  if (!asset && !task->assetId().isEmpty()) {
    asset = ZVAlbumsManager::assetInfoForMatchKey(task->assetId(), ZVAssetMatchKey::localID);
  }
  if (asset && asset->phasset() && asset->type() == ZVAssetInfo::Type::image) {
    ZVBackupSizeManager::addUploadImageSize(asset->size());
  }
  refreshLibraryList();
  ZVNotification::postNotificationName(
      kCloudTaskFinishedNotification, asset,
      QVariantMap{{kTask, QVariant::fromValue(task)}, {kState, true}});
  base::shared<ZelvarSDK>()->cloudChanged();
  finishTask(task);
  // A record that is stored as unfinished would look for the file after a restart.
  if (!hasUnwritten()) keepAsDownload(*task);
}

/// The answer is the whole photo list, so one request runs and at most one waits, for a
/// moment longer, so that a batch of uploads does not share the line with a stream of them.
void ZVUploadManager::refreshLibraryList() {
  needsRefresh_ = isRefreshing_;
  if (std::exchange(isRefreshing_, true)) return;
  const auto refreshed = ofThisLogin([this] {
    isRefreshing_ = false;
    if (needsRefresh_) refreshLibraryList();
  });
  base::shared<ZelvarSDK>()->fetchFileListRecursively(
      kPicturesAndVideos,
      [refreshed, queue = taskQueue()](const auto&, bool, bool finished, auto, const auto&) {
        if (finished) queue.after(kRefreshPauseSeconds, refreshed);
      });
}

// ---- Stopping.

void ZVUploadManager::cancelProcessTask() {
  ahead_.clear();
  const auto run = std::exchange(current_, nullptr);
  if (!run) return;
  run->stop();
  removeHighVideoWith(*run->task());
}

void ZVUploadManager::cancelTask(const ZVTaskInfoPtr& task) {
  std::erase_if(ahead_, [&](const auto& run) { return run->task() == task; });
  if (current_ && current_->task() == task) cancelProcessTask();
}

void ZVUploadManager::discardFiles(const ZVTaskInfoList& tasks) {
  for (const ZVTaskInfoPtr& task : tasks) {
    const ZVUploadTaskInfoPtr upload = asUpload(task);
    if (!upload) continue;
    ZVFileManager::removeOpenInCopy(upload->url().path());
    if (upload->compressStatus() == ZVCompressStatus::ready) removeHighVideoWith(*upload);
  }
}

void ZVUploadManager::removeHighVideoWith(ZVUploadTaskInfo& task) {
  if (task.uploadQuality() != ZVUploadQuality::compressed) return;
  const QString source = ZVCompressManager::sourceOf(task);
  const QString path = task.url().path();
  task.setCompressStatus(ZVCompressStatus::needed);
  if (QFileInfo(path).dir() != QDir(ZVFileManager::compressCachePath())) return;
  platform::files::remove(path);
  task.setUrl({});
  // The asset is gone once the video was edited, but the next run has to find what lies there now.
  if (!task.url().isValid() && source != path) task.setUrl(platform::Url::fromFile(source));
  if (task.status() == ZVTaskStatus::succeeded || task.status() == ZVTaskStatus::finished) return;
  task.setFileSize(task.originalFileSize());
  task.setFileOffset(0);
  task.setFile(nullptr);
}
