#pragma once

#include <optional>

#include "sdk/login/store/tickets/MemSig.h"

/// One ticket with its account as bytes: the plain form of a remembered password signature and of
/// a jump-login buffer. Both are stored encrypted.
struct CodedTicket {
  uint32_t uin = 0;
  /// Only appid, name, key and ticket are coded.
  MemSig sig;

  /// None when the encrypted form would exceed 10,240 bytes.
  std::optional<QByteArray> encode() const;
  static std::optional<CodedTicket> decode(const QByteArray& plain);
};
