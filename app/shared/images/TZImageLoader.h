#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "app/shared/images/TZImageDataSource.h"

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

  /// Calls back on the data source's thread. The load counts as running until the last copy of
  /// `load` is gone: whoever goes on working with the picture keeps it, so that no more pile up
  /// than can be worked on.
  using Callback = std::function<void(const ui::Image& image, const platform::Error& error,
                                      float progress, const std::shared_ptr<void>& load)>;
  /// The number calls a load off that has not begun.
  int64_t imageWithRequest(const TZImageRequest& request, QSizeF size, Callback callback);
  /// False when it had begun: then it goes on.
  bool callOff(int64_t number);

 private:
  struct Task {
    std::shared_ptr<const TZImageDataSource> source;
    TZImageRequest request;
    QSizeF size;
    Callback callback;
  };
  void start(const Task& task);
  void taskEnded();

  mutable std::mutex mutex_;
  std::vector<std::shared_ptr<const TZImageDataSource>> dataSouceList_;
  std::map<int64_t, Task> pendingTaskList_;  // the oldest first
  int64_t lastNumber_ = 0;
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
