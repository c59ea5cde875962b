#pragma once

#include <QByteArray>
#include <QVariant>

namespace platform {

/// The place of another value in a keyed archive. Only the binary form has these.
struct PropertyListUid {
  uint32_t number = 0;
};

/// The two forms behind PropertyList. They write only what PropertyList::plain() has passed.

QByteArray writeBinaryPropertyList(const QVariant& value);
QVariant readBinaryPropertyList(const QByteArray& bytes);

QByteArray writeXmlPropertyList(const QVariant& value);
QVariant readXmlPropertyList(const QByteArray& bytes);

/// Deeper values are refused: nobody writes them but to exhaust the stack.
constexpr int kDeepestPropertyList = 128;
inline constexpr qsizetype kLargestPropertyList = 10 << 20;

}  // namespace platform
