#pragma once

#include "platform/ui/view/Image.h"

namespace ui {

/// Looks a picture up by the name that a screen asks for. Drawn once for each name.
Image namedPicture(const QString& name);

/// An icon of the set by its own name ("folder"), in one colour.
Image icon(const QString& name, double size, const QColor& color, double stroke = 2);

}  // namespace ui
