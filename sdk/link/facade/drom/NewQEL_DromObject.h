#pragma once

#include <QByteArray>

#include "platform/foundation/records/Record.h"

/// A record that packs itself in the tagged format. Its table gives each field its tag and says
/// whether it is required: field<&Item::name>("name", 1, true). One thread at a time.
/// The app does not use it yet.
class NewQEL_DromObject : public platform::Record {
 public:
  /// Null, and logged, when a field cannot be packed.
  QByteArray toData() const;
  /// False, and logged, for damaged or foreign bytes; the record may be partly filled then.
  bool fromData(const QByteArray& data);

  /// None for no bytes, and when they cannot be unpacked.
  template <class Model>
  static std::shared_ptr<Model> fromData(const QByteArray& data) {
    auto model = std::make_shared<Model>();
    return !data.isEmpty() && model->fromData(data) ? model : nullptr;
  }
};

using NewQEL_DromObjectV2 = NewQEL_DromObject;

/// The names of an enum's values, which are the enum's own name, an underscore and a short name.
class NEWQEL_DromEnumHelper {
 public:
  static constexpr int64_t kNoValue = std::numeric_limits<int64_t>::min();

  NEWQEL_DromEnumHelper(const QString& enumName, QHash<int64_t, QString> shortNames)
      : prefix_(enumName + '_'), shortNames_(std::move(shortNames)) {}

  /// The short and the full name; null for a value without one.
  QString eto_s(int64_t value) const { return shortNames_.value(value); }
  QString etos(int64_t value) const {
    return shortNames_.contains(value) ? prefix_ + eto_s(value) : QString();
  }
  int64_t _stoe(const QString& shortName) const { return shortNames_.key(shortName, kNoValue); }
  int64_t stoe(const QString& name) const {
    return name.startsWith(prefix_) ? _stoe(name.mid(prefix_.size())) : kNoValue;
  }

 private:
  const QString prefix_;
  const QHash<int64_t, QString> shortNames_;
};
