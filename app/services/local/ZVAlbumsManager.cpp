#include "app/services/local/ZVAlbumsManager.h"

#include <ranges>

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "base/Process.h"
#include "base/RandomSource.h"
#include "platform/foundation/Log.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/ui/view/Drawing.h"

using namespace platform::photos;
using platform::logDebug;
using platform::logError;

namespace {

/// A first screenful appears one by one, the rest of the camera roll in batches.
constexpr size_t kPublishedSingly = 24;
constexpr size_t kRefreshBatch = 252;

void postLater(const QString& name, const platform::UserInfo& userInfo = {}) {
  platform::NotificationCenter::shared()->postLater(name, {}, userInfo);
}

QString stringWithAuthorizationStatus(Authorization status) {
  static const QStringList names{"NotDetermined", "Restricted", "Denied", "Authorized"};
  return "PHAuthorizationStatus" + names.value(static_cast<int>(status));
}

ZVAssetsGroupInfoPtr makeGroup(const AlbumPtr& album) {
  return std::make_shared<ZVAssetsGroupInfo>(QString::fromStdString(base::random().uuid()), album);
}

bool matches(const ZVAssetInfo& record, const QVariant& key, ZVAssetMatchKey keyType) {
  switch (keyType) {
    case ZVAssetMatchKey::fileName:
      return record.filename() == key.toString();
    case ZVAssetMatchKey::url:
      return record.url().text() == key.toString();
    case ZVAssetMatchKey::sha:
      return !record.sha().isNull() && record.sha() == key.toByteArray();
    case ZVAssetMatchKey::localID:
      return record.localID() == key.toString();
  }
  return false;
}

PhotoLibrary::Created answering(const QString& name, bool isInCloud,
                                ZVAlbumsManager::Completion completion) {
  return [name, isInCloud, completion = std::move(completion)](const QString& localID,
                                                               const platform::Error& error) {
    if (error) {
      logError(kModuleNone,
               QString("保存照片(视频)到系统相册失败! name:%1 error:%2").arg(name, error.text));
    } else if (isInCloud) {
      ZVNotification::postNotificationName(
          kCloudSavePhotoSuccessNotification,
          ZVAlbumsManager::sharedInstance()->assetInfoWithPhotoUploadIdentifier(localID));
    }
    if (completion) completion(!error, error);
  };
}

/// A save is often the first use of the library, so it may have to ask for access.
void withAccess(std::function<void(PhotoLibrary&)> work) {
  PhotoLibrary::shared()->requestAuthorization(
      [work = std::move(work)](Authorization) { work(*PhotoLibrary::shared()); });
}

}  // namespace

const std::shared_ptr<ZVAlbumsManager>& ZVAlbumsManager::sharedInstance() {
  const auto& manager = base::shared<ZVAlbumsManager>();
  if (!manager->isStarted_.exchange(true)) manager->start();
  return manager;
}

void ZVAlbumsManager::start() {
  PhotoLibrary::shared()->requestAuthorization([](Authorization status) {
    logDebug(kModuleAlbumManager,
             "程序启动申请授权,用户相册的授权为:" + stringWithAuthorizationStatus(status));
  });
  observer_.observe(kPhotoLibraryDidChange,
                    [this](const platform::Notification&) { photoLibraryDidChange(); });
  reloadAssetsFromSystemAlbum();
}

bool ZVAlbumsManager::albumLibraryAccessible() {
  return PhotoLibrary::shared()->authorization() == Authorization::authorized;
}

ZVAssetsGroupInfoList ZVAlbumsManager::groups() const {
  return albumLibraryAccessible() ? groups_.get() : ZVAssetsGroupInfoList();
}

void ZVAlbumsManager::fetchAssetsGroupInfoWithBlock(
    const std::function<void(const ZVAssetsGroupInfoList&)>& block) {
  block(albumLibraryAccessible() ? sharedInstance()->groups() : ZVAssetsGroupInfoList());
}

void ZVAlbumsManager::reloadAssetsFromSystemAlbum() {
  if (!albumLibraryAccessible())
    return logDebug(kModuleAlbumManager, "reloadAssetsFromSystemAlbum 没有相册访问权限");
  if (isLoadPlanned_.exchange(true)) return;
  onQueue(&ZVAlbumsManager::loadAllPHGroups);
}

void ZVAlbumsManager::onQueue(void (ZVAlbumsManager::*step)()) {
  accessSysLibraryQueue_.async([weak = weak_from_this(), step] {
    if (const auto self = weak.lock()) (*self.*step)();
  });
}

void ZVAlbumsManager::photoLibraryDidChange() {
  const Status status = status_;
  logDebug(kModuleAlbumManager,
           QString("系统相册变化通知来了,当前状态是:%1").arg(static_cast<int>(status)));
  if (status == Status::complete) return onQueue(&ZVAlbumsManager::applyChange);
  if (groups_.get().empty()) logDebug(kModuleAlbumManager, "相册为空,重新刷新group");
  // A load that is under way stops at its next asset, and another follows it.
  reloadAssetsFromSystemAlbum();
}

void ZVAlbumsManager::loadAllPHGroups() {
  logDebug(kModuleAlbumManager, "开始扫描相册");
  status_ = Status::loading;
  isLoadPlanned_ = false;
  shown_ = PhotoLibrary::shared()->snapshot();
  ZVAssetsGroupInfoList groups;
  for (const AlbumPtr& album : shown_->albums()) {
    logDebug(kModuleAlbumManager,
             QString("相册名称:%1 : 相片数量:%2, 视频数量:%3")
                 .arg(album->title, QString::number(album->countOf(MediaType::image)),
                      QString::number(album->countOf(MediaType::video))));
    groups.push_back(makeGroup(album));
  }
  groups_.set(groups);
  status_ = Status::enumerating;

  if (!enumeratePHAsset(*groups.front())) return;
  logDebug(kModuleAlbumManager, "优先扫描相机胶卷相册结束");
  postLater(kZVLoadPhotoAssetsFinishNotification);
  for (const auto& group : groups | std::views::drop(1)) {
    if (!enumeratePHAsset(*group)) return;
  }
  status_ = Status::complete;
  logDebug(kModuleAlbumManager, QString("扫描相册结束 :%1").arg(groups.size()));
  postLater(kZVLoadPhotoAssetsFinishNotification);
}

bool ZVAlbumsManager::enumeratePHAsset(ZVAssetsGroupInfo& group) {
  const AlbumPtr album = group.collection();
  const bool isCameraRoll = group.isCameraRoll();
  const bool isFirstFill = group.photoAssets()->empty();
  logDebug(kModuleAlbumManager, QString("开始遍历 %1 相册").arg(album->title));
  ZVAssetInfoList records;
  for (const AssetPtr& asset : album->assets | std::views::reverse) {
    if (isLoadPlanned_) {
      logDebug(kModuleAlbumManager, "有新的通知,结束enumeratePHAsset遍历");
      return false;
    }
    records.push_back(recordOf(asset));
    if (isCameraRoll) records.back()->reloadPHAssetInfoWithPHAsset(asset);
    if (isFirstFill && records.size() <= kPublishedSingly) group.setPhotoAssets(records);
    if (isCameraRoll && records.size() % kRefreshBatch == 0) {
      group.setPhotoAssets(records);
      const int refreshes = static_cast<int>(records.size() / kRefreshBatch);
      postLater(kZVEnumPhotoAssetsRefreshNotification,
                QVariantMap{{kZVEnumPhotoAssetsRefreshNotificationCountKey, refreshes}});
    }
  }
  group.setPhotoAssets(std::move(records));
  logDebug(kModuleAlbumManager, QString("遍历结束 %1 相册").arg(album->title));
  return true;
}

void ZVAlbumsManager::applyChange() {
  if (status_ != Status::complete) return;  // an interrupted load is followed by a full one
  const SnapshotPtr now = PhotoLibrary::shared()->snapshot();
  if (now == shown_) return;
  ZVAssetsGroupInfoList groups{groups_.get().front()};
  updateCameraRoll(*groups.front(), *now);
  for (const AlbumPtr& album : now->albums() | std::views::drop(1)) {
    groups.push_back(updatedGroup(album));
  }
  shown_ = now;
  groups_.set(std::move(groups));
  postLater(kZVLoadPhotoAssetsFinishNotification);
}

void ZVAlbumsManager::updateCameraRoll(ZVAssetsGroupInfo& group, const Snapshot& now) {
  logDebug(kModuleAlbumManager, "album photo changed");
  ZVAssetInfoList records = *group.photoAssets();
  const size_t removed = std::erase_if(records, [&](const ZVAssetInfoPtr& record) {
    const AssetPtr asset = now.assetWithIdentifier(record->localID());
    if (asset && asset != record->phasset()) record->reloadPHAssetInfoWithPHAsset(asset);
    return !asset;
  });
  logDebug(kModuleAlbumManager, QString("image removed count %1").arg(removed));
  const Assets inserted = now.without(*shown_);
  logDebug(kModuleAlbumManager, QString("image insert count %1").arg(inserted.size()));
  for (const AssetPtr& asset : inserted) {
    records.push_back(recordOf(asset));
    records.back()->reloadPHAssetInfoWithPHAsset(asset);  // it may be back from the trash
  }
  group.setCollection(now.cameraRoll());
  group.setPhotoAssets(std::move(records));
}

ZVAssetsGroupInfoPtr ZVAlbumsManager::updatedGroup(const AlbumPtr& album) {
  const ZVAssetsGroupInfoList groups = groups_.get();
  const auto known = std::ranges::find_if(groups, [&](const ZVAssetsGroupInfoPtr& group) {
    return group->collection()->localIdentifier == album->localIdentifier;
  });
  if (known != groups.end() && (*known)->collection()->assets == album->assets) return *known;
  logDebug(kModuleAlbumManager, "album changed " + album->title);
  const ZVAssetsGroupInfoPtr group = known != groups.end() ? *known : makeGroup(album);
  group->setCollection(album);
  enumeratePHAsset(*group);
  return group;
}

ZVAssetInfoPtr ZVAlbumsManager::recordOf(const AssetPtr& asset) {
  std::lock_guard lock(cacheMutex_);
  ZVAssetInfoPtr& record = assetInfoCache_[asset->localIdentifier];
  if (!record) record = ZVAssetInfo::assetInfoWithPHAsset(asset);
  return record;
}

ZVAssetInfoPtr ZVAlbumsManager::assetInfoWithPhotoUploadIdentifier(const QString& identifier) {
  const QString localID = ZVAssetInfo::phassetIdWithPhotoUploadId(identifier);
  const AssetPtr asset = PhotoLibrary::shared()->snapshot()->assetWithIdentifier(localID);
  return asset ? recordOf(asset) : nullptr;
}

ZVAssetInfoPtr ZVAlbumsManager::assetInfoForMatchKey(const QVariant& key, ZVAssetMatchKey keyType) {
  const auto& manager = sharedInstance();
  const ZVAssetsGroupInfoList groups = manager->groups();
  if (groups.empty()) return nullptr;
  // There are groups, so the library has been read and this doesn't wait.
  if (keyType == ZVAssetMatchKey::localID) {
    return manager->assetInfoWithPhotoUploadIdentifier(key.toString());
  }
  // The camera roll holds the records of all other albums too.
  const auto records = groups.front()->photoAssets();
  const auto found = std::ranges::find_if(
      *records, [&](const ZVAssetInfoPtr& record) { return matches(*record, key, keyType); });
  return found != records->end() ? *found : nullptr;
}

void ZVAlbumsManager::deleteAssetInfosFromSystemAlbum(const ZVAssetInfoList& records,
                                                      Completion completion) {
  Assets assets;
  for (const ZVAssetInfoPtr& record : records) {
    if (AssetPtr asset = record->phasset()) {
      assets.push_back(std::move(asset));
    } else {
      logDebug(kModuleAlbumManager, "assetInfo 获取属性失败 " + record->localID());
    }
  }
  PhotoLibrary::shared()->deleteAssets(
      std::move(assets), [completion = std::move(completion)](const platform::Error& error) {
        if (completion) completion(!error, error);
      });
}

void ZVAlbumsManager::saveFileToPhotoAlbum(const platform::Url& file, ZVAssetInfo::Type fileType,
                                           Completion completion, bool isInCloud,
                                           const QString& name) {
  withAccess([=, completion = std::move(completion)](PhotoLibrary& library) {
    library.createAssetFromFile(file.path(), fileType,
                                answering(file.text(), isInCloud, completion), name);
  });
}

void ZVAlbumsManager::saveImageToPhotoAlbum(const ui::Image& image, Completion completion) {
  withAccess([image, completion = std::move(completion)](PhotoLibrary& library) {
    const bool isOpaque = !image.pixels().hasAlphaChannel();
    library.createAssetFromData(isOpaque ? ui::jpegFile(image, 0.95) : ui::pngFile(image),
                                answering({}, false, completion));
  });
}
