#include "platform/foundation/records/PropertyList.h"

#include <QDateTime>

#include "platform/foundation/records/PropertyListForms.h"

namespace platform {
namespace {

template <class Map>
QVariant plainMap(const Map& map) {
  QVariantMap result;
  for (auto entry = map.begin(); entry != map.end(); ++entry) {
    const QVariant value = PropertyList::plain(entry.value());
    if (!value.isValid()) return {};
    result.insert(entry.key(), value);
  }
  return result;
}

QVariant plainList(const QVariantList& list) {
  QVariantList result;
  result.reserve(list.size());
  for (const QVariant& element : list) {
    result << PropertyList::plain(element);
    if (!result.back().isValid()) return {};
  }
  return result;
}

}  // namespace

bool isNone(const QVariant& value) {
  switch (value.typeId()) {
    case QMetaType::UnknownType:
    case QMetaType::Nullptr:
      return true;
    case QMetaType::QString:
      return static_cast<const QString*>(value.constData())->isNull();
    case QMetaType::QByteArray:
      return static_cast<const QByteArray*>(value.constData())->isNull();
    case QMetaType::QDateTime:
      return !static_cast<const QDateTime*>(value.constData())->isValid();
    default:
      return false;
  }
}

QVariant PropertyList::plain(const QVariant& value) {
  if (isNone(value)) return {};
  switch (value.typeId()) {
    case QMetaType::Bool:
    case QMetaType::LongLong:
    case QMetaType::Double:
    case QMetaType::QString:
    case QMetaType::QByteArray:
      return value;
    case QMetaType::QDateTime:
      return value.toDateTime().toUTC();
    case QMetaType::Char:
    case QMetaType::SChar:
    case QMetaType::UChar:
    case QMetaType::Short:
    case QMetaType::UShort:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Long:
      return value.toLongLong();
    case QMetaType::ULong:
    case QMetaType::ULongLong: {
      const qulonglong number = value.toULongLong();
      return number >> 63 ? QVariant(number) : QVariant(static_cast<qlonglong>(number));
    }
    case QMetaType::Float:
      return value.toDouble();
    case QMetaType::QVariantMap:
      return plainMap(value.toMap());
    case QMetaType::QVariantHash:
      return plainMap(value.toHash());
    case QMetaType::QVariantList:
    case QMetaType::QStringList:
    case QMetaType::QByteArrayList:
      return plainList(value.toList());
    default:
      return {};
  }
}

QByteArray PropertyList::write(const QVariant& value, Form form) {
  const QVariant ready = plain(value);
  if (!ready.isValid()) return {};
  return form == Form::binary ? writeBinaryPropertyList(ready) : writeXmlPropertyList(ready);
}

QVariant PropertyList::read(const QByteArray& bytes) {
  if (bytes.size() > kLargestPropertyList) return {};
  return bytes.startsWith("bplist") ? readBinaryPropertyList(bytes) : readXmlPropertyList(bytes);
}

}  // namespace platform
