#pragma once

#include <QString>
#include <cstdint>

/// The types of tickets. The host asks for them by a bitmap of these.
namespace SigType {
enum : uint32_t {
  a4 = 0x1,
  a5 = 0x2,
  miniA2 = 0x4,
  a8 = 0x10,
  stWeb = 0x20,
  tgt = 0x40,  // also called A2
  st = 0x80,
  lsKey = 0x200,
  otherSt = 0x400,  // for the other appids of a request
  sKey = 0x1000,
  sig64 = 0x2000,
  openKey = 0x4000,
  accessToken = 0x8000,
  stNew = 0x10000,
  vKey = 0x20000,
  d2 = 0x40000,
  sid = 0x80000,
  domainKeys = 0x100000,  // stored under their domains, so it has no name
  aqSig = 0x200000,
  lhgqSig = 0x400000,
  payToken = 0x800000,
  pfKey = 0x1000000,
  da2 = 0x2000000,
  qrPushSig = 0x4000000,
};
}  // namespace SigType

/// The name under which a ticket of one type is stored; null for any other bitmap.
QString sigTypeToName(uint32_t type);
/// The tag under which the server states the type's validity; 0 for any other bitmap.
uint16_t sigTypeToTlvT(uint32_t type);
