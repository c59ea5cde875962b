#include "app/shared/images/TZImageManager.h"

#include "app/shared/images/TZImageCache.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/images/TZImageProcessor.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"

using platform::Error;
using platform::Queue;
using ui::Image;

const std::shared_ptr<TZImageManager>& TZImageManager::shareInstance() {
  return base::shared<TZImageManager>();
}

TZImageManager::TZImageManager() : loader_(TZImageLoader::shareInstance()) {}

QString TZImageManager::keyForRequest(const TZImageRequest& request,
                                      const TZImageOperations& operationList) {
  return request.key() + ':' + TZImageProcessor::keyForOperationList(operationList);
}

TZImageManager::Waiter TZImageManager::imageWithRequest(const TZImageRequest& request, QSizeF size,
                                                        const TZImageOperations& operationList,
                                                        const TZImageCacheFiter& cacheFiter,
                                                        TZImageCallback callback) {
  const QString key = keyForRequest(request, operationList);
  TZImageCache& cache = TZImageCache::sharedInstance();
  const Image kept =
      cacheFiter ? cacheFiter(cache.imagesWithURL(key), size, cache.imageSizeForUrl(request.key()))
                 : cache.imageWithURL(key, size);
  if (kept) {
    callback(request, kept, {}, 1);
    return {};
  }
  const Waiter waiter{key, ++lastWaiter_};
  const bool isRunning = runningOperation_.contains(key);
  runningOperation_[key].waiting.emplace(waiter.number, std::move(callback));
  if (isRunning) return waiter;
  const int64_t number = load(key, request, size, operationList);
  runningOperation_[key].load = number;
  return waiter;
}

void TZImageManager::forget(const Waiter& waiter) {
  const auto operation = runningOperation_.find(waiter.key);
  if (operation == runningOperation_.end()) return;
  operation->waiting.erase(waiter.number);
  const bool isWanted = !operation->waiting.empty();
  if (!isWanted && loader_->callOff(operation->load)) {
    runningOperation_.erase(operation);
  }
}

int64_t TZImageManager::load(const QString& key, const TZImageRequest& request, QSizeF size,
                             const TZImageOperations& operationList) {
  const auto loaded = [weak = weak_from_this(), key, request, operationList](
                          const Image& image, const Error& error, float progress,
                          const std::shared_ptr<void>& load) {
    const auto self = weak.lock();
    if (!self) return;
    if (error || !image) {
      return Queue::main().async([=] { self->finish(key, request, {{}, error}, progress); });
    }
    const auto processed = [=, source = image.size()](TZImageResult result) {
      if (!result.image && !result.error) {
        result.error = TZImageUtil::error(QStringLiteral("no image"));
      }
      Queue::main().async([=] {
        TZImageCache& cache = TZImageCache::sharedInstance();
        cache.cacheImageSize(source, request.key());
        if (!result.error) cache.cacheImage(result.image, key);
        self->finish(key, request, result, 1);
      });
    };
    TZImageProcessor::shareInstance().processImage(
        image, operationList,
        [processed, load](const TZImageResult& result) { processed(result); });
  };
  return loader_->imageWithRequest(request, size, loaded);
}

void TZImageManager::finish(const QString& key, const TZImageRequest& request,
                            const TZImageResult& result, float progress) {
  // The last word takes the list out first, so that a caller may ask again from inside.
  const bool isLast = result.image || result.error;
  const Operation operation = isLast ? runningOperation_.take(key) : runningOperation_.value(key);
  const Image image = result.error ? Image() : result.image;
  for (const auto& [number, callback] : operation.waiting) {
    callback(request, image, result.error, progress);
  }
}
