#include "sdk/link/wire/QelPacketHead.h"

#include "base/Bytes.h"

namespace {

constexpr std::string_view kMagic("qel\0", 4);

}  // namespace

std::string QelPacketHead::encode(size_t bodySize) const {
  const std::string_view sentTicket =
      encryptType == QelEncryptTypeNone ? std::string_view() : std::string_view(ticket);
  const size_t size = 28 + sentTicket.size() + (version >= 2 ? 4 : 0) + (version >= 3 ? 4 : 0);

  base::ByteWriter writer;
  writer.write(kMagic)
      .write<uint32_t>(static_cast<uint32_t>(size + bodySize))
      .write<uint8_t>(version)
      .write<uint8_t>(encryptType)
      .write<uint32_t>(flags)
      .write<uint32_t>(appid)
      .write<uint64_t>(wid)
      .writeCounted<uint16_t>(sentTicket);
  if (version >= 2) writer.write<uint32_t>(plainLength);
  if (version >= 3) writer.write<uint32_t>(seqNo);
  return std::move(writer).bytes();
}

std::optional<QelPacketHead::Decoded> QelPacketHead::decode(std::string_view packet) {
  base::ByteReader reader(packet);
  if (reader.take(kMagic.size()) != kMagic) return std::nullopt;
  const auto total = reader.read<uint32_t>();
  Decoded decoded;
  QelPacketHead& head = decoded.head;
  head.version = reader.read<uint8_t>();
  head.encryptType = reader.read<uint8_t>();
  head.flags = reader.read<uint32_t>();
  head.appid = reader.read<uint32_t>();
  head.wid = reader.read<uint64_t>();
  head.ticket = reader.takeCounted<uint16_t>();
  if (head.version >= 2) head.plainLength = reader.read<uint32_t>();
  if (head.version >= 3) head.seqNo = reader.read<uint32_t>();
  const size_t size = packet.size() - reader.left();
  if (!reader.ok() || total < size || total > packet.size()) return std::nullopt;
  decoded.body = packet.substr(size, total - size);
  return decoded;
}
