#pragma once

#include "sdk/cloud/model/ZelvarNote.h"

/// A note travels as one request, and the link carries none of more than 512 KB. Any thread.
namespace notelength {

/// Of all its texts, in UTF-8: the request also carries the tickets and whatever else it says.
inline constexpr qsizetype kMostBytes = (512 - 8) << 10;

/// Pictures that were pasted do not count: they can travel as files.
bool isTooLong(const QString& html);
/// With all its texts, as they are.
bool isTooLong(const ZelvarNote& note);
/// What the user reads then.
QString tooLongText();

/// Makes a file of each picture that was pasted, and so lies in the text itself. False when there
/// is none.
bool movePicturesToFiles(ZelvarNote& note);

/// The note, with as much of its text as fits, and new notes with the rest.
ZelvarNoteList partsOf(const ZelvarNote& note);

}  // namespace notelength
