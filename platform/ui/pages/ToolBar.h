#pragma once

#include "platform/ui/pages/BarItem.h"

namespace ui {

/// Entries in a row, with space between them.
class ToolBar : public View {
 public:
  ToolBar();

  const BarItems& items() const { return items_; }
  void setItems(const BarItems& items);
  void setBarColor(const QColor& color) { setBackgroundColor(color); }

  void layout() override;
  void paint(QPainter& painter, const QRectF& rect) override;
  QSizeF intrinsicSize() const override { return {-1, 44}; }

 private:
  BarItems items_;
};

/// Lays items out in a row; flexible ones share what is left. Returns where the row ends.
double arrangeItems(const BarItems& items, const QRectF& area, double gap, bool fromRight = false);

}  // namespace ui
