#include "app/services/local/AssetFile.h"

#include "platform/foundation/files/Files.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

/// An unknown size is negative, and so is a time before 1970.
uint64_t atLeastZero(int64_t number) {
  return static_cast<uint64_t>(std::max<int64_t>(number, 0));
}

}  // namespace

ZelvarFilePtr fileWithZVAssetInfo(const ZVAssetInfoPtr& asset) {
  if (!asset) return nullptr;
  auto file = std::make_shared<ZelvarFile>();
  // First, because it looks up the asset of a record that was read from an archive.
  if (const auto photo = asset->phasset()) {
    file->setWidth(atLeastZero(photo->pixelSize.width()));
    file->setHeight(atLeastZero(photo->pixelSize.height()));
  }
  // A name in an older encoding grows in UTF-8, and the cloud takes no longer ones than disks do.
  const QString name = asset->filename();
  file->setName(name.isNull() ? name : platform::files::safeName(name));
  file->setSize(atLeastZero(asset->size()));
  file->setTtime(atLeastZero(asset->takenDate().toMSecsSinceEpoch()));
  file->setDuration(static_cast<uint64_t>(asset->videoDuration() * 1000));
  file->setGps(std::make_shared<ZelvarGPS>());
  if (const auto location = asset->location()) {
    file->gps()->setLongitude(location->longitude);
    file->gps()->setLatitude(location->latitude);
  }
  return file;
}
