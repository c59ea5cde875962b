#pragma once

#include "sdk/login/wire/TlvList.h"

/// The plain bodies of kTransportCommand, which carries the packets of other sub-protocols. Any
/// thread.

/// Whom a transport request is for.
namespace role {
constexpr uint32_t report = 85;
constexpr uint32_t registration = 95;
constexpr uint32_t qrCode = 114;
constexpr uint32_t deviceLock = 505;
}  // namespace role

enum TransportType : uint8_t {
  transportPlain = 0,
  transportUnderTicket = 1,
  transportStructuredUnderTicket = 2,
  transportStructured = 3,
};

struct TransportRequest {
  uint8_t type = transportPlain;
  uint32_t appid = 0;
  uint32_t role = 0;
  QByteArray ticket;
  /// Empty, or a list with the record 0x172 after the server has refused the key exchange.
  QByteArray extension;
  /// The server's time and the data, or a StructuredBlock; under the ticket's key if there is one.
  QByteArray inner;

  void fields(Fields& f);
};

/// The inner block of the two structured types.
struct StructuredBlock {
  uint32_t serverTime = 0;
  uint32_t uin = 0;
  uint32_t clientVersion = 0;
  uint32_t appid = 0;
  QByteArray a2;
  uint32_t role = 0;
  QByteArray guid;
  QByteArray data;

  QByteArray bytes() const;
};

struct TransportReply {
  static constexpr uint8_t kEcdhDisabled = 180;

  uint8_t cReplyCode = 0;
  uint8_t type = transportPlain;
  QByteArray payload;

  /// Whether the payload is encrypted with the ticket's key.
  bool isUnderTicket() const;
  void fields(Fields& f);
};
