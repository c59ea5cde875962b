#include "app/shared/images/TZImageLoader.h"

#include <algorithm>

#include "app/shared/images/TZImageUtil.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"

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

int64_t TZImageLoader::imageWithRequest(const TZImageRequest& request, QSizeF size,
                                        Callback callback) {
  const auto source = dataSouceForRequest(request);
  if (!source) {
    callback({}, TZImageUtil::error(QStringLiteral("url is invalid")), 0, nullptr);
    return 0;
  }
  Task task{source, request, size, std::move(callback)};
  int64_t number = 0;
  {
    std::lock_guard lock(mutex_);
    number = ++lastNumber_;
    if (taskCountLimit_ > 0 && runningTaskCount_ >= taskCountLimit_) {
      pendingTaskList_.emplace(number, std::move(task));
      return number;
    }
    ++runningTaskCount_;
  }
  start(task);
  return number;
}

void TZImageLoader::start(const Task& task) {
  std::shared_ptr<void> load(nullptr, [self = shared_from_this()](void*) { self->taskEnded(); });
  task.source->imageWithRequest(
      task.request, task.size,
      [callback = task.callback, load = std::make_shared<std::shared_ptr<void>>(std::move(load))](
          const TZImageRequest&, const ui::Image& image, const Error& error, float progress) {
        // Handed over with the last word, in case the data source keeps its callback.
        const bool isLast = image || error;
        callback(image, error, progress, isLast ? std::exchange(*load, nullptr) : *load);
      });
}

bool TZImageLoader::callOff(int64_t number) {
  std::lock_guard lock(mutex_);
  return pendingTaskList_.erase(number) > 0;
}

void TZImageLoader::taskEnded() {
  std::unique_lock lock(mutex_);
  if (pendingTaskList_.empty()) {
    --runningTaskCount_;
    return;
  }
  const auto chosen = isFIFO_ ? pendingTaskList_.begin() : std::prev(pendingTaskList_.end());
  auto next = pendingTaskList_.extract(chosen);
  lock.unlock();
  // Not here: a long row of sources that answer at once would nest without end.
  platform::Queue::global().async(
      [self = shared_from_this(), task = std::move(next.mapped())] { self->start(task); });
}
