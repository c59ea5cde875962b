#include "sdk/tagged/UniPacket.h"

#include "base/Bytes.h"

namespace qelgask {

std::string UniPacket::encode() const {
  RequestPacket packet = head;
  packet.sBuffer = attributes.encode();
  qelkel::DromOutputStream stream;
  stream.writeFields(packet);
  return base::ByteWriter()
      .write<uint32_t>(static_cast<uint32_t>(stream.bytes().size() + 4))
      .write(stream.bytes())
      .bytes();
}

void UniPacket::decode(std::string_view bytes) {
  base::ByteReader reader(bytes);
  if (reader.read<uint32_t>() != bytes.size() || !reader.ok()) {
    throw std::runtime_error("GaskSerializableException");
  }
  qelkel::DromInputStream(reader.rest()).readFields(head);
  attributes.decode(head.sBuffer);
}

}  // namespace qelgask
