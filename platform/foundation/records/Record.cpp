#include "platform/foundation/records/Record.h"

#include <QLocale>
#include <algorithm>

namespace platform {

bool isNumber(const QVariant& variant) {
  switch (variant.typeId()) {
    case QMetaType::Bool:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Long:
    case QMetaType::ULong:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
    case QMetaType::Float:
    case QMetaType::Double:
      return true;
    default:
      return false;
  }
}

RecordTable::RecordTable(const char* name, const RecordTable* base, std::vector<Field> fields,
                         RecordPtr (*make)())
    : name_(name), base_(base), own_(std::move(fields)), make_(make) {
  const auto group = [](const Field& field) { return std::min<size_t>(field.width, 8); };
  std::stable_sort(own_.begin(), own_.end(),
                   [&](const Field& a, const Field& b) { return group(a) < group(b); });
  for (const Field& field : own_) all_.push_back(&field);
  if (base_) all_.insert(all_.end(), base_->all_.begin(), base_->all_.end());
}

const Field* RecordTable::find(QStringView name) const {
  const auto isIt = [name](const Field* field) {
    const QLatin1String own(field->name.c_str());
    return own == name || (own.startsWith('_') && own.mid(1) == name);
  };
  const auto found = std::find_if(all_.begin(), all_.end(), isIt);
  return found == all_.end() ? nullptr : *found;
}

QVariant Record::value(QStringView name) const {
  const Field* const field = recordTable().find(name);
  return field ? field->get(*this) : QVariant();
}

void Record::setValue(QStringView name, const QVariant& value) {
  if (const Field* const field = recordTable().find(name)) field->set(*this, value);
}

RecordPtr Record::copied() const {
  RecordPtr copy = recordTable().make();
  if (!copy) return nullptr;
  for (const Field* field : recordTable().fields()) {
    const QVariant value = field->get(*this);
    if (value.isValid()) field->set(*copy, value);
  }
  return copy;
}

QString Record::description() const {
  QString text;
  for (const Field* field : recordTable().fields()) {
    const QVariant value = field->get(*this);
    if (value.isValid()) {
      text += QString::fromStdString(field->name) + ": " + describe(value) + '\n';
    }
  }
  return text;
}

namespace {

QString keyText(const QString& key) {
  return key;
}
QString keyText(int key) {
  return QString::number(key);
}

template <class Map>
QString describeMap(const Map& map) {
  QString lines = "{\n";
  for (auto entry = map.begin(); entry != map.end(); ++entry) {
    lines += QString("    %1 = %2;\n").arg(keyText(entry.key()), describe(entry.value()));
  }
  return lines + '}';
}

QString describeList(const QVariantList& list) {
  QStringList lines;
  for (const QVariant& element : list) lines << "    " + describe(element);
  return "(\n" + lines.join(",\n") + "\n)";
}

}  // namespace

QString describe(const QVariant& value) {
  if (value.canConvert<RecordPtr>()) {
    const auto record = value.value<RecordPtr>();
    return record ? record->description() : "(null)";
  }
  if (value.metaType() == QMetaType::fromType<QHash<int, QVariant>>()) {
    return describeMap(value.value<QHash<int, QVariant>>());
  }
  if (value.metaType() == QMetaType::fromType<QSet<QString>>()) {
    const auto set = value.value<QSet<QString>>();
    return describeList(QVariantList(set.begin(), set.end()));
  }
  if (value.metaType() == QMetaType::fromType<Url>()) return value.value<Url>().text();
  switch (value.typeId()) {
    case QMetaType::UnknownType:
      return "(null)";
    case QMetaType::Bool:
      return value.toBool() ? "1" : "0";
    case QMetaType::Double:
      return QString::number(value.toDouble(), 'g', QLocale::FloatingPointShortest);
    case QMetaType::QByteArray:
      return '<' + QString::fromLatin1(value.toByteArray().toHex()) + '>';
    case QMetaType::QDateTime:
      return value.toDateTime().toUTC().toString("yyyy-MM-dd HH:mm:ss") + " +0000";
    case QMetaType::QVariantList:
      return describeList(value.toList());
    case QMetaType::QVariantMap:
      return describeMap(value.toMap());
    default:
      return value.toString();
  }
}

}  // namespace platform
