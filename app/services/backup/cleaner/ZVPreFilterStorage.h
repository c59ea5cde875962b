#pragma once

#include <array>

#include "app/services/backup/cleaner/ZVPhotoCleanerStorage.h"

/// One group of the filter screen, with its own selection. Main thread.
struct ZVAssetSectionContainer {
  enum class Type { screenshots = 0, lowQuality = 1 };

  QString title() const { return type == Type::screenshots ? "截图" : "低质量图"; }
  QString subTitle() const {
    return assetInfos.empty() ? "无" : QString("%1张").arg(assetInfos.size());
  }

  Type type;
  ZVAssetInfoList assetInfos = {};
  PhotoSelection selectedAssetInfos = {};
};

/// The filter screen's data: the screenshots and the low-quality photos that are not backed up, one
/// group shown at a time. Main thread.
class ZVPreFilterStorage final : public ZVPhotoCleanerStorage {
 public:
  static constexpr size_t kContainerCount = 2;

  const std::array<ZVAssetSectionContainer, kContainerCount>& assetContainers() const {
    return assetContainers_;
  }
  size_t containerIndex() const { return containerIndex_; }
  /// Ignores an index out of range.
  void setContainerIndex(size_t index);

  /// Hands the selection to the upload queue and takes it out of both groups; on a cellular network
  /// only after the user has agreed. `queued` is called then.
  void manualBackupSelectedItems(std::function<void()> queued);

  void reloadData() override;
  std::span<const ZVAssetInfoList> photoGroups() const override;
  size_t numberOfPhotos() const override;

 protected:
  PhotoSelection& selection() override {
    return assetContainers_[containerIndex_].selectedAssetInfos;
  }

 private:
  void doManualBackupItems(const ZVAssetInfoList& photos, bool force);

  std::array<ZVAssetSectionContainer, kContainerCount> assetContainers_{
      {{ZVAssetSectionContainer::Type::screenshots}, {ZVAssetSectionContainer::Type::lowQuality}}};
  size_t containerIndex_ = 0;
  /// Queued by hand. The filter lists them until they have arrived.
  ItemSet excluded_;
};
