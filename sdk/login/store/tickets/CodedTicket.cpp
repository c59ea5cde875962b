#include "sdk/login/store/tickets/CodedTicket.h"

#include "base/Bytes.h"
#include "sdk/login/wire/Primitives.h"

namespace {

constexpr size_t kLargestPlain = 10'230;

}  // namespace

std::optional<QByteArray> CodedTicket::encode() const {
  base::ByteWriter out;
  out.write<uint32_t>(uin).write<uint32_t>(sig.dwAppid);
  for (const QByteArray& part : {sig.sigName.toUtf8(), sig.sigKey, sig.sig}) {
    out.writeCounted<uint16_t>(viewOf(part));
  }
  if (out.size() > kLargestPlain) return std::nullopt;
  return bytesOf(out.bytes());
}

std::optional<CodedTicket> CodedTicket::decode(const QByteArray& plain) {
  base::ByteReader in(viewOf(plain));
  CodedTicket ticket;
  ticket.uin = in.read<uint32_t>();
  ticket.sig.dwAppid = in.read<uint32_t>();
  ticket.sig.sigName = QString::fromUtf8(bytesOf(in.takeCounted<uint16_t>()));
  ticket.sig.sigKey = bytesOf(in.takeCounted<uint16_t>());
  ticket.sig.sig = bytesOf(in.takeCounted<uint16_t>());
  return in.ok() ? std::optional(ticket) : std::nullopt;
}
