#include "app/services/backup/filter/ZVPhotoFilterManager.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/CommonSources.h"
#include "app/services/backup/filter/CloudPhotoIndex.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/services/tasks/records/ZVUploadTaskInfo.h"
#include "base/Clock.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Dates.h"
#include "platform/photos/PhotoLibrary.h"
#include "sdk/patch/runtime/Stubs.h"

using platform::logDebug;
using platform::logError;
using platform::logInfo;
using platform::Notification;

namespace {

const QString kLastViewUnbackupDateKey = QStringLiteral("__kLastViewUnbackupDateKey__");
constexpr int64_t kWaitingWindowMs = 120'000;
constexpr size_t kPartialResultEvery = 200;
/// A pass and the cloud's list cost by the size of the library, so uploads share them, and a long
/// backup asks for them the more rarely the larger it has grown.
constexpr double kAfterUploadsSeconds = 1;
constexpr double kPhotosPerSecondOfPause = 10'000;

void post(const QString& name) {
  ZVNotification::postNotificationName(name, nullptr);
}

/// Null without access, and before the scanner has published its albums.
ZVAssetsGroupInfo::Records cameraRoll() {
  ZVAssetsGroupInfo::Records records;
  ZVAlbumsManager::fetchAssetsGroupInfoWithBlock([&](const ZVAssetsGroupInfoList& groups) {
    if (!groups.empty()) records = groups.front()->photoAssets();
  });
  return records;
}

}  // namespace

struct ZVPhotoFilterManager::Pass {
  Result lists;
  size_t iCloudCount = 0;
  size_t abnormalCount = 0;
  const int64_t startMs = base::clock().monotonicMs();

  QString summary(qsizetype fastFilterCount) const {
    return QString(
               "过滤结束: 快速过滤Model数:%1, 未备份数%2, 已备份数:%3, 截屏图数:%4, 低质量数:%5, "
               "iCloud照片数:%6, 过滤耗时:%7s, 异常照片数:%8")
        .arg(fastFilterCount)
        .arg(lists.unbackupAssetInfos.size())
        .arg(lists.backupedAssetInfos.size())
        .arg(lists.screenshotAssetInfos.size())
        .arg(lists.lowQualityAssetInfos.size())
        .arg(iCloudCount)
        .arg(static_cast<double>(base::clock().monotonicMs() - startMs) / 1000, 0, 'f', 3)
        .arg(abnormalCount);
  }
};

const std::shared_ptr<ZVPhotoFilterManager>& ZVPhotoFilterManager::sharedInstance() {
  return base::shared<ZVPhotoFilterManager>();
}

ZVPhotoFilterManager::ZVPhotoFilterManager() {
  result_.set(std::make_shared<const Result>());
}

// ---- Login and logout.

void ZVPhotoFilterManager::willLogin() {
  logDebug(kModuleFileManager, "过滤login开始");
  filterQueue_.async([self = shared_from_this(), this, uin = CommonSources::currentUin()] {
    if (cloud_) return;
    logDebug(kModuleFileManager, "过滤login创建开始");
    runFilterSource_.emplace(filterQueue_, platform::MergingTrigger::Merge::add,
                             [weak = weak_from_this()](uint64_t merged) {
                               if (const auto self = weak.lock())
                                 self->doPhotoFilterInQueue(merged);
                             });
    cloud_ = std::make_shared<CloudPhotoIndex>(filterQueue_, uin, [this] { onPhotoChanged(); });
    onPhotoChanged();
    logDebug(kModuleFileManager, "过滤login创建结束");
  });
  registerObservers();
}

void ZVPhotoFilterManager::willLogout() {
  logDebug(kModuleFileManager, "过滤logout开始");
  observer_.removeAll();
  needBreakFilterLoop_ = true;
  filterQueue_.sync([this] {
    logDebug(kModuleFileManager, "过滤logout清空开始");
    needBreakFilterLoop_ = false;
    runFilterSource_.reset();
    afterUploads_.cancel();
    if (const auto cloud = std::exchange(cloud_, nullptr)) cloud->flush();
    result_.set(std::make_shared<const Result>());
    cloudAssetFilterComplete_ = completeFilterFinish_ = false;
    setFilterStatus(Status::loggedOut);
  });
  logDebug(kModuleFileManager, "过滤logout结束");
}

void ZVPhotoFilterManager::onQueue(platform::Block step) {
  filterQueue_.async([weak = weak_from_this(), step = std::move(step)] {
    const auto self = weak.lock();
    if (self && self->cloud_) step();
  });
}

void ZVPhotoFilterManager::registerObservers() {
  observer_.removeAll();
  const auto on = [this](const QString& name, std::function<void(const Notification&)> step) {
    observer_.observe(
        name, [this, step](const Notification& note) { onQueue([step, note] { step(note); }); });
  };
  on(kZVLoadPhotoAssetsFinishNotification, [this](const auto&) { onPhotoChanged(); });
  // Access that is granted in the phone's settings finds no scanner yet.
  on(platform::photos::kPhotoLibraryDidChange, [](const auto&) { cameraRoll(); });
  on(kCloudNetworkStatusChange, [this](const auto&) {
    if (CloudNetworkUtils::isNetworkEnable()) cloud_->checkNetDataStatus();
  });
  observer_.observe("QelConnectionStatus", [this](const Notification& note) {
    if (note.value("kQelStatus") == kQelConnected) onQueue([this] { cloud_->refreshLater(); });
  });
  for (const QString& name : {kCloudTaskFinishedNotification, ZVAlbumBackupDidFinishedNotification,
                              kCloudSavePhotoSuccessNotification}) {
    on(name, [this](const Notification& note) {
      const auto asset = note.object.as<ZVAssetInfo>();
      const auto task = note.value(kTask).value<ZVUploadTaskInfoPtr>();
      // What lies in a shared folder is not in the user's own cloud, and others can delete it.
      const bool wasOnlyShared = task && task->uploadChannel() == ZVUploadChannel::shareAlbum;
      if (asset && !wasOnlyShared) onPhotoBackuped(*asset, task ? task->file() : nullptr);
    });
  }
  on(kCloudAlbumFetchFinishedNotification, [this](const Notification& note) {
    if (note.object.as<CloudPhotoIndex>()) return;  // our own, which is applied already
    cloud_->setCloudPhotos(note.value(kCloudAlbumFileListKey).value<ZelvarFileList>());
  });
  on(kFileRemovedNotification, [this](const auto&) { cloud_->invalidateCloudPhotos(); });
  on(platform::kApplicationDidEnterBackground, [this](const auto&) { cloud_->flush(); });
  observer_.observe(platform::kApplicationWillTerminate, [this](const auto&) {
    needBreakFilterLoop_ = true;
    filterQueue_.sync([this] { cloud_->flush(); });
  });
}

// ---- What others ask.

bool ZVPhotoFilterManager::isRunningStatus() const {
  const Status status = status_;
  return status == Status::filtering ||
         (status == Status::waiting &&
          base::clock().monotonicMs() - waitingSinceMs_ < kWaitingWindowMs);
}

void ZVPhotoFilterManager::doRefreshCloudAlbum() {
  PATCHABLE(ZVPhotoFilterManager::doRefreshCloudAlbum);
  onQueue([this] { cloud_->doRefreshCloudAlbum(); });
}

size_t ZVPhotoFilterManager::countOfUnbackupAssetInfoSinceLastViewTime() const {
  PATCHABLE(ZVPhotoFilterManager::countOfUnbackupAssetInfoSinceLastViewTime);
  const QDateTime viewed =
      CloudUserDefaultsUtils::objectForUserKey(kLastViewUnbackupDateKey).toDateTime();
  const ResultPtr lists = result();
  // A date in the future was left by a clock that was wrong: no photo would count as new.
  const bool isKnown = viewed.isValid() && viewed <= platform::now();
  if (!isKnown) return lists->unbackupAssetInfos.size();
  return std::ranges::count_if(lists->unbackupAssetInfos,
                               [ms = viewed.toMSecsSinceEpoch()](const ZVAssetInfoPtr& asset) {
                                 return asset->modificationDate().toMSecsSinceEpoch() > ms;
                               });
}

void ZVPhotoFilterManager::updateLastViewTimeOfUnbackupAssetInfo() {
  CloudUserDefaultsUtils::setUserObject(platform::now(), kLastViewUnbackupDateKey);
}

int64_t ZVPhotoFilterManager::backupSuccessfilesSizeTotal() {
  const ResultPtr lists = sharedInstance()->result();
  int64_t total = 0;
  for (const ZVAssetInfoPtr& asset : lists->inCloudAssetInfos) {
    if (asset->type() == ZVAssetInfo::Type::image) total += std::max<int64_t>(asset->size(), 0);
  }
  return total;
}

// ---- The states.

void ZVPhotoFilterManager::onPhotoChanged() {
  setFilterStatus(checkFilterManagerStatus() ? Status::filtering : Status::waiting);
}

void ZVPhotoFilterManager::onPhotoBackuped(const ZVAssetInfo& asset, const ZelvarFilePtr& sent) {
  if (asset.size() <= 0) return;  // it has left the phone meanwhile
  cloud_->noteBackedUp(asset, sent);
  const auto sinceLast = static_cast<double>(base::clock().monotonicMs() - afterUploadsMs_) / 1000;
  const double pause = static_cast<double>(cloud_->fastFilterCount()) / kPhotosPerSecondOfPause;
  afterUploads_.plan(std::max(kAfterUploadsSeconds, pause - sinceLast), [this] {
    afterUploadsMs_ = base::clock().monotonicMs();
    onPhotoChanged();
    cloud_->doRefreshCloudAlbum();
  });
}

bool ZVPhotoFilterManager::checkFilterManagerStatus() {
  const bool hasAlbumData = cameraRoll() != nullptr;  // first: it starts the scanner
  return cloud_->checkNetDataStatus() && hasAlbumData;
}

void ZVPhotoFilterManager::setFilterStatus(Status status) {
  if (status == Status::waiting) waitingSinceMs_ = base::clock().monotonicMs();
  const Status before = status_.exchange(status);
  logDebug(
      kModuleFileManager,
      QString("状态机切换由 %1 到 %2").arg(static_cast<int>(before)).arg(static_cast<int>(status)));
  if (status == Status::filtering) runFilterSource_->merge();
  if (status == Status::done) doFilterFinish();
}

void ZVPhotoFilterManager::doFilterFinish() {
  if (cloud_->requestCloudPhotosFinish()) {
    cloudAssetFilterComplete_ = true;
    post(kZVPhotoFilterCloudFinishNotification);
  }
  post(kZVPhotoFilterFinishNotification);
}

// ---- The pass.

void ZVPhotoFilterManager::doPhotoFilterInQueue(uint64_t mergedRequests) {
  if (status_ != Status::filtering) return;
  const ZVAssetsGroupInfo::Records assets = cameraRoll();
  if (!assets) return setFilterStatus(Status::waiting);
  logInfo(kModuleGalleryBackup,
          QString("过滤开始:相机胶卷数:%1, 快速过滤model数%2, mergeDataCount:%3")
              .arg(assets->size())
              .arg(cloud_->fastFilterCount())
              .arg(mergedRequests));
  Pass pass;
  pass.lists.losses = cloud_->losses();
  cloud_->findTwins(*assets);
  size_t number = 0;
  size_t nextPartial = kPartialResultEvery;
  for (const ZVAssetInfoPtr& asset : *assets) {
    if (needBreakFilterLoop_) return logDebug(kModuleAlbumManager, "收到中断,重新循环遍历");
    if (++number == nextPartial && !completeFilterFinish_) {
      // Each result is copied and handled as a whole, so they come ever more rarely.
      nextPartial *= 2;
      logDebug(
          kModuleAlbumManager,
          QString("----------------------------过滤了%1张照片,先发送一遍完成通知").arg(number));
      result_.set(std::make_shared<const Result>(pass.lists));
      doFilterFinish();
    }
    sortIn(asset, pass);
  }
  logInfo(kModuleGalleryBackup, pass.summary(cloud_->fastFilterCount()));
  const auto& scanner = ZVAlbumsManager::sharedInstance();
  const bool isComplete =
      scanner->albumsStatus() == ZVAlbumsManager::Status::complete && cameraRoll() == assets;
  pass.lists.isComplete = isComplete;
  result_.set(std::make_shared<const Result>(std::move(pass.lists)));
  if (isComplete) cloud_->stopUsingIdLists();
  setFilterStatus(Status::done);
  completeFilterFinish_ = true;
  post(kZVPhotoFilterCompleteFinishNotification);
}

void ZVPhotoFilterManager::sortIn(const ZVAssetInfoPtr& asset, Pass& pass) {
  // A video's record keeps the answer that it is not at hand; a picture's asks again by itself.
  if (asset->size() == 0) asset->refreshAssetInfo();
  if (asset->size() <= 0) {
    if (asset->iCloudOptimizedPhoto()) {
      ++pass.iCloudCount;
      return;
    }
    ++pass.abnormalCount;
    return logError(
        kModuleAlbumManager,
        QString("过滤中遇到异常assetinfo. %1 , %2").arg(asset->localID(), asset->filename()));
  }
  Result& lists = pass.lists;
  const CloudPhotoIndex::Match match = cloud_->match(asset);
  if (match == CloudPhotoIndex::Match::inCloud) {
    lists.inCloudAssetInfos.push_back(asset);
    lists.inCloudFiles.push_back(cloud_->fileOf(*asset));
  }
  if (match != CloudPhotoIndex::Match::none) return lists.backupedAssetInfos.push_back(asset);
  lists.unbackupAssetInfos.push_back(asset);
  if (asset->isScreenshot()) lists.screenshotAssetInfos.push_back(asset);
  if (asset->isLowQuality()) lists.lowQualityAssetInfos.push_back(asset);
}
