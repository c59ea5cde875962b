#pragma once

#include <cstdint>
#include <string>

#include "sdk/link/core/QelTraceString.h"

/// What happened to one request and when, in milliseconds since 1970.
class QelRequestTrace : public QelTraceString {
 public:
  int64_t createTime = 0;
  int64_t sendStartTime = 0;
  int64_t sendDoneTime = 0;
  int64_t recvTime = 0;
  int64_t finishTime = 0;
  int64_t executeTime = 0;
  /// Bytes of the frames.
  uint32_t reqSize = 0;
  uint32_t rspSize = 0;
  std::string serverIp;
  uint16_t serverPort = 0;

  /// Spans in milliseconds; 0 while their end has not come.
  int64_t sendCost() const { return span(sendStartTime, sendDoneTime); }
  int64_t recvCost() const { return span(sendDoneTime, recvTime); }
  int64_t queueTime() const { return span(createTime, sendStartTime); }
  int64_t networkTime() const { return span(sendStartTime, recvTime); }

  /// Local "hour:minute:second.millisecond"; empty for 0.
  static std::string getTimeStr(int64_t ms);

 private:
  static int64_t span(int64_t from, int64_t to) { return from && to ? to - from : 0; }
};
