#pragma once

#include "platform/ui/view/View.h"

/// Lines of one pixel along the edges of a view; grey without a colour. Each returns the line,
/// which follows its edge when the view is resized. Main thread.

ui::ViewPtr addTopLineWithColor(ui::View& view, const QColor& color = {});
ui::ViewPtr addBottomLineWithColor(ui::View& view, const QColor& color = {});
ui::ViewPtr addLeftLineWithColor(ui::View& view, const QColor& color = {});
ui::ViewPtr addRightLineWithColor(ui::View& view, const QColor& color = {});
