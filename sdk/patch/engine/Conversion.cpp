#include "sdk/patch/engine/Conversion.h"

#include <cmath>

#include "sdk/patch/engine/JTBlock.h"
#include "sdk/patch/engine/JTCPoint.h"
#include "sdk/patch/engine/JTStruct.h"
#include "sdk/patch/engine/RawValues.h"
#include "sdk/patch/runtime/Runtime.h"

namespace patch {
namespace {

using Kind = ScriptValue::Kind;

constexpr int kMaxDepth = 64;
// A double cannot hold the extremes of 64 bits, such as "not found". They reach scripts as these,
// and are recognised on the way back.
constexpr double kSignedLimit = 0x1p61;
constexpr double kUnsignedLimit = 0x1p62;

std::optional<double> checkNumberOCTOJS(const QVariant& value) {
  switch (value.typeId()) {
    case QMetaType::Int:
    case QMetaType::LongLong:
      return std::clamp(value.toDouble(), -kSignedLimit, kSignedLimit);
    case QMetaType::UInt:
    case QMetaType::ULongLong:
      return std::min(value.toDouble(), kUnsignedLimit);
    case QMetaType::Double:
      return value.toDouble();
    default:
      return std::nullopt;
  }
}

QVariant checkNumberJSTOOC(double number) {
  if (number >= kUnsignedLimit) return qulonglong{UINT64_MAX};
  if (number >= kSignedLimit) return qlonglong{INT64_MAX};
  if (number <= -kSignedLimit) return qlonglong{INT64_MIN};
  return std::trunc(number) == number ? QVariant(static_cast<qlonglong>(number)) : number;
}

QVariant toNative(const ScriptValue& value, int depth);

QVariant objectToNative(const ScriptValue& object, int depth) {
  for (const char* const key : {"__obj", "__boxingBlock"}) {
    if (const ScriptValue box = object[key]; box.exists()) return toNative(box, depth + 1);
  }
  if (object["__isCls"].toBool()) {
    Class* const cls = Runtime::shared().find(object["__clsName"].toString());
    return cls ? QVariant::fromValue(cls) : QVariant();
  }
  QVariantMap map;
  for (const QString& key : object.keys()) map.insert(key, toNative(object[key], depth + 1));
  return map;
}

QVariant toNative(const ScriptValue& value, int depth) {
  if (depth > kMaxDepth) throw Exception{"InvalidArgument", "a value is nested too deeply"};
  switch (value.kind()) {
    case Kind::none:
      return {};
    case Kind::boolean:
      return value.toBool() ? QVariant(true) : QVariant();
    case Kind::number:
      return checkNumberJSTOOC(value.toNumber());
    case Kind::string:
      return value.toString();
    case Kind::function:
      return genCallbackBlock(value);
    case Kind::opaque:
      return value.unbox();
    case Kind::object:
      return objectToNative(value, depth);
    case Kind::array:
      break;
  }
  QVariantList list;
  for (const ScriptValue& element : value.elements()) list.append(toNative(element, depth + 1));
  return list;
}

ScriptValue wrapObj(const QVariant& value) {
  const ScriptValue box = ScriptValue::opaque(value);
  if (unwrap<Block>(value)) return ScriptValue::object({{"__boxingBlock", box}});
  const QString& className = Runtime::shared().classOf(value).name();
  const ScriptValue record =
      ScriptValue::object({{"__obj", box}, {"__clsName", ScriptValue::string(className)}});
  if (held<std::nullptr_t>(value)) record.set("__isNull", ScriptValue::boolean(true));
  if (!value.isValid()) record.set("__isNil", ScriptValue::boolean(true));
  if (const auto structure = unwrap<JTStruct>(value); structure && !structure->typeKey().isNull()) {
    record.set("__structTypeKey", ScriptValue::string(structure->typeKey()));
    record.set("__structPointStart",
               ScriptValue::number(static_cast<double>(structure->address())));
  }
  return record;
}

}  // namespace

QVariant formatJSToOC(const ScriptValue& value) {
  return toNative(value, 0);
}

ScriptValue formatOCToJS(const QVariant& value) {
  if (const auto* const flag = held<bool>(value)) return ScriptValue::boolean(*flag);
  if (const auto number = checkNumberOCTOJS(value)) return ScriptValue::number(*number);
  return wrapObj(value);
}

ScriptValue unboxOCObjectToJS(const QVariant& value) {
  if (const auto* const text = held<QString>(value)) return ScriptValue::string(*text);
  if (const auto* const list = held<QVariantList>(value)) {
    ScriptValues elements;
    for (const QVariant& element : *list) elements.push_back(unboxOCObjectToJS(element));
    return ScriptValue::array(elements);
  }
  const auto* const map = held<QVariantMap>(value);
  if (!map) return formatOCToJS(value);
  const ScriptValue object = ScriptValue::object();
  for (const QString& key : map->keys()) object.set(key, unboxOCObjectToJS(map->value(key)));
  return object;
}

QVariant toSlot(const QByteArray& type, const QVariant& value) {
  if (isNumberType(type[0])) return narrowNumber(type[0], value);
  switch (type[0]) {
    case '@':
      return value;
    case ':':
      return held<QString>(value) ? value : QVariant();
    case '#':
      return held<Class*>(value) ? value : QVariant();
    case '{':
      return structureBytes(type, value);
    case '^':
    case '*':
      return QVariant::fromValue(JTCPoint::addressIn(value));
    default:
      return {};
  }
}

std::optional<QVariant> fromSlot(const QByteArray& type, const QVariant& slot) {
  if (isNumberType(type[0])) return narrowNumber(type[0], slot);
  switch (type[0]) {
    case '@':
    case ':':
    case '#':
      return slot;
    case '{':
      return structureValue(type, slot.toByteArray());
    case '^':
    case '*':
      return wrap(JTCPoint::make(slot.value<void*>(), type));
    default:
      return std::nullopt;
  }
}

QVariantList toSlots(const QList<QByteArray>& types, const QVariantList& values) {
  QVariantList list;
  for (const QByteArray& type : types) list.append(toSlot(type, values.value(list.size())));
  return list;
}

}  // namespace patch
