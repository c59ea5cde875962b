#include "platform/foundation/records/Archive.h"

#include <QDateTime>
#include <algorithm>

#include "base/Bytes.h"
#include "base/Format.h"
#include "base/Log.h"
#include "platform/foundation/records/ArchiveForms.h"
#include "platform/foundation/text/Convert.h"

// A version byte, then one value: its kind, then its content. Sizes and integers are written seven
// bits at a time, lowest first. A record names its class and ancestors, then its fields.

namespace platform {
namespace {

constexpr uint8_t kArchiveVersion = 1;
constexpr int kDeepestArchive = 100;

enum class ValueKind : uint8_t {
  none,
  no,
  yes,
  int32,
  int64,
  uint64,
  real,
  latinText,
  wideText,
  bytes,
  date,
  url,
  list,
  textSet,
  map,
  numberedMap,
  record,
};

uint64_t zigzag(int64_t number) {
  return static_cast<uint64_t>(number) << 1 ^ static_cast<uint64_t>(number >> 63);
}
int64_t unzigzag(uint64_t number) {
  return static_cast<int64_t>(number >> 1 ^ (~(number & 1) + 1));
}

class ArchiveWriter {
 public:
  ArchiveWriter() { out_.write<uint8_t>(kArchiveVersion); }

  /// False when the value cannot be archived.
  bool write(const QVariant& value) {
    if (isNone(value)) return mark(ValueKind::none);
    switch (value.typeId()) {
      case QMetaType::Bool:
        return mark(value.toBool() ? ValueKind::yes : ValueKind::no);
      case QMetaType::Int:
      case QMetaType::Short:
        return mark(ValueKind::int32) && writeNumber(zigzag(value.toInt()));
      case QMetaType::UInt:
      case QMetaType::Long:
      case QMetaType::LongLong:
        return mark(ValueKind::int64) && writeNumber(zigzag(value.toLongLong()));
      case QMetaType::ULong:
      case QMetaType::ULongLong:
        return mark(ValueKind::uint64) && writeNumber(value.toULongLong());
      case QMetaType::Float:
      case QMetaType::Double:
        mark(ValueKind::real);
        out_.write<double>(value.toDouble());
        return true;
      case QMetaType::QString:
        return writeText(value.toString());
      case QMetaType::QByteArray:
        return mark(ValueKind::bytes) && writeBytes(value.toByteArray());
      case QMetaType::QDateTime:
        return mark(ValueKind::date) && writeNumber(zigzag(value.toDateTime().toMSecsSinceEpoch()));
      case QMetaType::QVariantList:
      case QMetaType::QStringList:
      case QMetaType::QByteArrayList:
        return writeList(value.toList());
      case QMetaType::QVariantMap:
        return writeMap(ValueKind::map, value.toMap());
      default:
        return writeOwn(value);
    }
  }

  bool write(const Record& record) {
    mark(ValueKind::record);
    std::vector<const RecordTable*> classes;
    for (const RecordTable* table = &record.recordTable(); table; table = table->base()) {
      classes.push_back(table);
    }
    writeNumber(classes.size());
    for (const RecordTable* table : classes) writeName(table->name());
    for (const Field* field : record.recordTable().fields()) {
      const QVariant value = field->get(record);
      if (!value.isValid()) continue;
      writeName(field->name);
      if (!write(value)) return false;
    }
    writeName("");
    return true;
  }

  QByteArray bytes() const { return QByteArray::fromStdString(out_.bytes()); }

 private:
  bool mark(ValueKind kind) {
    out_.write<uint8_t>(static_cast<uint8_t>(kind));
    return true;
  }

  bool writeNumber(uint64_t number) {
    for (; number >= 0x80; number >>= 7) out_.write<uint8_t>(static_cast<uint8_t>(number | 0x80));
    out_.write<uint8_t>(static_cast<uint8_t>(number));
    return true;
  }

  bool writeBytes(const QByteArray& bytes) {
    writeNumber(static_cast<uint64_t>(bytes.size()));
    out_.write(viewOf(bytes));
    return true;
  }

  void writeName(std::string_view name) {
    writeNumber(name.size());
    out_.write(name);
  }

  /// Units are kept as they are, halves of pairs included.
  bool writeText(const QString& text) {
    const bool isLatin =
        std::all_of(text.begin(), text.end(), [](QChar c) { return c.unicode() < 256; });
    if (isLatin) return mark(ValueKind::latinText) && writeBytes(text.toLatin1());
    mark(ValueKind::wideText);
    writeNumber(static_cast<uint64_t>(text.size()));
    out_.write({reinterpret_cast<const char*>(text.utf16()), static_cast<size_t>(text.size()) * 2});
    return true;
  }

  bool writeList(const QVariantList& list) {
    mark(ValueKind::list);
    writeNumber(static_cast<uint64_t>(list.size()));
    return std::all_of(list.begin(), list.end(), [this](const QVariant& v) { return write(v); });
  }

  bool writeKey(const QString& key) { return writeText(key); }
  bool writeKey(int key) { return writeNumber(zigzag(key)); }

  template <class Map>
  bool writeMap(ValueKind kind, const Map& map) {
    mark(kind);
    writeNumber(static_cast<uint64_t>(
        std::count_if(map.begin(), map.end(), [](const QVariant& v) { return !isNone(v); })));
    for (auto entry = map.begin(); entry != map.end(); ++entry) {
      if (isNone(entry.value())) continue;
      if (!writeKey(entry.key()) || !write(entry.value())) return false;
    }
    return true;
  }

  bool writeOwn(const QVariant& value) {
    const QMetaType type = value.metaType();
    if (type == QMetaType::fromType<RecordPtr>()) {
      const auto record = value.value<RecordPtr>();
      return record ? write(*record) : mark(ValueKind::none);
    }
    if (type == QMetaType::fromType<Url>()) {
      return mark(ValueKind::url) && writeText(value.value<Url>().text());
    }
    if (type == QMetaType::fromType<QHash<int, QVariant>>()) {
      return writeMap(ValueKind::numberedMap, value.value<QHash<int, QVariant>>());
    }
    if (type == QMetaType::fromType<QSet<QString>>()) {
      const auto set = value.value<QSet<QString>>();
      mark(ValueKind::textSet);
      writeNumber(static_cast<uint64_t>(set.size()));
      return std::all_of(set.begin(), set.end(), [this](const QString& t) { return writeText(t); });
    }
    base::logError("Archive", base::format("a %s cannot be archived", type.name()));
    return false;
  }

  base::ByteWriter out_{base::ByteOrder::little};
};

class ArchiveReader {
 public:
  ArchiveReader(const QByteArray& bytes, std::span<const RecordTable* const> known)
      : in_(viewOf(bytes), base::ByteOrder::little), known_(known) {}

  QVariant readAll() {
    if (in_.read<uint8_t>() != kArchiveVersion) in_.fail();
    const QVariant value = read(nullptr, kDeepestArchive);
    if (in_.ok() && in_.atEnd()) return value;
    base::logWarning("Archive", "damaged or foreign bytes");
    return {};
  }

 private:
  /// `expected` is the class that the field at hand names.
  QVariant read(const RecordTable* expected, int depth) {
    if (depth == 0) in_.fail();
    const auto kind = static_cast<ValueKind>(in_.read<uint8_t>());
    switch (kind) {
      case ValueKind::none:
        return {};
      case ValueKind::no:
      case ValueKind::yes:
        return kind == ValueKind::yes;
      case ValueKind::int32:
        return static_cast<int>(unzigzag(readNumber()));
      case ValueKind::int64:
        return static_cast<qlonglong>(unzigzag(readNumber()));
      case ValueKind::uint64:
        return static_cast<qulonglong>(readNumber());
      case ValueKind::real:
        return in_.read<double>();
      case ValueKind::latinText:
      case ValueKind::wideText:
        return readText(kind);
      case ValueKind::bytes:
        return bytesOf(in_.take(readNumber()));
      case ValueKind::date:
        return QDateTime::fromMSecsSinceEpoch(unzigzag(readNumber()), Qt::UTC);
      case ValueKind::url:
        return QVariant::fromValue(Url(readText()));
      case ValueKind::list:
        return readList(expected, depth);
      case ValueKind::textSet:
        return readSet();
      case ValueKind::map:
        return readMap<QVariantMap>(expected, depth, [this] { return readText(); });
      case ValueKind::numberedMap:
        return QVariant::fromValue(readMap<QHash<int, QVariant>>(
            expected, depth, [this] { return static_cast<int>(unzigzag(readNumber())); }));
      case ValueKind::record:
        return readRecord(expected, depth);
    }
    in_.fail();
    return {};
  }

  uint64_t readNumber() {
    uint64_t number = 0;
    for (int shift = 0; shift < 64; shift += 7) {
      const auto byte = in_.read<uint8_t>();
      number |= uint64_t{byte & 0x7Fu} << shift;
      if (byte < 0x80) return number;
    }
    in_.fail();
    return 0;
  }

  /// How many elements follow; each takes at least one byte.
  qsizetype readCount() {
    const uint64_t count = readNumber();
    if (count > in_.left()) in_.fail();
    return in_.ok() ? static_cast<qsizetype>(count) : 0;
  }

  QString readText() { return readText(static_cast<ValueKind>(in_.read<uint8_t>())); }
  QString readText(ValueKind kind) {
    if (kind != ValueKind::latinText && kind != ValueKind::wideText) in_.fail();
    const qsizetype units = readCount();
    if (units == 0) return QString("");
    if (kind == ValueKind::latinText) {
      return QString::fromLatin1(in_.take(static_cast<size_t>(units)).data(), units);
    }
    const std::string_view bytes = in_.take(static_cast<size_t>(units) * 2);
    QString text(static_cast<qsizetype>(bytes.size() / 2), Qt::Uninitialized);
    std::copy(bytes.begin(), bytes.end(), reinterpret_cast<char*>(text.data()));
    return text;
  }

  QVariant readList(const RecordTable* expected, int depth) {
    const qsizetype count = readCount();
    QVariantList list;
    for (qsizetype i = 0; i < count && in_.ok(); ++i) list << read(expected, depth - 1);
    return list;
  }

  QVariant readSet() {
    const qsizetype count = readCount();
    QSet<QString> set;
    set.reserve(count);
    for (qsizetype i = 0; i < count && in_.ok(); ++i) set << readText();
    return QVariant::fromValue(set);
  }

  template <class Map, class ReadKey>
  Map readMap(const RecordTable* expected, int depth, ReadKey readKey) {
    const qsizetype count = readCount();
    Map map;
    for (qsizetype i = 0; i < count && in_.ok(); ++i) {
      const auto key = readKey();
      map.insert(key, read(expected, depth - 1));
    }
    return map;
  }

  const RecordTable* findTable(std::string_view name, const RecordTable* expected) const {
    if (expected && expected->name() == name) return expected;
    const auto found = std::find_if(known_.begin(), known_.end(), [&](const RecordTable* table) {
      return table->name() == name;
    });
    return found == known_.end() ? nullptr : *found;
  }

  QVariant readRecord(const RecordTable* expected, int depth) {
    const RecordTable* table = nullptr;
    const qsizetype classes = readCount();
    for (qsizetype i = 0; i < classes; ++i) {
      const std::string_view name = in_.take(readNumber());
      if (!table) table = findTable(name, expected);
    }
    const RecordPtr record = table ? table->make() : nullptr;
    if (record) {
      // What the class sets by itself must not stand in for what the archive lacks.
      for (const Field* field : table->fields()) field->set(*record, {});
    }
    size_t next = 0;
    for (;;) {
      const std::string_view name = in_.take(readNumber());
      if (name.empty()) break;
      const Field* const field = record ? findField(*table, name, next) : nullptr;
      const QVariant value = read(field && field->nested ? field->nested() : nullptr, depth - 1);
      if (field) field->set(*record, value);
    }
    return record ? QVariant::fromValue(record) : QVariant();
  }

  /// Fields mostly come in the order of the table.
  static const Field* findField(const RecordTable& table, std::string_view name, size_t& next) {
    const auto& fields = table.fields();
    for (size_t tried = 0; tried < fields.size(); ++tried) {
      const Field* const field = fields[next++ % fields.size()];
      if (field->name == name) return field;
    }
    return nullptr;
  }

  base::ByteReader in_;
  const std::span<const RecordTable* const> known_;
};

}  // namespace

QByteArray Archive::write(const QVariant& value) {
  ArchiveWriter writer;
  return writer.write(value) ? writer.bytes() : QByteArray();
}

QByteArray Archive::write(const Record& record) {
  ArchiveWriter writer;
  return writer.write(record) ? writer.bytes() : QByteArray();
}

QByteArray Archive::writeKeyed(const QVariant& value, const QString& rootKey) {
  return writeKeyedArchive(value, rootKey);
}

QByteArray Archive::writeKeyed(const Record& record, const QString& rootKey) {
  return writeKeyedArchive(record, rootKey);
}

QVariant Archive::read(const QByteArray& bytes, std::span<const RecordTable* const> known) {
  return bytes.startsWith("bplist") ? readKeyedArchive(bytes, known)
                                    : ArchiveReader(bytes, known).readAll();
}

}  // namespace platform
