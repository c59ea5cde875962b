#pragma once

#include "platform/foundation/records/Record.h"

/// What a list or map holds, from a text such as "VONSString" (a list of texts) or
/// "M09ONSNumberVONSString" (lists of texts under numbers). A value. The app does not use it yet.
class NewQEL_DromPair {
 public:
  /// Throws DROM_ERROR unless the text describes a list or a map in fewer than 128 characters.
  static NewQEL_DromPair pairFromExtStr(QStringView text);

  /// Whether a value that a stream has read is of this shape throughout.
  bool describes(const QVariant& value) const;

 private:
  static NewQEL_DromPair analyzeExtStr(QStringView text);

  /// Of a single value; else there is the element of a list, or the key and the value of a map.
  QString className_;
  std::vector<NewQEL_DromPair> parts_;
};

/// A field's schema as generated model classes spell it in the field's name:
/// "dromv2_p_3_o_detail__b0x9i_M09ONSStringONSString". A value.
struct NewQEL_DromPropertyInfo {
  /// Required.
  bool flag = false;
  int tag = 0;
  std::string name;
  std::optional<NewQEL_DromPair> ext;

  /// Throws DROM_ERROR for a name of another form.
  static NewQEL_DromPropertyInfo fromPropertyName(const QString& propertyName);
};

/// The entry of a record's table for such a name: dromField<&Item::id>("dromv2_p_0_r_id").
template <auto member>
platform::Field dromField(const QString& propertyName) {
  const auto info = NewQEL_DromPropertyInfo::fromPropertyName(propertyName);
  platform::Field field = platform::field<member>(info.name.c_str(), info.tag, info.flag);
  if (info.ext) {
    field.accepts = [shape = *info.ext](const QVariant& value) { return shape.describes(value); };
  }
  return field;
}
