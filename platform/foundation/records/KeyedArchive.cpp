#include <QDateTime>

#include "base/Format.h"
#include "base/Log.h"
#include "platform/foundation/records/ArchiveForms.h"
#include "platform/foundation/records/PropertyListForms.h"
#include "platform/foundation/text/Dates.h"

// All values stand in one list and name each other by their places there; place 0 stands for none.
// Texts, numbers and bytes stand as they are. Anything else is a map whose "$class" leads to the
// names of its class and ancestors.

namespace platform {
namespace {

constexpr auto kArchiver = "NSKeyedArchiver";
constexpr qlonglong kKeyedArchiveVersion = 100'000;
constexpr int kDeepestKeyedArchive = 100;
constexpr qsizetype kMostAncestors = 20;
// Values may be named many times, so a small archive can describe a giant value.
constexpr qsizetype kSpareValues = 10'000;

using NumberMap = QHash<int, QVariant>;

QVariant uid(qsizetype place) {
  return QVariant::fromValue(PropertyListUid{static_cast<uint32_t>(place)});
}

class KeyedArchiveWriter {
 public:
  QByteArray write(const QVariant& root, const QString& rootKey) {
    const QVariant place = add(root);
    return close(place, rootKey);
  }
  QByteArray write(const Record& root, const QString& rootKey) {
    const qsizetype place = begin();
    return close(fill(place, fieldsOf(root)), rootKey);
  }

 private:
  QByteArray close(const QVariant& root, const QString& rootKey) const {
    if (hasFailed_) return {};
    return writeBinaryPropertyList(QVariantMap{{"$archiver", kArchiver},
                                               {"$version", kKeyedArchiveVersion},
                                               {"$top", QVariantMap{{rootKey, root}}},
                                               {"$objects", objects_}});
  }

  qsizetype begin() {
    objects_ << QVariant();
    return objects_.size() - 1;
  }
  QVariant fill(qsizetype place, const QVariant& object) {
    objects_[place] = object;
    return uid(place);
  }

  /// Gives its place.
  QVariant add(const QVariant& value) {
    if (isNone(value)) return uid(0);
    const qsizetype place = begin();
    const QVariant object = objectOf(value);
    if (!object.isValid()) {
      base::logError("Archive", base::format("a %s cannot be archived", value.typeName()));
      hasFailed_ = true;
    }
    return fill(place, object);
  }

  QVariantList addAll(const QVariantList& values) {
    QVariantList places;
    for (const QVariant& value : values) places << (isNone(value) ? addNull() : add(value));
    return places;
  }

  /// Lists have no room for none.
  QVariant addNull() {
    const qsizetype place = begin();
    return fill(place, instance({"NSNull"}));
  }

  QVariant objectOf(const QVariant& value) {
    switch (value.typeId()) {
      case QMetaType::QDateTime: {
        const int64_t ms = value.toDateTime().toMSecsSinceEpoch() - kReferenceDateMs;
        return instance({"NSDate"}, {{"NS.time", static_cast<double>(ms) / 1000}});
      }
      case QMetaType::QVariantList:
      case QMetaType::QStringList:
      case QMetaType::QByteArrayList:
        return instance({"NSArray"}, {{"NS.objects", addAll(value.toList())}});
      case QMetaType::QVariantMap:
        return dictionaryOf(value.toMap());
      default:
        break;
    }
    const QMetaType type = value.metaType();
    if (type == QMetaType::fromType<NumberMap>()) return dictionaryOf(value.value<NumberMap>());
    if (type == QMetaType::fromType<RecordPtr>()) return fieldsOf(*value.value<RecordPtr>());
    if (type == QMetaType::fromType<Url>()) {
      return instance({"NSURL"},
                      {{"NS.base", uid(0)}, {"NS.relative", add(value.value<Url>().text())}});
    }
    return PropertyList::plain(value);
  }

  template <class Map>
  QVariant dictionaryOf(const Map& map) {
    QVariantList keys;
    QVariantList values;
    for (auto entry = map.begin(); entry != map.end(); ++entry) {
      if (isNone(entry.value())) continue;
      keys << add(entry.key());
      values << entry.value();
    }
    return instance({"NSDictionary"}, {{"NS.keys", keys}, {"NS.objects", addAll(values)}});
  }

  /// Numbers stand in the record itself.
  QVariant fieldsOf(const Record& record) {
    QVariantMap fields;
    for (const Field* field : record.recordTable().fields()) {
      const QVariant value = field->get(record);
      if (isNone(value)) continue;
      fields[field->name.c_str()] = isNumber(value) ? PropertyList::plain(value) : add(value);
    }
    QStringList classes;
    for (const RecordTable* table = &record.recordTable(); table; table = table->base()) {
      classes << table->name().c_str();
    }
    return instance(classes, fields);
  }

  QVariant instance(QStringList classes, QVariantMap fields = {}) {
    QVariant& place = classes_[classes[0]];
    if (!place.isValid()) {
      classes << "NSObject";
      place = fill(begin(), QVariantMap{{"$classname", classes[0]},
                                        {"$classes", PropertyList::plain(classes)}});
    }
    fields["$class"] = place;
    return fields;
  }

  QVariantList objects_{"$null"};
  QVariantMap classes_;
  bool hasFailed_ = false;
};

class KeyedArchiveReader {
 public:
  KeyedArchiveReader(const QVariantMap& archive, std::span<const RecordTable* const> known)
      : objects_(archive["$objects"].toList()),
        known_(known),
        valuesLeft_(kSpareValues + 4 * objects_.size()) {}

  /// The root, under whatever key.
  QVariant readAll(const QVariantMap& top) {
    const QVariant root =
        top.size() == 1 ? value(top.first(), nullptr, kDeepestKeyedArchive) : fail();
    if (!hasFailed_) return root;
    base::logWarning("Archive", "damaged or foreign bytes");
    return {};
  }

 private:
  QVariant fail() {
    hasFailed_ = true;
    return {};
  }

  /// Invalid for what is no place.
  QVariant objectAt(const QVariant& place) const {
    if (place.metaType() != QMetaType::fromType<PropertyListUid>()) return {};
    return objects_.value(place.value<PropertyListUid>().number);
  }

  /// `expected` is the class that the field at hand names.
  QVariant value(const QVariant& given, const RecordTable* expected, int depth) {
    const bool isPlace = given.metaType() == QMetaType::fromType<PropertyListUid>();
    if (isPlace && given.value<PropertyListUid>().number == 0) return {};
    const QVariant object = isPlace ? objectAt(given) : given;
    const int type = object.typeId();
    if (hasFailed_ || depth == 0 || --valuesLeft_ < 0 || !object.isValid()) return fail();
    if (type == QMetaType::QVariantMap) return instance(object.toMap(), expected, depth);
    return type == QMetaType::QVariantList || type >= QMetaType::User ? fail() : object;
  }

  QVariant instance(const QVariantMap& fields, const RecordTable* expected, int depth) {
    const QVariantList classes = objectAt(fields["$class"]).toMap()["$classes"].toList();
    for (const QVariant& name : classes.first(std::min(classes.size(), kMostAncestors))) {
      const QString className = name.toString();
      if (const RecordTable* table = findTable(className, expected)) {
        return record(*table, fields, depth);
      }
      const auto read = kFoundation().value(className);
      if (read) return (this->*read)(fields, expected, depth);
    }
    return {};
  }

  const RecordTable* findTable(const QString& name, const RecordTable* expected) const {
    const auto isIt = [&](const RecordTable* table) { return name == table->name().c_str(); };
    if (expected && isIt(expected)) return expected;
    const auto found = std::ranges::find_if(known_, isIt);
    return found == known_.end() ? nullptr : *found;
  }

  QVariant record(const RecordTable& table, const QVariantMap& fields, int depth) {
    const RecordPtr record = table.make();
    if (!record) return {};
    // What the class sets by itself must not stand in for what the archive lacks.
    for (const Field* field : table.fields()) {
      const QVariant given = fields.value(field->name.c_str());
      const RecordTable* const nested = field->nested ? field->nested() : nullptr;
      field->set(*record, given.isValid() ? value(given, nested, depth - 1) : QVariant());
    }
    return QVariant::fromValue(record);
  }

  // ---- The phone's own classes. A mutable one has the other as its ancestor.

  using Read = QVariant (KeyedArchiveReader::*)(const QVariantMap&, const RecordTable*, int);

  static const QMap<QString, Read>& kFoundation() {
    static const QMap<QString, Read> kinds{
        {"NSString", &KeyedArchiveReader::text},  {"NSData", &KeyedArchiveReader::bytes},
        {"NSDate", &KeyedArchiveReader::date},    {"NSURL", &KeyedArchiveReader::url},
        {"NSArray", &KeyedArchiveReader::list},   {"NSDictionary", &KeyedArchiveReader::dictionary},
        {"NSNull", &KeyedArchiveReader::nothing},
    };
    return kinds;
  }

  QVariant nothing(const QVariantMap&, const RecordTable*, int) { return {}; }
  QVariant text(const QVariantMap& fields, const RecordTable*, int) {
    return fields["NS.string"].toString();
  }
  QVariant bytes(const QVariantMap& fields, const RecordTable*, int) {
    return fields["NS.data"].toByteArray();
  }
  QVariant date(const QVariantMap& fields, const RecordTable*, int) {
    const double seconds = fields["NS.time"].toDouble();
    if (!(std::abs(seconds) < 1e12)) return {};
    const int64_t ms = std::llround(seconds * 1000) + kReferenceDateMs;
    return QDateTime::fromMSecsSinceEpoch(ms, Qt::UTC);
  }
  QVariant url(const QVariantMap& fields, const RecordTable*, int) {
    return QVariant::fromValue(Url(objectAt(fields["NS.relative"]).toString()));
  }

  QVariant list(const QVariantMap& fields, const RecordTable* expected, int depth) {
    QVariantList values;
    for (const QVariant& place : fields["NS.objects"].toList()) {
      if (hasFailed_) break;
      values << value(place, expected, depth - 1);
    }
    return values;
  }

  QVariant dictionary(const QVariantMap& fields, const RecordTable* expected, int depth) {
    const QVariantList keys = fields["NS.keys"].toList();
    const QVariantList values = list(fields, expected, depth).toList();
    if (hasFailed_ || keys.size() != values.size()) return fail();
    QVariantMap byText;
    NumberMap byNumber;
    for (qsizetype i = 0; i < keys.size(); ++i) {
      const QVariant key = value(keys[i], nullptr, depth - 1);
      if (key.typeId() == QMetaType::QString) {
        byText.insert(key.toString(), values[i]);
      } else if (isNumber(key) && key == key.toInt()) {
        byNumber.insert(key.toInt(), values[i]);
      } else {
        return fail();
      }
    }
    if (byNumber.isEmpty()) return byText;
    return byText.isEmpty() ? QVariant::fromValue(byNumber) : fail();
  }

  const QVariantList objects_;
  const std::span<const RecordTable* const> known_;
  qsizetype valuesLeft_;
  bool hasFailed_ = false;
};

}  // namespace

QByteArray writeKeyedArchive(const QVariant& value, const QString& rootKey) {
  return KeyedArchiveWriter().write(value, rootKey);
}

QByteArray writeKeyedArchive(const Record& record, const QString& rootKey) {
  return KeyedArchiveWriter().write(record, rootKey);
}

QVariant readKeyedArchive(const QByteArray& bytes, std::span<const RecordTable* const> known) {
  const QVariantMap archive = readBinaryPropertyList(bytes).toMap();
  return KeyedArchiveReader(archive, known).readAll(archive["$top"].toMap());
}

}  // namespace platform
