#pragma once

#include <QVariant>

/// Numbers and object references in raw memory, by the first character of their type encoding. For
/// structures and pointers. Any thread.
namespace patch {

bool isNumberType(char type);
/// What is left of the number in a variable of the type.
QVariant narrowNumber(char type, const QVariant& number);

/// For a number type or '@'; nil for others, and for bytes that writeRaw() has not put there as an
/// object.
QVariant readRaw(char type, const void* place);
/// An object stays alive from then on, since nobody tells when the memory ends.
void writeRaw(char type, void* place, const QVariant& value);

}  // namespace patch
