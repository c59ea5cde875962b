#pragma once

#include <QString>
#include <functional>
#include <initializer_list>
#include <memory>
#include <vector>

#include "platform/foundation/records/FieldValue.h"

namespace platform {

class RecordTable;

/// One field of a record, by its raw member: getters and setters of the class are passed by.
struct Field {
  std::string name;
  /// For formats that know fields by number.
  int number = 0;
  bool required = false;
  size_t width = 0;
  /// Invalid when the field is null. Numbers always hold a value.
  QVariant (*get)(const Record&) = nullptr;
  /// Null, or a value of another kind, sets 0 or null.
  void (*set)(Record&, const QVariant&) = nullptr;
  /// The class of a field that holds records.
  const RecordTable* (*nested)() = nullptr;
  /// For formats that say what a list or map holds. Null takes every value of the field's kind.
  std::function<bool(const QVariant& value)> accepts;
};

/// A data holder whose fields stand in a table, so that one piece of code archives, copies and
/// prints them all. Like its fields, a record belongs to one thread at a time.
///
///   class ZVPlace : public Record {
///    public:
///     QString name;
///     int64_t count = 0;
///     static const RecordTable& fields();
///     const RecordTable& recordTable() const override { return fields(); }
///   };
///   const RecordTable& ZVPlace::fields() {
///     static const auto table = RecordTable::of<ZVPlace>(
///         "ZVPlace", nullptr, {field<&ZVPlace::name>("_name"), field<&ZVPlace::count>("_count")});
///     return table;
///   }
class Record {
 public:
  virtual ~Record() = default;
  virtual const RecordTable& recordTable() const = 0;

  /// Invalid when null or unknown. A leading underscore may be left out of the name.
  QVariant value(QStringView name) const;
  /// Does nothing when the record has no such field.
  void setValue(QStringView name, const QVariant& value);

  /// A new object of the same class with the same values. What they refer to is shared.
  RecordPtr copied() const;
  /// One line for each field that holds a value. For logs.
  QString description() const;
};

/// The fields of one class, chained to its base. A class that was never made from outside needs no
/// table.
class RecordTable {
 public:
  template <class T>
  static RecordTable of(const char* name, const RecordTable* base,
                        std::initializer_list<Field> fields);

  const std::string& name() const { return name_; }
  const RecordTable* base() const { return base_; }
  /// The most derived class first; within a class the narrow fields first, then as declared.
  const std::vector<const Field*>& fields() const { return all_; }
  const Field* find(QStringView name) const;
  /// Empty for an abstract class.
  RecordPtr make() const { return make_ ? make_() : nullptr; }

  RecordTable(const RecordTable&) = delete;
  RecordTable& operator=(const RecordTable&) = delete;

 private:
  RecordTable(const char* name, const RecordTable* base, std::vector<Field> fields,
              RecordPtr (*make)());

  const std::string name_;
  const RecordTable* const base_;
  std::vector<Field> own_;
  std::vector<const Field*> all_;
  RecordPtr (*const make_)();
};

template <class T>
RecordTable RecordTable::of(const char* name, const RecordTable* base,
                            std::initializer_list<Field> fields) {
  RecordPtr (*make)() = nullptr;
  if constexpr (std::is_default_constructible_v<T> && !std::is_abstract_v<T>) {
    make = [] { return RecordPtr(std::make_shared<T>()); };
  }
  return RecordTable(name, base, fields, make);
}

template <class Member>
struct MemberPointer;
template <class Owner, class Value>
struct MemberPointer<Value Owner::*> {
  using OwnerType = Owner;
  using ValueType = Value;
};

template <auto member>
Field field(const char* name, int number = 0, bool required = false) {
  using Pointer = MemberPointer<decltype(member)>;
  using Owner = typename Pointer::OwnerType;
  using Value = typename Pointer::ValueType;
  Field field{name, number, required, sizeof(Value)};
  field.get = [](const Record& record) {
    return FieldValue<Value>::toVariant(static_cast<const Owner&>(record).*member);
  };
  field.set = [](Record& record, const QVariant& value) {
    static_cast<Owner&>(record).*member = FieldValue<Value>::fromVariant(value);
  };
  if constexpr (requires { typename FieldValue<Value>::Nested; }) {
    field.nested = [] { return &FieldValue<Value>::Nested::fields(); };
  }
  return field;
}

/// The text that logs show for a value.
QString describe(const QVariant& value);

}  // namespace platform
