#pragma once

#include <QCache>
#include <QString>
#include <list>
#include <map>

#include "app/shared/images/TZImageUtil.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Queue.h"

/// Keeps decoded pictures in memory. New ones wait in a short queue; those that have been looked
/// up move to a second one, which gives way first when the pixels take too much room. Main thread.
class TZImageCache {
 public:
  static constexpr size_t kMostNew = 100;
  static constexpr int64_t kMostBytes = 90 * 1024 * 1024;

  static TZImageCache& sharedInstance();
  TZImageCache();

  /// The first image of a key stays until it is evicted: a second one is not taken.
  void cacheImage(const ui::Image& image, const QString& key, QSizeF size);
  void cacheImage(const ui::Image& image, const QString& key) {
    cacheImage(image, key, image.size());
  }

  // Each look makes the entry a looked-up one.
  ui::Image imageWithURL(const QString& key, QSizeF size);
  TZSizedImages imagesWithURL(const QString& key);
  bool hasCacheWithUrl(const QString& key) { return visit(key) != nullptr; }

  void clearWithKey(const QString& key);
  /// Every entry whose key contains the text.
  void clearWithURL(const QString& text);
  void clear();

  /// Bytes of all pixels.
  int64_t cacheSize() const { return bytes_; }

  /// How large the picture was before it was made smaller for a request. May be forgotten.
  void cacheImageSize(QSizeF size, const QString& requestKey);
  QSizeF imageSizeForUrl(const QString& requestKey) const;

 private:
  struct ImageNode {
    QString key;
    QSizeF size;
    ui::Image image;
  };
  using Queue = std::list<ImageNode>;
  struct ImagePointer {
    Queue::iterator node;
    bool inLRU = false;
  };

  const ImageNode* visit(const QString& key);
  std::map<QString, ImagePointer>::iterator remove(std::map<QString, ImagePointer>::iterator entry);

  Queue fifoQueue_;  // the oldest first
  Queue lruQueue_;   // the one least recently looked up first
  std::map<QString, ImagePointer> imageMap_;
  int64_t bytes_ = 0;
  QCache<QString, QSizeF> fileSizeCache_{20'000};
  platform::Observer observer_{this};
};
