#include "sdk/login/wire/AuthexTlv.h"

int AuthexTlv::encode(QByteArray& out) const {
  return Fields::append(out, field::constant(wTlvT));
}

int AuthexTlv::decode(base::ByteReader& in) {
  base::ByteReader value(in.takeCounted<uint16_t>());
  if (!in.ok()) return -1;
  Fields reader(value);
  fields(reader);
  return reader.result();
}

QString AuthexTlv::getTlvTagString() const {
  return "0x" + QString::number(wTlvT, 16);
}

int AuthexTlv_Value::encode(QByteArray& out) const {
  QByteArray value = getV();
  return value.isNull() ? -1 : Fields::append(out, field::constant(wTlvT), value);
}

QByteArray AuthexTlv_Value::getV() const {
  // One list of fields serves both directions; writing leaves them as they are.
  return Fields::write(const_cast<AuthexTlv_Value&>(*this));
}

QByteArray buffOf(const AuthexTlvPtr& record) {
  const auto* const opaque = dynamic_cast<const AuthexTlv_Buff*>(record.get());
  return opaque ? opaque->acSigBuff : QByteArray();
}
