#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "base/Executor.h"

namespace ui {

/// Calls everybody who moves something once a frame, on the main executor and by base::clock(), so
/// that a simulation steps it without real time. Rests while nobody moves.
class FrameClock : public std::enable_shared_from_this<FrameClock> {
 public:
  static constexpr int kFrameMs = 16;
  static FrameClock& shared();

  /// Seconds on the running clock, the same for all of one frame.
  double now() const;

  /// Called each frame until it answers false or the returned handle is dropped.
  using Tick = std::function<bool(double now)>;
  [[nodiscard]] std::shared_ptr<void> start(Tick tick);
  /// Asks for one frame: at once when the last one is long ago.
  void request();
  /// Lays out and paints; called at the end of each frame.
  void setFrameEnd(std::function<void()> end) { frameEnd_ = std::move(end); }
  /// True while somebody moves or a frame is due.
  bool isBusy() const { return scheduled_ || !ticks_.empty(); }

 private:
  void frame();

  std::vector<std::weak_ptr<Tick>> ticks_;
  std::function<void()> frameEnd_;
  bool scheduled_ = false;
  bool inFrame_ = false;
  double frameTime_ = 0;
  int64_t lastFrameUs_ = -1'000'000;
};

}  // namespace ui
