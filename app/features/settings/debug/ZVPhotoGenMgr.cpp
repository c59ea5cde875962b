#include "app/features/settings/debug/ZVPhotoGenMgr.h"

#include "app/common/LogModules.h"
#include "app/services/local/LocalMedia.h"
#include "base/RandomSource.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/view/Image.h"

namespace {

constexpr int kSquareSide = 8;

/// Squares of random colours, 200 to 349 each way.
ui::Image randomImage() {
  const auto squares = [] { return static_cast<int>(base::random().below(150)) + 200; };
  QImage colors(QSize{squares(), squares()}, QImage::Format_RGB888);
  const std::string bytes = base::random().bytes(static_cast<size_t>(colors.sizeInBytes()));
  std::ranges::copy(bytes, colors.bits());
  return ui::Image(colors.scaled(colors.size() * kSquareSide));
}

void generate(int64_t index, int64_t count) {
  platform::Queue::global().async([=] {
    const ui::Image image = randomImage();
    platform::logDebug(
        kModuleNone,
        QString("生成图片! size:{%1, %2}").arg(image.size().width()).arg(image.size().height()));
    saveImageToPhotoAlbum(image, [=](bool, const platform::Error&) {
      platform::logDebug(kModuleNone, QString("图片保存成功! index:%1").arg(index));
      if (index < count) generate(index + 1, count);
    });
  });
}

}  // namespace

void ZVPhotoGenMgr::startGenPhoto(int64_t count) {
  generate(1, count);
}
