#include "app/images/TZImageManager.h"

#include "app/images/TZImageCache.h"
#include "app/images/TZImageLoader.h"
#include "app/images/TZImageProcessor.h"
#include "base/Process.h"
#include "platform/foundation/Queue.h"

using platform::Error;
using platform::Queue;
using ui::Image;

const std::shared_ptr<TZImageManager>& TZImageManager::shareInstance() {
  return base::shared<TZImageManager>();
}

QString TZImageManager::keyForRequest(const TZImageRequest& request,
                                      const TZImageOperations& operationList) {
  return request.key() + ':' + TZImageProcessor::keyForOperationList(operationList);
}

void TZImageManager::imageWithRequest(const TZImageRequest& request, QSizeF size,
                                      const TZImageOperations& operationList,
                                      const TZImageCacheFiter& cacheFiter,
                                      TZImageCallback callback) {
  const QString key = keyForRequest(request, operationList);
  TZImageCache& cache = TZImageCache::sharedInstance();
  const Image kept =
      cacheFiter ? cacheFiter(cache.imagesWithURL(key), size, cache.imageSizeForUrl(request.key()))
                 : cache.imageWithURL(key, size);
  if (kept) return callback(request, kept, {}, 1);

  auto& waiting = runningOperation_[key];
  waiting.push_back(std::move(callback));
  if (waiting.size() == 1) load(key, request, size, operationList);
}

void TZImageManager::load(const QString& key, const TZImageRequest& request, QSizeF size,
                          const TZImageOperations& operationList) {
  TZImageLoader::shareInstance()->imageWithRequest(
      request, size,
      [self = shared_from_this(), key, operationList](
          const TZImageRequest& request, const Image& image, const Error& error, float progress) {
        if (error || !image) {
          return Queue::main().async([=] { self->finish(key, request, {{}, error}, progress); });
        }
        TZImageProcessor::shareInstance().processImage(
            image, operationList, [=, source = image.size()](TZImageResult result) {
              if (!result.image && !result.error) {
                result.error = TZImageUtil::error(QStringLiteral("no image"));
              }
              Queue::main().async([=] {
                TZImageCache& cache = TZImageCache::sharedInstance();
                cache.cacheImageSize(source, request.key());
                if (!result.error) cache.cacheImage(result.image, key);
                self->finish(key, request, result, 1);
              });
            });
      });
}

void TZImageManager::finish(const QString& key, const TZImageRequest& request,
                            const TZImageResult& result, float progress) {
  // The last word takes the list out first, so that a caller may ask again from inside.
  const bool isLast = result.image || result.error;
  const auto waiting = isLast ? runningOperation_.take(key) : runningOperation_.value(key);
  const Image image = result.error ? Image() : result.image;
  for (const TZImageCallback& callback : waiting) callback(request, image, result.error, progress);
}
