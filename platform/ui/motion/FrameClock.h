#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "base/Executor.h"

namespace ui {

/// Calls every animation once a frame, on the main executor and by base::clock(), so
/// that a simulation steps it without real time. Idle while nothing moves.
class FrameClock : public std::enable_shared_from_this<FrameClock> {
 public:
  static constexpr int kFrameMs = 16;
  static FrameClock& shared();

  /// Seconds on the running clock, the same for all of one frame.
  double now() const;

  /// Called each frame until it returns false or the returned handle is dropped. An endless one,
  /// like a spinner, does not count as busy.
  using Tick = std::function<bool(double now)>;
  [[nodiscard]] std::shared_ptr<void> start(Tick tick, bool isEndless = false);
  /// Asks for one frame: at once when the last one is long ago.
  void request();
  /// Lays out and paints; called at the end of each frame.
  void setFrameEnd(std::function<void()> end) { frameEnd_ = std::move(end); }
  /// True while something moves that will come to an end.
  bool isBusy() const;

 private:
  void frame();

  struct Mover {
    Tick tick;
    bool isEndless;
  };
  std::vector<std::weak_ptr<Mover>> movers_;
  std::function<void()> frameEnd_;
  bool scheduled_ = false;
  bool inFrame_ = false;
  bool again_ = false;  // asked for during a frame
  double frameTime_ = 0;
  int64_t lastFrameUs_ = -1'000'000;
};

}  // namespace ui
