#include "sdk/login/engine/StoringCommands.h"

#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

constexpr qsizetype kLargestTicketBlock = 1024;

MemSig ticketNamed(const char* name, uint32_t appid, const QByteArray& sig) {
  MemSig ticket;
  ticket.sigName = name;
  ticket.dwAppid = appid;
  ticket.sig = sig;
  return ticket;
}

void storeLoginTicket(const QRCodeCmd& command, const QRLoginTicket& ticket,
                      const QByteArray& tgtQr = {}) {
  AuthexPlatformInfo& platform = *AuthexPlatformInfo::shared();
  const auto uin = static_cast<uint32_t>(command.ddwUin);
  platform.tickets.change(uin, [&](MemUserAppidSig& user) {
    if (!tgtQr.isNull()) user.userSigList.setMemSig(ticketNamed("TGTQR", command.dwAppid, tgtQr));
  });
  platform.loginUsers.setLastLoginUserAccount(QString::number(command.ddwUin));
  (void)platform.tickets.writeSigDataTofile();  // It logs a failure; the tickets hold for this run.
  // Half a ticket must not take the place of a login that works.
  if (!ticket.isWhole()) return;
  MemSig tgtgt = ticketNamed("TGTGT", command.dwAppid, ticket.sig);
  tgtgt.sigKey = ticket.sigKey;
  platform.savePwdSig(uin, tgtgt, ticket.noPicSig);
}

}  // namespace

int RegisterCmd_0x6::decode(const QByteArray& answer) {
  const int result = RegisterAccountCmd::decode(answer);
  if (result != 0 || !ddwMUin) return result;
  auto& pending = AuthexPlatformInfo::shared()->pending;
  pending.ddwSmsVerifyLoginMUin = *ddwMUin;
  pending.ddwSmsVerifyLoginUin = llUin;
  pending.SmsVerifyLoginPhone = regAccount;
  pending.mVerifyLoginPassWordMd5 = AuthexMd5HashBuffer(mPassWord);
  pending.cSmsVerifyLoginFlag = 1;
  return 0;
}

int QRCodeCmd_0x12::decode(const QByteArray& answer) {
  const int result = QRQueryCmd::decode(answer);
  if (result == 0 && cResult == 0) storeLoginTicket(*this, ticket, rspTlvList.value(kTgtQrTag));
  return result;
}

int QRCodeCmd_0x13::decode(const QByteArray& answer) {
  if (const int result = QRVerifyCmd::decode(answer); result != 0) return result;
  AuthexPlatformInfo& platform = *AuthexPlatformInfo::shared();
  if (needAha1) platform.pending.needWta1 = *needAha1;
  if (!randSeed.isNull()) {
    (void)platform.config.setSaveRandSeedToConfig(randSeed, static_cast<uint32_t>(ddwUin));
  }
  return 0;
}

int QRCodeCmd_0x14::decode(const QByteArray& answer) {
  const int result = QRConfirmCmd::decode(answer);
  if (result != 0 || sealedTicket.isEmpty()) return result;
  const auto block = AuthexUlvoDecrypt(
      sealedTicket, AuthexPlatformInfo::shared()->pending.scan_A1Key, kLargestTicketBlock);
  if (!block) {
    authexError("0x14 Decrypt error");
    return 0;
  }
  authexInfo("0x14 Decrypt ok");
  QMap<int, QByteArray> items;
  if (!Fields::read(*block, field::items<uint16_t>(items))) {
    authexError("0x14  decode fail.%@", *block);
    return -1;
  }
  storeLoginTicket(*this, QRLoginTicket::takeFrom(items));
  return 0;
}
