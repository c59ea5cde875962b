#pragma once

#include <QFont>
#include <QSizeF>
#include <QString>

namespace ui {

/// How many UTF-16 units of the text fill this rectangle, from here on. At least one while any are
/// left, so that paging always gets on. Any thread: long texts are paged on a worker.
int fittingLength(const QString& text, int from, QSizeF size, const QFont& font,
                  double lineSpacing = 0);

}  // namespace ui
