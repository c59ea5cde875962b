#pragma once

#include <QMap>

#include "platform/foundation/records/Record.h"

/// Lets field tables name records that are held by value, alone or in a map under texts.
namespace platform {

template <std::derived_from<Record> T>
struct FieldValue<T> {
  using Nested = T;
  static QVariant toVariant(const T& value) {
    return QVariant::fromValue<RecordPtr>(std::make_shared<T>(value));
  }
  static T fromVariant(const QVariant& variant) {
    const auto record = std::dynamic_pointer_cast<T>(variant.value<RecordPtr>());
    return record ? *record : T();
  }
};

template <std::derived_from<Record> T>
struct FieldValue<QMap<QString, T>> {
  using Nested = T;
  static QVariant toVariant(const QMap<QString, T>& records) {
    QVariantMap map;
    for (const auto& [key, record] : records.asKeyValueRange()) {
      map.insert(key, FieldValue<T>::toVariant(record));
    }
    return map;
  }
  /// Leaves out what is no such record.
  static QMap<QString, T> fromVariant(const QVariant& variant) {
    QMap<QString, T> records;
    const QVariantMap map = variant.toMap();
    for (const auto& [key, value] : map.asKeyValueRange()) {
      if (const auto record = std::dynamic_pointer_cast<T>(value.template value<RecordPtr>())) {
        records.insert(key, *record);
      }
    }
    return records;
  }
};

}  // namespace platform
