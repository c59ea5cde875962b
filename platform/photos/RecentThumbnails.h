#pragma once

#include <QCache>
#include <QImage>
#include <mutex>

namespace platform::photos {

/// The small pictures that lists have shown lately, so that a page has one at once while it decodes
/// a large photo. Any thread.
class RecentThumbnails {
 public:
  void add(const QString& localIdentifier, const QImage& image);
  /// Null when there is none.
  QImage find(const QString& localIdentifier);

 private:
  std::mutex mutex_;
  QCache<QString, QImage> images_{32 << 20};  // bytes
};

}  // namespace platform::photos
