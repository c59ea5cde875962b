#pragma once

#include "app/services/local/ZVAssetsGroupInfo.h"

enum class ZVAssetFilterType { images = 1, videos = 2, both = 3 };

/// Groups assets of the phone into the days on which they were taken, the newest first. Days are
/// those of the phone's calendar. On the caller's thread.
class ZVAlbumFileListHandleForIPhone {
 public:
  struct Days {
    std::vector<ZVAssetInfoList> sections;
    /// "03月08日", with the year in front when it is not this one.
    QStringList titles;
  };

  ZVAlbumFileListHandleForIPhone(ZVAssetInfoList assetInfos, ZVAssetFilterType filterType)
      : assetInfos_(std::move(assetInfos)), filterType_(filterType) {}
  ZVAlbumFileListHandleForIPhone(const ZVAssetsGroupInfo& group, ZVAssetFilterType filterType)
      : ZVAlbumFileListHandleForIPhone(*group.photoAssets(), filterType) {}

  /// Of the assets that the filter type admits.
  Days fileList() const;
  Days fileListWithCondition(const std::function<bool(const ZVAssetInfo&)>& condition) const;

 private:
  ZVAssetInfoList assetInfos_;
  ZVAssetFilterType filterType_;
};
