#pragma once

#include <vector>

#include "base/FieldList.h"
#include "sdk/tagged/DromFields.h"

/// The messages of the splash service, a business command of the long connection. Each travels as
/// one attribute of a UniAttribute. Unsigned 32-bit values travel as 64-bit integers.
namespace NS_MOBILE_AD_BANNER {

using qelkel::optional;

inline constexpr char kCommand[] = "TovraNewService.loadStartScreen";
inline constexpr char kAttribute[] = "loadStartScreen";

/// The running totals of one campaign.
struct FlashScreenRptUnit {
  std::string id;
  int64_t showCount = 0;
  int64_t clickCount = 0;
  int64_t shutCount = 0;
  int64_t unused = 0;

  static constexpr auto fields() {
    using S = FlashScreenRptUnit;
    return base::fieldList(optional(0, &S::id), optional(1, &S::showCount),
                           optional(2, &S::clickCount), optional(3, &S::shutCount),
                           optional(4, &S::unused), optional(5, &S::unused),
                           optional(6, &S::unused));
  }
};

/// The defaults say that the place is unknown.
struct GPS_V2 {
  int32_t latitude = 900'000'000;
  int32_t longitude = 900'000'000;
  int32_t type = 2;
  int32_t altitude = -10'000'000;

  static constexpr auto fields() {
    using S = GPS_V2;
    return base::fieldList(optional(0, &S::latitude), optional(1, &S::longitude),
                           optional(2, &S::type), optional(3, &S::altitude));
  }
};

struct LoadFlashScreenReq {
  static constexpr std::string_view kTypeName = "NS_MOBILE_AD_BANNER.LoadFlashScreenReq";

  std::vector<FlashScreenRptUnit> reports;
  int32_t unused = 0;
  GPS_V2 gps;
  /// Cells and Wi-Fi networks nearby, which the client never tells.
  std::vector<int32_t> nothingNearby;
  int32_t boardId = 0;

  static constexpr auto fields() {
    using S = LoadFlashScreenReq;
    return base::fieldList(
        optional(0, &S::reports), optional(1, &S::unused), optional(2, &S::unused),
        optional(3, &S::unused), optional(4, &S::unused), optional(5, &S::gps),
        optional(6, &S::nothingNearby), optional(7, &S::nothingNearby), optional(8, &S::boardId));
  }
};

/// One campaign; its other tags, up to 24, are skipped.
struct FlashScreenUnit {
  std::string id;
  int64_t showCount = 0;
  int64_t clickCount = 0;
  int64_t startTime = 0;  // seconds since 1970
  int64_t endTime = 0;
  std::string pictureUrl;
  std::string targetUrl;
  int32_t showDurationInMs = 0;

  static constexpr auto fields() {
    using S = FlashScreenUnit;
    return base::fieldList(optional(0, &S::id), optional(1, &S::showCount),
                           optional(2, &S::clickCount), optional(3, &S::startTime),
                           optional(4, &S::endTime), optional(5, &S::pictureUrl),
                           optional(6, &S::targetUrl), optional(16, &S::showDurationInMs));
  }
};

struct LoadFlashScreenRsp {
  static constexpr std::string_view kTypeName = "NS_MOBILE_AD_BANNER.LoadFlashScreenRsp";

  std::vector<FlashScreenUnit> units;

  static constexpr auto fields() {
    return base::fieldList(optional(0, &LoadFlashScreenRsp::units));
  }
};

}  // namespace NS_MOBILE_AD_BANNER
