#pragma once

#include <functional>
#include <map>
#include <vector>

#include "platform/ui/Object.h"
#include "platform/ui/touch/Touch.h"

namespace ui {

class Gesture;
class TouchRouter;

enum class GestureState { possible, began, changed, ended, cancelled, failed };

class GestureDelegate {
 public:
  virtual ~GestureDelegate() = default;
  virtual bool gestureShouldBegin(Gesture& /*gesture*/) { return true; }
  /// Whether both may run at once; one yes is enough.
  virtual bool worksWith(Gesture& /*gesture*/, Gesture& /*other*/) { return false; }
};

/// Watches the fingers on its view and tells its targets what they mean. The innermost one that can
/// begin does; it then ends the others and the control under the finger. Main thread.
class Gesture : public Object {
 public:
  using Target = std::function<void(Gesture&)>;

  View* view() const { return view_; }
  GestureState state() const { return state_; }
  bool isRunning() const {
    return state_ == GestureState::began || state_ == GestureState::changed;
  }
  bool isEnabled() const { return enabled_; }
  /// Disabling ends a running one.
  void setEnabled(bool enabled);

  /// The number takes the target away again.
  int addTarget(Target target);
  void removeTarget(int number);
  void setDelegate(Weak<GestureDelegate> delegate) { delegate_ = delegate; }
  /// Waits until the other one has failed.
  void waitFor(const std::shared_ptr<Gesture>& other);
  /// Controls and views under the finger go on hearing of it.
  void setLeavesTouches(bool leaves) { leavesTouches_ = leaves; }

  /// The middle of all fingers.
  virtual QPointF location(const View* view) const;
  int fingers() const { return static_cast<int>(touches_.size()); }
  /// Fails or cancels it, whatever it is doing.
  void cancel();

 protected:
  virtual void down(const Touch& touch) = 0;
  virtual void moved(const Touch& touch) = 0;
  virtual void up(const Touch& touch) = 0;
  virtual void reset() {}
  virtual bool startsOn(const Touch& /*touch*/) const { return true; }
  /// Begins before those of inner views.
  virtual bool goesFirst() const { return false; }

  /// Asks the delegates and the other gestures, then starts. False when it has to wait or may not.
  bool begin(GestureState state = GestureState::began);
  void change(GestureState state);
  void fail();
  /// Views get no events of the fingers that are down.
  void keepTouches();
  std::vector<Touch> touches_;  // those that are down now

 private:
  friend class TouchRouter;
  friend class View;

  void tell();
  /// A finger may still hold it: from now on it is silent.
  void loseView();

  View* view_ = nullptr;
  GestureState state_ = GestureState::possible;
  bool enabled_ = true;
  bool leavesTouches_ = false;
  bool wanted_ = false;  // recognised, but another one has not failed yet
  GestureState wantedState_ = GestureState::ended;
  std::map<int, Target> targets_;
  int lastTarget_ = 0;
  Weak<GestureDelegate> delegate_;
  std::vector<Weak<Gesture>> others_;
};

}  // namespace ui
