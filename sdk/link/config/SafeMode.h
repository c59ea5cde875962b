#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "base/FieldList.h"
#include "sdk/link/config/Serializable.h"

/// What an application remembers of starts that went wrong. The link keeps it and does not read it.
struct QelDataSafeModeState {
  int32_t crashCnt = 0;
  int32_t loginFailCnt = 0;
  bool forceSafeMode = false;
  bool disableActiveFeeds = false;
  bool disablePics = false;
  bool disableWatermarkCamera = false;
  bool disableMicroVideo = false;
  int32_t recoverType = 0;
  std::vector<int32_t> recoverItems;
  bool disableLoadingImage = false;
  bool disableCocos2d = false;
  std::map<std::string, std::vector<std::string>> filterFeedKey;
  bool isInSafeMode = false;

  static constexpr auto fields() {
    using S = QelDataSafeModeState;
    return base::fieldList(
        xml::Field{"crashCnt", &S::crashCnt}, xml::Field{"loginFailCnt", &S::loginFailCnt},
        xml::Field{"forceSafeMode", &S::forceSafeMode},
        xml::Field{"disableActiveFeeds", &S::disableActiveFeeds},
        xml::Field{"disablePics", &S::disablePics},
        xml::Field{"disableWatermarkCamera", &S::disableWatermarkCamera},
        xml::Field{"disableMicroVideo", &S::disableMicroVideo},
        xml::Field{"recoverType", &S::recoverType},
        xml::Field{"disableLoadingImage", &S::disableLoadingImage},
        xml::Field{"disableCocos2d", &S::disableCocos2d},
        xml::Field{"isInSafeMode", &S::isInSafeMode}, xml::Field{"recoverItems", &S::recoverItems},
        xml::Field{"filterFeedKey", &S::filterFeedKey});
  }
};

/// The server's settings for such starts.
struct QelDataSafeModeCfg {
  int32_t startDuration = 15;
  int32_t crashMax = 2;
  int32_t loginFailMax = 3;
  std::string downloadURL;
  std::vector<int32_t> crashClearItems;
  std::vector<int32_t> loginFailClearItems = {2};
  std::vector<int32_t> repairItems;

  void afterRead() {
    if (startDuration < 1) startDuration = 15;
    if (crashMax < 1) crashMax = 2;
    if (loginFailMax < 1) loginFailMax = 3;
    if (crashClearItems.empty()) crashClearItems = {1, 5};
    if (loginFailClearItems.empty()) loginFailClearItems = {2};
  }

  static constexpr auto fields() {
    using C = QelDataSafeModeCfg;
    return base::fieldList(
        xml::Field{"startDuration", &C::startDuration}, xml::Field{"crashMax", &C::crashMax},
        xml::Field{"loginFailMax", &C::loginFailMax}, xml::Field{"downloadURL", &C::downloadURL},
        xml::Field{"crashClearItems", &C::crashClearItems},
        xml::Field{"loginFailClearItems", &C::loginFailClearItems},
        xml::Field{"repairItems", &C::repairItems});
  }
};
