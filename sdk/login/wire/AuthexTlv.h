#pragma once

#include <memory>

#include "sdk/login/wire/Fields.h"

/// A 16-bit tag, a 16-bit length and a value. This base stands for a tag that nobody knows: it
/// skips its value. Records are plain data that one caller uses at a time.
struct AuthexTlv {
  explicit AuthexTlv(uint16_t tag) : wTlvT(tag) {}
  virtual ~AuthexTlv() = default;

  /// Appends the record. -1 and nothing for a value that its counts cannot tell.
  virtual int encode(QByteArray& out) const;
  /// Reads length and value; the tag has been read. 0, or negative for a damaged record.
  int decode(base::ByteReader& in);
  /// Such as "0x10a".
  QString getTlvTagString() const;

  /// The fields of the value, in wire order.
  virtual void fields(Fields& /*f*/) {}

  uint16_t wTlvT;
};

using AuthexTlvPtr = std::shared_ptr<AuthexTlv>;

/// A record that keeps its value.
struct AuthexTlv_Value : AuthexTlv {
  using AuthexTlv::AuthexTlv;
  int encode(QByteArray& out) const override;
  /// The value alone, without tag and length. Null when a field does not fit its count.
  QByteArray getV() const;
};

struct AuthexTlv_Buff : AuthexTlv_Value {
  explicit AuthexTlv_Buff(uint16_t tag, QByteArray value = {})
      : AuthexTlv_Value(tag), acSigBuff(std::move(value)) {}
  QByteArray acSigBuff;
  void fields(Fields& f) override { f(field::rest(acSigBuff)); }
};

struct AuthexTlv_String : AuthexTlv_Value {
  explicit AuthexTlv_String(uint16_t tag, QString value = {})
      : AuthexTlv_Value(tag), sString(std::move(value)) {}
  QString sString;
  void fields(Fields& f) override { f(field::rest(sString)); }
};

/// Base of a record whose class belongs to one tag.
template <uint16_t tag, class Base = AuthexTlv_Value>
struct Tagged : Base {
  static constexpr uint16_t kTag = tag;
  Tagged() : Base(tag) {}
};

/// A new record of the class among `Records` that has the tag, else null.
template <class... Records>
AuthexTlvPtr makeTagged(uint16_t tag) {
  AuthexTlvPtr made;
  (void)((Records::kTag == tag && (made = std::make_shared<Records>())) || ...);
  return made;
}

/// The value of an opaque record; null for none and for a record of another kind.
QByteArray buffOf(const AuthexTlvPtr& record);
