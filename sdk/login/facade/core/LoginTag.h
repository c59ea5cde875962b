#pragma once

#include <cstdint>

/// The records of a login that this SDK's entry point reads or adds itself.
namespace LoginTag {
enum : uint16_t {
  passwordTicket = 0x106,
  ksid = 0x108,
  passwordTicketKey = 0x10C,
  accountName = 0x112,
  deviceTicket = 0x135,
  quickLoginTickets = 0x169,
  noPicSig = 0x16A,
  superSKey = 0x16D,
  smsMessage = 0x181,
  nameSalt = 0x183,
  webVerifyUrl = 0x192,
  webTicket = 0x193,
  qrPushSig = 0x317,
  qrTicket = 0x318,
  deviceProof = 0x400,
  secGuidKey = 0x401,
  secGuidSalt = 0x402,
  secGuidSeed = 0x403,
};
}  // namespace LoginTag
