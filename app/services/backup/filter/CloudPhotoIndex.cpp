#include "app/services/backup/filter/CloudPhotoIndex.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/files/ZVFileManager.h"
#include "app/services/account/CloudSettingManager.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

using platform::Error;
using platform::logDebug;
using platform::logError;
using platform::logInfo;

namespace {

constexpr int kLastIdRetry = 4;
constexpr int kFastFilterRetries = 3;
constexpr double kFastFilterRetrySeconds = 2;
constexpr double kSaveDelaySeconds = 3;
constexpr double kKeysPerSecond = 1000;
/// A service that was down comes back without any event on the phone.
constexpr double kSlowRetrySeconds = 300;
constexpr double kDay = 24 * 3600;

struct IdListSource {
  const char* key;
  ZVFileManager::TextSet (*load)(int64_t uin);
  bool (*store)(const ZVFileManager::TextSet&, int64_t uin);
};

constexpr IdListSource kIdLists[] = {
    {"ZV_IOS_FILE_UPLOAD_URLS", ZVFileManager::assetsIdsLocalStorage,
     ZVFileManager::storageAssetsIds},
    {"ZV_IOS_FILE_UPLOAD_ID_AND_SIZE", ZVFileManager::assetIdsAndSizeLocalStorage,
     ZVFileManager::storageAssetIdsAndSize},
};

/// Stands in the fast filter set for one content among several of that second and size; without a
/// digest, for there being several.
QString contentKey(const ZVAssetInfo& asset, const QByteArray& sha) {
  return asset.fastFilterString() + '+' + sha.toHex();
}

/// Of what the phone has: a video may have been compressed on its way.
QByteArray originalSHA(const ZelvarFile& file) {
  return file.origSHA().isEmpty() ? file.sha() : file.origSHA();
}

}  // namespace

template <class... Arguments>
auto CloudPhotoIndex::onQueue(void (CloudPhotoIndex::*step)(Arguments...)) {
  return platform::answerOn(
      queue_, weak_from_this(), [] { return true; }, std::bind_front(step, this));
}

CloudPhotoIndex::CloudPhotoIndex(platform::Queue queue, int64_t uin, platform::Block changed)
    : queue_(std::move(queue)),
      uin_(uin),
      changed_(std::move(changed)),
      cloudPhotosAndDownloadSet_(
          ZVFileManager::fastFiltersLocalStorage(uin).value_or(QSet<QString>())) {
  const auto& settings = CloudSettingManager::sharedManager();
  NotUseIdFilter_ = settings->NotUseIdFilter();
  if (settings->requestCloudAssetIdSuccess()) idFetches_[kIds] = Fetch::done;
  if (settings->requestCloudAssetIdAndSizeSuccess()) idFetches_[kIdsAndSize] = Fetch::done;
  lookDaily();
}

/// The sign-out waits for it, but not until all its photos are freed.
CloudPhotoIndex::~CloudPhotoIndex() {
  platform::Queue::global().async([photos = std::move(cloudPhotosSet_),
                                   contents = std::move(cloudContents_),
                                   keys = std::move(cloudPhotosAndDownloadSet_)] {});
}

bool CloudPhotoIndex::checkNetDataStatus() {
  const bool hasIds = checkRequestCloudConfigGet();
  if (fastFilterFetch_ == Fetch::missing) requestFastFilter();
  if (needsRefresh_) doRefreshCloudAlbum();
  const bool hasFastFilter = fastFilterFetch_ == Fetch::done;
  logDebug(kModuleGalleryBackup,
           QString("checkNetDataStatus : %1  , %2").arg(int{hasIds}).arg(int{hasFastFilter}));
  return hasIds && hasFastFilter;
}

void CloudPhotoIndex::retryLater() {
  retry_.plan(kSlowRetrySeconds, [this] {
    if (CloudNetworkUtils::isNetworkEnable()) checkNetDataStatus();
  });
}

// ---- Matching.

void CloudPhotoIndex::findTwins(const ZVAssetInfoList& cameraRoll) {
  QHash<std::pair<int64_t, int64_t>, const ZVAssetInfo*> bySecondAndSize;
  bySecondAndSize.reserve(std::ssize(cameraRoll));
  twins_.clear();
  for (const ZVAssetInfoPtr& record : cameraRoll) {
    const auto asset = record->phasset();  // its size needs no look at the disk
    const int64_t second = asset->creationDate.toMSecsSinceEpoch() / 1000;
    const auto other = std::exchange(bySecondAndSize[{second, asset->file.size}], record.get());
    if (other) twins_ << other << record.get();
  }
}

CloudPhotoIndex::Match CloudPhotoIndex::match(const ZVAssetInfoPtr& asset) {
  const QString key = asset->fastFilterString();
  const bool isListed = cloudPhotosSet_.contains(key);
  if (isListed || isKnown(key)) {
    if (isDoubtful(*asset)) return matchByContent(asset);
    if (!isListed) return fileWithContent(asset).value_or(nullptr) ? listed() : Match::backedUp;
    // The service tells of it once, and a kill or a full disk may have taken that away.
    addFastFilterString(key);
    return listed();
  }
  if (NotUseIdFilter_ || !checkFilterIdWihtInfo(*asset)) return matchWithOtherDate(asset);
  addFastFilterString(key);
  return Match::backedUp;
}

/// A photo that was saved from the cloud has another date on the phone, and often another name.
CloudPhotoIndex::Match CloudPhotoIndex::matchWithOtherDate(const ZVAssetInfoPtr& asset) {
  if (!requestCloudPhotosFinish_ || missing_.contains(asset.get())) return Match::none;
  const std::optional<ZelvarFilePtr> file = fileWithContent(asset);
  if (!file) return Match::backedUp;
  if (!*file) {
    missing_.insert(asset.get());
    return Match::none;
  }
  addFastFilterString(contentKey(*asset, digests_->known(*asset)));
  addFastFilterString(asset->fastFilterString());
  return listed();
}

/// Null when the cloud's list has none, nullopt while the asset is being read.
std::optional<ZelvarFilePtr> CloudPhotoIndex::fileWithContent(const ZVAssetInfoPtr& asset) {
  if (!cloudContents_.contains(asset->size())) return nullptr;
  const std::optional<QByteArray> sha = digests_->request(asset);
  return sha ? std::optional(fileWithContent(asset->size(), *sha)) : std::nullopt;
}

ZelvarFilePtr CloudPhotoIndex::fileWithContent(int64_t size, const QByteArray& sha) const {
  const auto [first, last] = cloudContents_.equal_range(size);
  const auto found = std::find_if(
      first, last, [&](const auto& photo) { return !sha.isNull() && photo.sha == sha; });
  return found == last ? nullptr : found->file;
}

/// Second and size may stand for another photo: the phone or the cloud has or had several of them,
/// the cloud's has another name or content, or the phone's was edited.
bool CloudPhotoIndex::isDoubtful(const ZVAssetInfo& asset) const {
  if (twins_.contains(&asset) || isKnown(contentKey(asset, {}))) return true;
  const auto [first, last] = cloudPhotosSet_.equal_range(asset.fastFilterString());
  if (first == last) return false;
  if (const auto file = asset.phasset(); file && file->isRewritten) return true;
  const QByteArray& sha = first->sha;
  if (std::any_of(first, last, [&](const auto& photo) { return photo.sha != sha; })) return true;
  if (const QByteArray own = digests_->known(asset); !own.isNull()) return own != sha;
  const QString name = asset.filename();
  return std::none_of(first, last, [&](const auto& photo) { return photo.file->name() == name; });
}

CloudPhotoIndex::Match CloudPhotoIndex::matchByContent(const ZVAssetInfoPtr& asset) {
  const std::optional<QByteArray> sha = digests_->request(asset);
  if (!sha || !requestCloudPhotosFinish_) return Match::backedUp;
  if (sha->isNull()) return Match::none;  // its upload will fail where the user sees it
  // It stays in doubt, though the other may leave both the phone and the cloud.
  addFastFilterString(contentKey(*asset, {}));
  const QString key = contentKey(*asset, *sha);
  // A copy has another date on the phone than in the cloud, which takes no content twice.
  const bool isThere = listHas(key) || fileWithContent(asset->size(), *sha);
  if (!isThere) return isKnown(key) ? Match::backedUp : Match::none;
  addFastFilterString(key);
  addFastFilterString(asset->fastFilterString());
  return listed();
}

/// The key is that of a second and size, or of one content among them.
bool CloudPhotoIndex::listHas(const QString& key) const {
  const auto sha = QByteArray::fromHex(key.section('+', 2).toLatin1());
  const auto [first, last] = cloudPhotosSet_.equal_range(key.section('+', 0, 1));
  return std::any_of(first, last,
                     [&](const auto& photo) { return sha.isEmpty() || photo.sha == sha; });
}

ZelvarFilePtr CloudPhotoIndex::fileOf(const ZVAssetInfo& asset) const {
  const QByteArray sha = digests_->known(asset);
  const auto [first, last] = cloudPhotosSet_.equal_range(asset.fastFilterString());
  const auto photo = std::find_if(
      first, last, [&](const auto& photo) { return sha.isNull() || photo.sha == sha; });
  return photo == last ? fileWithContent(asset.size(), sha) : photo->file;
}

void CloudPhotoIndex::noteBackedUp(const ZVAssetInfo& asset, const ZelvarFilePtr& sent) {
  QStringList keys{asset.fastFilterString()};
  // The asset may have been edited since, and then has a digest that the cloud lacks.
  const QByteArray sha = sent ? originalSHA(*sent) : digests_->known(asset);
  if (!sha.isNull() && isDoubtful(asset)) keys << contentKey(asset, sha);
  for (const QString& key : keys) {
    if (sent) {
      sent_.insert(key, sent->fid());
    } else {
      addFastFilterString(key);
    }
  }
}

/// What the cloud's new list lacks though it was sent before has been deleted, or the cloud has
/// lost it. What the service had already may have another date there, or another original.
void CloudPhotoIndex::settleSent(const Sent& sentBefore, const QSet<QString>& listedIds) {
  for (const auto& [key, id] : sentBefore.asKeyValueRange()) {
    if (!sent_.contains(key)) continue;
    if (!listHas(key) && !listedIds.contains(id)) {
      unlisted_ << key;
      mayHaveLoss_ = true;
      continue;
    }
    sent_.remove(key);
    addFastFilterString(key);
  }
}

/// The service has named all that came since it was asked before, also what was deleted. The rest
/// is lost, because the cloud was put back from a backup, and is sent again.
void CloudPhotoIndex::settleUnlisted() {
  for (const QString& key : std::exchange(unlisted_, {})) {
    if (!sent_.remove(key) || cloudPhotosAndDownloadSet_.contains(key)) continue;
    ++losses_;
    missing_.clear();
  }
}

// ---- The id lists that older clients have written.

bool CloudPhotoIndex::checkRequestCloudConfigGet() {
  for (const IdList list : {kIds, kIdsAndSize}) {
    if (idFetches_[list] == Fetch::missing) requestCloudConfigGet(list);
  }
  const bool areFetched = idFetches_[kIds] == Fetch::done && idFetches_[kIdsAndSize] == Fetch::done;
  if (!areFetched && !failRequestIdsMoreTime_) return false;
  for (const IdList list : {kIds, kIdsAndSize}) {
    if (!idLists_[list]) idLists_[list] = kIdLists[list].load(uin_).value_or(QSet<QString>());
  }
  return true;
}

void CloudPhotoIndex::requestCloudConfigGet(IdList list) {
  idFetches_[list] = Fetch::underWay;
  logError(kModuleFileManager, QString("开始拉取ID ： %1").arg(kIdLists[list].key));
  base::shared<ZelvarSDK>()->fetchCloudStorage(
      {kIdLists[list].key}, std::bind_front(onQueue(&CloudPhotoIndex::idListAnswered), list));
}

void CloudPhotoIndex::idListAnswered(IdList list, const QMap<QString, QString>& values,
                                     const Error& error) {
  const QString key = kIdLists[list].key;
  logError(kModuleFileManager,
           QString("结束拉取ID ： %1，config : %2, error :　%3")
               .arg(key, QString::number(values.size()), QString::number(error.code)));
  if (!error) {
    const QStringList entries = values.value(key).split(',', Qt::SkipEmptyParts);
    idLists_[list].emplace(entries.begin(), entries.end());
    kIdLists[list].store(idLists_[list], uin_);
    idFetches_[list] = Fetch::done;
    return changed_();
  }
  const int failures = requestAssetIdFailCount_;
  if (failures > kLastIdRetry) {
    logError(kModuleFileManager, "连续失败五次拉取ID ： " + key);
    failRequestIdsMoreTime_ = true;
    return changed_();
  }
  queue_.after(2.0 * failures * failures, [weak = weak_from_this(), list, key] {
    const auto self = weak.lock();
    if (!self) return;
    logError(kModuleFileManager, QString("重试失败的拉取ID ： %1，requestAssetIdFailCount : %2")
                                     .arg(key, QString::number(self->requestAssetIdFailCount_++)));
    self->requestCloudConfigGet(list);
  });
}

bool CloudPhotoIndex::checkFilterIdWihtInfo(const ZVAssetInfo& asset) const {
  const QString id = asset.localID().left(asset.localID().indexOf('/'));
  const auto& withSizes = idLists_[kIdsAndSize];
  return (idLists_[kIds] && idLists_[kIds]->contains(id)) ||
         (withSizes && withSizes->contains(id + "+&+" + QString::number(asset.size())));
}

// ---- The fast filter set.

void CloudPhotoIndex::requestFastFilter() {
  if (fastFilterFetch_ == Fetch::underWay) return logInfo(kModuleTask, "26114正在拉取.return");
  fastFilterFetch_ = Fetch::underWay;
  base::shared<ZelvarSDK>()->fetchPicVideoInfo(onQueue(&CloudPhotoIndex::fastFilterAnswered));
}

/// What the cloud has lost shows only when its photo list is loaded.
void CloudPhotoIndex::askForLoss() {
  if (!requestCloudPhotosFinish_ || fastFilterFetch_ != Fetch::done) return;
  if (!std::exchange(mayHaveLoss_, false)) return;
  base::shared<ZelvarSDK>()->fetchPicVideoInfo(onQueue(&CloudPhotoIndex::fastFilterAnswered));
}

void CloudPhotoIndex::fastFilterAnswered(const QSet<QString>& keys, bool finished,
                                         const Error& error) {
  const auto counts = [&] {
    return QString(", 拉取count:%1, 总数count:%2").arg(keys.size()).arg(fastFilterCount());
  };
  if (error.code == ZelvarSDK::kVersionLost) {
    forgetBackedUp();
  } else if (fastFilterFetch_ == Fetch::done && error) {
    return refreshLater();
  }
  if (error && ++fastFilterFailCount_ <= kFastFilterRetries) {
    logInfo(kModuleTask, QString("26114拉取失败第%1次").arg(fastFilterFailCount_) + counts());
    queue_.after(kFastFilterRetrySeconds, [weak = weak_from_this()] {
      const auto self = weak.lock();
      if (!self) return;
      self->fastFilterFetch_ = Fetch::missing;
      self->requestFastFilter();
    });
    return;
  }
  for (const QString& key : keys) addFastFilterString(key);
  logInfo(kModuleTask, "26114拉取数据" + counts());
  if (!error && !finished) return;
  flush();  // the position in the service's list is stored already: these pages won't come again
  fastFilterFailCount_ = 0;
  fastFilterFetch_ = error ? Fetch::missing : Fetch::done;
  if (error) return retryLater();
  logInfo(kModuleTask, "26114拉取完成");
  settleUnlisted();
  askForLoss();
  changed_();
}

/// The cloud was put back from a backup. It can't name the photos that it has lost, so from now on
/// only those count that it still holds.
void CloudPhotoIndex::forgetBackedUp() {
  ++losses_;
  stopUsingIdLists();
  CloudSettingManager::sharedManager()->setNotUseIdFilter(true);  // also after a kill
  cloudPhotosAndDownloadSet_.clear();
  cloudPhotosSet_.clear();
  cloudContents_.clear();
  missing_.clear();
  requestCloudPhotosFinish_ = false;
  needsRefresh_ = true;
  fastFilterFetch_ = Fetch::underWay;
  changed_();  // no asset is matched before the answer
  // Before the next request: after a kill until then, the loss is told again.
  storageFastFilterSet();
}

void CloudPhotoIndex::addFastFilterString(const QString& key) {
  if (cloudPhotosAndDownloadSet_.contains(key)) return;
  cloudPhotosAndDownloadSet_.insert(key);
  // All of the set is written each time, for hours while a first backup runs. What a kill takes of
  // it, the service tells again at the next login.
  save_.plan(kSaveDelaySeconds + static_cast<double>(fastFilterCount()) / kKeysPerSecond,
             [this] { storageFastFilterSet(); });
}

void CloudPhotoIndex::storageFastFilterSet() {
  if (ZVFileManager::storagefastFilters(cloudPhotosAndDownloadSet_, uin_)) return;
  logError(kModuleFileManager, "cannot store the fast filter set");
}

// ---- The cloud's photo list.

/// The answer is the whole list, so one request runs and at most one waits.
void CloudPhotoIndex::doRefreshCloudAlbum() {
  needsRefresh_ = isRefreshing_;
  if (std::exchange(isRefreshing_, true)) return;
  base::shared<ZelvarSDK>()->fetchFileListRecursively(
      kPicturesAndVideos,
      [answered = onQueue(&CloudPhotoIndex::cloudAlbumAnswered), removals = removals_,
       sentBefore = sent_](const ZelvarFileList& files, bool, bool finished, auto,
                           const Error& error) {
        if (finished) answered(files, removals, sentBefore, error);
      });
}

void CloudPhotoIndex::cloudAlbumAnswered(const ZelvarFileList& files, uint64_t removals,
                                         const Sent& sentBefore, const Error& error) {
  isRefreshing_ = false;
  if (error) {
    needsRefresh_ = true;
    return retryLater();
  }
  removalsListed_ = removals;
  setCloudPhotos(files, sentBefore);
  // A logout destroys the index while main waits, so this never reaches the next user.
  platform::Queue::main().async([weak = weak_from_this(), files, sender = this] {
    if (weak.expired()) return;
    ZVNotification::postNotificationName(
        kCloudAlbumFetchFinishedNotification, sender,
        QVariantMap{{kCloudAlbumFileListKey, QVariant::fromValue(files)}});
  });
  if (needsRefresh_) doRefreshCloudAlbum();
}

void CloudPhotoIndex::setCloudPhotos(const ZelvarFileList& files, const Sent& sentBefore) {
  const QMultiHash<QString, CloudPhoto> before = std::exchange(cloudPhotosSet_, {});
  cloudPhotosSet_.reserve(files.size());
  cloudContents_.clear();
  cloudContents_.reserve(files.size());
  QSet<QString> ids;
  for (const ZelvarFilePtr& file : files) {
    if (!sentBefore.isEmpty()) ids << file->fid();
    const QByteArray original = originalSHA(*file);
    const auto taken = static_cast<int64_t>(file->ttime());  // before 1970, too
    cloudPhotosSet_.insert(QString::number(taken / 1000) + '+' + QString::number(file->origSize()),
                           {original, file});
    cloudContents_.insert(file->origSize(), {original, file});
    // What comes back to the phone is the compressed video.
    if (original != file->sha()) cloudContents_.insert(file->size(), {file->sha(), file});
  }
  requestCloudPhotosFinish_ = true;
  mayHaveLoss_ = mayHaveLoss_ ||
                 std::any_of(before.keyBegin(), before.keyEnd(),
                             [this](const QString& key) { return !cloudPhotosSet_.contains(key); });
  settleSent(sentBefore, ids);
  askForLoss();
  changed_();
}

void CloudPhotoIndex::refreshLater() {
  refresh_.plan(kSlowRetrySeconds, [this] {
    // A list shows no loss of what had come after the one before, or of one edit among several.
    mayHaveLoss_ = true;
    doRefreshCloudAlbum();
  });
}

/// A phone that stays connected and takes no photos would never hear that the cloud's disk has
/// damaged one.
void CloudPhotoIndex::lookDaily() {
  daily_.plan(kDay, [this] {
    refreshLater();
    lookDaily();
  });
}

void CloudPhotoIndex::invalidateCloudPhotos() {
  ++removals_;
  doRefreshCloudAlbum();
  changed_();
}
