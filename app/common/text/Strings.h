#pragma once

#include <QString>

/// Measures and clean-up of texts for titles and input fields. A unit up to U+007F is one wide,
/// every other is two. Any thread.

/// Without spaces and tabs at both ends; line breaks stay.
QString trim(const QString& text);
int64_t getCharLength(const QString& text);
/// The longest beginning that is no wider than the maximum, but at least one character. Null for 0.
QString subStringByCharLen(const QString& text, int64_t maximum);
/// No wider than the maximum, with a sign where something is missing.
QString shortenedByCharLen(const QString& text, int64_t maximum);
bool isContainsEmoji(const QString& text);

/// The path of a file link's text; null when its escapes are broken.
QString encodingFileHandlePath(const QString& text);
/// The part of a photo's local identifier before its first slash.
QString phassetIdString(const QString& localIdentifier);
