#include "app/services/backup/engine/ZVAlbumBackupManager.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/ZVUtil.h"
#include "app/common/settings/CommonSources.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/reports/ZVBackupSizeManager.h"
#include "app/services/backup/engine/BackupRules.h"
#include "app/services/tasks/compress/ZVCompressManager.h"
#include "app/services/tasks/upload/UploadRun.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Dates.h"
#include "platform/photos/PhotoLibrary.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/patch/runtime/Stubs.h"

using platform::Error;
using platform::logDebug;
using platform::logInfo;

namespace {

/// Begins the id of each task, and so marks its compressed copy.
const QString kTaskIdPrefix = QStringLiteral("AutoBackup-");
constexpr double kHistoryDelaySeconds = 1;
constexpr double kFirstRetrySeconds = 60;
/// The pause doubles so often, to about four hours.
constexpr int kMostRetryDoublings = 8;

/// The service was away or too slow, which says nothing about the item.
bool isWithoutService(const Error& error) {
  using namespace ZelvarErrorCode;
  return error.code == noConnection || error.code == noResponse;
}

void postLater(const QString& name, const platform::Subject& object = {},
               const platform::UserInfo& userInfo = {}) {
  platform::NotificationCenter::shared()->postLater(name, object, userInfo);
}

}  // namespace

const std::shared_ptr<ZVAlbumBackupManager>& ZVAlbumBackupManager::sharedInstance() {
  return base::shared<ZVAlbumBackupManager>();
}

bool ZVAlbumBackupManager::enableAutoBackup() {
  return CloudSettingManager::sharedManager()->isAutoBackup();
}

// ---- What others call.

void ZVAlbumBackupManager::willLogin() {
  logDebug(kModuleGalleryBackup, "willLogin");
  backupQueue_.async(
      [self = shared_from_this(), uin = CommonSources::currentUin()] { self->onLogin(uin); });
  registerNotification();
  restartBackup();  // the filter, which starts first, may have a result already
}

void ZVAlbumBackupManager::willLogout() {
  logDebug(kModuleGalleryBackup, "willLogout");
  observer_.removeAll();
  backupQueue_.sync([this] { onLogout(); });
}

void ZVAlbumBackupManager::pauseBackup() {
  PATCHABLE(ZVAlbumBackupManager::pauseBackup);
  onQueue("pauseBackup", &ZVAlbumBackupManager::onPauseBackup);
}

void ZVAlbumBackupManager::resumeBackup() {
  PATCHABLE(ZVAlbumBackupManager::resumeBackup);
  onQueue("resumeBackup", &ZVAlbumBackupManager::onResumeBackup);
}

void ZVAlbumBackupManager::restartBackup() {
  PATCHABLE(ZVAlbumBackupManager::restartBackup);
  onQueue("restartBackup", &ZVAlbumBackupManager::onRestartBackup);
}

void ZVAlbumBackupManager::cleanFailedAssetItems() {
  PATCHABLE(ZVAlbumBackupManager::cleanFailedAssetItems);
  onQueue("cleanFailedAssetItems", &ZVAlbumBackupManager::onCleanFailed);
}

void ZVAlbumBackupManager::refreshLibraryList() {
  PATCHABLE(ZVAlbumBackupManager::refreshLibraryList);
  ZVPhotoFilterManager::sharedInstance()->doRefreshCloudAlbum();
}

void ZVAlbumBackupManager::onQueue(const char* name, Step step) {
  logDebug(kModuleGalleryBackup, name);
  backupQueue_.async([weak = weak_from_this(), step] {
    const auto self = weak.lock();
    if (self && self->status_ != Status::off) (*self.*step)();
  });
}

void ZVAlbumBackupManager::registerNotification() {
  using Self = ZVAlbumBackupManager;
  const std::tuple<QString, const char*, Step> reactions[] = {
      {platform::kDeviceFactsChanged, "onBatteryStateChanged", &Self::onConditionChanged},
      {kCloudNetworkStatusChange, "onNetworkStateChanged", &Self::onConditionChanged},
      {platform::photos::kPhotoLibraryDidChange, "onPhotoAccessChanged", &Self::onConditionChanged},
      {ZVAlbumBackupSettingDidChangedNotification, "onSettingChanged", &Self::onSettingChanged},
      {kZVPhotoFilterFinishNotification, "photoFilterNotification", &Self::onRestartBackup},
      // The next item starts only when the main queue has heard of the last one.
      {ZVAlbumBackupDidFinishedNotification, "onPhotoBackuped", &Self::onConditionChanged},
      {ZVAlbumBackupDidFailedNotification, "onPhotoBackuped", &Self::onConditionChanged},
      {platform::kApplicationDidEnterBackground, "flushHistory", &Self::flushHistory},
  };
  observer_.removeAll();
  for (const auto& reaction : reactions) {
    observer_.observe(std::get<0>(reaction), [this, reaction](const auto&) {
      onQueue(std::get<1>(reaction), std::get<2>(reaction));
    });
  }
  observer_.observe("QelConnectionStatus", [this](const platform::Notification& note) {
    if (note.value("kQelStatus") == kQelConnected) {
      onQueue("onServiceBack", &ZVAlbumBackupManager::onServiceBack);
    }
  });
  observer_.observe(platform::kApplicationWillTerminate,
                    [this](const auto&) { backupQueue_.sync([this] { flushHistory(); }); });
}

// ---- Events.

void ZVAlbumBackupManager::onLogin(int64_t uin) {
  logDebug(kModuleGalleryBackup, "onLogin");
  if (status_ != Status::off) return;
  session_ = std::make_shared<const Session>(
      Session{uin, ZVAlbumBackupStore(uin), std::make_shared<BackupHistory>(uin)});
  // Our tasks are never stored, so nobody comes back for the copy that a kill has left.
  ZVCompressManager::sharedInstance()->removeCopiesOfTasks(kTaskIdPrefix);
  lists_.reset(session_->history->load());
  announced_ = session_->history->loadAnnounced();
  session_->store.backupPaused() ? setStatus(Status::paused) : evaluate();
}

void ZVAlbumBackupManager::onLogout() {
  logDebug(kModuleGalleryBackup, "onLogout");
  if (status_ == Status::off) return;
  doStopBackup();
  flushHistory();
  onCleanFailed();
  lists_.reset({});
  announced_.clear();
  (void)backupError_.set({});
  backupDate_.set({});
  setStatus(Status::off);
  session_ = nullptr;
}

void ZVAlbumBackupManager::onPauseBackup() {
  logDebug(kModuleGalleryBackup, "onPauseBackup");
  if (status_ == Status::waiting || status_ == Status::backingUp) setStatus(Status::paused);
}

void ZVAlbumBackupManager::onResumeBackup() {
  logDebug(kModuleGalleryBackup, "onResumeBackup");
  if (status_ != Status::paused) return;
  session_->store.setBackupPaused(
      false);  // also when it has to wait now, or a restart would pause again
  evaluate();
}

void ZVAlbumBackupManager::onRestartBackup() {
  logDebug(kModuleGalleryBackup, "onRestartBackup");
  doFilterAlbum();
  lists_.doMvFailItemToRear();
  onConditionChanged();
}

void ZVAlbumBackupManager::onSettingChanged() {
  if (!enableAutoBackup()) setStatus(Status::waiting);
  doFilterAlbum();
  onConditionChanged();
}

void ZVAlbumBackupManager::onCleanFailed() {
  lists_.clearFailed();
  cancelRetry();
  retries_ = 0;
}

/// After a long outage the planned retry is hours away. A connection that comes and goes brings
/// it forward once a minute at most.
void ZVAlbumBackupManager::onServiceBack() {
  if (!lacksService_) return;
  retries_ = 0;
  earlyRetry_.plan(kFirstRetrySeconds, [this] {
    if (lacksService_) retry_.runNow();
  });
}

void ZVAlbumBackupManager::onConditionChanged() {
  logDebug(kModuleGalleryBackup, "onConditionChanged");
  if (status_ != Status::paused) evaluate();
}

// ---- The states.

void ZVAlbumBackupManager::evaluate() {
  if (lists_.queuedCount() == 0) return setStatus(Status::finished);
  const Error error = backup::checkCondition();
  (void)backupError_.set(error);
  setStatus(error ? Status::waiting : Status::backingUp);
}

void ZVAlbumBackupManager::setStatus(Status status) {
  const Status before = status_.exchange(status);
  logDebug(kModuleGalleryBackup, QString("setStatus currentStatus:%1 newStatus:%2")
                                     .arg(static_cast<int>(before))
                                     .arg(static_cast<int>(status)));
  session_->store.setBackupStatus(static_cast<int64_t>(status));
  switch (status) {
    case Status::off:
      break;
    case Status::waiting:
      doStopBackup();
      break;
    case Status::backingUp:
      session_->store.setBackupPaused(false);
      startBackupTask();
      break;
    case Status::paused:
      session_->store.setBackupPaused(true);
      doStopBackup();
      break;
    case Status::finished:
      session_->store.setBackupPaused(false);
      planRetry();
      break;
  }
  postLater(ZVAlbumBackupStatusDidChangedNotification);
}

void ZVAlbumBackupManager::doFilterAlbum() {
  const ZVPhotoFilterManager::ResultPtr found = ZVPhotoFilterManager::sharedInstance()->result();
  const ZVAssetInfoList assets = backup::admittedAssets(found->unbackupAssetInfos);
  ZVBackupAssetItemPtr running = backupingAssetItem_;
  if (running) {
    const ZVAssetInfoPtr asset = running->assetInfo();
    const auto has = [&](const ZVAssetInfoList& list) {
      return std::ranges::find(list, asset) != list.end();
    };
    // What the filter takes for backed up may be only this upload, and belongs into the history.
    const bool stays = !found->isComplete || has(assets) || has(found->backupedAssetInfos);
    logDebug(kModuleGalleryBackup, QString(stays ? "当前任务存在于新备份队列 item:%1 %2"
                                                 : "当前任务不存在于新备份队列 item:%1 %2")
                                       .arg(asset->localID(), asset->filename()));
    // Once the cloud lists the content, be it from another phone, there is nothing left to send:
    // the item begins anew, and the service says so. It does not for a compressed video, which
    // would begin anew with each result.
    const ZVUploadTaskInfoPtr task = backupingTaskInfo_.get();
    const bool sendsOriginal = task && task->compressStatus() == ZVCompressStatus::none;
    if (!stays || (sendsOriginal && has(found->inCloudAssetInfos))) doStopBackup();
    if (!stays) running = nullptr;
  }
  noteArrived(*found, running);
  lists_.rebuild(assets, found->losses, running);
  refused_ = {};
  cancelRetry();
}

/// What was announced may have arrived though we were stopped before we heard of it. The service is
/// not asked: it would bring back what another device has deleted since.
void ZVAlbumBackupManager::noteArrived(const ZVPhotoFilterManager::Result& found,
                                       const ZVBackupAssetItemPtr& running) {
  if (announced_.isEmpty()) return;
  for (size_t i = 0; i < found.inCloudAssetInfos.size(); ++i) {
    const ZVAssetInfoPtr& asset = found.inCloudAssetInfos[i];
    const ZelvarFilePtr& file = found.inCloudFiles[i];
    const QString contentID = asset->contentID();
    const bool isRunning = running && running->assetInfo() == asset;
    if (!file || isRunning || !announced_.contains(contentID)) continue;
    const ZVBackupAssetItemPtr item = ZVBackupAssetItem::assetItemWithInfo(asset);
    item->setFileId(file->fid());
    item->setFileSize(file->size());
    item->setFileName(file->name());
    addToHistory(item, contentID);
  }
}

void ZVAlbumBackupManager::cancelRetry() {
  retry_.cancel();
  needsRetry_ = lacksService_ = false;
}

/// Without it, what failed while the service was down would wait for the next new photo.
void ZVAlbumBackupManager::planRetry() {
  if (!needsRetry_) return;
  retry_.plan(kFirstRetrySeconds * (1 << std::min(retries_, kMostRetryDoublings)), [this] {
    ++retries_;
    onRestartBackup();
  });
}

// ---- The current item.

void ZVAlbumBackupManager::startBackupTask() {
  logDebug(kModuleGalleryBackup, "doBackupAlbum");
  if (backupingAssetItem_) {
    return logInfo(kModuleGalleryBackup,
                   "startBackupTask current backup item is still in running, skip!");
  }
  backupingAssetItem_ = lists_.firstQueued();
  backupingAssetItem_->setState(ZVBackupItemState::uploading);
  const ZVAssetInfoPtr asset = backupingAssetItem_->assetInfo();
  if (isTooLarge(*asset)) return runEnded(refused_.error);
  const QString contentID = asset->contentID();
  if (lastHashed_.contentID == contentID) {
    return starUploadWithDigests(contentID, lastHashed_.digests);
  }
  // Hashed first and elsewhere: a logout waits for this queue, and a video takes seconds.
  ZVUploadUtil::asynCaclueteSHA(asset->photoUploadIdentifier(),
                                [weak = weak_from_this(), queue = backupQueue_, number = runNumber_,
                                 contentID](const auto& digests) {
                                  queue.async([weak, number, contentID, digests] {
                                    const auto self = weak.lock();
                                    if (self && self->runNumber_ == number)
                                      self->starUploadWithDigests(contentID, digests);
                                  });
                                });
}

bool ZVAlbumBackupManager::isTooLarge(const ZVAssetInfo& asset) const {
  if (asset.size() < refused_.bytes) return false;
  const bool willShrink = asset.type() == ZVAssetInfo::Type::video &&
                          CloudSettingManager::sharedManager()->compressVideoBackup();
  return !willShrink;
}

void ZVAlbumBackupManager::starUploadWithDigests(const QString& contentID,
                                                 const QList<QByteArray>& digests) {
  if (digests.isEmpty()) return runEnded({.domain = "", .code = ZelvarErrorCode::sourceUnreadable});
  const ZVAssetInfoPtr asset = backupingAssetItem_->assetInfo();
  if (!asset->setSha(digests.last(), contentID)) return runEnded(UploadRun::interruption());
  lastHashed_ = {contentID, digests};
  const ZVUploadTaskInfoPtr task = ZVUploadTaskInfo::uploadTaskInfoWithAssetInfo(asset);
  task->setTaskId(kTaskIdPrefix + ZVUtil::getUUID());
  task->setUploadChannel(ZVUploadChannel::backup);
  task->setIsShowTextProgress(true);
  backupingTaskInfo_.set(task);
  const bool isCompressed = task->compressStatus() == ZVCompressStatus::needed;
  const auto run = run_ = std::make_shared<UploadRun>(
      task, UploadRun::Owner{
                .queue = backupQueue_,
                .mayUseNetwork = [] { return !backup::checkCondition(); },
                .save = [] { return true; },
                .ended = [this](const Error& error) { runEnded(error); },
                .automatic =
                    UploadRun::Automatic{
                        .uin = session_->uin,
                        .digestsOfOriginal = digests,
                        .announcedBefore = announced_.value(contentID),
                        .announced =
                            [this, contentID, isCompressed](const ZelvarFilePtr& file) {
                              const auto video = isCompressed ? copyOf(*file) : nullptr;
                              announced_.insert(contentID, video);
                              session_->history->noteAnnounced(contentID, video);
                              postLater(ZVAlbumBackupDidStartedNotification);
                            },
                        .progressed = [] { postLater(ZVAlbumBackupDidChangedNotification); }}});
  run->start();
}

void ZVAlbumBackupManager::runEnded(const Error& error) {
  const ZVUploadTaskInfoPtr task = backupingTaskInfo_.get();
  logDebug(kModuleGalleryBackup,
           QString("备份回调来了 errorcode:%1, msg:%2, taskId:%3, fileId:%4")
               .arg(QString::number(error.code), error.text, task ? task->taskId() : QString(),
                    task ? task->fileId() : QString()));
  run_ = nullptr;
  if (!error) return uploadFileSuccessWithTaskInfo(task);
  if (backup::checkCondition()) {
    doStopBackup();  // the error of a lost network is not the item's: it keeps its place
  } else if (error == UploadRun::interruption()) {
    logDebug(kModuleAlbumManager, "取消上传");
    lists_.markCancelled(cancelBackupTask(ZVTaskStatus::paused));
    needsRetry_ = true;
  } else {
    if (task) task->setErrorCode(error.code);
    const ZelvarFilePtr file = task ? task->file() : nullptr;
    if (file && ZelvarErrorMessage::isErrorAboutLimit(error)) {
      const auto bytes = static_cast<int64_t>(file->size());
      if (bytes < refused_.bytes) refused_ = {bytes, error};
    }
    backupingAssetItem_->setErrorCode(error.code);
    lists_.markFailed(cancelBackupTask(ZVTaskStatus::failed));
    needsRetry_ = true;
    lacksService_ |= isWithoutService(error);
  }
  postLater(ZVAlbumBackupDidFailedNotification);
}

void ZVAlbumBackupManager::uploadFileSuccessWithTaskInfo(const ZVUploadTaskInfoPtr& task) {
  const ZVBackupAssetItemPtr item = cancelBackupTask(ZVTaskStatus::finished);
  const ZVAssetInfoPtr asset = item->assetInfo();
  if (asset->type() == ZVAssetInfo::Type::image) {
    sentImageBytes_ += static_cast<int64_t>(task->fileSize());
  }
  item->setIsBackedUpBefore(task->file()->file_exist());
  item->setDirPath(task->dirPath());
  item->setFileId(task->file()->fid());
  item->setFileSize(task->fileSize());
  item->setFileName(task->fileName());
  backupDate_.set(platform::now());
  addToHistory(item, lastHashed_.contentID);
  retries_ = 0;
  if (lists_.queuedCount() == 0) saveHistory_.runNow();  // the reminders ask for the total now
  // Not once the user has left: the next one's filter would take the asset for backed up.
  platform::Queue::main().async([session = std::weak_ptr(session_), asset, task,
                                 remaining = qlonglong{lists_.queuedCount()}] {
    if (session.expired()) return;
    platform::NotificationCenter::shared()->post(
        ZVAlbumBackupDidFinishedNotification, asset,
        QVariantMap{{kBackupRemainCountKey, remaining}, {kTask, QVariant::fromValue(task)}});
    base::shared<ZelvarSDK>()->cloudChanged();
  });
}

void ZVAlbumBackupManager::doStopBackup() {
  if (const auto item = cancelBackupTask(ZVTaskStatus::paused)) {
    item->setState(ZVBackupItemState::queued);
  }
}

ZVBackupAssetItemPtr ZVAlbumBackupManager::cancelBackupTask(ZVTaskStatus taskStatus) {
  ++runNumber_;
  if (const auto run = std::exchange(run_, nullptr)) run->stop();
  if (const ZVUploadTaskInfoPtr task = backupingTaskInfo_.set(nullptr)) {
    task->setStatus(taskStatus);
    ZVUploadManager::removeHighVideoWith(*task);
  }
  return std::exchange(backupingAssetItem_, nullptr);
}

// ---- The history.

void ZVAlbumBackupManager::addToHistory(const ZVBackupAssetItemPtr& item,
                                        const QString& contentID) {
  lists_.markSucceeded(item, contentID);
  announced_.remove(contentID);
  unstored_ << contentID;
  saveHistory_.plan(kHistoryDelaySeconds, [this] { storageSuccessAssetItems(); });
}

void ZVAlbumBackupManager::storageSuccessAssetItems() {
  if (const int64_t bytes = std::exchange(sentImageBytes_, 0)) {
    ZVBackupSizeManager::addUploadImageSize(bytes, session_->uin);
  }
  historyQueue_.async([items = lists_.succeeded(), added = std::exchange(unstored_, {}),
                       history = session_->history] { history->store(items, added); });
}

void ZVAlbumBackupManager::flushHistory() {
  saveHistory_.runNow();
  historyQueue_.sync([] {});
}
