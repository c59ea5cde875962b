#pragma once

#include <QGuiApplication>
#include <QPointF>
#include <QStyleHints>
#include <cmath>
#include <functional>

#include "base/Executor.h"

/// What the ready-made gestures share.
namespace ui {

/// How far a finger may stray and still count as resting.
inline constexpr double kStray = 10;

/// From one press to the next. The desk's own limit, which web pages go by, too.
inline double doubleTapSeconds() {
  return QGuiApplication::styleHints()->mouseDoubleClickInterval() / 1000.0;
}

inline double length(QPointF vector) {
  return std::hypot(vector.x(), vector.y());
}

inline void later(double seconds, const std::function<void()>& block) {
  base::mainExecutor()->postAfter(base::Millis(std::llround(seconds * 1000)), block);
}

}  // namespace ui
