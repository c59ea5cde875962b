#pragma once

#include "platform/ui/view/View.h"

namespace ui {
class ScrollView;
}

/// Where views lie on the screen, searches through their tree, and soft shadows. "First" is by
/// depth, and among siblings from back to front. Main thread.
/// The app does not use it yet, but for firstParentOfClass().
namespace views {

/// The sum of the frames' origins up to the root: scrolling does not count.
QPointF screenPosition(const ui::View& view);
/// Where it is seen, whatever has been scrolled.
QRectF screenFrame(const ui::View& view);
/// From an ancestor's origin, or the root's when it is null.
QPointF offsetFromView(const ui::View& view, const ui::View* ancestor);
/// As if the phone were held upright.
double orientationWidth(const ui::View& view);
double orientationHeight(const ui::View& view);

ui::ViewController* findParentController(const ui::View& view);
ui::ScrollView* findFirstScrollView(ui::View& view);

/// Itself, or the first one below it.
template <class T>
T* firstViewOfClass(ui::View& view) {
  if (auto* found = dynamic_cast<T*>(&view)) return found;
  for (const ui::ViewPtr& child : view.children()) {
    if (T* found = firstViewOfClass<T>(*child)) return found;
  }
  return nullptr;
}
/// Itself, or the nearest one above it.
template <class T>
T* firstParentOfClass(ui::View& view) {
  for (ui::View* at = &view; at; at = at->parent()) {
    if (auto* found = dynamic_cast<T*>(at)) return found;
  }
  return nullptr;
}

/// The child that is or holds the given view; null when the view lies elsewhere.
ui::View* findChildWithDescendant(const ui::View& view, const ui::View* descendant);
/// By the exact name of a class, without its namespaces. Itself counts.
ui::View* findSubview(ui::View& view, const std::string& className);
/// Its children first, then, if told to, whatever lies deeper.
ui::View* findSubview(ui::View& view, const std::string& className, bool resursion);
/// A button by its title.
ui::View* findSubview(ui::View& view, const std::string& className, const QString& text);

inline void removeSubviews(ui::View& view) {
  view.removeChildren();
}

/// A clear view becomes white, or there would be nothing to cast the shadow.
void addMVShadowEffect(ui::View& view);
void addMVLightShadowEffect(ui::View& view);
void removeShadowEffect(ui::View& view);

/// A picture of the view as it is, for fading over to another look.
inline ui::Image screenshot(const ui::View& view) {
  return view.picture();
}

}  // namespace views
