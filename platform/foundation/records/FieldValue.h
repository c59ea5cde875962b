#pragma once

#include <QDateTime>
#include <QHash>
#include <QSet>
#include <QVariant>
#include <concepts>
#include <memory>
#include <optional>
#include <type_traits>

#include "platform/foundation/records/PropertyList.h"
#include "platform/foundation/text/Url.h"

namespace platform {

class Record;
using RecordPtr = std::shared_ptr<Record>;

/// How a member of a record turns into a mixed value and back. Containers count as null when they
/// are empty; where that makes a difference, the member is a std::optional.
template <class T>
struct FieldValue {
  static QVariant toVariant(const T& value) {
    const QVariant variant = QVariant::fromValue(value);
    return isNone(variant) ? QVariant() : variant;
  }
  static T fromVariant(const QVariant& variant) {
    return variant.metaType() == QMetaType::fromType<T>() ? variant.value<T>() : T{};
  }
};

template <>
struct FieldValue<QVariant> {
  static QVariant toVariant(const QVariant& value) { return isNone(value) ? QVariant() : value; }
  static QVariant fromVariant(const QVariant& variant) { return variant; }
};

template <>
struct FieldValue<Url> {
  static QVariant toVariant(const Url& value) {
    return value.isValid() ? QVariant::fromValue(value) : QVariant();
  }
  static Url fromVariant(const QVariant& variant) { return variant.value<Url>(); }
};

/// Numbers and flags convert into each other; texts do not.
bool isNumber(const QVariant& variant);

template <class T>
requires std::integral<T> || std::floating_point<T> || std::is_enum_v<T>
struct FieldValue<T> {
  static QVariant toVariant(T value) {
    if constexpr (std::is_enum_v<T>) {
      return FieldValue<std::underlying_type_t<T>>::toVariant(
          static_cast<std::underlying_type_t<T>>(value));
    } else if constexpr (std::same_as<T, bool>) {
      return value;
    } else if constexpr (std::floating_point<T>) {
      return static_cast<double>(value);
    } else if constexpr (sizeof(T) < 8 && !std::same_as<T, uint32_t>) {
      return static_cast<int>(value);
    } else if constexpr (std::same_as<T, uint64_t> || std::same_as<T, unsigned long long>) {
      return static_cast<qulonglong>(value);
    } else {
      return static_cast<qlonglong>(value);
    }
  }
  static T fromVariant(const QVariant& variant) {
    if (!isNumber(variant)) return T{};
    if constexpr (std::floating_point<T>) return static_cast<T>(variant.toDouble());
    if (variant.typeId() == QMetaType::ULongLong) return static_cast<T>(variant.toULongLong());
    return static_cast<T>(variant.toLongLong());
  }
};

template <class T>
struct FieldValue<std::optional<T>> {
  static QVariant toVariant(const std::optional<T>& value) {
    return value ? FieldValue<T>::toVariant(*value) : QVariant();
  }
  static std::optional<T> fromVariant(const QVariant& variant) {
    return variant.isValid() ? std::optional<T>(FieldValue<T>::fromVariant(variant)) : std::nullopt;
  }
};

template <std::derived_from<Record> T>
struct FieldValue<std::shared_ptr<T>> {
  using Nested = T;
  static QVariant toVariant(const std::shared_ptr<T>& value) {
    return value ? QVariant::fromValue<RecordPtr>(value) : QVariant();
  }
  static std::shared_ptr<T> fromVariant(const QVariant& variant) {
    return std::dynamic_pointer_cast<T>(variant.value<RecordPtr>());
  }
};

template <class T>
struct FieldValue<QList<T>> {
  static QVariant toVariant(const QList<T>& values) {
    if (values.isEmpty()) return {};
    QVariantList list;
    list.reserve(values.size());
    for (const T& value : values) list << FieldValue<T>::toVariant(value);
    return list;
  }
  static QList<T> fromVariant(const QVariant& variant) {
    QList<T> values;
    if (variant.typeId() != QMetaType::QVariantList) return values;
    for (const QVariant& value : variant.toList()) values << FieldValue<T>::fromVariant(value);
    return values;
  }
};

template <std::derived_from<Record> T>
struct FieldValue<QList<std::shared_ptr<T>>> {
  using Nested = T;
  static QVariant toVariant(const QList<std::shared_ptr<T>>& records) {
    if (records.isEmpty()) return {};
    QVariantList list;
    list.reserve(records.size());
    for (const auto& record : records) list << FieldValue<std::shared_ptr<T>>::toVariant(record);
    return list;
  }
  /// Leaves out what is no such record.
  static QList<std::shared_ptr<T>> fromVariant(const QVariant& variant) {
    QList<std::shared_ptr<T>> records;
    if (variant.typeId() != QMetaType::QVariantList) return records;
    for (const QVariant& value : variant.toList()) {
      if (auto record = FieldValue<std::shared_ptr<T>>::fromVariant(value)) records << record;
    }
    return records;
  }
};

template <class T>
requires std::same_as<T, QVariantMap> || std::same_as<T, QSet<QString>> ||
    std::same_as<T, QHash<int, QVariant>>
struct FieldValue<T> {
  static QVariant toVariant(const T& value) {
    return value.isEmpty() ? QVariant() : QVariant::fromValue(value);
  }
  static T fromVariant(const QVariant& variant) {
    return variant.metaType() == QMetaType::fromType<T>() ? variant.value<T>() : T{};
  }
};

}  // namespace platform
