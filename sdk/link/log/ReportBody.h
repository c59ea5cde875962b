#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "sdk/link/config/AppInfo.h"
#include "sdk/link/core/QelReports.h"

/// An event with what was true when it happened.
struct QelStatisticsReportModel : QelReport {
  std::string apn;
  int64_t stime = 0;
  uint32_t frequency = 1;
  bool runsInBackground = false;
  /// The client's address, as the server sees it.
  std::string cipuser;
};

/// What all events of one body share.
struct QelCommonStatisticsReportModel {
  int32_t appid = 0;
  std::string releaseversion;
  std::string puv;
  std::string device;
  std::string deviceinfo;
  std::string build;
  bool test = false;
};

/// The form that the statistics service reads.
std::string reportBody(const QelCommonStatisticsReportModel& common,
                       const std::vector<QelStatisticsReportModel>& records);
