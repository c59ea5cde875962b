#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "base/FieldList.h"
#include "sdk/tagged/DromFields.h"

/// The body of every packet: what a request and a response say beside their business data.
namespace NEWZMF_PROTOCAL {

using qelkel::Bytes;
using qelkel::optional;
using qelkel::required;

/// Keys of the attributes that ride in `Extra`.
inline const std::string KEY_EXTRA_BUSICOMPCONTROL = "busiCompCtl";
inline const std::string KEY_EXTRA_CONF_REQ = "conf_info_req";
inline const std::string KEY_EXTRA_CONF_RSP = "conf_info_rsp";
inline const std::string KEY_EXTRA_CONF_RSP_LEN = "conf_info_rsp_len";
inline const std::string KEY_EXTRA_APP_DOWNLOAD = "app_dl_url";

/// What proves who sends the packet. The login chooses the type; 0 for none.
struct ZmfTokenInfo {
  int32_t Type = 0;
  Bytes Token;
  std::map<int32_t, Bytes> Ext;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &ZmfTokenInfo::Type), optional(1, &ZmfTokenInfo::Token),
                           optional(2, &ZmfTokenInfo::Ext));
  }
};

/// Always sent empty.
struct ZmfClientIpInfo {
  int8_t family = 0;
  int16_t port = 0;
  int32_t ip = 0;
  Bytes ip6;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &ZmfClientIpInfo::family),
                           optional(1, &ZmfClientIpInfo::port), optional(2, &ZmfClientIpInfo::ip),
                           optional(3, &ZmfClientIpInfo::ip6));
  }
};

/// The application has sent this before.
struct RetryInfo {
  uint8_t flag = 0;
  uint16_t retryCount = 0;
  int64_t pkgId = 0;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &RetryInfo::flag), optional(1, &RetryInfo::retryCount),
                           optional(2, &RetryInfo::pkgId));
  }
};

/// Whether the business data is packed by itself, and whether the response's may be.
struct ZmfBusiControl {
  static constexpr std::string_view kTypeName = "ZMF_PROTOCAL.ZmfBusiControl";

  int32_t CompFlag = 0;
  int64_t LenBeforeComp = 0;
  int32_t RspCompFlag = 0;
  bool BusiControlFlag3 = true;

  static constexpr auto fields() {
    return base::fieldList(
        required(0, &ZmfBusiControl::CompFlag), required(1, &ZmfBusiControl::LenBeforeComp),
        required(2, &ZmfBusiControl::RspCompFlag), optional(3, &ZmfBusiControl::BusiControlFlag3));
  }
};

struct UserAgent {
  int8_t Platform = 0;
  std::string Version;
  std::string Channel;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &UserAgent::Platform), optional(1, &UserAgent::Version),
                           optional(2, &UserAgent::Channel));
  }
};

struct ZmfUpstream {
  int32_t Seq = 0;
  int32_t Appid = 0;
  int64_t Wid = 0;
  std::string Puv;
  std::string ServiceCmd;
  std::string DeviceInfo;
  ZmfTokenInfo Token;
  ZmfClientIpInfo ClientIp;
  Bytes BusiBuff;
  Bytes Extra;
  /// Of what identifies the client, so that the server can keep it for the session; 0 for none.
  uint32_t SessionHash = 0;
  RetryInfo Retry;
  ZmfBusiControl BusiControl;
  std::string Uid;
  std::string AnonymousUid;
  UserAgent Ua;

  static constexpr auto fields() {
    return base::fieldList(
        optional(0, &ZmfUpstream::Seq), optional(1, &ZmfUpstream::Appid),
        optional(2, &ZmfUpstream::Wid), optional(3, &ZmfUpstream::Puv),
        optional(4, &ZmfUpstream::ServiceCmd), optional(5, &ZmfUpstream::DeviceInfo),
        optional(6, &ZmfUpstream::Token), optional(7, &ZmfUpstream::ClientIp),
        optional(8, &ZmfUpstream::BusiBuff), optional(9, &ZmfUpstream::Extra),
        optional(11, &ZmfUpstream::SessionHash), optional(12, &ZmfUpstream::Retry),
        optional(13, &ZmfUpstream::BusiControl), optional(14, &ZmfUpstream::Uid),
        optional(15, &ZmfUpstream::AnonymousUid), optional(16, &ZmfUpstream::Ua));
  }
};

struct ZmfDownstream {
  int32_t Seq = 0;
  int64_t reserved1 = 0;
  /// The server's result, 0 for success.
  int16_t QelCode = 0;
  /// That of the business behind it.
  int16_t BizCode = 0;
  std::string ServiceCmd;
  Bytes BusiBuff;
  Bytes Extra;
  std::string QelMsg;
  std::string reserved8;

  static constexpr auto fields() {
    return base::fieldList(
        required(0, &ZmfDownstream::Seq), required(1, &ZmfDownstream::reserved1),
        required(2, &ZmfDownstream::QelCode), required(3, &ZmfDownstream::BizCode),
        required(4, &ZmfDownstream::ServiceCmd), required(5, &ZmfDownstream::BusiBuff),
        required(6, &ZmfDownstream::Extra), optional(7, &ZmfDownstream::QelMsg),
        optional(8, &ZmfDownstream::reserved8));
  }
};

}  // namespace NEWZMF_PROTOCAL
