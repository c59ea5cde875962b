#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "sdk/link/wire/QelPacketHead.h"
#include "sdk/link/wire/ZmfPacket.h"

namespace qel {

/// Packets as an access server reads and writes them. Stateless; any thread.
class ServerPackets {
 public:
  /// The body of a request whose head QelPacketHead::decode has read: the server finds the key by
  /// the head's encrypt type and ticket. nullopt when it does not decode. Pings have no body.
  static std::optional<NEWZMF_PROTOCAL::ZmfUpstream> openRequest(
      const QelPacketHead::Decoded& request, std::string_view key);

  /// A response, or with QelPacketFlag::Push something unasked. The head's flags decide:
  /// kIsCompressed with kMethodZlib compresses the body, Ping leaves it out. Takes encrypt type,
  /// appid, wid and seqNo from the head of the request; a ticket is not sent back.
  static std::string packResponse(QelPacketHead head, std::string_view key,
                                  const NEWZMF_PROTOCAL::ZmfDownstream& body);

  /// One piece of business data, after a response with QelPacketFlag::Tlv and under its encrypt
  /// type.
  static std::string packTlvPiece(std::string_view data, bool isLast, bool compress,
                                  uint8_t encryptType, std::string_view key);
};

}  // namespace qel
