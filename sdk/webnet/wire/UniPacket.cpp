#include "sdk/webnet/wire/UniPacket.h"

#include "base/Bytes.h"

namespace webnet {
namespace {

constexpr size_t kLengthSize = 4;

}  // namespace

std::string UniPacket::toData() const {
  DromOutputStreamV2 table;
  table.writeField(attributes_, 0);
  qelgask::RequestPacket packet = head;
  packet.sBuffer = table.bytes();
  const std::string fields = webnet::toData(packet);
  const auto length = static_cast<uint32_t>(kLengthSize + fields.size());
  return base::ByteWriter().write<uint32_t>(length).write(fields).bytes();
}

std::optional<UniPacket> UniPacket::fromData(std::string_view bytes) {
  base::ByteReader reader(bytes);
  if (reader.read<uint32_t>() != bytes.size()) return std::nullopt;
  try {
    UniPacket packet;
    DromInputStreamV2(reader.rest()).unpack(packet.head);
    DromInputStreamV2(packet.head.sBuffer).readField(packet.attributes_, 0);
    return packet;
  } catch (const qelkel::DromException&) {
    return std::nullopt;
  }
}

std::vector<UniPacket> UniPacket::split(std::string_view body) {
  std::vector<UniPacket> packets;
  for (;;) {
    const size_t length = base::ByteReader(body).read<uint32_t>();
    if (length < kLengthSize || length > body.size()) return packets;
    if (auto packet = fromData(body.substr(0, length))) packets.push_back(std::move(*packet));
    body.remove_prefix(length);
  }
}

std::string_view UniPacket::attrValue(const std::string& name, std::string_view type) const {
  const auto named = attributes_.find(name);
  if (named == attributes_.end() || named->second.size() != 1) return {};
  const auto& [storedType, bytes] = *named->second.begin();
  return type.empty() || type == storedType ? std::string_view(bytes) : std::string_view();
}

}  // namespace webnet
