#include "app/backup/cleaner/ZVLocalAssetStorage.h"

#include "app/backup/filter/ZVPhotoFilterManager.h"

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
