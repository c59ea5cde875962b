#include "sdk/login/wire/QRCodeCommands.h"

namespace {

constexpr int kRandSeedTag = 13;
constexpr int kNeedAha1Tag = 26;

auto items(QMap<int, QByteArray>& byTag) {
  return field::items<uint16_t>(byTag);
}

void addUnlessNull(QMap<int, QByteArray>& byTag, int tag, const QByteArray& value) {
  if (!value.isNull()) byTag.insert(tag, value);
}

}  // namespace

void QRLoginTicket::addTo(QMap<int, QByteArray>& byTag) const {
  addUnlessNull(byTag, QRCodeTlv_24::kTag, sig);
  addUnlessNull(byTag, QRCodeTlv_30::kTag, sigKey);
  addUnlessNull(byTag, QRCodeTlv_25::kTag, noPicSig);
}

QRLoginTicket QRLoginTicket::takeFrom(QMap<int, QByteArray>& byTag) {
  return {byTag.take(QRCodeTlv_24::kTag), byTag.take(QRCodeTlv_30::kTag),
          byTag.take(QRCodeTlv_25::kTag)};
}

bool QRWantedTags::addReqTlv(uint16_t tag) {
  if (awTlvFieled.size() >= kMost) return false;
  awTlvFieled.push_back(tag);
  return true;
}

void QRCodeCmd_0x31::requestBody(Fields& f) {
  f(dwAppid, ddwUin, cLoginSigType, loginSig, reqTlvList);
}

void QRCodeCmd_0x31::responseBody(Fields& f) {
  f(dwAppid, cResult);
  cResult == 0 || cResult == kPushed ? picture(f) : f(errMsg);
  endByte(f);
}

void QRCodeCmd_0x31::picture(Fields& f) {
  TlvList records(QRCodeTlvFactory::initTlvWithTag);
  records.add<QRCodeTlv_23>().acQrPicBuf = qrPicData;
  auto& written = records.add<QRCodeTlv_28>();
  written.dwExpireTime = dwExpireTime;
  written.wQueryTime = wQueryTime;
  f(qrSig, records);
  if (const auto image = records.find<QRCodeTlv_23>()) qrPicData = image->acQrPicBuf;
  if (const auto times = records.find<QRCodeTlv_28>()) {
    dwExpireTime = times->dwExpireTime;
    wQueryTime = times->wQueryTime;
  }
}

void QRQueryCmd::requestBody(Fields& f) {
  f(dwAppid, qrSig, ddwUin, cLoginSigType, loginSig, field::list<uint16_t>(awTlvFieled));
}

void QRQueryCmd::responseBody(Fields& f) {
  f(dwAppid, cResult);
  if (cResult == 0) {
    f.reads() ? rspTlvList.clear() : ticket.addTo(rspTlvList);
    f(ddwUin, dwSigTime, items(rspTlvList));
    ticket = QRLoginTicket::takeFrom(rspTlvList);
  } else {
    errMsg = "";
  }
  endByte(f);
}

void QRScannerCmd::setTlv(int tag, const QByteArray& data) {
  addUnlessNull(reqTlvDataDic, tag, data);
}

bool QRScannerCmd::outcome(Fields& f) {
  sameAccount(f);
  f(cResult);
  cResult == 0 ? f(dwStTime, appName) : f(errMsg);
  return cResult == 0;
}

void QRVerifyCmd::requestBody(Fields& f) {
  f(dwAppid, ddwUin, qrCodeSig, clientSt, field::fixed(guid), cPlatForm, wAppVersion, cLoginSigType,
    field::list<uint16_t>(awTlvFieled), items(reqTlvDataDic));
}

void QRVerifyCmd::responseBody(Fields& f) {
  if (outcome(f)) {
    if (needAha1) rspTlvDataDic.insert(kNeedAha1Tag, Fields::write(*needAha1));
    addUnlessNull(rspTlvDataDic, kRandSeedTag, randSeed);
    f(items(rspTlvDataDic));
    randSeed = rspTlvDataDic.take(kRandSeedTag);
    const QByteArray flag = rspTlvDataDic.take(kNeedAha1Tag);
    if (!flag.isNull() && !Fields::read(flag, needAha1.emplace())) f.fail();
  }
  endByte(f);
}

void QRConfirmCmd::requestBody(Fields& f) {
  f(dwAppid, ddwUin, qrCodeSig, clientSt, cLoginSigType, items(reqTlvDataDic));
}

void QRConfirmCmd::responseBody(Fields& f) {
  outcome(f) ? f(sealedTicket) : endByte(f);
}
