#include "app/services/local/ZVAssetsGroupInfo.h"

using platform::photos::Album;
using platform::photos::AlbumPtr;

bool ZVAssetsGroupInfo::isCameraRoll() const {
  return collection()->subtype == Album::Subtype::cameraRoll;
}

ui::Image ZVAssetsGroupInfo::thumbImage() const {
  const Records records = photoAssets();
  return records->empty() ? ui::Image() : records->front()->thumbnail();
}

ZVAssetsGroupInfo::Records ZVAssetsGroupInfo::photoAssets() const {
  std::lock_guard lock(mutex_);
  return photoAssets_;
}

void ZVAssetsGroupInfo::setPhotoAssets(ZVAssetInfoList records) {
  Records replacement = std::make_shared<const ZVAssetInfoList>(std::move(records));
  std::lock_guard lock(mutex_);
  photoAssets_.swap(replacement);
}

AlbumPtr ZVAssetsGroupInfo::collection() const {
  std::lock_guard lock(mutex_);
  return collection_;
}

void ZVAssetsGroupInfo::setCollection(AlbumPtr collection) {
  std::lock_guard lock(mutex_);
  collection_.swap(collection);
}

bool ZVAssetsGroupInfo::isEqual(const Model& other) const {
  const auto* const group = dynamic_cast<const ZVAssetsGroupInfo*>(&other);
  return group && group->pid_ == pid_;
}
