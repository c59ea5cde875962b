#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <vector>

class QSocketNotifier;

namespace platform::photos {

/// Tells when files in some folders appear, are written or go, and when any disk comes or goes.
/// Made and destroyed on the main thread of a real run, where it also calls back; watch() is for
/// one other thread.
class FolderWatcher {
 public:
  explicit FolderWatcher(std::function<void()> changed);
  ~FolderWatcher();

  /// A folder that is watched already stays so. True when one was added: what happened in it until
  /// now is not reported.
  bool watch(const std::vector<std::filesystem::path>& folders);

 private:
  const int descriptor_;
  const int mounts_;
  int lastWatch_ = 0;
  std::unique_ptr<QSocketNotifier> notifier_;
  std::unique_ptr<QSocketNotifier> mountNotifier_;
};

}  // namespace platform::photos
