#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "app/images/TZImageDataSource.h"

/// Gives each request to the first data source that takes it, and lets only so many load at once:
/// who asked last is served first, as that is what the user looks at. Any thread.
class TZImageLoader : public std::enable_shared_from_this<TZImageLoader> {
 public:
  static const std::shared_ptr<TZImageLoader>& shareInstance();

  void registerImageDataSource(std::shared_ptr<const TZImageDataSource> source);
  void unregisterImageDataSource(const std::shared_ptr<const TZImageDataSource>& source);
  std::shared_ptr<const TZImageDataSource> dataSouceForRequest(const TZImageRequest& request) const;

  /// 0 is without limit.
  void setTaskCountLimit(int64_t limit);
  /// Serves the oldest first instead.
  void setFIFO(bool isFIFO);

  /// Answers on the data source's thread.
  void imageWithRequest(const TZImageRequest& request, QSizeF size, TZImageCallback callback);

 private:
  using Task = std::function<void()>;
  void taskEnded();

  mutable std::mutex mutex_;
  std::vector<std::shared_ptr<const TZImageDataSource>> dataSouceList_;
  std::vector<Task> pendingTaskList_;
  int64_t taskCountLimit_ = 0;
  int64_t runningTaskCount_ = 0;
  bool isFIFO_ = false;
};

/// Sets the shared loader up.
class TZImageConfig {
 public:
  /// Called once by the start-up sequence, before the first picture is asked for.
  static void config();
};
