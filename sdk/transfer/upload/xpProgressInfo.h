#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <optional>

/// Turns what the requests of a task have sent into the figures that its owner shows. Lives on the
/// task's lane.
class xpProgressInfo {
 public:
  struct Figures {
    int64_t uploaded = 0;
    int64_t speed = 0;    // bytes a second, over the last ten samples
    int64_t exSpeed = 0;  // what a faster line would add
  };

  explicit xpProgressInfo(int64_t fileSize) : fileSize_(fileSize) {}

  /// What the server holds at an announcement, when no block is under way. It may have lost what it
  /// had before.
  void setUploadedSize(int64_t bytes);
  void setSpeedLimit(int64_t limit) { speedLimit_ = limit; }

  /// The server has the block.
  void updateProgress(int64_t offset);
  /// So many bytes of the block have gone out. Gives figures when it is time to tell them.
  std::optional<Figures> updateProgress(int64_t offset, int64_t sliceProgress, int64_t sliceSize);

  int64_t uploadSize() const;

 private:
  struct xpProgressUnit {
    int64_t sliceProgress = 0;
    int64_t sliceSize = 0;
  };

  std::optional<int64_t> takeSample();
  int64_t exSpeed(int64_t speed) const;

  const int64_t fileSize_;
  int64_t speedLimit_ = 0;
  std::deque<int64_t> samples_;
  std::map<int64_t, xpProgressUnit> units_;  // by offset
  int64_t uploadedSize_ = 0;
  int64_t lastSize_ = 0;
  int64_t lastTimeMs_ = 0;
};
