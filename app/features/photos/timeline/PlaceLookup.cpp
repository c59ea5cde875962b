#include "app/features/photos/timeline/PlaceLookup.h"

#include "app/common/items/PlaceCache.h"
#include "app/features/photos/timeline/PhotoDays.h"
#include "app/shared/actions/ActionSupport.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

constexpr qsizetype kBatchSize = 50;

}  // namespace

void PlaceLookup::lookUp(const ListSections& sections) {
  waiting_.clear();
  for (const ListSection& section : sections) {
    if (!section.empty()) waiting_ << section.front().as<ZelvarFile>();
  }
  if (!isAsking_) askNext();
}

void PlaceLookup::askNext() {
  ZelvarFileList files;
  ZelvarGPSList positions;
  while (!waiting_.isEmpty() && files.size() < kBatchSize) {
    const ZelvarFilePtr file = waiting_.takeFirst();
    if (!photos::isLocated(*file) || PlaceCache::shared()->hasPlaceOf(*file)) continue;
    files << file;
    positions << file->gps();
  }
  isAsking_ = !files.isEmpty();
  if (isAsking_) {
    base::shared<ZelvarSDK>()->fetchPOI(
        positions, platform::onMain(weakly(std::bind_front(&PlaceLookup::answered, this, files))));
  } else if (std::exchange(hasUnsaved_, false)) {
    PlaceCache::shared()->save();
  }
}

void PlaceLookup::answered(const ZelvarFileList& files, const ZelvarPOIList& places,
                           const platform::Error& error) {
  // Places are matched to files by their order alone.
  if (error || places.size() != files.size()) {
    actions::logFailure("拉取地点失败 error:", error, kModuleCloudAlbum);
    waiting_.clear();
    return askNext();
  }
  for (qsizetype i = 0; i < files.size(); ++i) {
    PlaceCache::shared()->setPlaceOf(*files[i], places[i]);
  }
  hasUnsaved_ = true;
  askNext();
  didLearn_();
}
