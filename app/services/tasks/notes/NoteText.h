#pragma once

#include <QString>

/// What lists show of a note, taken from its HTML. Any thread.

struct NoteText {
  QString title;
  QString summary;
};

/// The first line that has text, as far as a title holds it, and what follows. A note that begins
/// with a picture is named for that.
NoteText getTitle(const QString& html);

/// The text without tags, its references decoded; at most so many units.
QString flattenHTML(const QString& html, qsizetype maximum = -1);
