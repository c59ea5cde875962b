#include "sdk/login/store/tickets/SigType.h"

#include <algorithm>

namespace {

struct Row {
  uint32_t type;
  const char* name;
  uint16_t tag;
};

constexpr Row kTypes[] = {
    {SigType::a4, "A4", 0x101},
    {SigType::a5, "A5", 0x10B},
    {SigType::miniA2, "MINIA2", 0x115},
    {SigType::a8, "A8", 0x102},
    {SigType::stWeb, "ST_WEB", 0x103},
    {SigType::tgt, "TGT", 0x10A},
    {SigType::st, "ST", 0x114},
    {SigType::lsKey, "LSKEY", 0x11C},
    {SigType::otherSt, "ST", 0x114},
    {SigType::sKey, "SKEY", 0x120},
    {SigType::sig64, "SIG64", 0x121},
    {SigType::openKey, "OPENKEY", 0x121},
    {SigType::accessToken, "ACCESSTOKEN", 0x132},
    {SigType::stNew, "ST_NEW", 0x133},
    {SigType::vKey, "VKEY", 0x136},
    {SigType::d2, "D2", 0x143},
    {SigType::sid, "SID", 0x164},
    {SigType::aqSig, "AQSIG", 0x171},
    {SigType::lhgqSig, "LHGQ_SIG", 0x195},
    {SigType::payToken, "PAYTOKEN", 0x199},
    {SigType::pfKey, "PFKEY", 0x200},
    {SigType::da2, "DA2", 0x203},
    {SigType::qrPushSig, "QR_PUSH_SIG", 0x317},
};

Row rowOf(uint32_t type) {
  const Row* const row = std::ranges::find(kTypes, type, &Row::type);
  return row == std::end(kTypes) ? Row{} : *row;
}

}  // namespace

QString sigTypeToName(uint32_t type) {
  return QString::fromLatin1(rowOf(type).name);
}

uint16_t sigTypeToTlvT(uint32_t type) {
  return rowOf(type).tag;
}
