#pragma once

#include <cstdint>
#include <string>

struct QelCommonStatisticsReportModel;

/// One event for the statistics. Sizes in bytes, times in milliseconds.
struct QelReport {
  std::string cmd;
  int32_t ret = 0;
  int64_t uin = 0;
  int32_t tmcost = 0;
  int32_t reqsize = 0;
  int32_t rspsize = 0;
  std::string sdkversion = "3.0.9";
  std::string seq;
  std::string serverip;
  uint16_t port = 0;
  std::string detail;
  int32_t dtype = 0;
  std::string odetails;
  int64_t wid = 0;
  std::string uid;
  int32_t sdkcode = 0;
  int32_t qelcode = 0;
  int32_t bizcode = 0;
  std::string busiserverip;
};

/// Takes events for the statistics; the statistics managers implement it. Any thread.
class QelReports {
 public:
  virtual ~QelReports() = default;

  /// Takes a sample of them.
  virtual void reportData(const QelReport& report) = 0;
  virtual void reportAllData(const QelReport& report) = 0;
  /// On the SDK task: the application's number and whether it is a test, for all events. The texts
  /// stay those of the application's own description.
  virtual void setCommonReportInfo(const QelCommonStatisticsReportModel& /*info*/) {}
  /// Sends what has been collected, when enough is there.
  virtual void reportLocalData() = 0;
};
