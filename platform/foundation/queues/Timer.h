#pragma once

#include <functional>
#include <memory>

namespace platform {

/// Calls back on the main queue, once or again and again, until cancelled or destroyed. Lives on
/// the main thread. The callback may cancel, restart or destroy the timer.
class Timer {
 public:
  enum class First { afterInterval, atOnce };

  Timer() = default;
  ~Timer() { cancel(); }
  Timer(const Timer&) = delete;
  Timer& operator=(const Timer&) = delete;
  Timer(Timer&&) noexcept = default;
  Timer& operator=(Timer&& other) noexcept;

  /// Both replace what ran before. atOnce fires in the next pass of the main queue, never inline.
  void once(double seconds, std::function<void()> fire);
  /// Keeps its beat: a slow callback does not shift the later ones. Firings that it missed give
  /// one.
  void repeat(double seconds, std::function<void()> fire, First first = First::afterInterval);

  void cancel();
  /// True until a single timer has fired, or cancel().
  bool isActive() const;

 private:
  struct Run;
  void start(std::shared_ptr<Run> run, int64_t firstDelayMs);
  std::shared_ptr<Run> run_;
};

}  // namespace platform
