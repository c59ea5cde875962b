#include "sdk/login/wire/QRCodeCmd.h"

int QRCodeCmd::encode(QByteArray& out) {
  const QByteArray packet = framed(Fields::write([this](Fields& f) { request(f); }));
  if (packet.isNull()) return -1;
  stDBPkgHead.wPkgLen = static_cast<uint16_t>(packet.size());
  out += packet;
  return 0;
}

int QRCodeCmd::decode(const QByteArray& packet) {
  const auto whole = [&](Fields& f) {
    f(field::constant(kStartByte), stDBPkgHead.wPkgLen);
    stDBPkgHead.wPkgLen == packet.size() ? answer(f) : f.fail();
  };
  return Fields::read(packet, whole) ? 0 : -1;
}

uint16_t QRCodeCmd::commandOf(const QByteArray& packet) {
  uint16_t command = 0;
  Fields::read(unframed(packet).value_or(""), command);
  return command;
}

bool QRCodeCmd::decodeRequest(const QByteArray& packet) {
  const auto content = unframed(packet);
  return content && Fields::read(*content, [this](Fields& f) { request(f); });
}

QByteArray QRCodeCmd::encodeResponse() {
  return framed(Fields::write([this](Fields& f) { answer(f); }));
}

void QRCodeCmd::request(Fields& f) {
  f(stDBPkgHead, stCldPkgHead, reserved);
  requestBody(f);
}

void QRCodeCmd::answer(Fields& f) {
  f(stDBPkgHead);
  if (stDBPkgHead.wCommand != wCmd) f.fail();
  f(stCldPkgHead, field::reserved());
  if (f.ok()) responseBody(f);
}

void QRCodeCmd::endByte(Fields& f) {
  if (f.reads()) f(field::constant(kEndByte));
}

void QRCodeCmd::sameAccount(Fields& f) const {
  uint64_t account = ddwUin;
  f(account);
  if (account != ddwUin) f.fail();
}
