#pragma once

#include <QHash>
#include <mutex>

#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The places at which photos were taken, as far as the service has named them: by the id of a
/// place that the user chose, else by the id of the file. Kept between runs. Any thread; the first
/// use reads the disk.
class PlaceCache {
 public:
  static const std::shared_ptr<PlaceCache>& shared();
  PlaceCache();

  /// Null when the file's place is not known; empty when it has no name.
  QString poiStringWithFile(const ZelvarFile& file);
  /// Whether there is no need to ask the service.
  bool hasPlaceOf(const ZelvarFile& file) const;
  void setPlaceOf(const ZelvarFile& file, const ZelvarPOIPtr& place);
  /// Writes in the background.
  void save();

 private:
  mutable std::mutex mutex_;
  QHash<QString, ZelvarPOIPtr> places_;
  const platform::Queue saveQueue_{"PlaceCache"};
};
