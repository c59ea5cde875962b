#include "sdk/login/wire/AuthexTlvFactory.h"

#include <algorithm>

#include "sdk/login/wire/RequestTlvs.h"
#include "sdk/login/wire/TicketTlvs.h"
#include "sdk/login/wire/VerificationTlvs.h"

namespace {

constexpr uint16_t kAccountTag = 0x112;
constexpr uint16_t kOpaqueTags[] = {
    0x101, 0x102, 0x103, 0x104, 0x106, 0x108, 0x10A, 0x10B, 0x10C, 0x10D, 0x10E,
    0x10F, 0x110, 0x111, 0x114, 0x115, 0x117, 0x119, 0x11C, 0x120, 0x121, 0x133,
    0x134, 0x135, 0x136, 0x143, 0x144, 0x145, 0x161, 0x164, 0x169, 0x16A, 0x16D,
    0x16E, 0x171, 0x172, 0x174, 0x175, 0x176, 0x17E, 0x181, 0x183, 0x187, 0x190,
    0x192, 0x193, 0x195, 0x203, 0x305, 0x317, 0x318, 0x400, 0x401, 0x402, 0x403};

constexpr auto makeRequest =
    makeTagged<AuthexTlv_0x2, AuthexTlv_0x8, AuthexTlv_0x18, AuthexTlv_0x100, AuthexTlv_0x107,
               AuthexTlv_0x116, AuthexTlv_0x123, AuthexTlv_0x124, AuthexTlv_0x127, AuthexTlv_0x128,
               AuthexTlv_0x141, AuthexTlv_0x142, AuthexTlv_0x147, AuthexTlv_0x148, AuthexTlv_0x153,
               AuthexTlv_0x166, AuthexTlv_0x168, AuthexTlv_0x177, AuthexTlv_0x17a, AuthexTlv_0x17c,
               AuthexTlv_0x180, AuthexTlv_0x184, AuthexTlv_0x185, AuthexTlv_0x191, AuthexTlv_0x197,
               AuthexTlv_0x198, AuthexTlv_0x201, AuthexTlv_0x202, AuthexTlv_0x511>;
constexpr auto makeTicket =
    makeTagged<AuthexTlv_0x17, AuthexTlv_0x130, AuthexTlv_0x113, AuthexTlv_0x118, AuthexTlv_0x11a,
               AuthexTlv_0x11d, AuthexTlv_0x11f, AuthexTlv_0x125, AuthexTlv_0x132, AuthexTlv_0x138,
               AuthexTlv_0x140, AuthexTlv_0x150, AuthexTlv_0x173, AuthexTlv_0x186, AuthexTlv_0x199,
               AuthexTlv_0x200, AuthexTlv_0x512>;
constexpr auto makeVerification =
    makeTagged<AuthexTlv_0xa, AuthexTlv_0x105, AuthexTlv_0x122, AuthexTlv_0x126, AuthexTlv_0x129,
               AuthexTlv_0x146, AuthexTlv_0x149, AuthexTlv_0x165, AuthexTlv_0x167, AuthexTlv_0x178,
               AuthexTlv_0x179, AuthexTlv_0x17b, AuthexTlv_0x17d, AuthexTlv_0x182, AuthexTlv_0x196,
               AuthexTlv_0x508>;

}  // namespace

AuthexTlvPtr AuthexTlvFactory::initTlvWithTag(uint16_t tag) {
  if (std::ranges::binary_search(kOpaqueTags, tag)) return std::make_shared<AuthexTlv_Buff>(tag);
  if (tag == kAccountTag) return std::make_shared<AuthexTlv_String>(tag);
  for (const auto make : {makeRequest, makeTicket, makeVerification}) {
    if (AuthexTlvPtr typed = make(tag)) return typed;
  }
  return std::make_shared<AuthexTlv>(tag);
}
