#pragma once

#include <QFont>
#include <QSizeF>
#include <QString>

namespace ui {

/// The phone's one family, with Latin and Chinese letters; the same widths on every machine.
QFont systemFont(double size);
QFont boldFont(double size);
QFont mediumFont(double size);
QFont lightFont(double size);
/// Falls back to the system's when the family is missing.
QFont namedFont(const QString& family, double size);
double lineHeight(const QFont& font);
/// Sizes of texts end where every display has a pixel.
double upToHalfPoint(double size);

/// The apostrophe of these fonts is as wide as a Chinese sign, which tears "we’ll" apart. Behind
/// letters of other languages stands a narrow one that looks the same. Every text keeps its length.
QString withNarrowApostrophes(QString text);

/// The room a text takes, broken into lines of at most this width; 0 is without limit.
QSizeF measure(const QString& text, const QFont& font, double width = 0, int lines = 0);

}  // namespace ui
