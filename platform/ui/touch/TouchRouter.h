#pragma once

#include <QPointF>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "platform/ui/Object.h"
#include "platform/ui/touch/Touch.h"

namespace ui {

class Gesture;
class PanGesture;
class PinchGesture;
class Screen;

/// Brings fingers, mouse and wheel from the host to views and gestures. Points on the screen.
class TouchRouter {
 public:
  explicit TouchRouter(Screen& screen);
  ~TouchRouter();

  void down(int id, QPointF at, bool isShiftHeld = false);
  void move(int id, QPointF at);
  void up(int id, QPointF at);
  /// The host took the finger away: another window, the end of the program.
  void cancel(int id);
  /// Whether a finger went down on the view, or on one below it, and has not left yet.
  bool isTouched(const View& view) const;
  /// The view means something else now, so the finger must not press it any more. What lies around
  /// it can still scroll.
  void letGo(const View& view);
  /// Points to move the content by, as a finger would: positive brings up what lies above. Plays a
  /// whole drag on the scroll view there, which ends after a short rest.
  void wheel(QPointF at, QPointF delta);
  /// The fingers left the pad.
  void wheelEnd();
  void pinchWheel(QPointF at, double factor);
  /// Half a second must pass before a press counts on what has just come up under a finger.
  bool takesPress(QPointF at);
  /// Whether a press there would be the second of a double one.
  bool isSecondTap(QPointF at) const;
  /// The screen is about to show another frame.
  void frameEnds();

 private:
  friend class Gesture;

  struct Finger {
    Touch touch;
    std::optional<QPointF> restsAt;  // until it has moved from there
    std::weak_ptr<Object> target;
    bool targetCancelled = false;
    std::vector<std::shared_ptr<Gesture>> gestures;  // the innermost first
  };
  struct Wheel;

  void began(Gesture& gesture);
  bool mayBegin(Gesture& gesture);
  void failed(Gesture& gesture);
  void cancelTarget(Finger& finger);
  std::vector<int> fingersOn(const View& view) const;
  void finish(Finger finger);
  void look();
  bool wasTapped(QPointF at) const;
  bool countTap(Touch& touch);
  template <class G, class Wants>
  std::shared_ptr<G> gestureAt(QPointF at, const Wants& wants) const;
  void startWheel(Wheel wheel);
  void stepWheel(double now);
  void endWheel(QPointF velocity);

  Screen& screen_;
  std::map<int, Finger> fingers_;
  std::optional<Touch> lastTap_;  // or the one that is down
  Weak<View> underTap_;           // the page, dialog or menu that lies there now
  double pressesFrom_ = 0;        // when it takes presses
  std::unique_ptr<Wheel> wheel_;
  std::shared_ptr<void> alive_;
};

}  // namespace ui
