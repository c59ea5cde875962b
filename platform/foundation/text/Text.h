#pragma once

#include <QByteArray>
#include <QList>
#include <QString>

namespace platform {

/// What Qt's strings lack or do differently. Lengths and places count UTF-16 units. Any thread.

/// Null when the bytes are no UTF-8; Qt would put replacement characters.
QString textFromUtf8(const QByteArray& bytes);
/// Null when the bytes are in another encoding.
QString textFromGb18030(const QByteArray& bytes);
/// Null when a character has no place in the character set.
QByteArray toGb18030(const QString& text);

/// At most `units` long, without splitting a character that takes two.
QString cut(const QString& text, qsizetype units);
/// What a reader sees as one character each, accents and joined emoji included; they point into
/// `text`.
QList<QStringView> composedCharacters(const QString& text);
QList<QStringView> composedCharacters(QString&& text) = delete;

/// What a phone dials for "+86 (139) 1234-5678", also in the wide digits of Chinese keyboards.
QString dialledNumber(const QString& written);

/// Sign and leading digits behind blanks, else 0: 12 for "12 files". Held to the type's limits.
int64_t integerValue(const QString& text);
double doubleValue(const QString& text);

/// True when the pattern fits anywhere in the text; a broken pattern fits nothing.
bool matches(const QString& text, const QString& pattern);

/// "c.txt" of "/a/b/c.txt" and "b" of "/a/b/"; "/" of "/".
QString lastPathComponent(const QString& path);
/// "gz" of "a.tar.gz"; empty for ".hidden", for "a." and when there is none.
QString pathExtension(const QString& path);
QString withoutPathExtension(const QString& path);

}  // namespace platform
