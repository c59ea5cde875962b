#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

/// Under which key a packet's body is encrypted.
enum QelEncryptType : uint8_t {
  QelEncryptTypeNone = 0,
  /// The key of the link's own ticket, which the packet carries.
  QelEncryptTypeB2 = 1,
  /// The deployment's key: for what is sent before there is a login.
  QelEncryptTypeFixedKey = 2,
  /// The key of the session ticket, which the packet carries.
  QelEncryptTypeST = 3,
  /// Answers only; the same key as FixedKey.
  QelEncryptTypeFixedKeyAlt = 4,
};

/// Bits of a packet's flags, besides those of compression.
namespace QelPacketFlag {
/// Request: the response may come in pieces. Response: it does, and the pieces follow.
inline constexpr uint32_t Tlv = 0x10;
/// Response: later requests of this session need not identify the client again.
inline constexpr uint32_t SessionHash = 0x20;
inline constexpr uint32_t Overload = 0x40;
/// No body.
inline constexpr uint32_t Ping = 0x100;
/// The server sends it unasked.
inline constexpr uint32_t Push = 0x400;
/// On everything that a client sends.
inline constexpr uint32_t FromClient = 0x1000;
}  // namespace QelPacketFlag

/// What stands before the body of every packet, in either direction.
struct QelPacketHead {
  uint8_t version = 3;
  uint8_t encryptType = QelEncryptTypeNone;
  uint32_t flags = 0;
  uint32_t appid = 0;
  uint64_t wid = 0;
  /// At most 65,535 bytes; never sent with a body in plain.
  std::string ticket;
  /// Of the body, before it was compressed and encrypted.
  uint32_t plainLength = 0;
  /// The low half of the request's number.
  uint32_t seqNo = 0;

  /// With the total length of the packet, body included.
  std::string encode(size_t bodySize) const;

  struct Decoded;
  /// nullopt when the bytes are no whole packet.
  static std::optional<Decoded> decode(std::string_view packet);
};

struct QelPacketHead::Decoded {
  QelPacketHead head;
  std::string_view body;
};
