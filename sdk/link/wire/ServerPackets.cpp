#include "sdk/link/wire/ServerPackets.h"

#include "base/Bytes.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/link/wire/ZmfCompress.h"
#include "sdk/runtime/Tea.h"

namespace qel {

using NEWZMF_PROTOCAL::ZmfDownstream;
using NEWZMF_PROTOCAL::ZmfUpstream;

namespace {

/// Far above what a client may send.
constexpr uint32_t kLargestRequest = 16 << 20;
constexpr uint32_t kResponseCompression = QELXP::kIsCompressed | QELXP::kMethodZlib;

std::string encrypt(std::string plain, uint8_t encryptType, std::string_view key) {
  return encryptType == QelEncryptTypeNone ? plain : ulvo_symmetry_encrypt2(plain, key);
}

std::string zip(std::string_view bytes) {
  std::string packed;
  QELXP::CZmfCompress::Compress(QELXP::kMethodZlib, bytes, packed,
                                std::numeric_limits<size_t>::max());
  return packed;
}

}  // namespace

std::optional<ZmfUpstream> ServerPackets::openRequest(const QelPacketHead::Decoded& request,
                                                      std::string_view key) {
  const QelPacketHead& head = request.head;
  std::string body(request.body);
  if (head.encryptType != QelEncryptTypeNone) {
    std::optional<std::string> plain = ulvo_symmetry_decrypt2(body, key);
    if (!plain) return std::nullopt;
    body = std::move(*plain);
  }
  // The flags only say that the client may compress: when it did not help, the body is as it was.
  if (head.flags & QELXP::kMayCompress && head.plainLength <= kLargestRequest) {
    std::string plain;
    if (QELXP::CZmfCompress::UnCompress(head.flags, body, plain, head.plainLength) == 0 &&
        plain.size() == head.plainLength) {
      body = std::move(plain);
    }
  }
  ZmfUpstream message;
  if (UnpackGask(body, message) != Gask::Ok) return std::nullopt;
  return message;
}

std::string ServerPackets::packResponse(QelPacketHead head, std::string_view key,
                                        const ZmfDownstream& message) {
  head.ticket.clear();
  std::string body;
  if (!(head.flags & QelPacketFlag::Ping)) {
    PackGask(message, body, std::numeric_limits<size_t>::max());
    head.plainLength = static_cast<uint32_t>(body.size());
    if ((head.flags & kResponseCompression) == kResponseCompression) body = zip(body);
    body = encrypt(std::move(body), head.encryptType, key);
  }
  return head.encode(body.size()) + body;
}

std::string ServerPackets::packTlvPiece(std::string_view data, bool isLast, bool compress,
                                        uint8_t encryptType, std::string_view key) {
  const std::string body = encrypt(compress ? zip(data) : std::string(data), encryptType, key);
  base::ByteWriter writer;
  writer.write<uint32_t>(static_cast<uint32_t>(body.size() + (compress ? 9 : 5)))
      .write<uint8_t>(static_cast<uint8_t>((isLast ? 1 : 0) | (compress ? 2 : 0)));
  if (compress) writer.write<uint32_t>(static_cast<uint32_t>(data.size()));
  writer.write(body);
  return std::move(writer).bytes();
}

}  // namespace qel
