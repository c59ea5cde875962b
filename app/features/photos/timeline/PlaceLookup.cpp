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

bool isToBeAsked(const ZelvarFile& file) {
  return photos::isLocated(file) && !PlaceCache::shared()->hasPlaceOf(file);
}

}  // namespace

void PlaceLookup::lookUp(const ListSections& sections) {
  ZelvarFileList files;
  for (const ListSection& section : sections) {
    if (!section.empty()) files << section.front().as<ZelvarFile>();
  }
  const auto found =
      platform::onMain(weakly([this, number = ++lookUp_](const ZelvarFileList& unknown) {
        if (number != lookUp_) return;
        waiting_ = unknown;
        if (!isAsking_) askNext();
      }));
  // There are thousands, and the places of most are known.
  platform::Queue::global().async([files, found]() mutable {
    files.removeIf([](const ZelvarFilePtr& file) { return !isToBeAsked(*file); });
    found(files);
  });
}

void PlaceLookup::askNext() {
  ZelvarFileList files;
  ZelvarGPSList positions;
  while (!waiting_.isEmpty() && files.size() < kBatchSize) {
    const ZelvarFilePtr file = waiting_.takeFirst();
    if (!isToBeAsked(*file)) continue;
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
