#include "app/shared/images/TZImageCache.h"

#include "base/Process.h"
#include "platform/events/Application.h"

TZImageCache& TZImageCache::sharedInstance() {
  return *base::shared<TZImageCache>();
}

TZImageCache::TZImageCache() {
  observer_.observe(platform::kApplicationDidReceiveMemoryWarning,
                    [this](const platform::Notification&) { clear(); });
}

void TZImageCache::cacheImage(const ui::Image& image, const QString& key, QSizeF size) {
  if (!image || imageMap_.contains(key)) return;
  fifoQueue_.push_back({key, size, image});
  imageMap_.emplace(key, ImagePointer{std::prev(fifoQueue_.end())});
  bytes_ += image.pixels().sizeInBytes();

  if (fifoQueue_.size() > kMostNew) clearWithKey(fifoQueue_.front().key);
  while (bytes_ > kMostBytes) {
    clearWithKey((lruQueue_.empty() ? fifoQueue_ : lruQueue_).front().key);
  }
}

const TZImageCache::ImageNode* TZImageCache::visit(const QString& key) {
  const auto entry = imageMap_.find(key);
  if (entry == imageMap_.end()) return nullptr;
  ImagePointer& pointer = entry->second;
  lruQueue_.splice(lruQueue_.end(), pointer.inLRU ? lruQueue_ : fifoQueue_, pointer.node);
  pointer.inLRU = true;
  return &*pointer.node;
}

ui::Image TZImageCache::imageWithURL(const QString& key, QSizeF size) {
  const ImageNode* node = visit(key);
  return node && node->size == size ? node->image : ui::Image();
}

TZSizedImages TZImageCache::imagesWithURL(const QString& key) {
  const ImageNode* node = visit(key);
  return node ? TZSizedImages{{node->size, node->image}} : TZSizedImages();
}

std::map<QString, TZImageCache::ImagePointer>::iterator TZImageCache::remove(
    std::map<QString, ImagePointer>::iterator entry) {
  const ImagePointer& pointer = entry->second;
  bytes_ -= pointer.node->image.pixels().sizeInBytes();
  (pointer.inLRU ? lruQueue_ : fifoQueue_).erase(pointer.node);
  return imageMap_.erase(entry);
}

void TZImageCache::clearWithKey(const QString& key) {
  if (const auto entry = imageMap_.find(key); entry != imageMap_.end()) remove(entry);
}

void TZImageCache::clearWithURL(const QString& text) {
  for (auto entry = imageMap_.begin(); entry != imageMap_.end();) {
    entry = entry->first.contains(text) ? remove(entry) : std::next(entry);
  }
}

void TZImageCache::clear() {
  imageMap_.clear();
  fifoQueue_.clear();
  lruQueue_.clear();
  bytes_ = 0;
}

void TZImageCache::cacheImageSize(QSizeF size, const QString& requestKey) {
  if (!requestKey.isEmpty()) fileSizeCache_.insert(requestKey, new QSizeF(size));
}

QSizeF TZImageCache::imageSizeForUrl(const QString& requestKey) const {
  const QSizeF* size = fileSizeCache_.object(requestKey);
  return size ? *size : QSizeF(0, 0);
}
