#include "sdk/login/wire/DevLockPacket.h"

namespace {

constexpr size_t kReservedTail = 64;

auto zeros(size_t size) {
  return [size](Fields& f) {
    QByteArray bytes(static_cast<qsizetype>(size), '\0');
    f.raw(bytes, size);
  };
}

}  // namespace

void DevLockHead::fields(Fields& f) {
  f(dwUin, wSysType, wMsgType, dwAppId, zeros(12), dwPkgSeq, zeros(8), wLocalID, zeros(2),
    wDevLockVer, cEncrypt, cReTry);
}

DevLockHead::Result DevLockHead::decode(base::ByteReader& packet) {
  const size_t size = packet.left();
  uint8_t start = 0;
  uint16_t length = 0;
  Fields f(packet);
  f(start, length);
  if (!f.ok()) return tooShort;
  if (start != kStartByte) return wrongStart;
  if (length != size) return wrongLength;
  fields(f);
  if (!f.ok()) return tooShort;
  f(zeros(kReservedTail));
  return f.ok() ? ok : wrongLength;
}

QByteArray DevLockHead::packet(TlvList tlvs) const {
  return framed(Fields::write(DevLockHead(*this), zeros(kReservedTail), tlvs));
}
