#include "platform/ui/pages/ToolBar.h"

#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Theme.h"

namespace ui {

ToolBar::ToolBar() {
  setBackgroundColor(Theme::barBackground);
  setTintColor(Theme::shared().toolBarTint);
}

void ToolBar::setItems(const BarItems& items) {
  for (const auto& item : items_) {
    if (const ViewPtr view = item->view(); view && view->parent() == this) view->removeFromParent();
  }
  items_ = items;
  for (const auto& item : items_) {
    if (const ViewPtr view = item->view()) add(view);
  }
  setNeedsLayout();
}

void ToolBar::layout() {
  arrangeItems(items_, bounds().adjusted(16, 0, -16, 0), 10);
}

void ToolBar::paint(QPainter& painter, const QRectF& rect) {
  drawHairline(painter, rect.topLeft(), rect.topRight(), Theme::separator);
}

}  // namespace ui
