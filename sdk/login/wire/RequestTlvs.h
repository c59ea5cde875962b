#pragma once

#include <QList>
#include <QMap>

#include "sdk/login/wire/AuthexTlv.h"

/// The typed records of login requests.

/// The answer to a picture: what the user typed, and the signature of the picture.
struct AuthexTlv_0x2 : Tagged<0x2> {
  uint16_t wPicSigVer = 0;
  QString sCode;
  QByteArray acEncryptKey;
  void fields(Fields& f) override { f(wPicSigVer, sCode, acEncryptKey); }
};

/// The language.
struct AuthexTlv_0x8 : Tagged<0x8> {
  uint16_t wTimeZoneVer = 0;
  uint32_t dwLocaleID = 0;
  uint16_t wTimeZoneOffsetMin = 0;
  void fields(Fields& f) override { f(wTimeZoneVer, dwLocaleID, wTimeZoneOffsetMin); }
};

/// The client and its account.
struct AuthexTlv_0x18 : Tagged<0x18> {
  uint16_t wPingVer = 0;
  uint32_t dwSSOVer = 0;
  uint32_t dwAppID = 0;
  uint32_t dwAppClientVer = 0;
  uint32_t dwUin = 0;
  uint16_t wRedirectCount = 0;
  uint16_t wResvLen = 0;
  void fields(Fields& f) override {
    f(wPingVer, dwSSOVer, dwAppID, dwAppClientVer, dwUin, wRedirectCount, wResvLen);
  }
};

/// The application that wants tickets, and which: one bit of dwGetSig for each type.
struct AuthexTlv_0x100 : Tagged<0x100> {
  uint16_t wDBBufVer = 0;
  uint32_t dwSSOVer = 0;
  uint32_t dwAppID = 0;
  uint32_t dwSubAppID = 0;
  uint32_t dwAppClientVer = 0;
  uint32_t dwGetSig = 0;
  void fields(Fields& f) override {
    f(wDBBufVer, dwSSOVer, dwAppID, dwSubAppID, dwAppClientVer, dwGetSig);
  }
};

/// Which pictures the client can show.
struct AuthexTlv_0x107 : Tagged<0x107> {
  uint16_t wPicType = 0;
  uint8_t cCapType = 0;
  uint16_t wPicSize = 0;
  uint8_t cPicRetType = 0;
  void fields(Fields& f) override { f(wPicType, cCapType, wPicSize, cPicRetType); }
};

/// Other applications that want tickets as well.
struct OtherAppids : AuthexTlv_Value {
  using AuthexTlv_Value::AuthexTlv_Value;
  static constexpr size_t kMostAppids = 10;
  uint8_t cVer = 0;
  uint32_t dwMiscBitmap = 0;
  uint32_t dwGetAppSig = 0;
  std::vector<uint32_t> adwAppidList;
  void fields(Fields& f) override {
    f(cVer, dwMiscBitmap, dwGetAppSig, field::list<uint8_t>(adwAppidList));
    if (adwAppidList.size() > kMostAppids) f.fail();
  }
};
struct AuthexTlv_0x116 : Tagged<0x116, OtherAppids> {};

/// The answer to a challenge: G to the power of X is Y, modulo N.
struct AuthexTlv_0x123 : Tagged<0x123> {
  QByteArray G;
  QByteArray N;
  QByteArray Y;
  QByteArray X;
  uint32_t dwCalTime = 0;
  void fields(Fields& f) override { f(G, N, Y, X, dwCalTime, field::constant<uint16_t>()); }
};

/// System and network.
struct AuthexTlv_0x124 : Tagged<0x124> {
  QString sOs;
  QString sOsVer;
  QString sNetDetail;
  QString sAddr;
  uint16_t wNetInfo = 0;  // not sent
  void fields(Fields& f) override {
    f(sOs, sOsVer, field::constant<uint16_t>(), sNetDetail, sAddr, field::constant<uint16_t>());
  }
};

/// The code of a login by SMS.
struct AuthexTlv_0x127 : Tagged<0x127> {
  uint16_t wVer = 0;
  QString msgCode;
  QByteArray randData;
  void fields(Fields& f) override { f(wVer, msgCode, randData); }
};

/// The device and the history of its GUID.
struct AuthexTlv_0x128 : Tagged<0x128> {
  uint16_t wVer = 0;
  uint8_t cNewInstall = 0;
  uint8_t cReadGuid = 0;
  uint8_t cGuidChg = 0;
  uint8_t cGUIDSrc = 0;
  uint8_t cReadFailFlag = 0;
  uint8_t cDevChgFlag = 0;
  uint8_t cResvFlag = 0;
  QString deviceType;
  QByteArray guid;
  void fields(Fields& f) override {
    f(wVer, cNewInstall, cReadGuid, cGuidChg, cGUIDSrc, cReadFailFlag, cDevChgFlag, cResvFlag,
      deviceType, guid, field::constant<uint16_t>());
  }
};

/// The carrier.
struct AuthexTlv_0x141 : Tagged<0x141> {
  uint16_t wDataVer = 0;
  QString sOperator;
  uint16_t wNetType = 0;
  void fields(Fields& f) override { f(wDataVer, sOperator, wNetType, field::reserved()); }
};

/// The bundle identifier.
struct AuthexTlv_0x142 : Tagged<0x142> {
  uint16_t wIDVer = 0;
  QString sIdentifier;
  void fields(Fields& f) override { f(wIDVer, sIdentifier); }
};

/// The application whose ticket is spent.
struct AuthexTlv_0x147 : Tagged<0x147> {
  uint32_t dwAppVerID = 0;
  QString sAppVer;
  QString sAppSig;
  void fields(Fields& f) override {
    f(dwAppVerID, field::cut(sAppVer, 32), field::cut(sAppSig, 32));
  }
};

/// The application that asked for a quick login.
struct AuthexTlv_0x148 : Tagged<0x148> {
  QString sAppName;
  uint32_t dwSSOVer = 0;
  uint32_t dwAppId = 0;
  uint32_t dwSubAppId = 0;
  QString sAppVer;
  QString sAppSig;
  void fields(Fields& f) override { f(sAppName, dwSSOVer, dwAppId, dwSubAppId, sAppVer, sAppSig); }
};

/// A device flag of the quick login.
struct AuthexTlv_0x153 : Tagged<0x153> {
  uint16_t wIsRoot = 0;
  void fields(Fields& f) override { f(wIsRoot); }
};

/// The type of face image that the host wants.
struct AuthexTlv_0x166 : Tagged<0x166> {
  uint8_t cImgType = 0;
  void fields(Fields& f) override { f(cImgType); }
};

/// The GUIDs of other applications; only those of 16 bytes are sent.
struct AuthexTlv_0x168 : Tagged<0x168> {
  QList<QByteArray> guidArray;
  void fields(Fields& f) override;
};

/// The build of the SDK.
struct AuthexTlv_0x177 : Tagged<0x177> {
  uint8_t cTlvVer = 0;
  uint32_t dwBuildTime = 0;
  QByteArray sBuildVer;
  void fields(Fields& f) override { f(cTlvVer, dwBuildTime, sBuildVer); }
};

/// Asks for an SMS.
struct AuthexTlv_0x17a : Tagged<0x17a> {
  uint32_t dwSmsAppId = 0;
  void fields(Fields& f) override { f(dwSmsAppId); }
};

/// The SMS code that the user typed.
struct AuthexTlv_0x17c : Tagged<0x17c> {
  QString sSmsCode;
  void fields(Fields& f) override { f(sSmsCode); }
};

/// A phone number.
struct AuthexTlv_0x180 : Tagged<0x180> {
  QString sCountryCode;
  QString sPhone;
  void fields(Fields& f) override { f(sCountryCode, sPhone); }
};

/// The key of the password block that will follow a login by SMS.
struct AuthexTlv_0x184 : Tagged<0x184> {
  QByteArray sMS2;
  void fields(Fields& f) override { f(field::rest(sMS2)); }
};

/// Marks the password login that follows a login by SMS.
struct AuthexTlv_0x185 : Tagged<0x185> {
  uint8_t cVer = 0;
  uint8_t cFlag = 0;
  void fields(Fields& f) override { f(cVer, cFlag); }
};

/// Whether the host can show a verification page.
struct AuthexTlv_0x191 : Tagged<0x191> {
  uint8_t cCanWebVerify = 0;
  void fields(Fields& f) override { f(cCanWebVerify); }
};

/// Which phone gets the SMS.
struct AuthexTlv_0x197 : Tagged<0x197> {
  uint8_t ucMobileType = 0;
  void fields(Fields& f) override { f(ucMobileType); }
};

/// How an SMS code is checked.
struct AuthexTlv_0x198 : Tagged<0x198> {
  uint8_t ucVerifyType = 0;
  void fields(Fields& f) override { f(ucVerifyType); }
};

/// Goes with a request for the pay token.
struct AuthexTlv_0x201 : Tagged<0x201> {
  QString sPlatform;
  QString sInstallSource;
  QString sAcountSys;
  QString sUserDef;
  void fields(Fields& f) override { f(sPlatform, sInstallSource, sAcountSys, sUserDef); }
};

/// The Wi-Fi network. Only a digest of the BSSID travels, so reading leaves sBssid alone.
struct AuthexTlv_0x202 : Tagged<0x202> {
  QString sBssid;
  QString sSsid;
  /// "0:1a:2B-3:4:5" becomes "00:1a:2b:03:04:05".
  static QString standardFormateMAC(const QString& bssid);
  void fields(Fields& f) override;
};

/// The domains for which keys are wanted, each with its flag.
struct AuthexTlv_0x511 : Tagged<0x511> {
  QMap<QString, uint8_t> domainDict;
  void fields(Fields& f) override;
};
