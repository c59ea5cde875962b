#include "app/features/preview/media/ZVCloudVideoViewController.h"

#include "app/common/files/ZVFileManager.h"
#include "app/services/account/reports/ZVUserOperateNotifyUtils.h"
#include "app/shared/images/ItemPictures.h"

namespace {

constexpr int kGridSize = 256;
constexpr int kPosterSize = 640;

}  // namespace

bool ZVCloudVideoViewController::canPreviewItem(const ListItem& item) {
  const auto file = item.as<ZelvarFile>();
  return file && file->type() == ZelvarFile::video;
}

void ZVCloudVideoViewController::decorate(const std::shared_ptr<PlayerView>& player) {
  if (currentFile()->thumbUrl().isEmpty()) return;
  player->setPoster(thumbWithSize(*currentFile(), kGridSize));
  thumbWithSize(*currentFile(), kPosterSize,
                [weak = std::weak_ptr(player)](const ui::Image& image) {
                  if (const auto view = weak.lock()) view->setPoster(image);
                });
}

std::function<void(bool)> ZVCloudVideoViewController::playingObserver() const {
  return [file = currentFile(), isTold = false](bool isPlaying) mutable {
    if (!isPlaying || std::exchange(isTold, true)) return;
    ZVUserOperateNotifyUtils::notifyOperateWithFiles({file}, ZVUserOperateNotifyUtils::played);
  };
}

double ZVCloudVideoViewController::storedPosition() const {
  return ZVFileManager::playbackTimePlistLocalStoreage().value(currentFile()->fid()).toDouble();
}

std::function<void(double)> ZVCloudVideoViewController::positionStore() const {
  return [fileId = currentFile()->fid()](double position) {
    QVariantMap times = ZVFileManager::playbackTimePlistLocalStoreage();
    if (times.value(fileId).toDouble() == position) return;
    position > 0 ? void(times[fileId] = position) : void(times.remove(fileId));
    ZVFileManager::storagePlaybackTimeDict(times);
  };
}
