#pragma once

#include <QCoreApplication>
#include <QFile>

#include "base/Wait.h"
#include "bench/Measure.h"
#include "platform/foundation/files/Folders.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"
#include "sdk/cloud/model/ZelvarFile.h"

/// What the benchmarks of screens share: a display of 750 × 1334 pixels that times its frames, and
/// thumbnails on disk.

/// Of this thread alone, so that a busy machine does not count.
template <class Work>
double milliseconds(const Work& work) {
  const double begin = threadMilliseconds();
  work();
  return threadMilliseconds() - begin;
}

struct FrameTimer {
  explicit FrameTimer(const ui::PagePtr& page) {
    window->setRootController(std::make_shared<ui::NavigationController>(page));
    window->makeKeyAndVisible();
    frame();
  }
  ~FrameTimer() { window->setHidden(true); }

  /// All that the main thread does for one frame.
  double frame(const std::function<void()>& change = {}) {
    base::pause(base::Millis(12));
    return milliseconds([&] {
      QCoreApplication::processEvents();
      if (change) change();
      ui::Screen::main().layoutNow();
      QPainter painter(&screen);
      ui::Screen::main().paint(painter, ui::Screen::main().bounds());
    });
  }

  const std::shared_ptr<ui::Window> window = std::make_shared<ui::Window>();
  QImage screen{750, 1334, QImage::Format_RGB32};
};

inline constexpr int kThumbnails = 500;

inline QString thumbnailPath(int number) {
  return QString("%1/%2.jpg").arg(platform::rootFolder()).arg(number % kThumbnails);
}

inline void writeThumbnails(double side) {
  for (int i = 0; i < kThumbnails; ++i) {
    const auto picture = ui::drawImage({side, side}, 1, true, [&](QPainter& painter, QRectF rect) {
      painter.fillRect(rect, QColor::fromHsv(i * 37 % 360, 120, 220));
    });
    QFile file(thumbnailPath(i));
    if (file.open(QIODevice::WriteOnly)) file.write(ui::jpegFile(picture, 0.85));
  }
}

/// Makes the file a picture whose thumbnail is one of those written.
inline void setThumbnail(ZelvarFile& file, int number) {
  file.setType(ZelvarFile::picture);
  file.setSha(QByteArray::number(number % kThumbnails));
  file.setThumbUrl("file://" + thumbnailPath(number) + "?");
}
