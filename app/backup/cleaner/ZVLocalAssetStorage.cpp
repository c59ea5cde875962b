#include "app/backup/cleaner/ZVLocalAssetStorage.h"

#include "app/backup/filter/ZVPhotoFilterManager.h"
#include "base/Process.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

using platform::Queue;

namespace {

constexpr int kPicturesAndVideos = 24;

/// Reads the photos anew: a digest from earlier may be of other content.
ItemSet photosHeldIn(const ZelvarFileList& cloudFiles, const ZVAssetInfoList& photos,
                     const std::weak_ptr<const void>& asker) {
  QSet<QByteArray> digests;
  for (const ZelvarFilePtr& file : cloudFiles) digests << file->sha();
  ItemSet held;
  for (const ZVAssetInfoPtr& photo : photos) {
    if (asker.expired()) break;
    if (photo->calculateSha() && digests.contains(photo->sha())) held.add(photo);
  }
  return held;
}

}  // namespace

ZVLocalAssetStorage::ZVLocalAssetStorage() {
  ZVPhotoFilterManager::sharedInstance()->doRefreshCloudAlbum();
}

void ZVLocalAssetStorage::reloadData() {
  const ZVPhotoFilterManager::ResultPtr lists = ZVPhotoFilterManager::sharedInstance()->result();
  if (lists->inCloudAssetInfos != inCloud_) {
    inCloud_ = lists->inCloudAssetInfos;
    days_ = ZVAlbumFileListHandleForIPhone(inCloud_, ZVAssetFilterType::images).fileList();
    numberOfPhotos_ = 0;
    for (const ZVAssetInfoList& day : days_.sections) numberOfPhotos_ += day.size();
    selectedItems_.keepOnly(inCloud_);
  }
  didUpdatePhotos();
}

bool ZVLocalAssetStorage::didSynchronized() const {
  return numberOfPhotos_ > 0 || ZVPhotoFilterManager::sharedInstance()->filterStatus() ==
                                    ZVPhotoFilterManager::Status::done;
}

void ZVLocalAssetStorage::verifySelection(Finish finish) {
  // The first request may join one that was under way, and miss what another device has deleted
  // since that began. The second begins after this call.
  fetchCloudFiles(finish, [this, finish](const ZelvarFileList&) {
    fetchCloudFiles(
        finish, [this, finish](const ZelvarFileList& files) { compareSelection(files, finish); });
  });
}

void ZVLocalAssetStorage::fetchCloudFiles(const Finish& failed,
                                          std::function<void(const ZelvarFileList&)> fetched) {
  const auto answered = weakly([failed, fetched](const ZelvarFileList& files, bool hasFailed) {
    hasFailed ? failed(false, "无法核对云端照片，请检查网络后重试") : fetched(files);
  });
  base::shared<ZelvarSDK>()->fetchFileListRecursively(
      kPicturesAndVideos, [answered](const ZelvarFileList& files, bool, bool finished, auto,
                                     const platform::Error& error) {
        if (finished) Queue::main().async(std::bind_front(answered, files, bool(error)));
      });
}

void ZVLocalAssetStorage::compareSelection(const ZelvarFileList& cloudFiles, const Finish& finish) {
  const auto compared =
      weakly([this, finish](const ItemSet& held) { deselectAllBut(held, finish); });
  Queue::global().async(
      [cloudFiles, compared, photos = selectedItems_.photos(), asker = weak_from_this()] {
        Queue::main().async(std::bind_front(compared, photosHeldIn(cloudFiles, photos, asker)));
      });
}

void ZVLocalAssetStorage::deselectAllBut(const ItemSet& held, const Finish& finish) {
  ZVAssetInfoList missing = selectedItems_.photos();
  std::erase_if(missing, [&](const ZVAssetInfoPtr& photo) { return held.contains(photo); });
  if (missing.empty()) return finish(true, {});
  deselectItems(missing);
  ZVPhotoFilterManager::sharedInstance()->doRefreshCloudAlbum();
  finish(false, QString("有%1张照片不在云端，已取消选择").arg(missing.size()));
}
