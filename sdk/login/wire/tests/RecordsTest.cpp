#include <gtest/gtest.h>

#include "sdk/login/wire/DevLockTlvs.h"
#include "sdk/login/wire/QRCodeTlvs.h"
#include "sdk/login/wire/TicketTlvs.h"
#include "sdk/login/wire/TlvList.h"
#include "sdk/login/wire/tests/Hex.h"

namespace {

/// A record with its bytes, which were worked out by hand.
struct Golden {
  AuthexTlvPtr record;
  const char* bytes;
};

/// Gives the fields 1, 2, 3 ... and "a", "b", "c" ... in the order in which they are named here, so
/// that two fields that change places on the wire show.
template <class Record, class... Member>
AuthexTlvPtr with(Member... members) {
  const auto record = std::make_shared<Record>();
  int place = 0;
  const auto fill = [&]<class Value>(Value& value) {
    if constexpr (std::is_integral_v<Value>) {
      value = static_cast<Value>(++place);
    } else {
      value = Value(QByteArray(1, static_cast<char>('a' + place++)));
    }
  };
  (fill((*record).*members), ...);
  return record;
}

template <class Record>
AuthexTlvPtr made(const std::function<void(Record&)>& fill) {
  const auto record = std::make_shared<Record>();
  fill(*record);
  return record;
}

std::vector<Golden> requestRecords() {
  return {
      {with<AuthexTlv_0x2>(&AuthexTlv_0x2::wPicSigVer, &AuthexTlv_0x2::sCode,
                           &AuthexTlv_0x2::acEncryptKey),
       "0002 0008 0001 000162 000163"},
      {with<AuthexTlv_0x8>(&AuthexTlv_0x8::wTimeZoneVer, &AuthexTlv_0x8::dwLocaleID,
                           &AuthexTlv_0x8::wTimeZoneOffsetMin),
       "0008 0008 0001 00000002 0003"},
      {with<AuthexTlv_0x18>(&AuthexTlv_0x18::wPingVer, &AuthexTlv_0x18::dwSSOVer,
                            &AuthexTlv_0x18::dwAppID, &AuthexTlv_0x18::dwAppClientVer,
                            &AuthexTlv_0x18::dwUin, &AuthexTlv_0x18::wRedirectCount),
       "0018 0016 0001 00000002 00000003 00000004 00000005 0006 0000"},
      {with<AuthexTlv_0x100>(&AuthexTlv_0x100::wDBBufVer, &AuthexTlv_0x100::dwSSOVer,
                             &AuthexTlv_0x100::dwAppID, &AuthexTlv_0x100::dwSubAppID,
                             &AuthexTlv_0x100::dwAppClientVer, &AuthexTlv_0x100::dwGetSig),
       "0100 0016 0001 00000002 00000003 00000004 00000005 00000006"},
      {with<AuthexTlv_0x107>(&AuthexTlv_0x107::wPicType, &AuthexTlv_0x107::cCapType,
                             &AuthexTlv_0x107::wPicSize, &AuthexTlv_0x107::cPicRetType),
       "0107 0006 0001 02 0003 04"},
      {made<AuthexTlv_0x116>([](auto& r) {
         r.dwMiscBitmap = 0x7FFFC;
         r.dwGetAppSig = 0x400;
         r.adwAppidList = {7, 8};
       }),
       "0116 0012 00 0007fffc 00000400 02 00000007 00000008"},
      {with<AuthexTlv_0x123>(&AuthexTlv_0x123::G, &AuthexTlv_0x123::N, &AuthexTlv_0x123::Y,
                             &AuthexTlv_0x123::X, &AuthexTlv_0x123::dwCalTime),
       "0123 0012 000161 000162 000163 000164 00000005 0000"},
      {with<AuthexTlv_0x124>(&AuthexTlv_0x124::sOs, &AuthexTlv_0x124::sOsVer,
                             &AuthexTlv_0x124::wNetInfo, &AuthexTlv_0x124::sNetDetail,
                             &AuthexTlv_0x124::sAddr),
       "0124 0010 000161 000162 0000 000164 000165 0000"},
      {with<AuthexTlv_0x127>(&AuthexTlv_0x127::wVer, &AuthexTlv_0x127::msgCode,
                             &AuthexTlv_0x127::randData),
       "0127 0008 0001 000162 000163"},
      {with<AuthexTlv_0x128>(&AuthexTlv_0x128::wVer, &AuthexTlv_0x128::cNewInstall,
                             &AuthexTlv_0x128::cReadGuid, &AuthexTlv_0x128::cGuidChg,
                             &AuthexTlv_0x128::cGUIDSrc, &AuthexTlv_0x128::cReadFailFlag,
                             &AuthexTlv_0x128::cDevChgFlag, &AuthexTlv_0x128::cResvFlag,
                             &AuthexTlv_0x128::deviceType, &AuthexTlv_0x128::guid),
       "0128 0011 0001 02 03 04 05 06 07 08 000169 00016a 0000"},
      {with<AuthexTlv_0x141>(&AuthexTlv_0x141::wDataVer, &AuthexTlv_0x141::sOperator,
                             &AuthexTlv_0x141::wNetType),
       "0141 0009 0001 000162 0003 0000"},
      {made<AuthexTlv_0x142>([](auto& r) { r.sIdentifier = "é"; }), "0142 0006 0000 0002c3a9"},
      {with<AuthexTlv_0x147>(&AuthexTlv_0x147::dwAppVerID, &AuthexTlv_0x147::sAppVer,
                             &AuthexTlv_0x147::sAppSig),
       "0147 000a 00000001 000162 000163"},
      {with<AuthexTlv_0x148>(&AuthexTlv_0x148::sAppName, &AuthexTlv_0x148::dwSSOVer,
                             &AuthexTlv_0x148::dwAppId, &AuthexTlv_0x148::dwSubAppId,
                             &AuthexTlv_0x148::sAppVer, &AuthexTlv_0x148::sAppSig),
       "0148 0015 000161 00000002 00000003 00000004 000165 000166"},
      {with<AuthexTlv_0x153>(&AuthexTlv_0x153::wIsRoot), "0153 0002 0001"},
      {with<AuthexTlv_0x166>(&AuthexTlv_0x166::cImgType), "0166 0001 01"},
      {made<AuthexTlv_0x168>([](auto& r) {
         r.guidArray = {"short", "0123456789abcdef"};
       }),
       "0168 0014 0001 0010 30313233343536373839616263646566"},
      {with<AuthexTlv_0x177>(&AuthexTlv_0x177::cTlvVer, &AuthexTlv_0x177::dwBuildTime,
                             &AuthexTlv_0x177::sBuildVer),
       "0177 0008 01 00000002 000163"},
      {with<AuthexTlv_0x17a>(&AuthexTlv_0x17a::dwSmsAppId), "017a 0004 00000001"},
      {with<AuthexTlv_0x17c>(&AuthexTlv_0x17c::sSmsCode), "017c 0003 000161"},
      {with<AuthexTlv_0x180>(&AuthexTlv_0x180::sCountryCode, &AuthexTlv_0x180::sPhone),
       "0180 0006 000161 000162"},
      {with<AuthexTlv_0x184>(&AuthexTlv_0x184::sMS2), "0184 0001 61"},
      {with<AuthexTlv_0x185>(&AuthexTlv_0x185::cVer, &AuthexTlv_0x185::cFlag), "0185 0002 01 02"},
      {with<AuthexTlv_0x191>(&AuthexTlv_0x191::cCanWebVerify), "0191 0001 01"},
      {with<AuthexTlv_0x197>(&AuthexTlv_0x197::ucMobileType), "0197 0001 01"},
      {with<AuthexTlv_0x198>(&AuthexTlv_0x198::ucVerifyType), "0198 0001 01"},
      {with<AuthexTlv_0x201>(&AuthexTlv_0x201::sPlatform, &AuthexTlv_0x201::sInstallSource,
                             &AuthexTlv_0x201::sAcountSys, &AuthexTlv_0x201::sUserDef),
       "0201 000c 000161 000162 000163 000164"},
      {made<AuthexTlv_0x511>([](auto& r) {
         r.domainDict = {{"a", 1}, {"b", 2}};
       }),
       "0511 000a 0002 01 000161 02 000162"},
  };
}

std::vector<Golden> replyRecords() {
  return {
      {with<AuthexTlv_0xa>(&AuthexTlv_0xa::wErrorVer, &AuthexTlv_0xa::wErrorCode,
                           &AuthexTlv_0xa::sErrorInfo),
       "000a 0007 0001 0002 000163"},
      {with<AuthexTlv_0x17>(&AuthexTlv_0x17::wDataVer, &AuthexTlv_0x17::dwTime,
                            &AuthexTlv_0x17::dwClientIP, &AuthexTlv_0x17::wClientPort),
       "0017 000e 0001 00000002 00000003 0004 0000"},
      {with<AuthexTlv_0x105>(&AuthexTlv_0x105::acSig, &AuthexTlv_0x105::acPicData),
       "0105 0006 000161 000162"},
      {with<AuthexTlv_0x113>(&AuthexTlv_0x113::dwUin, &AuthexTlv_0x113::wNameTag,
                             &AuthexTlv_0x113::sName),
       "0113 0009 00000001 0002 000163"},
      {with<AuthexTlv_0x118>(&AuthexTlv_0x118::dwFlag, &AuthexTlv_0x118::sName),
       "0118 0006 00000001 0162"},
      {with<AuthexTlv_0x11a>(&AuthexTlv_0x11a::wFaceId, &AuthexTlv_0x11a::cAge,
                             &AuthexTlv_0x11a::cGender, &AuthexTlv_0x11a::sNickName),
       "011a 0006 0001 02 03 0164"},
      {made<AuthexTlv_0x11d>([](auto& r) {
         r.dwAppid = 1;
         r.acSigKey = "0123456789abcdef";
         r.acSig = "c";
       }),
       "011d 0017 00000001 30313233343536373839616263646566 000163"},
      {with<AuthexTlv_0x11f>(&AuthexTlv_0x11f::dwExchangeTime, &AuthexTlv_0x11f::dwPriority),
       "011f 000a 00000001 00000002 0000"},
      {with<AuthexTlv_0x122>(&AuthexTlv_0x122::G, &AuthexTlv_0x122::N, &AuthexTlv_0x122::Y,
                             &AuthexTlv_0x122::S),
       "0122 000e 000161 000162 000163 000164 0000"},
      {with<AuthexTlv_0x125>(&AuthexTlv_0x125::openId, &AuthexTlv_0x125::acSigBuff),
       "0125 0006 000161 000162"},
      {with<AuthexTlv_0x126>(&AuthexTlv_0x126::wVer, &AuthexTlv_0x126::randData),
       "0126 0005 0001 000162"},
      {with<AuthexTlv_0x129>(&AuthexTlv_0x129::dwTimeout, &AuthexTlv_0x129::dwHoldTime,
                             &AuthexTlv_0x129::phoneNo),
       "0129 000b 00000001 00000002 000163"},
      {with<AuthexTlv_0x130>(&AuthexTlv_0x130::wDataVer, &AuthexTlv_0x130::dwTime),
       "0130 000e 0001 00000002 00000000 0000 0000"},
      {with<AuthexTlv_0x132>(&AuthexTlv_0x132::accessToken, &AuthexTlv_0x132::dwExpireTime,
                             &AuthexTlv_0x132::openId),
       "0132 000a 000161 00000002 000163"},
      {made<AuthexTlv_0x138>([](auto& r) {
         r.lifetimes = {{0x120, 60}};
       }),
       "0138 000e 00000001 0120 0000003c 00000000"},
      {with<AuthexTlv_0x140>(&AuthexTlv_0x140::wDataVer, &AuthexTlv_0x140::sLoginHost,
                             &AuthexTlv_0x140::wHostPort),
       "0140 0009 0001 000162 0003 0000"},
      {with<AuthexTlv_0x146>(&AuthexTlv_0x146::wErrorVer, &AuthexTlv_0x146::wErrorCode,
                             &AuthexTlv_0x146::sErrorTitle, &AuthexTlv_0x146::sErrorMsg,
                             &AuthexTlv_0x146::wErrorInfoType, &AuthexTlv_0x146::sErrorInfo),
       "0146 000f 0001 0002 000163 000164 0005 000166"},
      {with<AuthexTlv_0x149>(&AuthexTlv_0x149::wTipsType, &AuthexTlv_0x149::sTipsTitle,
                             &AuthexTlv_0x149::sTipsContent, &AuthexTlv_0x149::sOtherInfo),
       "0149 000b 0001 000162 000163 000164"},
      {with<AuthexTlv_0x150>(&AuthexTlv_0x150::dwBitmap, &AuthexTlv_0x150::cNet),
       "0150 0005 00000001 02"},
      {made<AuthexTlv_0x165>([](auto& r) {
         r.picWordings = {{"a", "b"}};
       }),
       "0165 000b 00000001 0161 0000000162"},
      {with<AuthexTlv_0x167>(&AuthexTlv_0x167::cImgType, &AuthexTlv_0x167::cImgFormat,
                             &AuthexTlv_0x167::sImgUrl),
       "0167 0005 01 02 000163"},
      {with<AuthexTlv_0x173>(&AuthexTlv_0x173::sBinHost, &AuthexTlv_0x173::wBinPort,
                             &AuthexTlv_0x173::sHttpHost, &AuthexTlv_0x173::wHttpPort),
       "0173 000e 00 02 01 000161 0002 02 000163 0004"},
      {with<AuthexTlv_0x178>(&AuthexTlv_0x178::sCountryCode, &AuthexTlv_0x178::sPhoneNo,
                             &AuthexTlv_0x178::dwMbPhoneStatus, &AuthexTlv_0x178::wAvailMsgCnt,
                             &AuthexTlv_0x178::wTimeLimit),
       "0178 000e 000161 000162 00000003 0004 0005"},
      {with<AuthexTlv_0x179>(&AuthexTlv_0x179::sUnionVerifyUrl), "0179 0003 000161"},
      {with<AuthexTlv_0x17b>(&AuthexTlv_0x17b::wAvailMsgCnt, &AuthexTlv_0x17b::wTimeLimit),
       "017b 0004 0001 0002"},
      {with<AuthexTlv_0x17d>(&AuthexTlv_0x17d::wMbGuideType, &AuthexTlv_0x17d::sMbGuideMsg,
                             &AuthexTlv_0x17d::wMbGuideInfoType, &AuthexTlv_0x17d::sMbGuideInfo),
       "017d 000a 0001 000162 0003 000164"},
      {with<AuthexTlv_0x182>(&AuthexTlv_0x182::cVer, &AuthexTlv_0x182::wMsgCnt,
                             &AuthexTlv_0x182::wTimeOut),
       "0182 0005 01 0002 0003"},
      {with<AuthexTlv_0x186>(&AuthexTlv_0x186::cVer, &AuthexTlv_0x186::cFlag), "0186 0002 01 02"},
      {with<AuthexTlv_0x196>(&AuthexTlv_0x196::ucBackMobileState, &AuthexTlv_0x196::sCountryCode,
                             &AuthexTlv_0x196::sBakMobile),
       "0196 0007 01 000162 000163"},
      {with<AuthexTlv_0x199>(&AuthexTlv_0x199::openId, &AuthexTlv_0x199::payToken),
       "0199 0006 000161 000162"},
      {with<AuthexTlv_0x200>(&AuthexTlv_0x200::PF, &AuthexTlv_0x200::PFKey),
       "0200 0006 000161 000162"},
      {with<AuthexTlv_0x508>(&AuthexTlv_0x508::cFlag, &AuthexTlv_0x508::dwTimeout,
                             &AuthexTlv_0x508::buf),
       "0508 0008 01 00000002 000163"},
      {made<AuthexTlv_0x512>([](auto& r) {
         r.pskeyDict["a"] = "b";
         r.pt4tokenDict["c"] = "d";
       }),
       "0512 0012 0002 000161 000162 0000 000163 0000 000164"},
  };
}

std::vector<Golden> deviceLockRecords() {
  return {
      {with<Tlv_0x1_CommRsp>(&Tlv_0x1_CommRsp::dwRetCode, &Tlv_0x1_CommRsp::dwReason,
                             &Tlv_0x1_CommRsp::sErrorTitle, &Tlv_0x1_CommRsp::sErrorMsg,
                             &Tlv_0x1_CommRsp::wErrorInfoType, &Tlv_0x1_CommRsp::sErrorInfo),
       "0001 0013 00000001 00000002 000163 000164 0005 000166"},
      {with<Tlv_0x2_AppInfo>(&Tlv_0x2_AppInfo::dwAppId, &Tlv_0x2_AppInfo::dwSubAppId,
                             &Tlv_0x2_AppInfo::sLoginKey, &Tlv_0x2_AppInfo::sGUID,
                             &Tlv_0x2_AppInfo::sAppName, &Tlv_0x2_AppInfo::sSdkVersion,
                             &Tlv_0x2_AppInfo::sPlatform, &Tlv_0x2_AppInfo::sOsVersion),
       "0002 001a 00000001 00000002 000163 000164 000165 000166 000167 000168"},
      {with<Tlv_0x3_DevSetupInfo>(
           &Tlv_0x3_DevSetupInfo::dwDevSetup, &Tlv_0x3_DevSetupInfo::cAllowSet,
           &Tlv_0x3_DevSetupInfo::sProtectInfo, &Tlv_0x3_DevSetupInfo::sWarnTitle,
           &Tlv_0x3_DevSetupInfo::sWarnMsg, &Tlv_0x3_DevSetupInfo::wWarnInfoType,
           &Tlv_0x3_DevSetupInfo::sWarnInfo),
       "0003 0013 00000001 02 000163 000164 000165 0006 000167"},
      {with<Tlv_0x4_MbMobileInfo>(&Tlv_0x4_MbMobileInfo::sPhoneNo),
       "0004 000d 0000 000161 00000000 0000 0000"},
      {with<Tlv_0x5_SmsConfig>(&Tlv_0x5_SmsConfig::dwSmsAppId), "0005 0004 00000001"},
      {with<Tlv_0x6_SmsInfo>(&Tlv_0x6_SmsInfo::wAvailMsgCnt, &Tlv_0x6_SmsInfo::wTimeLimit),
       "0006 0004 0001 0002"},
      {with<Tlv_0x7_VerifySmsCode>(&Tlv_0x7_VerifySmsCode::sSmsCode), "0007 0003 000161"},
      {with<Tlv_0xE_MbGuideInfo>(&Tlv_0xE_MbGuideInfo::wMbGuideType),
       "000e 0008 0001 0000 0000 0000"},
      {with<Tlv_0xF_UnionVerifyInfo>(&Tlv_0xF_UnionVerifyInfo::sUnionVerifyUrl),
       "000f 0003 000161"},
  };
}

std::vector<Golden> qrRecords() {
  return {
      {with<QRCodeTlv_2>(&QRCodeTlv_2::wStatus, &QRCodeTlv_2::sBuf), "0002 0005 0001 000162"},
      {with<QRCodeTlv_4>(&QRCodeTlv_4::wAccountType, &QRCodeTlv_4::sAccount),
       "0004 0005 0001 000162"},
      {made<QRCodeTlv_22>([](auto& r) {
         r.dwSSOVer = 5;
         r.dwAppID = 2;
         r.guid = "0123456789abcdef";
         r.sAppName = "a";
         r.sAppSig = "c";
       }),
       "0016 0024 00000005 00000002 00000001 30313233343536373839616263646566 000161 0000 000163"},
      {with<QRCodeTlv_23>(&QRCodeTlv_23::acQrPicBuf), "0017 0001 61"},
      {with<QRCodeTlv_24>(&QRCodeTlv_24::acAha1), "0018 0001 61"},
      {with<QRCodeTlv_25>(&QRCodeTlv_25::acNoPicSig), "0019 0001 61"},
      {with<QRCodeTlv_27>(&QRCodeTlv_27::resvBuf),
       "001b 001f 00000000 00000000 00000003 00000004 00000048 00000002 00000002 000161"},
      {with<QRCodeTlv_28>(&QRCodeTlv_28::dwExpireTime, &QRCodeTlv_28::wQueryTime),
       "001c 0006 00000001 0002"},
      {with<QRCodeTlv_29>(&QRCodeTlv_29::cVer), "001d 000a 01 00007ffc 00000000 00"},
      {with<QRCodeTlv_30>(&QRCodeTlv_30::acAha1_key), "001e 0001 61"},
      {with<QRCodeTlv_31>(&QRCodeTlv_31::cIsRoot, &QRCodeTlv_31::sOs, &QRCodeTlv_31::sOsVer,
                          &QRCodeTlv_31::wNetInfo, &QRCodeTlv_31::sNetDetail, &QRCodeTlv_31::sAddr),
       "001f 0011 01 000162 000163 0000 000165 000166 0000"},
  };
}

std::string encoded(const AuthexTlv& record) {
  QByteArray bytes;
  return record.encode(bytes) == 0 ? bytes.toHex().toStdString() : "refused";
}

/// The bytes begin with the length.
int decode(AuthexTlv& record, const QByteArray& bytes) {
  base::ByteReader reader(viewOf(bytes));
  return record.decode(reader);
}

TEST(LoginRecords, EachKindHasItsBytesInBothDirections) {
  const std::pair<TlvList::Factory, std::vector<Golden>> families[] = {
      {AuthexTlvFactory::initTlvWithTag, requestRecords()},
      {AuthexTlvFactory::initTlvWithTag, replyRecords()},
      {DevLockTlv_Factory::initTlvWithTag, deviceLockRecords()},
      {QRCodeTlvFactory::initTlvWithTag, qrRecords()},
  };
  for (const auto& [factory, records] : families) {
    for (const auto& [record, digits] : records) {
      SCOPED_TRACE(digits);
      const QByteArray bytes = hex(digits);
      EXPECT_EQ(encoded(*record), bytes.toHex().toStdString());
      const AuthexTlvPtr read = factory(record->wTlvT);
      EXPECT_EQ(typeid(*read), typeid(*record));
      EXPECT_EQ(decode(*read, bytes.mid(2)), 0);
      EXPECT_EQ(encoded(*read), bytes.toHex().toStdString());
    }
  }
}

TEST(LoginRecords, AReplyRecordThatEndsEarlyFailsAndOneThatGoesOnDoesNot) {
  for (const auto& [record, digits] : replyRecords()) {
    SCOPED_TRACE(digits);
    const QByteArray value = hex(digits).mid(4);
    for (qsizetype size = 0; size < value.size(); ++size) {
      EXPECT_EQ(decode(*record, Fields::write(value.first(size))), -1) << size;
    }
    EXPECT_EQ(decode(*record, Fields::write(QByteArray(value)).chopped(1)), -1);
    EXPECT_EQ(decode(*record, Fields::write(QByteArray(value).append("more"))), 0);
  }
}

TEST(LoginRecords, TheWifiRecordSendsADigestAndLongTextsAreCut) {
  AuthexTlv_0x202 wifi;
  wifi.sBssid = "A:b-c:d:e:1F";
  wifi.sSsid = QString(40, 'x');
  EXPECT_EQ(wifi.getV(), hex("0010 070545e2794cd0ac83d08063556c7b64 0020") + QByteArray(32, 'x'));
  AuthexTlv_0x147 application;
  application.sAppVer = QString(50, 'x');
  EXPECT_EQ(application.getV(), hex("00000000 0020") + QByteArray(32, 'x') + hex("0000"));
}

TEST(LoginRecords, WhatACountCannotTellIsRefused) {
  AuthexTlv_0x116 others;
  others.adwAppidList.resize(11);
  AuthexTlv_0x11a user;
  user.sNickName = QString(256, 'x');
  EXPECT_EQ(encoded(others), "refused");
  EXPECT_EQ(encoded(user), "refused");
  EXPECT_EQ(encoded(AuthexTlv_Buff(0x104, QByteArray(65'536, 'x'))), "refused");
}

TEST(LoginRecords, ServerAddressesOfOtherTypesAndNegativeCountsAreIgnored) {
  AuthexTlv_0x173 servers;
  ASSERT_TRUE(Fields::read(hex("00 03 01 000161 0001 03 000162 0002 01 000163 0003"), servers));
  EXPECT_EQ(servers.sBinHost, "c");
  EXPECT_EQ(servers.wBinPort, 3);
  EXPECT_TRUE(servers.sHttpHost.isNull());
  ASSERT_TRUE(Fields::read(hex("00 c8"), servers));
  EXPECT_TRUE(servers.sBinHost.isNull());
  EXPECT_EQ(servers.wTlvT, 0x173);
}

TEST(LoginRecords, PictureWordingsHaveAtMost131Bytes) {
  const auto result = [](uint8_t keySize, uint32_t textSize) {
    AuthexTlv_0x165 wordings;
    const QByteArray value = Fields::write(uint32_t{1}, keySize) + QByteArray(keySize, 'k') +
                             Fields::write(textSize) + QByteArray(textSize, 't');
    return decode(wordings, Fields::write(QByteArray(value)));
  };
  EXPECT_EQ(result(131, 131), 0);
  EXPECT_EQ(result(132, 1), -50);
  EXPECT_EQ(result(1, 132), -57);
}

TEST(LoginRecords, AListSkipsUnknownTagsAndKeepsWhatPrecedesDamage) {
  TlvList list;
  EXPECT_FALSE(Fields::read(hex("0003 0999 0002 aabb 0104 0001 41 0113 0001 00"), list));
  EXPECT_EQ(list.size(), 2u);
  EXPECT_EQ(list.bytes(0x104), "A");
  EXPECT_TRUE(list.bytes(0x999).isNull());
  EXPECT_EQ(list.damagedTag(), 0x113);
}

}  // namespace
