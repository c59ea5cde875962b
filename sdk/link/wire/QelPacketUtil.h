#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "sdk/link/wire/QelPacketHead.h"
#include "sdk/link/wire/ZmfPacket.h"

/// What the head of a received packet says; needed again for the pieces that may follow it.
struct QelPacketWrapper {
  uint8_t version = 0;
  uint8_t encryptType = 0;
  uint32_t flags = 0;

  /// The two numbers of the deployment's key count as one.
  bool isUnder(QelEncryptType type) const;
};

/// The keys that a received body may be under. Secrets.
struct QelPacketKeys {
  std::string b2Key;
  std::string stKey;
  /// From the deployment's settings: "access.key".
  std::string fixedKey;
};

/// Packets as the client writes and reads them. Stateless; any thread.
class QelPacketUtil {
 public:
  /// Compresses the body as the flags allow, encrypts it with the 16-byte key and puts the head
  /// before it. Empty when that fails.
  static std::string qel_pack(QelPacketHead head, std::string_view key,
                              const NEWZMF_PROTOCAL::ZmfUpstream& body);

  /// Null when the packet has no body (a ping) or does not decode; the wrapper is filled in as far
  /// as the head could be read.
  static std::unique_ptr<NEWZMF_PROTOCAL::ZmfDownstream> qel_unpack(std::string_view packet,
                                                                    const QelPacketKeys& keys,
                                                                    QelPacketWrapper& wrapper);

  /// The business data of one piece; empty when it fails, and then the error is set: -1, or -3 when
  /// it does not decompress.
  static std::string qel_unpack_tlv(std::string_view piece, const QelPacketWrapper& wrapper,
                                    const QelPacketKeys& keys, int& error);

  /// nullopt, and a log line, when there is no such key. Empty for a body in plain.
  static std::optional<std::string> getDecodeKey(uint8_t encryptType, const QelPacketKeys& keys);

  static bool checkQelHeader(std::string_view packet);
  /// 0 when the packet has none.
  static uint32_t getSeqNo(std::string_view packet);
  /// The rest of the response comes in pieces.
  static bool isTlvMode(std::string_view packet);
};
