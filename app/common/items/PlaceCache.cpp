#include "app/common/items/PlaceCache.h"

#include "app/common/files/ZVFileManager.h"
#include "base/Process.h"
#include "sdk/cloud/model/ZelvarFile.h"
#include "sdk/cloud/model/ZelvarPOI.h"

namespace {

const QString kHasCities = QStringLiteral("hasCities");

QString keyOf(const ZelvarFile& file) {
  const ZelvarGPSPtr position = file.gps();
  return position && !position->poi_id().isEmpty() ? position->poi_id() : file.fid();
}

}  // namespace

const std::shared_ptr<PlaceCache>& PlaceCache::shared() {
  return base::shared<PlaceCache>();
}

PlaceCache::PlaceCache() : poiCacheDict_(ZVFileManager::poiLocalStorageDictionary<ZelvarPOI>()) {
  // What was kept before has the nearest of a few sights, however far.
  if (!poiCacheDict_.contains(kHasCities)) poiCacheDict_ = {{kHasCities, true}};
}

QString PlaceCache::poiStringWithFile(const ZelvarFile& file) {
  const QString key = keyOf(file);
  const QString fid = file.fid();
  std::unique_lock lock(mutex_);
  if (key != fid && poiCacheDict_.contains(key)) poiCacheDict_.remove(fid);
  const QVariant entry = poiCacheDict_.value(key, poiCacheDict_.value(fid));
  lock.unlock();
  const auto place = std::dynamic_pointer_cast<ZelvarPOI>(entry.value<platform::RecordPtr>());
  return place ? place->showName() : QString();
}

bool PlaceCache::hasPlaceOf(const ZelvarFile& file) const {
  const QString key = keyOf(file);
  const std::lock_guard lock(mutex_);
  return poiCacheDict_.contains(key);
}

void PlaceCache::setPlaceOf(const ZelvarFile& file, const ZelvarPOIPtr& place) {
  const QString key = keyOf(file);
  const QString fid = file.fid();
  const std::lock_guard lock(mutex_);
  poiCacheDict_.remove(fid);
  poiCacheDict_[key] = QVariant::fromValue<platform::RecordPtr>(place);
}

void PlaceCache::save() {
  const std::lock_guard lock(mutex_);
  saveQueue_.async([places = poiCacheDict_] { ZVFileManager::storagePOICache(places); });
}
