#pragma once

#include "platform/ui/lists/TableCell.h"
#include "platform/ui/view/Label.h"

/// A grey text at the right end of a row. Main thread.
/// The app does not use it yet.

/// Made at the first call.
std::shared_ptr<ui::Label> accessoryInfoView(ui::TableCell& cell);
/// The margin stays free at the left, however long the text is.
void setAccessoryInfo(ui::TableCell& cell, const QString& text, double leftMargin = 0);
