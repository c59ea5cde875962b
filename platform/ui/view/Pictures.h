#pragma once

#include <QStringList>

#include "platform/ui/view/Image.h"

/// The client's named pictures, drawn from the recipes in pictures/pictures.txt. Any thread.
namespace ui {

/// Cached. An unknown name gives a null image, is logged once and fails a test of screens.
Image namedPicture(const QString& name);
/// For names that are put together at run time and may have no picture.
bool hasPicture(const QString& name);
QStringList pictureNames();
/// The unknown names that this process has asked for since the last call.
QStringList takeUnknownPictures();

/// An icon of the set by its own name ("folder"), in one colour.
Image icon(const QString& name, double size, const QColor& color, double stroke = 2);

}  // namespace ui
