#pragma once

#include <QFile>

#include "platform/ui/view/Image.h"

namespace notices {

/// A downloaded picture, no larger than a screen needs it; null when the file is missing or broken.
/// Any thread.
inline ui::Image pictureAt(const QString& path) {
  constexpr int kLongestPixels = 2208;
  QFile file(path);
  if (path.isEmpty() || !file.open(QIODevice::ReadOnly)) return {};
  return ui::Image::decoded(file.readAll(), kLongestPixels);
}

}  // namespace notices
