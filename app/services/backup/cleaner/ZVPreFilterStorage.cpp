#include "app/services/backup/cleaner/ZVPreFilterStorage.h"

#include "app/common/device/CloudNetworkUtils.h"
#include "app/services/backup/filter/ZVPhotoFilterManager.h"
#include "app/services/tasks/CellularQuestion.h"
#include "app/services/tasks/upload/ZVUploadManager.h"

void ZVPreFilterStorage::setContainerIndex(size_t index) {
  if (index >= kContainerCount) return;
  containerIndex_ = index;
  didUpdatePhotos();
}

void ZVPreFilterStorage::reloadData() {
  const ZVPhotoFilterManager::ResultPtr lists = ZVPhotoFilterManager::sharedInstance()->result();
  for (ZVAssetSectionContainer& group : assetContainers_) {
    const bool areScreenshots = group.type == ZVAssetSectionContainer::Type::screenshots;
    group.assetInfos = areScreenshots ? lists->screenshotAssetInfos : lists->lowQualityAssetInfos;
    std::erase_if(group.assetInfos,
                  [this](const auto& photo) { return excluded_.contains(photo); });
    group.selectedAssetInfos.keepOnly(group.assetInfos);
  }
  didUpdatePhotos();
}

std::span<const ZVAssetInfoList> ZVPreFilterStorage::photoGroups() const {
  const ZVAssetInfoList& photos = assetContainers_[containerIndex_].assetInfos;
  return {&photos, photos.empty() ? 0U : 1U};
}

size_t ZVPreFilterStorage::numberOfPhotos() const {
  return assetContainers_.front().assetInfos.size() + assetContainers_.back().assetInfos.size();
}

void ZVPreFilterStorage::manualBackupSelectedItems(std::function<void()> queued) {
  const auto upload = weakly([this, photos = selection().photos(), queued](bool force) {
    doManualBackupItems(photos, force);
    queued();
  });
  if (!CloudNetworkUtils::is3G()) return upload(false);
  askForCellular([upload] { upload(true); });
}

void ZVPreFilterStorage::doManualBackupItems(const ZVAssetInfoList& photos, bool force) {
  ZVUploadManager::sharedInstance()->uploadAssets(photos, force, ZVUploadQuality::original);
  for (const ZVAssetInfoPtr& photo : photos) excluded_.add(photo);
  reloadData();
}
