#include "platform/ui/touch/Gesture.h"

#include <algorithm>

#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/View.h"

namespace ui {

QPointF Touch::in(const View* view) const {
  return view->fromScreen(onScreen);
}

void Gesture::setEnabled(bool enabled) {
  if (enabled == enabled_) return;
  enabled_ = enabled;
  if (!enabled) cancel();
}

int Gesture::addTarget(Target target) {
  targets_.emplace(++lastTarget_, std::move(target));
  return lastTarget_;
}

void Gesture::removeTarget(int number) {
  targets_.erase(number);
}

void Gesture::waitFor(const std::shared_ptr<Gesture>& other) {
  others_.emplace_back(other.get());
}

QPointF Gesture::location(const View* view) const {
  QPointF sum;
  for (const Touch& touch : touches_) sum += touch.onScreen;
  if (!touches_.empty()) sum /= static_cast<double>(touches_.size());
  return view ? view->fromScreen(sum) : sum;
}

void Gesture::cancel() {
  wanted_ = false;
  if (isRunning()) return change(GestureState::cancelled);
  if (state_ == GestureState::possible && !touches_.empty()) fail();
}

bool Gesture::begin(GestureState state) {
  if (state_ != GestureState::possible || !enabled_ || !view_) return false;
  const auto waits = [](const Weak<Gesture>& other) {
    const auto gesture = other.lock();
    return gesture && gesture->enabled_ && gesture->state_ == GestureState::possible &&
           gesture->view_;
  };
  const auto hasWon = [](const Weak<Gesture>& other) {
    const auto gesture = other.lock();
    return gesture && (gesture->isRunning() || gesture->state_ == GestureState::ended);
  };
  if (std::any_of(others_.begin(), others_.end(), hasWon)) {
    fail();
    return false;
  }
  if (std::any_of(others_.begin(), others_.end(), waits)) {
    wanted_ = true;
    wantedState_ = state;
    return false;
  }
  const auto self = strong(this);
  TouchRouter& router = Screen::main().touches();
  const auto delegate = delegate_.lock();
  if (!router.mayBegin(*this) || (delegate && !delegate->gestureShouldBegin(*this))) {
    fail();
    return false;
  }
  wanted_ = false;
  state_ = state;
  router.began(*this);
  tell();
  return true;
}

void Gesture::change(GestureState state) {
  state_ = state;
  tell();
}

void Gesture::fail() {
  if (state_ != GestureState::possible) return;
  wanted_ = false;
  state_ = GestureState::failed;
  Screen::main().touches().failed(*this);
}

void Gesture::loseView() {
  view_ = nullptr;
  targets_.clear();
  state_ = GestureState::failed;
}

void Gesture::keepTouches() {
  TouchRouter& router = Screen::main().touches();
  for (const Touch& touch : touches_) {
    if (const auto finger = router.fingers_.find(touch.id); finger != router.fingers_.end()) {
      router.cancelTarget(finger->second);
    }
  }
  router.lastTap_.reset();  // the next one is no second one
}

void Gesture::tell() {
  const auto self = strong(this);
  const auto targets = targets_;  // a target may remove itself or others
  for (const auto& [number, target] : targets) {
    if (targets_.contains(number)) target(*this);
  }
}

}  // namespace ui
