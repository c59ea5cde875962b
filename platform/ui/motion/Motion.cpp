#include "platform/ui/motion/Motion.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/Executor.h"
#include "base/Process.h"
#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/view/View.h"

namespace ui {
namespace {

/// The group that takes what is being changed. One per program: a simulation runs several.
struct Current {
  std::shared_ptr<MotionGroup> group;
  std::shared_ptr<HandClock> hand;
};

std::shared_ptr<MotionGroup>& currentGroup() {
  return base::shared<Current>()->group;
}

/// A matrix as scale, turn and shift, so that a turn moves on a circle.
struct Turn {
  double x, y, angle, shear;
};

Turn taken(const Numbers& m) {
  const double x = std::hypot(m[0], m[1]);
  const double angle = std::atan2(m[1], m[0]);
  const double determinant = m[0] * m[3] - m[1] * m[2];
  const double y = x > 0 ? determinant / x : std::hypot(m[2], m[3]);
  const double shear = x > 0 ? (m[0] * m[2] + m[1] * m[3]) / (x * x) : 0;
  return {x, y, angle, shear};
}

Numbers between(const Numbers& from, const Numbers& to, double share) {
  Numbers result{};
  for (size_t i = 0; i < from.size(); ++i) result[i] = from[i] + (to[i] - from[i]) * share;
  return result;
}

Numbers matrixBetween(const Numbers& from, const Numbers& to, double share) {
  const Turn a = taken(from);
  const Turn b = taken(to);
  double turn = b.angle - a.angle;
  if (std::abs(turn) < 1e-9 || a.x == 0 || b.x == 0) return between(from, to, share);
  turn = std::remainder(turn, 2 * std::numbers::pi);
  const double angle = a.angle + turn * share;
  const double x = a.x + (b.x - a.x) * share;
  const double y = a.y + (b.y - a.y) * share;
  const double shear = a.shear + (b.shear - a.shear) * share;
  const double c = std::cos(angle);
  const double s = std::sin(angle);
  return {x * c,
          x * s,
          shear * x * c - y * s,
          shear * x * s + y * c,
          from[4] + (to[4] - from[4]) * share,
          from[5] + (to[5] - from[5]) * share};
}

}  // namespace

// --- Groups ---

MotionGroup::MotionGroup(const Movement& movement, std::shared_ptr<HandClock> hand,
                         Finished finished)
    : movement_(movement), hand_(hand), byHand_(hand != nullptr), finished_(std::move(finished)) {}

const std::shared_ptr<MotionGroup>& MotionGroup::current() {
  return currentGroup();
}

MotionGroup::Scope::Scope(std::shared_ptr<MotionGroup> group)
    : before_(std::exchange(currentGroup(), std::move(group))) {}
MotionGroup::Scope::~Scope() {
  currentGroup() = std::move(before_);
}

void MotionGroup::begin() {
  if (const auto hand = hand_.lock()) {
    startTime_ = movement_.delay;
    return hand->take(shared_from_this(), movement_.delay + movement_.seconds);
  }
  startTime_ = FrameClock::shared().now() + movement_.delay;
  const double total = movement_.delay + movement_.seconds;
  const auto tick = [weak = weak_from_this()](double) {
    const auto self = weak.lock();
    if (!self || self->over_) return false;
    self->touchViews();
    return true;
  };
  clock_ = FrameClock::shared().start(tick, movement_.repeats);
  if (movement_.repeats) {
    if (members_.empty()) end(false);
    return;
  }
  const auto wait = base::Millis(std::llround(total * 1000));
  base::mainExecutor()->postAfter(wait, [self = shared_from_this()] { self->end(true); });
}

double MotionGroup::share() const {
  if (over_) return 1;
  const auto hand = hand_.lock();
  if (byHand_ && !hand) return 1;  // nobody will ever move it
  const double now = hand ? hand->time() : FrameClock::shared().now();
  double passed = (now - startTime_) / std::max(movement_.seconds, 1e-6);
  if (movement_.repeats && passed > 0) {
    const double rounds = std::floor(passed);
    passed -= rounds;
    if (movement_.reverses && std::fmod(rounds, 2) == 1) passed = 1 - passed;
  }
  return movement_.curve.at(passed, movement_.seconds);
}

void MotionGroup::joined(View* view, Property property, const Numbers& from) {
  members_.push_back({view->weak_from_this(), view, property, from});
}

void MotionGroup::lost() {
  if (over_) return;
  lost_ = true;
  const bool allGone = std::all_of(members_.begin(), members_.end(), [&](const Member& member) {
    if (member.view.expired()) return true;
    const auto& motion = member.raw->motion_;
    return !motion || !motion->holds(*this);
  });
  if (allGone) end(false);
}

void MotionGroup::touchViews() {
  for (const Member& member : members_) {
    if (!member.view.expired()) member.raw->dirty();
  }
}

void MotionGroup::end(bool finished) {
  if (std::exchange(over_, true)) return;
  clock_.reset();
  const auto self = shared_from_this();
  for (const Member& member : members_) {
    if (member.view.expired()) continue;
    member.raw->motionEnded();
    member.raw->dirty();
  }
  members_.clear();
  if (!finished_) return;
  // Those that were cut short tell at the next turn: the caller is in the middle of a change.
  const bool whole = finished && !lost_;
  if (finished) return std::exchange(finished_, nullptr)(whole);
  base::postToMain([done = std::exchange(finished_, nullptr)] { done(false); });
}

void MotionGroup::putBack(const std::vector<Member>& members) const {
  for (auto at = members.rbegin(); at != members.rend(); ++at) {
    at->raw->setNumbers(at->property, at->from);
  }
}

// --- By hand ---

const std::shared_ptr<HandClock>& HandClock::current() {
  return base::shared<Current>()->hand;
}

void HandClock::run(const Curve& curve, const std::function<void()>& changes) {
  auto& hand = base::shared<Current>()->hand;
  const auto before = std::exchange(hand, shared_from_this());
  const auto whole = std::make_shared<MotionGroup>(Movement{.seconds = 0, .curve = curve},
                                                   shared_from_this(), Finished());
  {
    const MotionGroup::Scope scope(whole);
    changes();
  }
  hand = before;
  if (duration_ <= 0) duration_ = 1;
  whole->movement_.seconds = duration_;
  whole->begin();
}

void HandClock::take(std::shared_ptr<MotionGroup> group, double seconds) {
  groups_.push_back(std::move(group));
  duration_ = std::max(duration_, seconds);
}

void HandClock::touch() {
  for (const auto& group : groups_) group->touchViews();
}

void HandClock::setProgress(double progress) {
  if (over_) return;
  play_.reset();
  progress_ = std::clamp(progress, 0.0, 1.0);
  touch();
}

void HandClock::finish(bool forwards, double seconds, Finished finished) {
  if (std::exchange(over_, true)) {
    if (finished) base::postToMain([finished] { finished(false); });
    return;
  }
  const double from = progress_;
  const double to = forwards ? 1 : 0;
  const double start = FrameClock::shared().now();
  play_ =
      FrameClock::shared().start([weak = weak_from_this(), from, to, start, seconds](double now) {
        const auto self = weak.lock();
        if (!self) return false;
        const double share = seconds > 0 ? std::clamp((now - start) / seconds, 0.0, 1.0) : 1;
        self->progress_ = from + (to - from) * kEaseOut.at(share, seconds);
        self->touch();
        return share < 1;
      });
  const auto end = [self = shared_from_this(), forwards, finished = std::move(finished)] {
    self->play_.reset();
    self->progress_ = forwards ? 1 : 0;
    for (const auto& group : std::exchange(self->groups_, {})) {
      auto members = group->members_;
      // What somebody else has moved meanwhile stays where it is.
      std::erase_if(members, [&](const MotionGroup::Member& member) {
        if (member.view.expired()) return true;
        const auto& motion = member.raw->motion_;
        return !motion || !motion->holds(*group);
      });
      const Finished told = std::exchange(group->finished_, nullptr);
      group->end(true);
      if (!forwards) withoutAnimation([&] { group->putBack(members); });
      if (told) told(forwards && !group->lost_);
    }
    if (finished) finished(true);
  };
  base::mainExecutor()->postAfter(base::Millis(std::llround(std::max(seconds, 0.0) * 1000)), end);
}

// --- One view ---

Numbers Motion::seen(Property property, const Numbers& end) const {
  for (const Running& running : running_) {
    if (running.property != property) continue;
    const double share = running.group->share();
    if (property == Property::transform) return matrixBetween(running.from, end, share);
    return between(running.from, end, share);
  }
  return end;
}

bool Motion::holds(const MotionGroup& group) const {
  return std::any_of(running_.begin(), running_.end(),
                     [&](const Running& running) { return running.group.get() == &group; });
}

void Motion::set(Property property, const Numbers& from, std::shared_ptr<MotionGroup> group) {
  const auto at = std::find_if(running_.begin(), running_.end(), [&](const Running& running) {
    return running.property == property;
  });
  if (at == running_.end()) {
    running_.push_back({property, from, std::move(group)});
    return;
  }
  const auto replaced = std::exchange(at->group, group);
  at->from = from;
  if (replaced != group) replaced->lost();
}

void Motion::stop(std::optional<Property> property) {
  std::vector<std::shared_ptr<MotionGroup>> stopped;
  std::erase_if(running_, [&](const Running& running) {
    if (property && running.property != *property) return false;
    stopped.push_back(running.group);
    return true;
  });
  for (const auto& group : stopped) group->lost();
}

void Motion::sweep() {
  std::erase_if(running_, [](const Running& running) { return running.group->isOver(); });
}

// --- The calls ---

void animate(const Movement& movement, const std::function<void()>& changes, Finished finished) {
  if (movement.seconds <= 0 && movement.delay <= 0) {
    withoutAnimation(changes);
    if (finished) base::postToMain([finished = std::move(finished)] { finished(true); });
    return;
  }
  const auto group =
      std::make_shared<MotionGroup>(movement, HandClock::current(), std::move(finished));
  {
    const MotionGroup::Scope scope(group);
    changes();
  }
  group->begin();
}

void withoutAnimation(const std::function<void()>& changes) {
  const MotionGroup::Scope scope(nullptr);
  changes();
}

bool isAnimating() {
  return MotionGroup::current() != nullptr;
}

std::shared_ptr<Timeline> makeTimeline(const std::function<void()>& changes, const Curve& curve) {
  const auto hand = std::make_shared<HandClock>();
  hand->run(curve, changes);
  return hand;
}

}  // namespace ui
