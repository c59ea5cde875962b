#pragma once

#include "app/services/local/ZVAssetInfo.h"
#include "platform/photos/Snapshot.h"

/// One album of the phone with its records. The scanner replaces its content as a whole; a list
/// that was handed out never changes. Any thread.
class ZVAssetsGroupInfo : public platform::Model {
 public:
  using Records = std::shared_ptr<const ZVAssetInfoList>;

  ZVAssetsGroupInfo(QString pid, platform::photos::AlbumPtr collection)
      : pid_(std::move(pid)), collection_(std::move(collection)) {}

  const QString& pid() const { return pid_; }
  QString name() const { return collection()->title; }
  bool isCameraRoll() const;
  int64_t photoCount() const { return collection()->countOf(ZVAssetInfo::Type::image); }
  int64_t videoCount() const { return collection()->countOf(ZVAssetInfo::Type::video); }
  /// Decodes on the caller's thread.
  ui::Image thumbImage() const;

  /// Never null. The newest first, but those that came since the last full load at the end.
  Records photoAssets() const;
  void setPhotoAssets(ZVAssetInfoList records);
  platform::photos::AlbumPtr collection() const;
  void setCollection(platform::photos::AlbumPtr collection);

  bool isEqual(const Model& other) const override;
  size_t hash() const override { return qHash(pid_); }

 private:
  const QString pid_;
  mutable std::mutex mutex_;
  platform::photos::AlbumPtr collection_;
  Records photoAssets_ = std::make_shared<const ZVAssetInfoList>();
};

using ZVAssetsGroupInfoPtr = std::shared_ptr<ZVAssetsGroupInfo>;
using ZVAssetsGroupInfoList = std::vector<ZVAssetsGroupInfoPtr>;
