#include "sdk/link/facade/drom/NewQEL_DromStreams.h"

#include "platform/foundation/text/Text.h"
#include "sdk/link/facade/drom/NewQEL_DromPropertyInfo.h"

using platform::Field;
using platform::isNone;
using platform::isNumber;
using platform::Record;
using platform::RecordPtr;
using platform::RecordTable;
using qelkel::Type;

namespace {

using NumberMap = QHash<int, QVariant>;

[[noreturn]] void fail() {
  throw DROM_ERROR("DROM_ERROR");
}

std::vector<const Field*> fieldsByTag(const Record& record) {
  std::vector<const Field*> fields = record.recordTable().fields();
  std::ranges::stable_sort(fields, {}, &Field::number);
  return fields;
}

/// An empty value of the field's kind. A field drops what is of another kind, and so tells its own.
QVariant emptyValue(const RecordTable& table, const Field& field) {
  const RecordPtr probe = table.make();
  const QVariant nested = field.nested ? QVariant::fromValue(field.nested()->make()) : QVariant(0);
  const std::pair<QVariant, QVariant> sampleAndEmpty[] = {
      {QString("x"), QString("")},
      {QByteArray("x"), QByteArray("")},
      {nested, nested},
      {QVariantList{nested}, QVariantList()},
      {QVariantMap{{"x", 0}}, QVariantMap()},
      {QVariant::fromValue(NumberMap{{0, 0}}), QVariantMap()}};
  for (const auto& [sample, empty] : sampleAndEmpty) {
    if (probe) field.set(*probe, sample);
    if (probe && field.get(*probe).isValid()) return empty;
  }
  fail();
}

bool isEmptyContainer(const QVariant& value) {
  return value == QVariant(QVariantList()) || value == QVariant(QVariantMap());
}

}  // namespace

// ---- Writing.

QByteArray NewQEL_DromOutputStream::data() const {
  return settled_ + QByteArray::fromStdString(bytes().substr(settledFields_));
}

void NewQEL_DromOutputStream::writeBytes(QByteArrayView raw) {
  settled_.append(QByteArrayView(bytes()).sliced(settledFields_)).append(raw);
  settledFields_ = bytes().size();
}

void NewQEL_DromOutputStream::writeAnything(const QVariant& value, int tag, bool required) {
  if (isNone(value)) return required ? fail() : void();
  switch (value.typeId()) {
    case QMetaType::Float:
      return write(value.toFloat(), tag);
    case QMetaType::Double:
      return write(value.toDouble(), tag);
    case QMetaType::QString:
      return write(value.toString().toStdString(), tag);
    case QMetaType::QByteArray:
      return write(qelkel::Bytes(value.toByteArray().toStdString()), tag);
    case QMetaType::QStringList:
    case QMetaType::QVariantList:
      return writeList(value.toList(), tag);
    case QMetaType::QVariantMap:
      return writeMap(value.toMap(), tag);
  }
  if (isNumber(value)) return write(int64_t{value.toLongLong()}, tag);
  if (value.metaType() == QMetaType::fromType<NumberMap>()) {
    return writeMap(value.value<NumberMap>(), tag);
  }
  const auto record = value.value<RecordPtr>();
  if (!record) fail();
  writeHead(Type::StructBegin, tag);
  writeRecord(*record);
  writeHead(Type::StructEnd, 0);
}

void NewQEL_DromOutputStream::writeRecord(const Record& record) {
  for (const Field* field : fieldsByTag(record)) {
    QVariant value = field->get(record);
    if (!value.isValid() && field->required) value = emptyValue(record.recordTable(), *field);
    // The table hands out every real number as a double.
    if (value.typeId() == QMetaType::Double && field->width == sizeof(float)) {
      value = value.toFloat();
    }
    writeAnything(value, field->number, field->required);
  }
}

void NewQEL_DromOutputStream::writeList(const QVariantList& list, int tag) {
  writeHead(Type::List, tag);
  write(list.size(), 0);
  for (const QVariant& element : list) writeAnything(element, 0, true);
}

template <class Map>
void NewQEL_DromOutputStream::writeMap(const Map& map, int tag) {
  writeHead(Type::Map, tag);
  write(map.size(), 0);
  auto keys = map.keys();
  std::ranges::sort(keys);
  for (const auto& key : keys) {
    writeAnything(key, 0, true);
    writeAnything(map[key], 1, true);
  }
}

// ---- Reading.

template <class Value>
Value NewQEL_DromInputStream::readAs(int tag) {
  Value value{};
  read(value, tag, true);
  return value;
}

QVariant NewQEL_DromInputStream::readAnything(int tag, bool required, const RecordTable* records) {
  if (!skipToTag(tag)) return required ? (fail(), QVariant()) : QVariant();
  switch (peekHead().type) {
    case Type::Float:
    case Type::Double:
      return readAs<double>(tag);
    case Type::String1:
    case Type::String4: {
      const auto bytes = QByteArray::fromStdString(readAs<std::string>(tag));
      const QString text = platform::textFromUtf8(bytes);
      return text.isEmpty() || text == QChar(0) ? QVariant() : text;
    }
    case Type::SimpleList:
      return QByteArray::fromStdString(readAs<qelkel::Bytes>(tag));
    case Type::List:
      return readList(tag, records);
    case Type::Map:
      return readMap(tag, records);
    case Type::StructBegin:
      return readObject(tag, records);
    default:
      return qlonglong{readAs<int64_t>(tag)};
  }
}

QVariant NewQEL_DromInputStream::readAnything(int tag, bool required,
                                              const NewQEL_DromPair& description,
                                              const RecordTable* records) {
  const QVariant value = readAnything(tag, required, records);
  if (value.isValid() && !description.describes(value)) fail();
  return value;
}

auto NewQEL_DromInputStream::peakHead() const -> std::optional<Head> {
  return left() == 0 ? std::nullopt : std::optional(peekHead());
}

auto NewQEL_DromInputStream::readHead() -> std::optional<Head> {
  const auto head = peakHead();
  if (head) take(head->size);
  return head;
}

void NewQEL_DromInputStream::readRecord(Record& record) {
  for (const Field* field : fieldsByTag(record)) {
    const bool holdsNumber = isNumber(field->get(record));
    const QVariant value =
        readAnything(field->number, field->required, field->nested ? field->nested() : nullptr);
    if (holdsNumber && !value.isValid()) continue;
    if (!isNone(value) && field->accepts && !field->accepts(value)) fail();
    field->set(record, value);
    const bool isDropped =
        !isNone(value) && !isEmptyContainer(value) && !field->get(record).isValid();
    if (isDropped || (holdsNumber && !isNumber(value))) fail();
  }
}

QVariant NewQEL_DromInputStream::readList(int tag, const RecordTable* records) {
  enter(Type::List, "vector", tag, true);
  const Nesting nesting(*this);
  QVariantList list;
  for (int32_t left = readCount("invalid size, tag: %d, size: %d", tag); left > 0; --left) {
    const QVariant element = readAnything(0, true, records);
    if (element.isValid()) list << element;
  }
  return list;
}

QVariant NewQEL_DromInputStream::readMap(int tag, const RecordTable* records) {
  enter(Type::Map, "map", tag, true);
  const Nesting nesting(*this);
  QVariantMap byText;
  NumberMap byNumber;
  for (int32_t left = readCount("invalid map, tag: %d, size: %d", tag); left > 0; --left) {
    const QVariant key = readAnything(0, true);
    const QVariant value = readAnything(1, true, records);
    if (key.typeId() != QMetaType::QString && !(isNumber(key) && key == key.toInt())) fail();
    if (!value.isValid()) continue;
    (isNumber(key) ? byNumber[key.toInt()] : byText[key.toString()]) = value;
  }
  if (!byText.isEmpty() && !byNumber.isEmpty()) fail();
  return byNumber.isEmpty() ? QVariant(byText) : QVariant::fromValue(byNumber);
}

QVariant NewQEL_DromInputStream::readObject(int tag, const RecordTable* records) {
  const RecordPtr record = records ? records->make() : nullptr;
  if (!record) fail();
  enter(Type::StructBegin, "struct", tag, true);
  const Nesting nesting(*this);
  readRecord(*record);
  skipToStructEnd();
  return QVariant::fromValue(record);
}
