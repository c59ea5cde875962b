#pragma once

#include <QMap>

#include "sdk/login/wire/AuthexTlv.h"

/// The typed records of login replies that ask for a verification or explain a failure.

/// An error in short.
struct AuthexTlv_0xa : Tagged<0xa> {
  uint16_t wErrorVer = 0;
  uint16_t wErrorCode = 0;
  QString sErrorInfo;
  void fields(Fields& f) override { f(wErrorVer, wErrorCode, sErrorInfo); }
};

/// The picture whose letters the user is to type.
struct AuthexTlv_0x105 : Tagged<0x105> {
  QByteArray acSig;
  QByteArray acPicData;
  void fields(Fields& f) override { f(acSig, acPicData); }
};

/// A challenge: find X, counting up from S, so that G to the power of X is Y, modulo N.
struct AuthexTlv_0x122 : Tagged<0x122> {
  QByteArray G;
  QByteArray N;
  QByteArray Y;
  QByteArray S;
  void fields(Fields& f) override { f(G, N, Y, S, field::reserved()); }
};

/// Goes back with the code of a login by SMS.
struct AuthexTlv_0x126 : Tagged<0x126> {
  uint16_t wVer = 0;
  QByteArray randData;
  void fields(Fields& f) override { f(wVer, randData); }
};

/// Times and a phone number.
struct AuthexTlv_0x129 : Tagged<0x129> {
  uint32_t dwTimeout = 0;
  uint32_t dwHoldTime = 0;
  QString phoneNo;
  void fields(Fields& f) override { f(dwTimeout, dwHoldTime, phoneNo); }
};

/// An error in words for the user.
struct AuthexTlv_0x146 : Tagged<0x146> {
  uint16_t wErrorVer = 0;
  uint16_t wErrorCode = 0;
  QString sErrorTitle;
  QString sErrorMsg;
  uint16_t wErrorInfoType = 0;
  QString sErrorInfo;
  void fields(Fields& f) override {
    f(wErrorVer, wErrorCode, sErrorTitle, sErrorMsg, wErrorInfoType, sErrorInfo);
  }
};

/// A tip for the user; with type 1, sOtherInfo is a link.
struct AuthexTlv_0x149 : Tagged<0x149> {
  uint16_t wTipsType = 0;
  QString sTipsTitle;
  QString sTipsContent;
  QString sOtherInfo;
  void fields(Fields& f) override { f(wTipsType, sTipsTitle, sTipsContent, sOtherInfo); }
};

/// The texts around a picture. Fails with -50 for a key and -57 for a text over 131 bytes.
struct AuthexTlv_0x165 : Tagged<0x165> {
  QMap<QString, QString> picWordings;
  void fields(Fields& f) override;
};

/// The user's face image.
struct AuthexTlv_0x167 : Tagged<0x167> {
  uint8_t cImgType = 0;
  uint8_t cImgFormat = 0;
  QString sImgUrl;
  void fields(Fields& f) override { f(cImgType, cImgFormat, sImgUrl); }
};

/// The phone that is bound to an account.
struct BoundPhone : AuthexTlv_Value {
  using AuthexTlv_Value::AuthexTlv_Value;
  QString sCountryCode;
  QString sPhoneNo;
  uint32_t dwMbPhoneStatus = 0;
  uint16_t wAvailMsgCnt = 0;
  uint16_t wTimeLimit = 0;
  void fields(Fields& f) override {
    f(sCountryCode, sPhoneNo, dwMbPhoneStatus, wAvailMsgCnt, wTimeLimit);
  }
};
struct AuthexTlv_0x178 : Tagged<0x178, BoundPhone> {};

/// A page that combines the ways of verification.
struct VerifyPage : AuthexTlv_Value {
  using AuthexTlv_Value::AuthexTlv_Value;
  QString sUnionVerifyUrl;
  void fields(Fields& f) override { f(sUnionVerifyUrl); }
};
struct AuthexTlv_0x179 : Tagged<0x179, VerifyPage> {};

/// How many SMS may still be sent, and the seconds until the next.
struct SmsAllowance : AuthexTlv_Value {
  using AuthexTlv_Value::AuthexTlv_Value;
  uint16_t wAvailMsgCnt = 0;
  uint16_t wTimeLimit = 0;
  void fields(Fields& f) override { f(wAvailMsgCnt, wTimeLimit); }
};
struct AuthexTlv_0x17b : Tagged<0x17b, SmsAllowance> {};

/// How to bind a phone.
struct PhoneGuide : AuthexTlv_Value {
  using AuthexTlv_Value::AuthexTlv_Value;
  uint16_t wMbGuideType = 0;
  QString sMbGuideMsg;
  uint16_t wMbGuideInfoType = 0;
  QString sMbGuideInfo;
  void fields(Fields& f) override { f(wMbGuideType, sMbGuideMsg, wMbGuideInfoType, sMbGuideInfo); }
};
struct AuthexTlv_0x17d : Tagged<0x17d, PhoneGuide> {};

/// The SMS allowance of a login by SMS.
struct AuthexTlv_0x182 : Tagged<0x182> {
  uint8_t cVer = 0;
  uint16_t wMsgCnt = 0;
  uint16_t wTimeOut = 0;
  void fields(Fields& f) override { f(cVer, wMsgCnt, wTimeOut); }
};

/// The backup phone.
struct AuthexTlv_0x196 : Tagged<0x196> {
  uint8_t ucBackMobileState = 0;
  QString sCountryCode;
  QString sBakMobile;
  void fields(Fields& f) override { f(ucBackMobileState, sCountryCode, sBakMobile); }
};

/// Whether a notice may be asked for, within how many milliseconds, and what to send along.
struct AuthexTlv_0x508 : Tagged<0x508> {
  int8_t cFlag = 0;
  uint32_t dwTimeout = 0;
  QByteArray buf;
  bool canGetNoticeInfo() const { return cFlag != 0; }
  uint32_t getOutTime() const { return dwTimeout / 1000; }
  void fields(Fields& f) override { f(cFlag, dwTimeout, buf); }
};
