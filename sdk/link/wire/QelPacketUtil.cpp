#include "sdk/link/wire/QelPacketUtil.h"

#include "base/Bytes.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/link/wire/ZmfCompress.h"
#include "sdk/runtime/Tea.h"

using NEWZMF_PROTOCAL::ZmfDownstream;
using NEWZMF_PROTOCAL::ZmfUpstream;

namespace {

constexpr size_t kKeySize = 16;
/// Large business data is packed by itself, or comes in pieces. Anybody on the way can send a
/// packet that unfolds.
constexpr uint32_t kLargestBody = 16 << 20;
constexpr uint8_t kTlvIsLast = 0x1;
constexpr uint8_t kTlvIsCompressed = 0x2;

template <class T>
T numberAt(std::string_view bytes, size_t offset) {
  return base::ByteReader::numberAt<T>(bytes.data() + offset, base::ByteOrder::big);
}

std::optional<std::string> decrypt(std::string_view body, const std::string& key) {
  if (key.empty()) return std::string(body);
  std::optional<std::string> plain = ulvo_symmetry_decrypt2(body, key);
  if (!plain) qelError()("decrypt2 error");
  return plain;
}

bool isFixedKey(uint8_t encryptType) {
  return encryptType == QelEncryptTypeFixedKey || encryptType == QelEncryptTypeFixedKeyAlt;
}

}  // namespace

bool QelPacketWrapper::isUnder(QelEncryptType type) const {
  return encryptType == type || (isFixedKey(encryptType) && isFixedKey(type));
}

std::string QelPacketUtil::qel_pack(QelPacketHead head, std::string_view key,
                                    const ZmfUpstream& message) {
  std::string body;
  const size_t room = message.BusiBuff.size() + kCommandRoom;
  if (PackGask(message, body, room) != Gask::Ok) return {};

  head.flags |= QelPacketFlag::FromClient;
  head.plainLength = static_cast<uint32_t>(body.size());
  QELXP::CZmfCompressCli::Compress(head.flags, body, body, 2 * body.size());
  if (head.encryptType != QelEncryptTypeNone) {
    body = ulvo_symmetry_encrypt2(body, key);
    if (body.empty()) return {};
  }
  std::string packet = head.encode(body.size());
  packet += body;
  return packet;
}

bool QelPacketUtil::checkQelHeader(std::string_view packet) {
  if (packet.size() <= 4) {
    qelError()("Invalid Qel packet. data.length() <= 4");
    return false;
  }
  if (!packet.starts_with(std::string_view("qel\0", 4))) {
    qelError()("Invalid Qel packet. data isn't begin with 'qel'");
    return false;
  }
  return true;
}

std::optional<std::string> QelPacketUtil::getDecodeKey(uint8_t encryptType,
                                                       const QelPacketKeys& keys) {
  switch (encryptType) {
    case QelEncryptTypeNone:
      return std::string();
    case QelEncryptTypeB2:
      if (keys.b2Key.size() >= kKeySize) return keys.b2Key.substr(0, kKeySize);
      qelDebug()("B2 key is NULL.");
      return std::nullopt;
    case QelEncryptTypeST:
      if (keys.stKey.size() >= kKeySize) return keys.stKey.substr(0, kKeySize);
      qelDebug()("ST key is NULL.");
      return std::nullopt;
    case QelEncryptTypeFixedKey:
    case QelEncryptTypeFixedKeyAlt:
      if (keys.fixedKey.size() == kKeySize) return keys.fixedKey;
      qelError()("The deployment names no key for packets.");
      return std::nullopt;
    default:
      qelError()("Unknown encrypt mode.");
      return std::nullopt;
  }
}

std::unique_ptr<ZmfDownstream> QelPacketUtil::qel_unpack(std::string_view packet,
                                                         const QelPacketKeys& keys,
                                                         QelPacketWrapper& wrapper) {
  if (!checkQelHeader(packet)) {
    qelError()("illegal qel header.");
    return nullptr;
  }
  const auto decoded = QelPacketHead::decode(packet);
  if (!decoded) {
    qelError()("the header length error!");
    return nullptr;
  }
  const QelPacketHead& head = decoded->head;
  wrapper = {head.version, head.encryptType, head.flags};
  if (head.flags & QelPacketFlag::Ping) {
    qelDebug()("this is a ping packet");
    return nullptr;
  }
  if (head.plainLength > kLargestBody) {
    qelError()("The original packet len = %d", static_cast<int32_t>(head.plainLength));
    return nullptr;
  }
  const auto key = getDecodeKey(head.encryptType, keys);
  if (!key) return nullptr;
  std::optional<std::string> body = decrypt(decoded->body, *key);
  if (!body || body->empty()) return nullptr;

  int result = QELXP::CZmfCompressCli::UnCompress(head.flags, *body, *body, head.plainLength);
  auto response = std::make_unique<ZmfDownstream>();
  if (result == 0 || result == QELXP::kNotAsked) {
    result = UnpackGask(*body, *response);
  } else {
    qelError()("UnCompress error : %d", result);
  }
  if (result != Gask::Ok) {
    qelError()("unpack gask error : %d", result);
    return nullptr;
  }
  return response;
}

std::string QelPacketUtil::qel_unpack_tlv(std::string_view piece, const QelPacketWrapper& wrapper,
                                          const QelPacketKeys& keys, int& error) {
  error = -1;
  base::ByteReader reader(piece);
  const auto total = reader.read<uint32_t>();
  const auto flag = reader.read<uint8_t>();
  if (!reader.ok()) {
    qelError()("qel_unpack_tlv Data < TLV_MIN_LEN");
    return {};
  }
  if (total > piece.size()) {
    qelError()("qel_unpack_tlv Data is not complete.");
    return {};
  }
  const bool isCompressed = flag & kTlvIsCompressed;
  const uint32_t plainLength = isCompressed ? reader.read<uint32_t>() : total - 5;
  const size_t headSize = isCompressed ? 9 : 5;
  if (total < headSize) return {};
  qelDebug()("flag %d, origin_packet_len %u, data %zu, isEnd %d, isCompress %d", flag, plainLength,
             total - headSize, flag & kTlvIsLast, isCompressed);

  const auto key = getDecodeKey(wrapper.encryptType, keys);
  if (!key) return {};
  std::optional<std::string> data = decrypt(piece.substr(headSize, total - headSize), *key);
  if (!data || data->empty()) return {};
  if (isCompressed) {
    if (const int result = QELXP::CZmfCompress::UnZip(*data, *data, plainLength); result != 0) {
      qelError()("UnCompress error : %d", result);
      error = -3;
      return {};
    }
  }
  error = 0;
  return std::move(*data);
}

uint32_t QelPacketUtil::getSeqNo(std::string_view packet) {
  if (packet.size() <= 8 || numberAt<int8_t>(packet, 8) < 3) return 0;
  if (packet.size() < 28) {
    qelDebug()("updateSeqno, dataLen %zu < b2LenOffset %d", packet.size(), 26);
    return 0;
  }
  const size_t offset = 32 + numberAt<uint16_t>(packet, 26);
  if (packet.size() < offset + 4) {
    qelDebug()("updateSeqno, dataLen %zu < seqOffset %zu", packet.size(), offset);
    return 0;
  }
  return numberAt<uint32_t>(packet, offset);
}

bool QelPacketUtil::isTlvMode(std::string_view packet) {
  return packet.size() >= 14 && (numberAt<uint32_t>(packet, 10) & QelPacketFlag::Tlv);
}
