#pragma once

#include <QHash>

#include "platform/ui/view/Image.h"

namespace ui {

/// One line of pictures/pictures.txt, which explains the shapes. Any thread.
struct PictureRecipe {
  QString shape;
  QString icon;
  QSizeF size;
  QColor color;

  static const QHash<QString, PictureRecipe>& all();

  Image render(double scale) const;
};

/// False when the set has no such icon.
bool drawIcon(QPainter& painter, const QRectF& rect, const QString& name, const QColor& color,
              double stroke, bool filled = false);

}  // namespace ui
