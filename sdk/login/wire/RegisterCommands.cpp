#include "sdk/login/wire/RegisterCommands.h"

using field::count8;

namespace {

/// For a request without a token. Every client and the server have it, so it hides nothing.
constexpr char kKeyWithoutToken[] = "3c9a0e6b28f1d4c5";

/// The items of the request that creates an account, and of its answer.
namespace item {
constexpr uint8_t account = 1;
constexpr uint8_t language = 3;
constexpr uint8_t emailUrl = 4;
constexpr uint8_t appUrl = 5;
constexpr uint8_t nickname = 6;
constexpr uint8_t validSig = 7;
constexpr uint8_t last = 8;
constexpr uint8_t smsLogin = 9;
constexpr uint8_t guid = 10;
constexpr uint8_t smsLoginPassword = 11;
constexpr uint8_t mainUin = 12;
constexpr uint8_t subAppid = 13;
constexpr uint8_t appName = 14;
constexpr uint8_t devLock = 15;
}  // namespace item

QByteArray keyOf(const QString& text) {
  return AuthexMd5HashBuffer(text.toUtf8());
}

bool opaquePart(Fields& f, uint8_t reply) {
  if (reply == RegisterCmd::opaque) f(field::reserved());
  return reply == RegisterCmd::opaque;
}

}  // namespace

void RegisterCmd_0x7::requestBody(Fields& f) {
  f(cQueryType, count8(queryStr), dwAppid);
}

void RegisterCmd_0x7::responseBody(Fields& f) {
  f(noticeInfo);
  if (!f.reads()) return bindingUin.isNull() ? void() : f(bindingUin);
  if (f.left() <= sizeof(uint16_t)) return;
  const size_t size = f.count<uint16_t>(0);
  if (size <= f.left()) f.raw(bindingUin, size);
}

void RegisterCmd_0x1::requestBody(Fields& f) {
  f(count8(phoneNo), field::constant<uint8_t>(4), count8(osVer), count8(appName), count8(appVer),
    cCountry, cLang, cSigType, dwAppid, dwClientIp, count8(imei), count8(iccid));
}

void RegisterCmd_0xa::setTlv(int tag, const QByteArray& data) {
  if (!data.isNull()) reqTlvDataDic.insert(tag, data);
}

void RegisterCmd_0xa::requestBody(Fields& f) {
  RegisterCmd_0x1::requestBody(f);
  f(field::items<uint8_t>(reqTlvDataDic));
}

bool RegisterCmd_0xa::extraPart(Fields& f) {
  if (cReplayCode == needOtherWebPage) f(jumpUrl);
  if (cReplayCode == needOtherWebPage || cReplayCode == refused) return true;
  if (!RegisterCmd::extraPart(f)) return false;
  if (cReplayCode == needUpSms) jsonPart(f);
  return true;
}

void RegisterCmd_0x2::requestBody(Fields& f) {
  f(cType, count8(tokenData), count8(verifyCode), picSigData);
}

bool RegisterCmd_0x2::extraPart(Fields& f) {
  return opaquePart(f, cReplayCode) || RegisterCmd::extraPart(f);
}

int RegisterCmd_0x3::encode(QByteArray& out) {
  return wVer > 2 ? 0 : RegisterCmd::encode(out);
}

void RegisterCmd_0x3::requestBody(Fields& f) {
  wVer == 0 ? f(count8(tokenData), count8(phoneNo)) : sealedBody(f, keyOf(upSmsMsg));
}

bool RegisterCmd_0x3::extraPart(Fields& f) {
  if (cReplayCode != smsNotArrived) return opaquePart(f, cReplayCode) || RegisterCmd::extraPart(f);
  f(wNextCheckTime, wTotalTimeOver);
  return true;
}

void RegisterCmd_0x4::requestBody(Fields& f) {
  f(count8(tokenData));
}

bool RegisterCmd_0x4::extraPart(Fields& f) {
  if (cReplayCode != resendTooEarly) return opaquePart(f, cReplayCode) || RegisterCmd::extraPart(f);
  f(wNextResendTime, wTotalTimeOver);
  return true;
}

void RegisterCmd_0x5::requestBody(Fields& f) {
  sealedBody(f, keyOf(msgCode));
}

void RegisterCmd_0x5::responseBody(Fields& f) {
  f(count8(tokenData), noticeInfo);
}

void RegisterAccountCmd::requestBody(Fields& f) {
  msgCodeMd5 = tokenData.isEmpty() ? QByteArray(kKeyWithoutToken) : keyOf(msgCode);
  sealedBody(f, msgCodeMd5, [this](Fields& secret) {
    secret(count8(userPwd), cForceFlag);
    secret.reads() ? readRequestItems(secret) : requestItems(secret);
  });
}

void RegisterAccountCmd::requestItems(Fields& f) {
  const bool isNamed = !regAccount.isEmpty();
  const bool bySms = isNamed && cSmsVerifyLoginFlag == 1;
  struct Item {
    bool isSent;
    uint8_t type;
    QByteArray value;
  };
  std::vector<Item> items = {
      {isNamed, item::account, regAccount.toUtf8()},
      {true, item::language, Fields::write(cLang)},
      {isNamed, item::appUrl, appUrl.toUtf8()},
      {isNamed, item::guid, mGuid},
      {isNamed, item::appName, appName.toUtf8()},
      {isNamed, item::devLock, Fields::write(dwOpenDevLockFlag)},
      {bySms, item::smsLogin, "\x01"},
      {bySms, item::smsLoginPassword, mPassWord},
      {bySms, item::subAppid, Fields::write(dwSubAppid)},
      {!userNick.isEmpty(), item::nickname, userNick.toUtf8()},
      {true, item::last, "\x01"},
  };
  std::erase_if(items, [](const Item& one) { return !one.isSent; });
  // Servers expect the count of a named account with a password to be one too low.
  f.count<uint8_t>(items.size() - (isNamed && !bySms ? 1 : 0));
  for (Item& one : items) f(one.type, count8(one.value));
}

void RegisterAccountCmd::readRequestItems(Fields& f) {
  f(field::constant<uint8_t>());
  QMap<uint8_t, QByteArray> items;
  while (f.ok() && f.left() > 0) {
    uint8_t type = 0;
    f(type);
    f(count8(items[type]));
  }
  regAccount = QString::fromUtf8(items[item::account]);
  appUrl = QString::fromUtf8(items[item::appUrl]);
  appName = QString::fromUtf8(items[item::appName]);
  userNick = QString::fromUtf8(items[item::nickname]);
  mGuid = items[item::guid];
  mPassWord = items[item::smsLoginPassword];
  Fields::read(items[item::language], cLang);
  Fields::read(items[item::devLock], dwOpenDevLockFlag);
  Fields::read(items[item::smsLogin], cSmsVerifyLoginFlag);
  Fields::read(items[item::subAppid], dwSubAppid);
}

void RegisterAccountCmd::responseBody(Fields& f) {
  const auto block = [this](Fields& inner) { responseBlock(inner); };
  if (!f.reads()) {
    llUin == 0 ? f(field::reserved<uint8_t>()) : f(field::sealed<uint8_t>(msgCodeMd5, block));
  } else {
    QByteArray cipher;
    f(count8(cipher));
    const auto plain = AuthexUlvoDecrypt(cipher, msgCodeMd5);
    if (!cipher.isEmpty() && !(plain && Fields::read(*plain, block))) f.fail();
  }
  f(count8(tokenData), noticeInfo);
}

void RegisterAccountCmd::responseBlock(Fields& f) {
  QMap<int, QByteArray> items;
  if (!f.reads() && !msgValidSig.isNull()) items[item::validSig] = msgValidSig;
  if (!f.reads() && ddwMUin) items[item::mainUin] = Fields::write(*ddwMUin);
  f(count8(tokenData), llUin, freeSigData, field::items<uint8_t>(items));
  if (!f.reads() || !f.ok()) return;
  if (items.contains(item::emailUrl)) jumpEmailUrl = QString::fromUtf8(items[item::emailUrl]);
  msgValidSig = items.value(item::validSig);
  if (!items.contains(item::mainUin)) return;
  uint64_t mainUin = 0;
  if (!Fields::read(items[item::mainUin], mainUin)) return f.fail();
  ddwMUin = mainUin;
}
