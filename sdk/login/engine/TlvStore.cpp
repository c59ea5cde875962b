#include "sdk/login/engine/TlvStore.h"

#include <algorithm>

#include "base/Clock.h"
#include "sdk/login/store/AuthexWording.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

constexpr uint16_t kTicketTags[] = {0x101, 0x102, 0x103, 0x106, 0x10A, 0x10B, 0x10C, 0x10D, 0x10E,
                                    0x10F, 0x110, 0x111, 0x114, 0x115, 0x117, 0x11C, 0x120, 0x121,
                                    0x133, 0x134, 0x135, 0x136, 0x143, 0x164, 0x16A, 0x16D, 0x171,
                                    0x195, 0x203, 0x305, 0x317, 0x402, 0x403, 0x512};
constexpr uint16_t kOpenTicketTags[] = {0x125, 0x132, 0x199, 0x200};
constexpr uint16_t kKeptByReset[] = {0x18, 0x100, 0x107, 0x116, 0x142, 0x147, 0x149};

/// Stands for all applications of the open platform, which its sub-ids tell apart.
constexpr uint32_t kOpenPlatformAppid = 715'019'303;

void keepServerView(const ServerView& view) {
  AuthexPlatformInfo& platform = *AuthexPlatformInfo::shared();
  const auto difference =
      static_cast<int32_t>(view.dwTime - static_cast<uint32_t>(base::clock().wallSeconds()));
  platform.dwDiffTime = difference;
  if (view.wTlvT == AuthexTlv_0x130::kTag) {
    return authexInfo("reset dwDiffTime is %d serverTime=%u", difference, view.dwTime);
  }
  platform.dwClientIP = view.dwClientIP;
  authexInfo("set dwDiffTime is %d", difference);
}

void keepLifetimes(const AuthexTlv_0x138& record) {
  AuthexConfig& config = AuthexPlatformInfo::shared()->config;
  for (const auto& [tag, seconds] : record.lifetimes) {
    if (config.sigVailidateBySigType(tag) != seconds) config.setSigVailidateTime(seconds, tag);
  }
  (void)config.writeSigTimeToFile();  // It logs a failure, and the values hold for this run.
}

}  // namespace

void TlvStore::addBasicTlv(const AuthexTlvPtr& record) {
  if (!record) return;
  if (const auto view = std::dynamic_pointer_cast<ServerView>(record)) keepServerView(*view);
  if (const auto life = std::dynamic_pointer_cast<AuthexTlv_0x138>(record)) keepLifetimes(*life);
  const auto texts = std::dynamic_pointer_cast<AuthexTlv_0x165>(record);
  if (texts && texts->picWordings.isEmpty()) {
    texts->picWordings["pic_reason"] = wording(kWordingNeedPic);
  }

  if (const auto appid = appidOfTicket(*record)) {
    reslutSigTlvList_[record->wTlvT][*appid] = record;
  } else if (record->wTlvT != AuthexTlv_0x130::kTag) {
    basicInfoTlvList_.set(record);
  }
}

void TlvStore::addBasicBytes(uint16_t tag, const QByteArray& value) {
  addBasicTlv(std::make_shared<AuthexTlv_Buff>(tag, value));
}

void TlvStore::removeBasicTlv(uint16_t tag) {
  basicInfoTlvList_.removeIf([tag](uint16_t stored) { return stored == tag; });
}

std::optional<uint32_t> TlvStore::appidOfTicket(const AuthexTlv& record) const {
  if (std::ranges::binary_search(kTicketTags, record.wTlvT)) return dwDstSigAppid_;
  if (std::ranges::binary_search(kOpenTicketTags, record.wTlvT)) {
    authexTrace("OpenSig(0x%x) AppId=%u-%u.", record.wTlvT, dwDstSigAppid_, dwDstSigSubAppid_);
    return dwDstSigAppid_ == kOpenPlatformAppid ? dwDstSigSubAppid_ : dwDstSigAppid_;
  }
  const auto* const foreign = dynamic_cast<const AuthexTlv_0x11d*>(&record);
  return foreign ? std::optional(foreign->dwAppid) : std::nullopt;
}

QString TlvStore::accountText() const {
  const auto account = basicTlv<AuthexTlv_String>(0x112);
  return account ? account->sString : QString();
}

TlvStore::ByAppid TlvStore::sigTlvDictByTag(uint16_t tag) const {
  const auto found = reslutSigTlvList_.find(tag);
  return found == reslutSigTlvList_.end() ? ByAppid() : found->second;
}

void TlvStore::setDestination(uint32_t appid, uint32_t subAppid) {
  dwDstSigAppid_ = appid;
  dwDstSigSubAppid_ = subAppid;
}

std::optional<AuthexMbPhoneInfo> TlvStore::onDevLockSmsCheck() const {
  const bool hasContext = basicTlvByTag(0x174) != nullptr;
  const auto bound = basicTlv<AuthexTlv_0x178>();
  if (!hasContext || !bound) {
    authexError("tlv_174=%d, tlv_178=%d", hasContext, bound != nullptr);
    return std::nullopt;
  }
  AuthexMbPhoneInfo phone;
  phone.sCountryCode = bound->sCountryCode;
  phone.sPhoneNo = bound->sPhoneNo;
  phone.dwMbPhoneStatus = bound->dwMbPhoneStatus;
  const auto allowance = basicTlv<AuthexTlv_0x17b>();
  phone.wAvailMsgCnt = allowance ? allowance->wAvailMsgCnt : bound->wAvailMsgCnt;
  phone.wTimeLimit = allowance ? allowance->wTimeLimit : bound->wTimeLimit;
  if (const auto page = basicTlv<AuthexTlv_0x179>()) phone.sUnionVerifyUrl = page->sUnionVerifyUrl;
  if (const auto guide = basicTlv<AuthexTlv_0x17d>()) {
    phone.wMbGuideType = guide->wMbGuideType;
    phone.sMbGuideMsg = guide->sMbGuideMsg;
    phone.wMbGuideInfoType = guide->wMbGuideInfoType;
    phone.sMbGuideInfo = guide->sMbGuideInfo;
  }
  if (const QByteArray protection = basicBytes(0x17E); !protection.isNull()) {
    phone.sProtectInfo = QString::fromUtf8(protection);
    authexInfo("DevLockProtectInfo:%@", phone.sProtectInfo);
  }
  if (const auto backup = basicTlv<AuthexTlv_0x196>()) {
    phone.sBakCountryCode = backup->sCountryCode;
    phone.sBakMobile = backup->sBakMobile;
    phone.ucBackMobileState = backup->ucBackMobileState;
  }
  return phone;
}

void TlvStore::printAppid() const {
  const auto print = [](uint16_t tag, const auto& record, auto field) {
    record ? authexInfo("tagappid: tlv0x%x %@", tag, (*record).*field)
           : authexInfo("tagappid: Not Found tlv0x%x", tag);
  };
  print(0x100, basicTlv<AuthexTlv_0x100>(), &AuthexTlv_0x100::dwAppID);
  print(0x142, basicTlv<AuthexTlv_0x142>(), &AuthexTlv_0x142::sIdentifier);
  print(0x147, basicTlv<AuthexTlv_0x147>(), &AuthexTlv_0x147::dwAppVerID);
  print(0x148, basicTlv<AuthexTlv_0x148>(), &AuthexTlv_0x148::dwAppId);
}

void TlvStore::reset() {
  basicInfoTlvList_.removeIf(
      [](uint16_t tag) { return !std::ranges::binary_search(kKeptByReset, tag); });
  if (const auto others = basicTlv<AuthexTlv_0x116>()) {
    others->dwGetAppSig = 0;
    others->adwAppidList.clear();
  }
  reslutSigTlvList_.clear();
}
