#pragma once

#include <QPointF>
#include <cmath>
#include <functional>

#include "base/Executor.h"

/// What the ready-made gestures share.
namespace ui {

/// How far a finger may stray and still count as resting.
inline constexpr double kStray = 10;

inline double length(QPointF vector) {
  return std::hypot(vector.x(), vector.y());
}

inline void later(double seconds, const std::function<void()>& block) {
  base::mainExecutor()->postAfter(base::Millis(std::llround(seconds * 1000)), block);
}

}  // namespace ui
