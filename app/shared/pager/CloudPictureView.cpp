#include "app/shared/pager/CloudPictureView.h"

#include "app/common/items/CloudItems.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/shared/images/ItemPictures.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/media/Pictures.h"
#include "sdk/cloud/model/ZelvarFile.h"

using platform::Queue;

namespace {

constexpr int kLocalSide = 4096;

ui::Image readLocalCopy(const ZelvarFile& file) {
  if (!ZVLocalFileManager::hasLocalFile(file)) return {};
  const QString path = ZVLocalFileManager::localFilePath(file);
  return ui::Image(
      platform::media::readPicture(path, platform::media::readableTarget(path, kLocalSide)));
}

}  // namespace

void CloudPictureView::setFile(const ZelvarFilePtr& file, std::function<void()> failed) {
  const int load = ++load_;
  setImage({});
  showsLargePicture_ = false;
  if (!file) return;
  const bool hasThumbnail = showThumbnail(*file);
  loadLargePicture(file, weakly([=, this](const ui::Image& image) {
                     if (load != load_) return;
                     showsLargePicture_ = static_cast<bool>(image);
                     // A placeholder has no shape to grow from: the picture takes its place at
                     // once.
                     if (image) return setImage(image, hasThumbnail);
                     if (failed && !hasThumbnail) failed();
                   }));
}

/// Decoded here, during a page turn, so the smaller one is preferred.
bool CloudPictureView::showThumbnail(const ZelvarFile& file) {
  for (const int size : {256, 640, 128}) {
    if (const ui::Image thumbnail = thumbWithSize(file, size)) {
      setImage(thumbnail);
      return true;
    }
  }
  setImage(defaultImage(kFullSize), false, true);
  return false;
}

void CloudPictureView::loadLargePicture(const ZelvarFilePtr& file, const Arrival& arrived) {
  Queue::global().async([file, arrived] {
    Queue::main().async([file, arrived, local = readLocalCopy(*file)] {
      if (local || file->thumbUrl().isEmpty()) return arrived(local);
      thumbWithSize(*file, kFullSize, arrived);
    });
  });
}
