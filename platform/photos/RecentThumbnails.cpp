#include "platform/photos/RecentThumbnails.h"

namespace platform::photos {
namespace {

constexpr qsizetype kLargestBytes = 2 << 20;

}  // namespace

void RecentThumbnails::add(const QString& localIdentifier, const QImage& image) {
  if (image.isNull() || image.sizeInBytes() > kLargestBytes) return;
  const std::lock_guard lock(mutex_);
  images_.insert(localIdentifier, std::make_unique<QImage>(image).release(), image.sizeInBytes());
}

QImage RecentThumbnails::find(const QString& localIdentifier) {
  const std::lock_guard lock(mutex_);
  const QImage* const image = images_.object(localIdentifier);
  return image ? *image : QImage();
}

}  // namespace platform::photos
