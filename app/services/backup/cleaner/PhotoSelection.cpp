#include "app/services/backup/cleaner/PhotoSelection.h"

namespace {

/// Unlike size(), the same at every call: also after the file has gone.
int64_t bytesOf(const ZVAssetInfo& photo) {
  const auto asset = photo.phasset();
  return asset ? asset->file.size : 0;
}

}  // namespace

ZVAssetInfoList PhotoSelection::photos() const {
  ZVAssetInfoList photos;
  for (const ListItem& item : items_.items()) photos.push_back(item.as<ZVAssetInfo>());
  return photos;
}

void PhotoSelection::add(const ZVAssetInfoList& photos) {
  for (const ZVAssetInfoPtr& photo : photos) {
    if (items_.add(photo)) bytes_ += bytesOf(*photo);
  }
}

void PhotoSelection::remove(const ZVAssetInfoList& photos) {
  for (const ZVAssetInfoPtr& photo : photos) {
    if (items_.remove(photo)) bytes_ -= bytesOf(*photo);
  }
}

void PhotoSelection::keepOnly(const ZVAssetInfoList& photos) {
  ItemSet gone = items_;
  for (const ZVAssetInfoPtr& photo : photos) gone.remove(photo);
  for (const ListItem& item : gone.items()) remove({item.as<ZVAssetInfo>()});
}
