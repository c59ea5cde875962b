#pragma once

#include <QColor>
#include <QRectF>

#include "platform/ui/view/Fonts.h"

/// How the text reader sets its pages. A value; any thread.
struct ZVTextViewerConfig {
  QFont font = ui::systemFont(14);
  QColor fontColor = Qt::black;
  QColor backgroundColor = Qt::white;
  double lineSpace = 10;
  /// Where the text lies in a page.
  QRectF textRect;
};
