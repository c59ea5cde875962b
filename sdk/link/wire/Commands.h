#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/FieldList.h"
#include "sdk/tagged/DromFields.h"

/// The business data of the link's own commands. "reserved" fields travel but mean nothing to us.
/// The table of each struct rules both directions; all fields may be absent unless it says
/// required.
namespace NEWZMF_SERVICE {

using qelkel::Bytes;
using qelkel::optional;
using qelkel::required;

// ---- Handshake and heartbeat.

/// How the client reaches the server.
struct SdkConnMgrInfo {
  /// Handshake: the kind of address; heartbeat: the protocol of the current session.
  int8_t ipPrinciple = 0;
  int8_t apnType = 0;
  bool isBackground = false;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &SdkConnMgrInfo::ipPrinciple),
                           optional(1, &SdkConnMgrInfo::apnType),
                           optional(2, &SdkConnMgrInfo::isBackground));
  }
};

struct QelCmdHandShakeReq {
  /// 1 unless the session was made by a redirect.
  int32_t normalSession = 0;
  SdkConnMgrInfo mgrInfo;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCmdHandShakeReq::normalSession),
                           optional(1, &QelCmdHandShakeReq::mgrInfo));
  }
};

struct QelIpInfo {
  /// The first octet is the most significant byte.
  int32_t ip = 0;
  int16_t port = 0;
  int8_t apn = 0;
  std::string desc;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelIpInfo::ip), optional(1, &QelIpInfo::port),
                           optional(2, &QelIpInfo::apn), optional(3, &QelIpInfo::desc));
  }
};

struct QelCmdHandShakeRsp {
  int32_t result = 0;
  /// The first is where to move to.
  std::vector<QelIpInfo> redirectIps;
  /// Of the redirect's target: 0 TCP, else HTTP.
  int8_t protocol = 0;
  /// How the server sees the client; fields separated by slashes.
  std::string clientInfo;
  int8_t reserved = 0;

  static constexpr auto fields() {
    return base::fieldList(
        optional(0, &QelCmdHandShakeRsp::result), optional(1, &QelCmdHandShakeRsp::redirectIps),
        optional(2, &QelCmdHandShakeRsp::protocol), optional(3, &QelCmdHandShakeRsp::clientInfo),
        optional(4, &QelCmdHandShakeRsp::reserved));
  }
};

struct QelCmdHeartBeatReq {
  /// Time stamp of the last push batch.
  int32_t pushTime = 0;
  SdkConnMgrInfo mgrInfo;
  std::string suid;
  int8_t scene = 0;

  static constexpr auto fields() {
    return base::fieldList(
        optional(1, &QelCmdHeartBeatReq::pushTime), optional(2, &QelCmdHeartBeatReq::mgrInfo),
        optional(3, &QelCmdHeartBeatReq::suid), optional(5, &QelCmdHeartBeatReq::scene));
  }
};

// ---- Ticket login. B2 is the link's own ticket, GTKEY_B2 the 16-byte key that belongs to it.

struct QelCmdLoginReq {
  Bytes reserved0;
  Bytes reserved1;
  int32_t reserved2 = 0;
  std::string suid;

  static constexpr auto fields() {
    return base::fieldList(
        optional(0, &QelCmdLoginReq::reserved0), optional(1, &QelCmdLoginReq::reserved1),
        optional(2, &QelCmdLoginReq::reserved2), optional(3, &QelCmdLoginReq::suid));
  }
};

struct QelCmdLoginRsp {
  Bytes GTKEY_B2;
  Bytes B2;
  Bytes reserved2;
  std::string suid;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCmdLoginRsp::GTKEY_B2), optional(1, &QelCmdLoginRsp::B2),
                           optional(2, &QelCmdLoginRsp::reserved2),
                           optional(3, &QelCmdLoginRsp::suid));
  }
};

struct QelCmdLoginNoUinReq {
  /// DER SubjectPublicKeyInfo, as all public keys here.
  Bytes pubKey;
  std::string reserved1;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCmdLoginNoUinReq::pubKey),
                           optional(1, &QelCmdLoginNoUinReq::reserved1));
  }
};

/// Rides in the response's `Extra` under "qel.loginnouin"; the business data is a QelCmdLoginRsp
/// under the agreed key.
struct QelCmdLoginNoUinRsp {
  static constexpr std::string_view kTypeName = "ZMF_SERVICE.QelCmdLoginNoUinRsp";

  Bytes public_serverkey;
  int32_t reserved1 = 0;
  int64_t reserved2 = 0;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCmdLoginNoUinRsp::public_serverkey),
                           optional(1, &QelCmdLoginNoUinRsp::reserved1),
                           optional(2, &QelCmdLoginNoUinRsp::reserved2));
  }
};

// ---- Identities.

struct QelCmdGetUidByBusiIdReq {
  /// 0: busiId is the chat app's authorisation code; 1: it is the openid.
  int32_t idType = 0;
  std::string busiId;
  Bytes serverData;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCmdGetUidByBusiIdReq::idType),
                           optional(1, &QelCmdGetUidByBusiIdReq::busiId),
                           optional(2, &QelCmdGetUidByBusiIdReq::serverData));
  }
};

/// The chat app's profile of the user, kept as it comes.
struct UserInfo {
  std::string profile0;
  std::string profile1;
  std::string profile2;
  std::string profile3;
  std::string profile4;
  std::string profile5;
  int8_t profileByte = 0;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &UserInfo::profile0), optional(1, &UserInfo::profile1),
                           optional(2, &UserInfo::profile2), optional(3, &UserInfo::profile3),
                           optional(4, &UserInfo::profile4), optional(5, &UserInfo::profile5),
                           optional(6, &UserInfo::profileByte));
  }
};

struct QelCmdGetUidByBusiIdRsp {
  int32_t isRegister = -1;
  std::string openid;
  std::string uid;
  std::string refreshtoken;
  /// Lifetimes in seconds.
  int64_t expiresIn = 0;
  QelCmdLoginRsp b2Rsp;
  UserInfo userInfo;
  Bytes serverData;
  std::string accesstoken;
  uint32_t accesstokenExpiresIn = 0;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCmdGetUidByBusiIdRsp::isRegister),
                           optional(1, &QelCmdGetUidByBusiIdRsp::openid),
                           optional(3, &QelCmdGetUidByBusiIdRsp::uid),
                           optional(4, &QelCmdGetUidByBusiIdRsp::refreshtoken),
                           optional(5, &QelCmdGetUidByBusiIdRsp::expiresIn),
                           optional(6, &QelCmdGetUidByBusiIdRsp::b2Rsp),
                           optional(7, &QelCmdGetUidByBusiIdRsp::userInfo),
                           optional(8, &QelCmdGetUidByBusiIdRsp::serverData),
                           optional(9, &QelCmdGetUidByBusiIdRsp::accesstoken),
                           optional(10, &QelCmdGetUidByBusiIdRsp::accesstokenExpiresIn));
  }
};

struct QelCmdGetAnonymousUidBusiReq {
  Bytes pubKey;
  Bytes serverData;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCmdGetAnonymousUidBusiReq::pubKey),
                           optional(1, &QelCmdGetAnonymousUidBusiReq::serverData));
  }
};

/// Rides in the response's `Extra` under "qel.getanonymousuid".
struct QelCmdGetAnonyUidExtraRsp {
  static constexpr std::string_view kTypeName = "ZMF_SERVICE.QelCmdGetAnonyUidExtraRsp";

  Bytes public_serverkey;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCmdGetAnonyUidExtraRsp::public_serverkey));
  }
};

/// The response's business data, under the agreed key.
struct QelCmdGetAnonymousUidBusiRsp {
  std::string uid;
  QelCmdLoginRsp b2Rsp;
  Bytes serverData;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCmdGetAnonymousUidBusiRsp::uid),
                           optional(1, &QelCmdGetAnonymousUidBusiRsp::b2Rsp),
                           optional(2, &QelCmdGetAnonymousUidBusiRsp::serverData));
  }
};

struct QelCloudCmdGetWidReq {
  int64_t wid = 0;
  Bytes pubKey;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCloudCmdGetWidReq::wid),
                           optional(1, &QelCloudCmdGetWidReq::pubKey));
  }
};

struct QelCloudCmdGetWidRsp {
  int64_t wid = 0;
  Bytes public_serverkey;
  /// A QelCloudCmdGetB2Rsp under the agreed key; plain when neither side sent a public key.
  Bytes encode_B2;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCloudCmdGetWidRsp::wid),
                           optional(1, &QelCloudCmdGetWidRsp::public_serverkey),
                           optional(2, &QelCloudCmdGetWidRsp::encode_B2));
  }
};

struct QelCloudCmdGetB2Rsp {
  Bytes GTKEY_B2;
  Bytes B2;

  static constexpr auto fields() {
    return base::fieldList(optional(1, &QelCloudCmdGetB2Rsp::GTKEY_B2),
                           optional(2, &QelCloudCmdGetB2Rsp::B2));
  }
};

struct TokenInfo {
  static constexpr int32_t kAccessToken = 193;

  int32_t type = -1;
  Bytes token;
  uint32_t expiresIn = 0;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &TokenInfo::type), optional(1, &TokenInfo::token),
                           optional(2, &TokenInfo::expiresIn));
  }
};

struct QelCmdGetTokenRsp {
  std::vector<TokenInfo> tokens;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCmdGetTokenRsp::tokens));
  }
};

struct QelCmdLoginOff {
  Bytes reserved0;
  std::string suid;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCmdLoginOff::reserved0),
                           optional(1, &QelCmdLoginOff::suid));
  }
};

// ---- Measuring servers.

struct QelCmdGetTestSpeedIpListReq {
  int8_t apn = 0;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCmdGetTestSpeedIpListReq::apn));
  }
};

struct QelSpeedTestIpInfo {
  /// The first octet is the most significant byte; 0 when the address comes as text.
  int32_t ip = 0;
  std::string ipText;
  int16_t port = 0;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelSpeedTestIpInfo::ip),
                           optional(1, &QelSpeedTestIpInfo::ipText),
                           optional(2, &QelSpeedTestIpInfo::port));
  }
};

struct QelCmdGetTestSpeedIpListRsp {
  std::vector<QelSpeedTestIpInfo> ipList;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCmdGetTestSpeedIpListRsp::ipList));
  }
};

struct QelSpeedLatencyInfo {
  int64_t connect = 0;
  int64_t upstream = 0;
  int64_t downstream = 0;
  int64_t accecptuy = 0;

  static constexpr auto fields() {
    using I = QelSpeedLatencyInfo;
    return base::fieldList(optional(0, &I::connect), optional(1, &I::upstream),
                           optional(2, &I::downstream), optional(3, &I::accecptuy));
  }
};

/// The result for one address, named as the server named it.
struct QelReportTestIpInfo {
  int16_t result = 0;
  int32_t ip = 0;
  std::string domain;
  int16_t port = 0;
  QelSpeedLatencyInfo latency;
  std::string reserved5;
  int8_t apn = 0;
  std::string lbs;
  int32_t reserved8 = 0;

  static constexpr auto fields() {
    using I = QelReportTestIpInfo;
    return base::fieldList(optional(0, &I::result), optional(1, &I::ip), optional(2, &I::domain),
                           optional(3, &I::port), optional(4, &I::latency),
                           optional(5, &I::reserved5), optional(6, &I::apn), optional(7, &I::lbs),
                           optional(8, &I::reserved8));
  }
};

struct QelCmdSpeed4TestReq {
  /// Always empty.
  std::vector<QelIpInfo> ipInfos;
  std::vector<QelReportTestIpInfo> testResults;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCmdSpeed4TestReq::ipInfos),
                           optional(1, &QelCmdSpeed4TestReq::testResults));
  }
};

struct QelCloudCmdTestReq {
  std::string payload;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &QelCloudCmdTestReq::payload));
  }
};
using QelCloudCmdTestRsp = QelCloudCmdTestReq;

// ---- Push registration.

struct QelCmdPushRegisterReq {
  Bytes deviceToken;
  bool enablePush = false;
  int8_t reserved3 = 1;
  int16_t reserved4 = 0;
  int16_t reserved5 = 0;
  /// Bit 0 always; bit 1: no details in the notification.
  int32_t pushFlags = 1;
  std::string reserved8;
  int16_t scene = 0;
  std::string pushTemplate;

  static constexpr auto fields() {
    return base::fieldList(optional(1, &QelCmdPushRegisterReq::deviceToken),
                           optional(2, &QelCmdPushRegisterReq::enablePush),
                           optional(3, &QelCmdPushRegisterReq::reserved3),
                           optional(4, &QelCmdPushRegisterReq::reserved4),
                           optional(5, &QelCmdPushRegisterReq::reserved5),
                           optional(7, &QelCmdPushRegisterReq::pushFlags),
                           optional(8, &QelCmdPushRegisterReq::reserved8),
                           optional(9, &QelCmdPushRegisterReq::scene),
                           optional(10, &QelCmdPushRegisterReq::pushTemplate));
  }
};

struct QelCmdPushRegisterRsp {
  Bytes reserved1;
  std::string suid;

  static constexpr auto fields() {
    return base::fieldList(optional(1, &QelCmdPushRegisterRsp::reserved1),
                           optional(2, &QelCmdPushRegisterRsp::suid));
  }
};

}  // namespace NEWZMF_SERVICE

/// Pushed messages and their acknowledgement.
namespace NEWPUSHAPI {

using qelkel::Bytes;
using qelkel::optional;
using qelkel::required;

struct STMsg {
  uint32_t AddTime = 0;
  Bytes data;
  /// Bit 0: deliver it even when it is not newer than what came before.
  int8_t flag = 0;
  uint32_t reserved3 = 0;
  std::string tag;

  static constexpr auto fields() {
    return base::fieldList(required(0, &STMsg::AddTime), required(1, &STMsg::data),
                           optional(2, &STMsg::flag), optional(3, &STMsg::reserved3),
                           optional(4, &STMsg::tag));
  }
};

struct Push {
  uint32_t pushTime = 0;
  std::vector<STMsg> msgs;
  std::string reserved3;
  std::string echo;

  static constexpr auto fields() {
    return base::fieldList(optional(1, &Push::pushTime), optional(2, &Push::msgs),
                           optional(3, &Push::reserved3), optional(4, &Push::echo));
  }
};

struct PushRsp {
  uint32_t pushTime = 0;
  std::string reserved3;
  bool isBackground = false;
  std::string echo;

  static constexpr auto fields() {
    return base::fieldList(optional(1, &PushRsp::pushTime), optional(3, &PushRsp::reserved3),
                           optional(4, &PushRsp::isBackground), optional(5, &PushRsp::echo));
  }
};

}  // namespace NEWPUSHAPI

namespace NEWZMF_LOG {

/// The server asks for the log files.
struct QelCmdLogUploadReq {
  uint32_t time = 0;
  int8_t priority = 0;
  int8_t loglevel = 0;
  uint32_t starttime = 0;
  uint32_t endtime = 0;
  /// The first octet is the most significant byte.
  int32_t report_ip = 0;
  uint16_t report_port = 0;
  int32_t maxLogLines = 0;
  std::string attachInfo;
  uint32_t batchId = 0;
  std::string filePath;

  static constexpr auto fields() {
    using qelkel::optional;
    using qelkel::required;
    return base::fieldList(
        required(0, &QelCmdLogUploadReq::time), required(1, &QelCmdLogUploadReq::priority),
        required(2, &QelCmdLogUploadReq::loglevel), required(3, &QelCmdLogUploadReq::starttime),
        required(4, &QelCmdLogUploadReq::endtime), required(5, &QelCmdLogUploadReq::report_ip),
        required(6, &QelCmdLogUploadReq::report_port),
        optional(7, &QelCmdLogUploadReq::maxLogLines), optional(8, &QelCmdLogUploadReq::attachInfo),
        optional(9, &QelCmdLogUploadReq::batchId), optional(10, &QelCmdLogUploadReq::filePath));
  }
};

}  // namespace NEWZMF_LOG

/// One piece of uploaded log data.
namespace NEWZMF_LOG {

struct LogInfo {
  int64_t reserved1 = 0;
  int64_t reserved2 = 0;
  int8_t reserved3 = 0;
  int32_t reserved4 = 0;
  int32_t reserved5 = 0;
  std::string data;
  qelkel::Bytes reserved7;
  /// Of the data before this piece.
  int32_t offset = 0;

  static constexpr auto fields() {
    using qelkel::optional;
    return base::fieldList(optional(1, &LogInfo::reserved1), optional(2, &LogInfo::reserved2),
                           optional(3, &LogInfo::reserved3), optional(4, &LogInfo::reserved4),
                           optional(5, &LogInfo::reserved5), optional(6, &LogInfo::data),
                           optional(7, &LogInfo::reserved7), optional(8, &LogInfo::offset));
  }
};

struct QelCmdReportLog {
  std::string puv;
  int8_t platform = 0;
  int16_t reserved2 = 0;
  int32_t dataLen = 0;
  std::vector<LogInfo> logInfos;
  qelkel::Bytes extData;
  std::string suid;
  /// "1-3 " and the person's own title: this piece and how many there are.
  std::string title;
  std::string feedbackContent;
  std::string logCategory;
  std::string attachInfo;
  uint32_t batchId = 0;
  int32_t totalSize = 0;

  static constexpr auto fields() {
    using qelkel::optional;
    return base::fieldList(
        optional(0, &QelCmdReportLog::puv), optional(1, &QelCmdReportLog::platform),
        optional(2, &QelCmdReportLog::reserved2), optional(3, &QelCmdReportLog::dataLen),
        optional(4, &QelCmdReportLog::logInfos), optional(5, &QelCmdReportLog::extData),
        optional(6, &QelCmdReportLog::suid), optional(7, &QelCmdReportLog::title),
        optional(8, &QelCmdReportLog::feedbackContent), optional(9, &QelCmdReportLog::logCategory),
        optional(10, &QelCmdReportLog::attachInfo), optional(11, &QelCmdReportLog::batchId),
        optional(12, &QelCmdReportLog::totalSize));
  }
};

}  // namespace NEWZMF_LOG

/// The configuration that the server sends with heartbeats.
namespace NEWZMF_PROTOCAL {

struct mobile_get_config_req {
  static constexpr std::string_view kTypeName = "ZMF_PROTOCAL.mobile_get_config_req";

  int32_t appId = 0;
  int32_t kind = 2;
  std::string cookie;

  static constexpr auto fields() {
    using qelkel::optional;
    return base::fieldList(optional(0, &mobile_get_config_req::appId),
                           optional(1, &mobile_get_config_req::kind),
                           optional(2, &mobile_get_config_req::cookie));
  }
};

struct mobile_get_config_rsp {
  static constexpr std::string_view kTypeName = "ZMF_PROTOCAL.mobile_get_config_rsp";

  /// Section name to an attribute envelope of texts.
  std::map<std::string, qelkel::Bytes> config;
  std::string cookie;
  int32_t reserved = 0;

  static constexpr auto fields() {
    using qelkel::optional;
    return base::fieldList(optional(0, &mobile_get_config_rsp::config),
                           optional(1, &mobile_get_config_rsp::cookie),
                           optional(2, &mobile_get_config_rsp::reserved));
  }
};

}  // namespace NEWZMF_PROTOCAL
