#pragma once

#include "base/FieldList.h"
#include "sdk/webnet/wire/DromStreams.h"

/// What the envelope services send under "req" and receive under "rsp". Values.
namespace webnet {

enum IpType { envelopeServerIps = 1, spdyProxyIps = 9 };
enum DomainType { directDomains = 21, forceProxyDomains = 42, reportDomains = 177 };

/// Who and what the client is.
struct NrvUserBase {
  static constexpr const char* kTypeName = "NRV.UserBase";
  std::string sIMEI;
  Bytes sGUID;
  std::string sPUV;
  std::string sLC;
  std::string sCellphone;
  std::string sUin;
  std::string sCellid;
  int32_t iServerVer = 1;
  bool bSave = true;
  std::string sChannel;
  std::string sLAC;
  std::string sUA;
  int32_t iLanguageType = 200;
  int16_t iMCC = 0;
  int16_t iMNC = 0;
  std::string sAPN;
  std::string sCellNumber;
  std::optional<Bytes> sMac;
  std::optional<std::vector<int64_t>> vWifiMacs;
  std::optional<Bytes> vLBSKeyData;
  std::string sVenderId;
  std::string sAdId;

  static constexpr auto fields() {
    using S = NrvUserBase;
    return base::fieldList(
        required(0, "sIMEI", &S::sIMEI), required(1, "sGUID", &S::sGUID),
        required(2, "sPUV", &S::sPUV), required(3, "sLC", &S::sLC),
        required(4, "sCellphone", &S::sCellphone), required(5, "sUin", &S::sUin),
        optional(6, "sCellid", &S::sCellid), optional(7, "iServerVer", &S::iServerVer),
        optional(8, "bSave", &S::bSave), optional(9, "sChannel", &S::sChannel),
        optional(10, "sLAC", &S::sLAC), optional(11, "sUA", &S::sUA),
        optional(12, "iLanguageType", &S::iLanguageType), optional(13, "iMCC", &S::iMCC),
        optional(14, "iMNC", &S::iMNC), optional(15, "sAPN", &S::sAPN),
        optional(16, "sCellNumber", &S::sCellNumber), optional(17, "sMac", &S::sMac),
        optional(19, "vWifiMacs", &S::vWifiMacs), optional(20, "vLBSKeyData", &S::vLBSKeyData),
        optional(21, "sVenderId", &S::sVenderId), optional(22, "sAdId", &S::sAdId));
  }
};

struct NrvGuidReq {
  static constexpr const char* kTypeName = "NRV.GuidReq";
  std::string sPuv;
  std::string sImei;
  std::string sImsi;
  std::string sVenderId;
  std::string sAdId;
  std::optional<Bytes> vValidation;
  int64_t eRequestTriggeredType = 0;
  std::string sMac;

  static constexpr auto fields() {
    using S = NrvGuidReq;
    return base::fieldList(optional(0, "sPuv", &S::sPuv), optional(1, "sImei", &S::sImei),
                           optional(2, "sImsi", &S::sImsi), optional(3, "sVenderId", &S::sVenderId),
                           optional(4, "sAdId", &S::sAdId),
                           optional(5, "vValidation", &S::vValidation),
                           optional(6, "eRequestTriggeredType", &S::eRequestTriggeredType),
                           optional(7, "sMac", &S::sMac));
  }
};

/// The GUID comes as 16 bytes or as 32 hexadecimal characters.
struct NrvGuidRsp {
  static constexpr const char* kTypeName = "NRV.GuidRsp";
  std::optional<Bytes> vGuid;
  std::optional<Bytes> vValidation;

  static constexpr auto fields() {
    using S = NrvGuidRsp;
    return base::fieldList(optional(0, "vGuid", &S::vGuid),
                           optional(1, "vValidation", &S::vValidation));
  }
};

struct NrvRouteIPListReq {
  static constexpr const char* kTypeName = "NRV.RouteIPListReq";
  NrvUserBase stUB;
  std::vector<int32_t> vIPType;
  std::string sTypeName;
  int32_t iSubType = 0;
  std::string sExtraInfo;
  std::string sMCCMNC;

  static constexpr auto fields() {
    using S = NrvRouteIPListReq;
    return base::fieldList(
        required(0, "stUB", &S::stUB), required(1, "vIPType", &S::vIPType),
        optional(2, "sTypeName", &S::sTypeName), optional(3, "iSubType", &S::iSubType),
        optional(4, "sExtraInfo", &S::sExtraInfo), optional(5, "sMCCMNC", &S::sMCCMNC));
  }
};

/// The "host:port" endpoints of one type, with the failures allowed and their life in hours.
struct NrvJoinIPInfo {
  static constexpr const char* kTypeName = "NRV.JoinIPInfo";
  int64_t eIPType = 0;
  std::optional<std::vector<std::string>> vIPList;
  int32_t iTotalPollNum = 8;
  int32_t iLifePeriod = 8;

  static constexpr auto fields() {
    using S = NrvJoinIPInfo;
    return base::fieldList(optional(0, "eIPType", &S::eIPType), optional(1, "vIPList", &S::vIPList),
                           optional(2, "iTotalPollNum", &S::iTotalPollNum),
                           optional(3, "iLifePeriod", &S::iLifePeriod));
  }
};

/// bProxy 1 and 3 mean: use the proxy by default.
struct NrvRouteIPListRsp {
  static constexpr const char* kTypeName = "NRV.RouteIPListRsp";
  std::vector<NrvJoinIPInfo> vIPInfos;
  std::string sApn;
  int8_t bProxy = 0;
  std::string sTypeName;
  int32_t iSubType = 0;
  std::string sExtraInfo;
  std::string sMCCMNC;

  static constexpr auto fields() {
    using S = NrvRouteIPListRsp;
    return base::fieldList(
        required(0, "vIPInfos", &S::vIPInfos), optional(1, "sApn", &S::sApn),
        optional(2, "bProxy", &S::bProxy), optional(3, "sTypeName", &S::sTypeName),
        optional(4, "iSubType", &S::iSubType), optional(5, "sExtraInfo", &S::sExtraInfo),
        optional(6, "sMCCMNC", &S::sMCCMNC));
  }
};

struct NrvDomainWhiteListReq {
  static constexpr const char* kTypeName = "NRV.DomainWhiteListReq";
  int32_t iDomainTime = 0;
  std::string sPUV;
  std::string sGUID;
  std::string sPuv2ExInfo;
  std::string sContentMd5;

  static constexpr auto fields() {
    using S = NrvDomainWhiteListReq;
    return base::fieldList(required(0, "iDomainTime", &S::iDomainTime),
                           required(1, "sPUV", &S::sPUV), required(2, "sGUID", &S::sGUID),
                           optional(3, "sPuv2ExInfo", &S::sPuv2ExInfo),
                           optional(4, "sContentMd5", &S::sContentMd5));
  }
};

struct NrvDomainWhiteListRsp {
  static constexpr const char* kTypeName = "NRV.DomainWhiteListRsp";
  int32_t iDomainTime = 0;
  std::optional<std::map<int32_t, std::vector<std::string>>> mTypeDomain;
  std::string sContentMd5;

  static constexpr auto fields() {
    using S = NrvDomainWhiteListRsp;
    return base::fieldList(required(0, "iDomainTime", &S::iDomainTime),
                           optional(1, "mTypeDomain", &S::mTypeDomain),
                           optional(2, "sContentMd5", &S::sContentMd5));
  }
};

}  // namespace webnet
