#pragma once

#include "sdk/patch/engine/ScriptValue.h"

/// Values between scripts and native code. In native form nil is the invalid variant and the null
/// object a variant of nullptr; a script holds a native value in a wrapper record, {__obj,
/// __clsName}. Any thread.
namespace patch {

/// False, undefined and null give nil; a function gives a block. Throws Exception for a value that
/// contains itself.
QVariant formatJSToOC(const ScriptValue& value);
/// Numbers become script numbers; all else, texts and collections too, a wrapper record.
ScriptValue formatOCToJS(const QVariant& value);
/// Texts and collections become script values too.
ScriptValue unboxOCObjectToJS(const QVariant& value);

/// A native value as the slot of an argument or result of the type.
QVariant toSlot(const QByteArray& type, const QVariant& value);
/// The way back; nullopt for a type that cannot cross.
std::optional<QVariant> fromSlot(const QByteArray& type, const QVariant& slot);
/// One slot for each type; missing values are nil.
QVariantList toSlots(const QList<QByteArray>& types, const QVariantList& values);

}  // namespace patch
