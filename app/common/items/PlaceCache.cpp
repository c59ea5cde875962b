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

PlaceCache::PlaceCache() {
  const QVariantMap kept = ZVFileManager::poiLocalStorageDictionary<ZelvarPOI>();
  // What was kept before has the nearest of a few sights, however far.
  if (!kept.contains(kHasCities)) return;
  for (const auto& [key, place] : kept.asKeyValueRange()) {
    if (key == kHasCities) continue;
    places_.insert(key, std::dynamic_pointer_cast<ZelvarPOI>(place.value<platform::RecordPtr>()));
  }
}

QString PlaceCache::poiStringWithFile(const ZelvarFile& file) {
  const QString key = keyOf(file);
  const QString fid = file.fid();
  std::unique_lock lock(mutex_);
  const bool isChosen = key != fid && places_.contains(key);
  if (isChosen) places_.remove(fid);
  const ZelvarPOIPtr place = places_.value(isChosen ? key : fid);
  lock.unlock();
  return place ? place->showName() : QString();
}

bool PlaceCache::hasPlaceOf(const ZelvarFile& file) const {
  const QString key = keyOf(file);
  const std::lock_guard lock(mutex_);
  return places_.contains(key);
}

void PlaceCache::setPlaceOf(const ZelvarFile& file, const ZelvarPOIPtr& place) {
  const QString key = keyOf(file);
  const QString fid = file.fid();
  const std::lock_guard lock(mutex_);
  places_.remove(fid);
  places_[key] = place;
}

void PlaceCache::save() {
  const std::lock_guard lock(mutex_);
  saveQueue_.async([places = places_] {
    QVariantMap kept{{kHasCities, true}};
    for (const auto& [key, place] : places.asKeyValueRange()) {
      kept.insert(key, QVariant::fromValue<platform::RecordPtr>(place));
    }
    ZVFileManager::storagePOICache(kept);
  });
}
