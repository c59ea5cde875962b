#include "app/images/TZImageLoader.h"

#include <algorithm>
#include <atomic>

#include "app/images/TZImageUtil.h"
#include "base/Process.h"
#include "platform/foundation/Queue.h"

using platform::Error;

const std::shared_ptr<TZImageLoader>& TZImageLoader::shareInstance() {
  return base::shared<TZImageLoader>();
}

void TZImageConfig::config() {
  TZImageLoader& loader = *TZImageLoader::shareInstance();
  loader.registerImageDataSource(std::make_shared<TZImageDataSourceForDownloadSDK>());
  loader.registerImageDataSource(std::make_shared<TZImageDataSourceForPhotoKit>());
  loader.registerImageDataSource(std::make_shared<TZImageDataSourceForFile>());
  loader.registerImageDataSource(std::make_shared<TZImageDataSourceDefault>());
  loader.setTaskCountLimit(25);
}

void TZImageLoader::registerImageDataSource(std::shared_ptr<const TZImageDataSource> source) {
  std::lock_guard lock(mutex_);
  dataSouceList_.push_back(std::move(source));
}

void TZImageLoader::unregisterImageDataSource(
    const std::shared_ptr<const TZImageDataSource>& source) {
  std::lock_guard lock(mutex_);
  std::erase(dataSouceList_, source);
}

std::shared_ptr<const TZImageDataSource> TZImageLoader::dataSouceForRequest(
    const TZImageRequest& request) const {
  std::lock_guard lock(mutex_);
  const auto found = std::ranges::find_if(
      dataSouceList_, [&](const auto& source) { return source->isValidRequest(request); });
  return found == dataSouceList_.end() ? nullptr : *found;
}

void TZImageLoader::setTaskCountLimit(int64_t limit) {
  std::lock_guard lock(mutex_);
  taskCountLimit_ = limit;
}

void TZImageLoader::setFIFO(bool isFIFO) {
  std::lock_guard lock(mutex_);
  isFIFO_ = isFIFO;
}

void TZImageLoader::imageWithRequest(const TZImageRequest& request, QSizeF size,
                                     TZImageCallback callback) {
  const auto source = dataSouceForRequest(request);
  if (!source) {
    return callback(request, {}, TZImageUtil::error(QStringLiteral("url is invalid")), 0);
  }
  Task task = [self = shared_from_this(), source, request, size, callback = std::move(callback)] {
    const auto ended = std::make_shared<std::atomic<bool>>(false);
    source->imageWithRequest(
        request, size,
        [self, callback, ended](const TZImageRequest& request, const ui::Image& image,
                                const Error& error, float progress) {
          const bool isLast = image || error;
          if (isLast && ended->exchange(true)) return;
          callback(request, image, error, progress);
          if (isLast) self->taskEnded();
        });
  };
  {
    std::lock_guard lock(mutex_);
    if (taskCountLimit_ > 0 && runningTaskCount_ >= taskCountLimit_) {
      pendingTaskList_.push_back(std::move(task));
      return;
    }
    ++runningTaskCount_;
  }
  task();
}

void TZImageLoader::taskEnded() {
  Task next;
  {
    std::lock_guard lock(mutex_);
    if (pendingTaskList_.empty()) {
      --runningTaskCount_;
      return;
    }
    const auto chosen = isFIFO_ ? pendingTaskList_.begin() : std::prev(pendingTaskList_.end());
    next = std::move(*chosen);
    pendingTaskList_.erase(chosen);
  }
  // Not here: a long row of sources that answer at once would nest without end.
  platform::Queue::global().async(std::move(next));
}
