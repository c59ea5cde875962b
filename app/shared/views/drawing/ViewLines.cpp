#include "app/shared/views/drawing/ViewLines.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/view/Screen.h"

namespace {

double pixel() {
  return ui::Screen::main().pixel();
}

ui::ViewPtr addLine(ui::View& view, const QColor& color, const QRectF& frame, int resizing) {
  const auto line = view.add(std::make_shared<ui::View>(frame));
  line->setBackgroundColor(color.isValid() ? color : colors::detail);
  line->setResizing(resizing);
  line->setTakesTouches(false);
  return line;
}

}  // namespace

ui::ViewPtr addTopLineWithColor(ui::View& view, const QColor& color) {
  return addLine(view, color, {0, 0, view.width(), pixel()},
                 ui::kFlexibleWidth | ui::kFlexibleBottom);
}

ui::ViewPtr addBottomLineWithColor(ui::View& view, const QColor& color) {
  return addLine(view, color, {0, view.height() - pixel(), view.width(), pixel()},
                 ui::kFlexibleWidth | ui::kFlexibleTop);
}

ui::ViewPtr addLeftLineWithColor(ui::View& view, const QColor& color) {
  return addLine(view, color, {0, 0, pixel(), view.height()},
                 ui::kFlexibleHeight | ui::kFlexibleRight);
}

ui::ViewPtr addRightLineWithColor(ui::View& view, const QColor& color) {
  return addLine(view, color, {view.width() - pixel(), 0, pixel(), view.height()},
                 ui::kFlexibleHeight | ui::kFlexibleLeft);
}
