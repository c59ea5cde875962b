#pragma once

#include "platform/ui/view/View.h"

/// Reads and moves frames by their edges. Setters of an edge or a centre move the view and keep its
/// size; those of a length keep its origin.

inline double left(const ui::View& view) {
  return view.frame().x();
}
inline double top(const ui::View& view) {
  return view.frame().y();
}
inline double right(const ui::View& view) {
  return view.frame().x() + view.frame().width();
}
inline double bottom(const ui::View& view) {
  return view.frame().y() + view.frame().height();
}
inline double centerX(const ui::View& view) {
  return view.center().x();
}
inline double centerY(const ui::View& view) {
  return view.center().y();
}
inline QPointF viewOrigin(const ui::View& view) {
  return view.frame().topLeft();
}
inline QSizeF viewSize(const ui::View& view) {
  return view.frame().size();
}
/// In the view's own coordinates.
inline QPointF middlePoint(const ui::View& view) {
  return {view.frame().width() / 2, view.frame().height() / 2};
}

inline void setViewOrigin(ui::View& view, QPointF origin) {
  view.setFrame({origin, viewSize(view)});
}
inline void setViewSize(ui::View& view, QSizeF size) {
  view.setFrame({viewOrigin(view), size});
}
inline void setLeft(ui::View& view, double value) {
  setViewOrigin(view, {value, top(view)});
}
inline void setTop(ui::View& view, double value) {
  setViewOrigin(view, {left(view), value});
}
inline void setRight(ui::View& view, double value) {
  setLeft(view, value - viewSize(view).width());
}
inline void setBottom(ui::View& view, double value) {
  setTop(view, value - viewSize(view).height());
}
inline void setWidth(ui::View& view, double value) {
  setViewSize(view, {value, viewSize(view).height()});
}
inline void setHeight(ui::View& view, double value) {
  setViewSize(view, {viewSize(view).width(), value});
}
inline void setCenterX(ui::View& view, double value) {
  view.setCenter({value, centerY(view)});
}
inline void setCenterY(ui::View& view, double value) {
  view.setCenter({centerX(view), value});
}
