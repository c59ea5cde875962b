#pragma once

#include "sdk/login/wire/RequestTlvs.h"

/// The records of the login by QR code. Their tags are a family of their own, in decimal.

/// How the picture of a code is to look.
struct QRParams {
  uint32_t dwQRMicro = 0;
  uint32_t dwQRVersion = 0;
  uint32_t dwQRSize = 3;    // pixels of a module
  uint32_t dwQRMargin = 4;  // modules
  uint32_t dwQRdpi = 72;
  uint32_t dwQREcLevel = 2;
  uint32_t dwQRHint = 2;
  QByteArray qrPushSig;  // travels in a record of its own
  void fields(Fields& f) {
    f(dwQRMicro, dwQRVersion, dwQRSize, dwQRMargin, dwQRdpi, dwQREcLevel, dwQRHint);
  }
};

/// A status with its text.
struct QRCodeTlv_2 : Tagged<2> {
  uint16_t wStatus = 0;
  QString sBuf;
  void fields(Fields& f) override { f(wStatus, sBuf); }
};

/// An account.
struct QRCodeTlv_4 : Tagged<4> {
  uint16_t wAccountType = 0;
  QString sAccount;
  void fields(Fields& f) override { f(wAccountType, sAccount); }
};

/// The application and its device.
struct QRCodeTlv_22 : Tagged<22> {
  uint32_t dwSSOVer = 0;
  uint32_t dwAppID = 0;
  uint32_t dwSubAppID = 1;
  QByteArray guid;
  QString sAppName;
  QString sAppVer;
  QString sAppSig;
  void fields(Fields& f) override {
    f(dwSSOVer, dwAppID, dwSubAppID, field::fixed(guid), sAppName, sAppVer, sAppSig);
  }
};

/// The picture of the code.
struct QRCodeTlv_23 : Tagged<23> {
  QByteArray acQrPicBuf;
  void fields(Fields& f) override { f(field::rest(acQrPicBuf)); }
};

/// The password ticket.
struct QRCodeTlv_24 : Tagged<24> {
  QByteArray acAha1;
  void fields(Fields& f) override { f(field::rest(acAha1)); }
};

/// The signature that spares the picture.
struct QRCodeTlv_25 : Tagged<25> {
  QByteArray acNoPicSig;
  void fields(Fields& f) override { f(field::rest(acNoPicSig)); }
};

/// Asks for a picture.
struct QRCodeTlv_27 : Tagged<27> {
  QRParams qrParams;
  QByteArray resvBuf;
  void fields(Fields& f) override { f(qrParams, resvBuf); }
};

/// The seconds for which the code is valid, and those between two queries.
struct QRCodeTlv_28 : Tagged<28> {
  uint32_t dwExpireTime = 0;
  uint16_t wQueryTime = 0;
  void fields(Fields& f) override { f(dwExpireTime, wQueryTime); }
};

struct QRCodeTlv_29 : Tagged<29, OtherAppids> {
  QRCodeTlv_29() { dwMiscBitmap = 0x7FFC; }
};

/// The key of the password ticket.
struct QRCodeTlv_30 : Tagged<30> {
  QByteArray acAha1_key;
  void fields(Fields& f) override { f(field::rest(acAha1_key)); }
};

/// System and network.
struct QRCodeTlv_31 : Tagged<31> {
  uint8_t cIsRoot = 0;
  QString sOs;
  QString sOsVer;
  QString sNetDetail;
  QString sAddr;
  uint16_t wNetInfo = 0;  // not sent
  void fields(Fields& f) override {
    f(cIsRoot, sOs, sOsVer, field::constant<uint16_t>(), sNetDetail, sAddr,
      field::constant<uint16_t>());
  }
};

/// Opaque bytes under the tags 17, 51 and 102.
struct QRCodeTlv_Sig : AuthexTlv_Value {
  using AuthexTlv_Value::AuthexTlv_Value;
  QByteArray sigData;
  void addSigData(const QByteArray& bytes) { sigData = bytes; }
  void fields(Fields& f) override { f(field::rest(sigData)); }
};

struct QRCodeTlvFactory {
  /// Never null: a tag without a class gives a plain AuthexTlv. The engine fills the records that
  /// describe the device.
  static AuthexTlvPtr initTlvWithTag(uint16_t tag);
};
