#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "platform/ui/motion/Animate.h"

namespace ui {

class View;

/// The properties of a view that can move, each as up to six numbers.
enum class Property { position, bounds, transform, alpha, background };
using Numbers = std::array<double, 6>;

class HandClock;

/// One call of animate(): the time that its properties share.
class MotionGroup : public std::enable_shared_from_this<MotionGroup> {
 public:
  MotionGroup(const Movement& movement, std::shared_ptr<HandClock> hand, Finished finished);

  /// The group whose changes are running; null outside of animate().
  static const std::shared_ptr<MotionGroup>& current();
  class Scope {
   public:
    explicit Scope(std::shared_ptr<MotionGroup> group);
    ~Scope();

   private:
    std::shared_ptr<MotionGroup> before_;
  };

  void begin();
  /// How far its properties are now; 1 at the end.
  double share() const;
  void joined(View* view, Property property, const Numbers& from);
  /// A property was taken over by another animation.
  void lost();
  bool isOver() const { return over_; }

 private:
  friend class HandClock;

  struct Member {
    std::weak_ptr<void> view;
    View* raw;
    Property property;
    Numbers from;
  };

  void end(bool finished);
  void putBack(const std::vector<Member>& members) const;
  void touchViews();

  Movement movement_;
  std::weak_ptr<HandClock> hand_;  // holds us
  bool byHand_;
  Finished finished_;
  std::vector<Member> members_;
  double startTime_ = 0;
  bool over_ = false;
  bool lost_ = false;
  std::shared_ptr<void> clock_;
};

/// The time of movements that are set by hand.
class HandClock : public Timeline, public std::enable_shared_from_this<HandClock> {
 public:
  static const std::shared_ptr<HandClock>& current();

  void run(const Curve& curve, const std::function<void()>& changes);
  void take(std::shared_ptr<MotionGroup> group, double seconds);
  double time() const { return progress_ * duration_; }

  void setProgress(double progress) override;
  double progress() const override { return progress_; }
  double duration() const override { return duration_; }
  void finish(bool forwards, double seconds, Finished finished) override;

 private:
  void touch();

  std::vector<std::shared_ptr<MotionGroup>> groups_;
  double duration_ = 0;
  double progress_ = 0;
  bool over_ = false;
  std::shared_ptr<void> play_;
};

/// The running movements of one view.
class Motion {
 public:
  struct Running {
    Property property;
    Numbers from;
    std::shared_ptr<MotionGroup> group;
  };

  /// Where the property is seen now, given its end value.
  Numbers seen(Property property, const Numbers& end) const;
  void set(Property property, const Numbers& from, std::shared_ptr<MotionGroup> group);
  /// Ends movements; all without a property.
  void stop(std::optional<Property> property = {});
  /// Forgets those whose group is over.
  void sweep();
  bool holds(const MotionGroup& group) const;
  bool isEmpty() const { return running_.empty(); }

 private:
  std::vector<Running> running_;
};

}  // namespace ui
