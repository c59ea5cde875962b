#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "base/Clock.h"
#include "base/FieldList.h"
#include "sdk/link/config/Serializable.h"

/// Times, sizes and samples of the link. The server changes them; see ConfigManager for threads.
struct CommonParameter {
  int32_t connectionCount = 1;
  int32_t connectTimeout = 20;      // s
  int32_t sendTimeout = 20;         // s
  int32_t recvTimeout = 20;         // s
  int32_t heartbeatInterval = 900;  // s
  int32_t pingInterval = 270;       // s
  int32_t requestTimeout = 60;      // s
  int32_t maxPacketSize = 5'242'880;
  int32_t maxLogFileSize = 10;  // MB for one day's files together
  int32_t logCacheTime = 7;     // days
  int32_t accReportCount = 50;
  int32_t accReportSamples = 100;
  int32_t accReportInterval = 600;  // s
  int32_t accErrorReportSamples = 1;
  int32_t dnsTimeout = 20;        // s
  int32_t heartbeatTimeout = 60;  // s
  int32_t handshakeTimeout = 30;  // s
  int32_t timeoutRetryThreshold = 0;
  int32_t updateLastIpInterval = 168;     // h between races that look for a better latest address
  int32_t noneTcpLastInterval = 6;        // h, the same while no latest TCP address is known
  int32_t reportSessoinFailSample = 100;  // one in so many
  int32_t testSpeedConnTimeout = 20;      // s
  int32_t testSpeedReqTimeout = 30;       // s
  int32_t lastGetTestIPTime = 0;          // s since 1970; 0 is never
  int32_t lastGetTestIpResult = 0;        // 0 when that fetch gave a usable list
  int32_t openSessionTimeCost = 30;       // s
  int32_t socketMaxSeg1 = 1424;
  int32_t socketMaxSeg2 = 1200;
  int32_t socketMaxSeg3 = 700;
  std::string reportLogServer;
  bool wifiAuthDetectSwitch = true;
  std::string wifiAuthURL;
  int32_t testModeRequestInterval = 60;   // s
  int32_t testModeLastTime = 0;           // s since 1970
  int32_t resetBackgroundInterval = 960;  // s
  std::map<std::string, int32_t> lastIpTimes;
  int32_t overloadInterval = 180;   // s
  int32_t failTolerantMaxTime = 3;  // min
  std::vector<std::string> urlWhiteList;
  std::vector<std::string> urlBlackList;

  /// True and the time of the key's last check, in seconds since 1970. A key that is new gets the
  /// present time and gives false; then save the configuration.
  bool lastIpTime(const std::string& key, int32_t& time);

  /// A setting that stands for a span of time. The server may send a 0, which would end every
  /// connection and with it any later correction: then the default holds.
  int32_t orDefault(int32_t CommonParameter::*span) const;
  base::Millis seconds(int32_t CommonParameter::*span) const {
    return std::chrono::seconds(orDefault(span));
  }

  static constexpr auto fields() {
    using P = CommonParameter;
    return base::fieldList(
        xml::Field{"connectionCount", &P::connectionCount},
        xml::Field{"connectTimeout", &P::connectTimeout},
        xml::Field{"sendTimeout", &P::sendTimeout}, xml::Field{"recvTimeout", &P::recvTimeout},
        xml::Field{"heartbeatInterval", &P::heartbeatInterval},
        xml::Field{"pingInterval", &P::pingInterval},
        xml::Field{"requestTimeout", &P::requestTimeout},
        xml::Field{"maxPacketSize", &P::maxPacketSize},
        xml::Field{"maxLogFileSize", &P::maxLogFileSize},
        xml::Field{"logCacheTime", &P::logCacheTime},
        xml::Field{"accReportCount", &P::accReportCount},
        xml::Field{"accReportSamples", &P::accReportSamples},
        xml::Field{"accReportInterval", &P::accReportInterval},
        xml::Field{"accErrorReportSamples", &P::accErrorReportSamples},
        xml::Field{"dnsTimeout", &P::dnsTimeout},
        xml::Field{"heartbeatTimeout", &P::heartbeatTimeout},
        xml::Field{"handshakeTimeout", &P::handshakeTimeout},
        xml::Field{"timeoutRetryThreshold", &P::timeoutRetryThreshold},
        xml::Field{"updateLastIpInterval", &P::updateLastIpInterval},
        xml::Field{"noneTcpLastInterval", &P::noneTcpLastInterval},
        xml::Field{"reportSessoinFailSample", &P::reportSessoinFailSample},
        xml::Field{"testSpeedConnTimeout", &P::testSpeedConnTimeout},
        xml::Field{"testSpeedReqTimeout", &P::testSpeedReqTimeout},
        xml::Field{"lastGetTestIPTime", &P::lastGetTestIPTime},
        xml::Field{"lastGetTestIpResult", &P::lastGetTestIpResult},
        xml::Field{"openSessionTimeCost", &P::openSessionTimeCost},
        xml::Field{"socketMaxSeg1", &P::socketMaxSeg1},
        xml::Field{"socketMaxSeg2", &P::socketMaxSeg2},
        xml::Field{"socketMaxSeg3", &P::socketMaxSeg3},
        xml::Field{"reportLogServer", &P::reportLogServer},
        xml::Field{"wifiAuthDetectSwitch", &P::wifiAuthDetectSwitch},
        xml::Field{"wifiAuthURL", &P::wifiAuthURL},
        xml::Field{"testModeRequestInterval", &P::testModeRequestInterval},
        xml::Field{"testModeLastTime", &P::testModeLastTime},
        xml::Field{"lastIpTime", &P::lastIpTimes},
        xml::Field{"resetBackgroundInterval", &P::resetBackgroundInterval},
        xml::Field{"overloadInterval", &P::overloadInterval},
        xml::Field{"failTolerantMaxTime", &P::failTolerantMaxTime},
        xml::Field{"urlWhiteList", &P::urlWhiteList}, xml::Field{"urlBlackList", &P::urlBlackList});
  }
};
