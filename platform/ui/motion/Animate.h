#pragma once

#include <functional>
#include <memory>

#include "platform/ui/motion/Curve.h"

namespace ui {

/// Told once: true when the movement ran to its end, false when it was replaced or its view left.
using Finished = std::function<void(bool finished)>;

struct Movement {
  double seconds = 0.25;
  double delay = 0;
  Curve curve = kEaseInOut;
  bool repeats = false;   // until replaced
  bool reverses = false;  // with repeats: there and back
};

/// Runs the changes at once: properties read their end values from now on, only what is seen moves
/// there. Moves frame, bounds, offset, alpha, transform and background colour. With 0 seconds the
/// completion runs at the next turn of the main executor.
void animate(const Movement& movement, const std::function<void()>& changes,
             Finished finished = {});
inline void animate(double seconds, const std::function<void()>& changes, Finished finished = {}) {
  animate(Movement{.seconds = seconds}, changes, std::move(finished));
}

/// What is changed inside does not move, also when called from the changes of animate().
void withoutAnimation(const std::function<void()>& changes);
/// Whether a change made now would move.
bool isAnimating();

/// Movements that are not played but set by hand: a pull, a pinch, a half-way transition.
class Timeline {
 public:
  virtual ~Timeline() = default;
  /// Between 0 and 1.
  virtual void setProgress(double progress) = 0;
  virtual double progress() const = 0;
  /// How long the movements inside take when they are played.
  virtual double duration() const = 0;
  /// Plays from here to the end or back to the start. Going back puts the old values back.
  virtual void finish(bool forwards, double seconds, Finished finished = {}) = 0;
};

/// Runs the changes like animate(), but leaves what is seen at the start. Calls of animate() inside
/// become part of it, each with its own delay and length; their completions run when it is finished
/// (true) or played back (false).
std::shared_ptr<Timeline> makeTimeline(const std::function<void()>& changes,
                                       const Curve& curve = kLinear);

}  // namespace ui
