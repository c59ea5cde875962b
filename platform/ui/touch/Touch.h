#pragma once

#include <QPointF>

namespace ui {

class View;

/// One finger, or the mouse, at one moment.
struct Touch {
  int id = 0;
  QPointF onScreen;
  QPointF before;        // on screen, at the last event
  double time = 0;       // of the last event
  int taps = 1;          // 2 for the second of a double tap
  View* view = nullptr;  // what was hit when it went down
  bool isShiftHeld = false;

  QPointF in(const View* view) const;
};

}  // namespace ui
