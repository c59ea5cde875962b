#include "platform/ui/touch/TouchRouter.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/ToolBar.h"
#include "platform/ui/touch/FingerPath.h"
#include "platform/ui/touch/PanGesture.h"
#include "platform/ui/touch/PinchGesture.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"

namespace ui {
namespace {

constexpr double kWheelPause = 0.12;  // after which a wheel's drag is over

/// A hand that clicks moves by so many points, which must not select the letter there.
constexpr double kStillHand = 3;

/// The view of the page that holds the view, or of a dialog, menu or tool bar over it. Items in the
/// bar at the top are their page's. The arrow back is nobody's: it leads up as quickly as one
/// clicks.
View* layerOf(View* view) {
  ViewController* const page = view->nearestController();
  auto* const stack = dynamic_cast<NavigationController*>(page);
  if (stack && stack->topPage() && stack->bar().holdsItem(*view))
    return stack->topPage()->view().get();
  const auto isInside = [page](const View* parent) {
    return parent && parent->parent() && parent->nearestController() == page;
  };
  const auto comesAndGoes = [](const View* each) {
    return dynamic_cast<const Popup*>(each) || dynamic_cast<const ToolBar*>(each);
  };
  while (isInside(view->parent()) && !comesAndGoes(view)) view = view->parent();
  return view;
}

bool isMovement(const Gesture& gesture) {
  return dynamic_cast<const PanGesture*>(&gesture) || dynamic_cast<const PinchGesture*>(&gesture);
}

/// What has gone from under a finger must not answer it: its page may have left the stack.
bool isShown(const View* view) {
  return view && view->window();
}

}  // namespace

/// A drag or pinch that the wheel plays: notches are spread over some frames.
struct TouchRouter::Wheel {
  std::shared_ptr<PanGesture> pan;
  std::shared_ptr<PinchGesture> pinch;
  bool isTurned = false;  // up and down move it sideways
  QPointF left;           // still to be moved
  double factorLeft = 1;
  double lastNotch = 0;
  QPointF speed;  // of the last notches, for pads that are flicked
  std::shared_ptr<void> clock;
};

TouchRouter::TouchRouter(Screen& screen) : screen_(screen), alive_(std::make_shared<int>(0)) {}
TouchRouter::~TouchRouter() = default;

/// What comes up where a finger rests was not there when the person decided to press.
void TouchRouter::look() {
  View* const hit = screen_.viewAt(lastTap_->onScreen);
  View* const layer = hit ? layerOf(hit) : nullptr;
  if (layer == underTap_.get()) return;
  underTap_ = layer;
  // Half a second, or more for people who double-click slowly.
  pressesFrom_ = FrameClock::shared().now() + std::max(0.5, doubleTapSeconds());
}

void TouchRouter::frameEnds() {
  if (lastTap_) look();
}

bool TouchRouter::wasTapped(QPointF at) const {
  return lastTap_ && length(at - lastTap_->onScreen) < 2 * kStray;
}

bool TouchRouter::isSecondTap(QPointF at) const {
  return wasTapped(at) && FrameClock::shared().now() - lastTap_->time < doubleTapSeconds();
}

bool TouchRouter::takesPress(QPointF at) {
  if (!wasTapped(at)) return true;  // whoever goes there means it
  look();
  return FrameClock::shared().now() >= pressesFrom_;
}

/// Counts the taps. False for one that presses nothing.
bool TouchRouter::countTap(Touch& touch) {
  const bool presses = takesPress(touch.onScreen);
  if (isSecondTap(touch.onScreen)) touch.taps = lastTap_->taps + 1;
  lastTap_ = touch;
  look();
  // A row of quick clicks stays one.
  pressesFrom_ = presses ? touch.time : std::max(pressesFrom_, touch.time + doubleTapSeconds());
  return presses;
}

void TouchRouter::down(int id, QPointF at, bool isShiftHeld) {
  screen_.tellInput();
  if (fingers_.contains(id)) cancel(id);
  if (wheel_ && wheel_->pan) endWheel({});
  screen_.layoutNow();
  View* const hit = screen_.viewAt(at);
  if (!hit) return;
  Finger finger;
  finger.touch = {id, at, at, FrameClock::shared().now(), 1, hit, isShiftHeld};
  finger.restsAt = at;
  finger.target = hit->weak_from_this();
  const bool presses = countTap(finger.touch);
  finger.targetCancelled = !presses;
  for (View* view = hit; view; view = view->parent()) {
    for (const auto& gesture : view->gestures()) {
      const bool resting = gesture->state_ == GestureState::possible || gesture->isRunning();
      if (!gesture->enabled_ || !resting || !gesture->startsOn(finger.touch)) continue;
      if (!presses && !isMovement(*gesture)) continue;
      auto& all = finger.gestures;
      all.insert(gesture->goesFirst() ? all.begin() : all.end(), gesture);
    }
  }
  const Touch touch = finger.touch;
  const auto gestures = finger.gestures;
  fingers_.emplace(id, std::move(finger));
  const auto kept = strong(hit);
  for (const auto& gesture : gestures) {
    gesture->touches_.push_back(touch);
    gesture->down(touch);
  }
  const auto found = fingers_.find(id);
  if (found != fingers_.end() && !found->second.targetCancelled) hit->touchesBegan(touch);
}

void TouchRouter::move(int id, QPointF at) {
  const auto found = fingers_.find(id);
  if (found == fingers_.end() || found->second.touch.onScreen == at) return;
  Touch& own = found->second.touch;
  own.before = own.onScreen;
  own.onScreen = at;
  own.time = FrameClock::shared().now();
  const Touch touch = own;
  const auto gestures = found->second.gestures;
  for (const auto& gesture : gestures) {
    const auto mine = std::find_if(gesture->touches_.begin(), gesture->touches_.end(),
                                   [&](const Touch& other) { return other.id == id; });
    if (mine == gesture->touches_.end()) continue;
    *mine = touch;
    if (gesture->state_ == GestureState::possible || gesture->isRunning()) gesture->moved(touch);
  }
  const auto still = fingers_.find(id);
  if (still == fingers_.end() || still->second.targetCancelled) return;
  auto& restsAt = still->second.restsAt;
  if (restsAt && length(at - *restsAt) < kStillHand) return;
  restsAt.reset();
  if (const auto target = still->second.target.lock()) touch.view->touchesMoved(touch);
}

void TouchRouter::up(int id, QPointF at) {
  screen_.layoutNow();  // a list that was reloaded has no cells before
  move(id, at);
  const auto found = fingers_.find(id);
  if (found == fingers_.end()) return;
  found->second.touch.time = FrameClock::shared().now();
  const Touch touch = found->second.touch;
  if (lastTap_ && length(at - lastTap_->onScreen) > kStray) lastTap_.reset();  // a drag
  const auto gestures = found->second.gestures;
  for (const auto& gesture : gestures) {
    if (gesture->state_ != GestureState::possible && !gesture->isRunning()) continue;
    isShown(gesture->view()) ? gesture->up(touch) : gesture->cancel();
  }
  const auto still = fingers_.find(id);
  if (still == fingers_.end()) return;
  Finger finger = std::move(still->second);
  fingers_.erase(still);
  const auto target = finger.target.lock();
  if (target && !finger.targetCancelled) {
    isShown(touch.view) ? touch.view->touchesEnded(touch) : touch.view->touchesCancelled(touch);
  }
  finish(std::move(finger));
}

void TouchRouter::cancel(int id) {
  const auto found = fingers_.find(id);
  if (found == fingers_.end()) return;
  cancelTarget(found->second);
  Finger finger = std::move(found->second);
  fingers_.erase(found);
  for (const auto& gesture : finger.gestures) gesture->cancel();
  finish(std::move(finger));
}

std::vector<int> TouchRouter::fingersOn(const View& view) const {
  std::vector<int> ids;
  for (const auto& [id, finger] : fingers_) {
    if (!finger.target.expired() && finger.touch.view->isInside(&view)) ids.push_back(id);
  }
  return ids;
}

bool TouchRouter::isTouched(const View& view) const {
  return !fingersOn(view).empty();
}

void TouchRouter::letGo(const View& view) {
  for (const int id : fingersOn(view)) {
    const auto found = fingers_.find(id);
    if (found == fingers_.end()) continue;
    cancelTarget(found->second);
    const auto gestures = found->second.gestures;
    for (const auto& gesture : gestures) {
      if (gesture->view() && gesture->view()->isInside(&view)) gesture->cancel();
    }
  }
}

/// Gestures whose last finger has left are ready for the next one, unless they wait for more taps.
void TouchRouter::finish(Finger finger) {
  for (const auto& gesture : finger.gestures) {
    std::erase_if(gesture->touches_,
                  [&](const Touch& touch) { return touch.id == finger.touch.id; });
    if (!gesture->touches_.empty() || gesture->state_ == GestureState::possible) continue;
    gesture->state_ = GestureState::possible;
    gesture->reset();
  }
}

void TouchRouter::cancelTarget(Finger& finger) {
  if (std::exchange(finger.targetCancelled, true)) return;
  const Touch touch = finger.touch;
  if (const auto target = finger.target.lock()) touch.view->touchesCancelled(touch);
}

bool TouchRouter::mayBegin(Gesture& gesture) {
  for (const auto& [id, finger] : fingers_) {
    for (const auto& other : finger.gestures) {
      if (other.get() == &gesture || !other->isRunning()) continue;
      const auto one = gesture.delegate_.lock();
      const auto two = other->delegate_.lock();
      const bool together =
          (one && one->worksWith(gesture, *other)) || (two && two->worksWith(*other, gesture));
      if (!together) return false;
    }
  }
  return true;
}

void TouchRouter::began(Gesture& gesture) {
  std::vector<int> ids;
  for (const Touch& touch : gesture.touches_) ids.push_back(touch.id);
  for (const int id : ids) {
    const auto found = fingers_.find(id);
    if (found == fingers_.end()) continue;
    const auto gestures = found->second.gestures;
    for (const auto& other : gestures) {
      if (other.get() == &gesture || other->state_ == GestureState::failed) continue;
      const auto one = gesture.delegate_.lock();
      const auto two = other->delegate_.lock();
      if ((one && one->worksWith(gesture, *other)) || (two && two->worksWith(*other, gesture))) {
        continue;
      }
      other->cancel();
    }
    if (!gesture.leavesTouches_) cancelTarget(found->second);
  }
}

/// Lets those go on that waited for it. One without fingers is ready again at once.
void TouchRouter::failed(Gesture& gesture) {
  std::vector<std::shared_ptr<Gesture>> waiting;
  for (View* view = gesture.view(); view; view = view->parent()) {
    for (const auto& other : view->gestures()) {
      if (other->wanted_) waiting.push_back(other);
    }
  }
  if (gesture.touches_.empty()) {
    gesture.reset();
  }
  for (const auto& other : waiting) {
    if (!std::exchange(other->wanted_, false)) continue;
    if (other->begin(other->wantedState_) && other->touches_.empty()) {
      other->state_ = GestureState::possible;
      other->reset();
    }
  }
  if (gesture.touches_.empty()) gesture.state_ = GestureState::possible;
}

// --- Wheel ---

/// The innermost gesture there that wants the wheel.
template <class G, class Wants>
std::shared_ptr<G> TouchRouter::gestureAt(QPointF at, const Wants& wants) const {
  screen_.layoutNow();
  for (View* view = screen_.viewAt(at); view; view = view->parent()) {
    for (const auto& gesture : view->gestures()) {
      auto found = std::dynamic_pointer_cast<G>(gesture);
      if (found && found->isEnabled() && wants(*found)) return found;
    }
  }
  return nullptr;
}

void TouchRouter::startWheel(Wheel wheel) {
  wheel_ = std::make_unique<Wheel>(std::move(wheel));
  wheel_->clock = FrameClock::shared().start([this, alive = std::weak_ptr(alive_)](double now) {
    if (alive.expired()) return false;
    stepWheel(now);
    return wheel_ != nullptr;
  });
}

void TouchRouter::wheel(QPointF at, QPointF delta) {
  screen_.tellInput();
  if (!fingers_.empty() || delta.isNull()) return;
  lastTap_.reset();
  // One drag moves along one axis, as a finger does.
  delta = std::abs(delta.x()) > std::abs(delta.y()) ? QPointF(delta.x(), 0) : QPointF(0, delta.y());
  if (wheel_ && !wheel_->pan) endWheel({});
  if (wheel_ && !wheel_->pan->isRunning()) wheel_.reset();
  if (!wheel_) {
    for (ViewPtr view = strong(screen_.viewAt(at)); view; view = strong(view->parent())) {
      view->wheelWillScroll();
    }
    const auto panAlong = [&](QPointF way) {
      return gestureAt<PanGesture>(
          at, [&](const PanGesture& pan) { return pan.takesWheel() && pan.follows(way); });
    };
    // Most mice have one wheel, which also has to move what scrolls only sideways.
    const bool isTurned = delta.x() == 0 && !panAlong(delta);
    const QPointF way = isTurned ? delta.transposed() : delta;
    const auto pan = panAlong(way);
    if (!pan) return;
    startWheel({.pan = pan, .isTurned = isTurned});
    if (!pan->wheelBegan(at, way)) return wheel_.reset();
  }
  if (wheel_->isTurned && delta.x() == 0) delta = delta.transposed();
  const double now = FrameClock::shared().now();
  const double passed = std::clamp(now - wheel_->lastNotch, 0.008, 0.1);
  wheel_->speed = wheel_->speed * 0.4 + delta / passed * 0.6;
  wheel_->left += delta;
  wheel_->lastNotch = now;
}

void TouchRouter::wheelEnd() {
  if (!wheel_) return;
  const bool rested = FrameClock::shared().now() - wheel_->lastNotch > 0.05;
  endWheel(rested ? QPointF() : wheel_->speed);
}

void TouchRouter::pinchWheel(QPointF at, double factor) {
  if (wheel_ && wheel_->pan) endWheel({});
  if (!wheel_) {
    const auto pinch = gestureAt<PinchGesture>(at, [](const PinchGesture&) { return true; });
    if (!pinch || !pinch->wheelBegan(at)) return;
    startWheel({.pinch = pinch});
  }
  wheel_->factorLeft *= factor;
  wheel_->lastNotch = FrameClock::shared().now();
}

void TouchRouter::stepWheel(double now) {
  if (!wheel_) return;
  if (wheel_->pinch) {
    const double step = std::pow(wheel_->factorLeft, 0.35);
    wheel_->factorLeft /= step;
    if (std::abs(step - 1) > 0.0005) return wheel_->pinch->wheelScaled(step);
    if (now - wheel_->lastNotch > kWheelPause) endWheel({});
    return;
  }
  const double rest = length(wheel_->left);
  if (rest > 0.01) {
    const QPointF step = rest < 1 ? wheel_->left : wheel_->left * 0.35;
    wheel_->left -= step;
    wheel_->pan->wheelMoved(step);
    return;
  }
  if (now - wheel_->lastNotch > kWheelPause) endWheel({});
}

void TouchRouter::endWheel(QPointF velocity) {
  const auto wheel = std::move(wheel_);
  if (!wheel) return;
  if (wheel->pan) {
    if (!wheel->left.isNull()) wheel->pan->wheelMoved(wheel->left);
    wheel->pan->wheelEnded(velocity);
    // Its own fingers never left, so nobody else makes it ready again.
    wheel->pan->state_ = GestureState::possible;
  }
  if (wheel->pinch) {
    wheel->pinch->wheelEnded();
    wheel->pinch->state_ = GestureState::possible;
  }
}

}  // namespace ui
