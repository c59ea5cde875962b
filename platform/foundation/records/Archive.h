#pragma once

#include <QByteArray>
#include <QVariant>
#include <span>

#include "platform/foundation/records/Record.h"

namespace platform {

/// Whole values as bytes, for files and stores: records by their tables, texts, bytes, flags,
/// numbers, dates, links, lists, sets of texts, and maps under texts or numbers. Reading is bounded
/// and never throws. Any thread.
class Archive {
 public:
  /// Null when something in the value cannot be archived. Null values are left out of maps and
  /// records.
  static QByteArray write(const QVariant& value);
  static QByteArray write(const Record& record);
  /// The same as the phone's keyed archiver writes it, for other apps and older versions:
  /// larger, and without sets.
  static QByteArray writeKeyed(const QVariant& value, const QString& rootKey = "root");
  static QByteArray writeKeyed(const Record& record, const QString& rootKey = "root");

  /// Takes either form. Invalid, and logged, when the bytes are damaged or foreign. Makes records
  /// only of the given classes and those that their fields name; another class becomes its nearest
  /// known ancestor, or an invalid value.
  template <class... Records>
  static QVariant read(const QByteArray& bytes) {
    const std::vector<const RecordTable*> known{&Records::fields()...};
    return read(bytes, known);
  }
  /// Null also when the bytes hold something else.
  template <class T, class... MoreRecords>
  static std::shared_ptr<T> readRecord(const QByteArray& bytes) {
    const QVariant value = read<T, MoreRecords...>(bytes);
    return std::dynamic_pointer_cast<T>(value.template value<RecordPtr>());
  }

 private:
  static QVariant read(const QByteArray& bytes, std::span<const RecordTable* const> known);
};

}  // namespace platform
