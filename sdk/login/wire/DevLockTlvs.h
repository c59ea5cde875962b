#pragma once

#include "sdk/login/wire/VerificationTlvs.h"

/// The records of the device lock. Their tags are a family of their own.

using DevLockTlv_base = AuthexTlv;
using DevLockTlv_Buf = AuthexTlv_Buff;

constexpr uint16_t kDevLockQuerySigTag = 0x8;
constexpr uint16_t kDevLockSppKeyTag = 0xB;

/// The result of every reply: 0 success, 1209 a wrong SMS code.
struct Tlv_0x1_CommRsp : Tagged<0x1> {
  uint32_t dwRetCode = 0;
  uint32_t dwReason = 0;
  QString sErrorTitle;
  QString sErrorMsg;
  uint16_t wErrorInfoType = 0;
  QString sErrorInfo;
  void fields(Fields& f) override {
    f(dwRetCode, dwReason, sErrorTitle, sErrorMsg, wErrorInfoType, sErrorInfo);
  }
};

/// Who asks; sLoginKey is the ticket-granting ticket.
struct Tlv_0x2_AppInfo : Tagged<0x2> {
  uint32_t dwAppId = 0;
  uint32_t dwSubAppId = 0;
  QByteArray sLoginKey;
  QByteArray sGUID;
  QString sAppName;
  QString sSdkVersion;
  QString sPlatform;
  QString sOsVersion;
  void fields(Fields& f) override {
    f(dwAppId, dwSubAppId, sLoginKey, sGUID, sAppName, sSdkVersion, sPlatform, sOsVersion);
  }
};

/// Whether the lock is on; cAllowSet is 1 when the SPP key turns it on without an SMS.
struct Tlv_0x3_DevSetupInfo : Tagged<0x3> {
  uint32_t dwDevSetup = 0;
  uint8_t cAllowSet = 0;
  QString sProtectInfo;
  QString sWarnTitle;
  QString sWarnMsg;
  uint16_t wWarnInfoType = 0;
  QString sWarnInfo;
  void fields(Fields& f) override {
    f(dwDevSetup, cAllowSet, sProtectInfo, sWarnTitle, sWarnMsg, wWarnInfoType, sWarnInfo);
  }
};

/// Asks for an SMS.
struct Tlv_0x5_SmsConfig : Tagged<0x5> {
  uint32_t dwSmsAppId = 0;
  void fields(Fields& f) override { f(dwSmsAppId); }
};

/// The code that the user typed.
struct Tlv_0x7_VerifySmsCode : Tagged<0x7> {
  QString sSmsCode;
  void fields(Fields& f) override { f(sSmsCode); }
};

struct Tlv_0x4_MbMobileInfo : Tagged<0x4, BoundPhone> {};
struct Tlv_0x6_SmsInfo : Tagged<0x6, SmsAllowance> {};
struct Tlv_0xE_MbGuideInfo : Tagged<0xE, PhoneGuide> {};
struct Tlv_0xF_UnionVerifyInfo : Tagged<0xF, VerifyPage> {};

struct DevLockTlv_Factory {
  /// Never null: a tag without a class gives an opaque record.
  static AuthexTlvPtr initTlvWithTag(uint16_t tag);
};
