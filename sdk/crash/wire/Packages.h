#pragma once

#include <map>
#include <optional>
#include <vector>

#include "base/FieldList.h"
#include "sdk/tagged/Packing.h"

/// What the crash reporter and its server exchange, in the tagged format. The field names, slips
/// included, are the server's.
namespace tolm {

using qelkel::Bytes;
using qelkel::optional;
using qelkel::required;
using TextMap = std::map<std::string, std::string>;

enum Command : int32_t {
  kStrategyQuery = 510,
  kUserInfo = 520,
  kExceptions = 530,
  kStrategyQueryWithUserInfo = 540,
};

inline const std::string kTypeCrash = "100";
inline const std::string kTypeHang = "103";
inline const std::string kTypeEngineCrash = "104";
inline const std::string kTypeMergedCrash = "200";
inline const std::string kTypeMergedEngineCrash = "204";

/// A loaded image.
struct AppInfo {
  std::string processName;
  std::string cpuArchVersion;
  std::string processUUID;
  std::string processBaseAddr;
  std::string version;
  /// "A39" the end address, "A40" the path.
  TextMap values;

  static constexpr auto fields() {
    using S = AppInfo;
    return base::fieldList(optional(0, &S::processName), optional(1, &S::cpuArchVersion),
                           optional(2, &S::processUUID), optional(3, &S::processBaseAddr),
                           optional(4, &S::version), optional(5, &S::values));
  }
};

struct AppSession {
  std::string sessionId;
  std::vector<std::string> events;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &AppSession::sessionId), optional(1, &AppSession::events));
  }
};

struct Attachment {
  static constexpr int8_t kText = 11;

  int8_t type = 0;
  std::string fileName;
  Bytes data;

  static constexpr auto fields() {
    using S = Attachment;
    return base::fieldList(optional(0, &S::type), optional(1, &S::fileName), optional(2, &S::data));
  }
};

struct ExceptionUpload {
  std::string crashType;
  int64_t cashTime = 0;
  std::string exceptionType;
  std::string causedBy;
  std::string excepitonAddress;
  std::string threadName;
  std::string callStack;
  TextMap allStacks;
  std::string expUid;
  AppSession sessionInfo;
  /// Occurrences merged into this report; 0 when it stands for one.
  int32_t dcount = 0;
  std::string userId;
  std::string deviceId;
  AppInfo appInfo;
  std::vector<AppInfo> appInfoList;
  std::vector<AppInfo> unusedImages;
  std::vector<Attachment> attachmentList;
  TextMap valueMap;
  TextMap userMap;

  static constexpr auto fields() {
    using S = ExceptionUpload;
    return base::fieldList(
        required(0, &S::crashType), required(1, &S::cashTime), optional(2, &S::exceptionType),
        optional(3, &S::causedBy), optional(4, &S::excepitonAddress), optional(5, &S::threadName),
        optional(6, &S::callStack), optional(7, &S::allStacks), required(8, &S::expUid),
        optional(9, &S::sessionInfo), optional(10, &S::dcount), optional(11, &S::userId),
        optional(12, &S::deviceId), optional(13, &S::appInfo), optional(14, &S::appInfoList),
        optional(15, &S::unusedImages), optional(16, &S::attachmentList),
        optional(17, &S::valueMap), optional(18, &S::userMap));
  }
};

struct ExceptionUploadPackage {
  std::vector<ExceptionUpload> list;

  static constexpr auto fields() {
    return base::fieldList(required(0, &ExceptionUploadPackage::list));
  }
};

/// One use of the app.
struct SummaryInfo {
  enum StartType : int8_t { kAppStart = 1, kDaily = 3, kUserChange = 4 };

  int64_t startTime = 0;
  int8_t startType = 0;
  std::string userid;
  std::string proc;
  std::string sessionId;

  bool operator==(const SummaryInfo&) const = default;
  static constexpr auto fields() {
    using S = SummaryInfo;
    return base::fieldList(required(0, &S::startTime), required(1, &S::startType),
                           optional(2, &S::userid), optional(3, &S::proc),
                           optional(4, &S::sessionId));
  }
};

struct UserInfoPackage {
  /// 1 for the first of a run, then 2.
  int8_t type = 0;
  std::string proceName;
  std::string deviceId;
  std::vector<SummaryInfo> summaryInfos;
  TextMap valueMap;

  static constexpr auto fields() {
    using S = UserInfoPackage;
    return base::fieldList(required(0, &S::type), optional(1, &S::proceName),
                           optional(2, &S::deviceId), optional(3, &S::summaryInfos),
                           optional(4, &S::valueMap));
  }
};

/// Several packages at once, each under its command.
struct MixPackage {
  std::map<int32_t, Bytes> mixMap;

  template <qelkel::Struct Package>
  void add(Command command, const Package& package) {
    mixMap[command] = qelkel::pack(package);
  }
  /// nullopt when it is missing or damaged.
  template <qelkel::Struct Package>
  std::optional<Package> find(Command command) const {
    const auto packed = mixMap.find(command);
    return packed == mixMap.end() ? std::nullopt : qelkel::unpack<Package>(packed->second);
  }
  static constexpr auto fields() { return base::fieldList(required(0, &MixPackage::mixMap)); }
};

/// What the server allows, and where reports go.
struct Strategy {
  bool enable = false;
  bool userInfoEnable = false;
  bool queryEnable = false;
  std::string url;
  std::string expUrl;
  std::string encKey;
  std::string encPubKey;
  TextMap valueMap;

  bool operator==(const Strategy&) const = default;
  static constexpr auto fields() {
    using S = Strategy;
    return base::fieldList(required(0, &S::enable), required(1, &S::userInfoEnable),
                           required(2, &S::queryEnable), optional(3, &S::url),
                           optional(4, &S::expUrl), optional(5, &S::encKey),
                           optional(6, &S::encPubKey), optional(7, &S::valueMap));
  }
};

struct RequestPkg {
  static constexpr std::string_view kTypeName = "tolm.RequestPkg";

  int32_t platformId = 2;
  std::string productId;
  std::string bundleId;
  std::string productVersion;
  std::string channel;
  std::string sdkVersion = "2.1.7";
  int32_t cmd = 0;
  Bytes sBuffer;
  std::string model;
  std::string hardwareOs;
  TextMap reserved;
  std::string sessionId;

  static constexpr auto fields() {
    using S = RequestPkg;
    return base::fieldList(
        required(0, &S::platformId), required(1, &S::productId), optional(2, &S::bundleId),
        optional(3, &S::productVersion), optional(4, &S::channel), optional(5, &S::sdkVersion),
        required(6, &S::cmd), optional(7, &S::sBuffer), optional(8, &S::model),
        optional(9, &S::hardwareOs), optional(10, &S::reserved), optional(11, &S::sessionId));
  }
};

struct ResponsePkg {
  static constexpr std::string_view kTypeName = "tolm.ResponsePkg";

  /// 0 is success.
  int8_t result = 0;
  int32_t cmd = 0;
  Bytes sBuffer;
  std::string gateWayIp;
  int64_t serverTime = 0;

  static constexpr auto fields() {
    using S = ResponsePkg;
    return base::fieldList(required(0, &S::result), required(1, &S::cmd), optional(2, &S::sBuffer),
                           optional(3, &S::gateWayIp), optional(4, &S::serverTime));
  }
};

/// Empty when missing.
inline std::string valueOf(const TextMap& map, const std::string& key) {
  const auto found = map.find(key);
  return found == map.end() ? std::string() : found->second;
}

}  // namespace tolm
