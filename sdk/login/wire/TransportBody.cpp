#include "sdk/login/wire/TransportBody.h"

namespace {

QByteArray numbers(std::initializer_list<uint32_t> all) {
  QByteArray bytes;
  for (uint32_t number : all) Fields::append(bytes, number);
  return bytes;
}

/// Behind a length that counts itself.
QByteArray sized(const QByteArray& bytes) {
  return numbers({static_cast<uint32_t>(bytes.size() + 4)}) + bytes;
}

}  // namespace

void TransportRequest::fields(Fields& f) {
  f(type);
  const size_t innerSize = f.count<uint16_t>(static_cast<size_t>(inner.size()));
  f(appid, role, ticket, field::count8(extension), field::fixed(inner, innerSize));
}

QByteArray StructuredBlock::bytes() const {
  const QByteArray head = numbers({0}) + sized(QByteArray::number(uin)) +
                          numbers({clientVersion, appid, 0, 0, 0}) + sized(a2) +
                          sized(numbers({role})) + sized(numbers({0, 0, 0})) + '\x01' +
                          numbers({0}) + sized(guid);
  return numbers({serverTime}) + sized(sized(head) + sized(data));
}

bool TransportReply::isUnderTicket() const {
  // A server that refuses the key exchange has not looked at the ticket.
  return cReplyCode != kEcdhDisabled &&
         (type == transportUnderTicket || type == transportStructuredUnderTicket);
}

void TransportReply::fields(Fields& f) {
  f(cReplyCode, type, field::constant(static_cast<uint16_t>(payload.size())),
    field::reserved<uint8_t>(), field::rest(payload));
}
