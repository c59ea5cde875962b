#pragma once

#include <cstdint>
#include <string>

/// Facts about the machine and the process, and times as the reports write them, in the phone's
/// time zone. Sizes are -1 when the system doesn't tell. Any thread.
class TolmDeviceUtil {
 public:
  static std::string generateUUID();
  static std::string getCPUArchName();
  static std::string getProcessName();
  static std::string getParentProcessName();

  static double getFreeSpace();
  static double getTotalSpace();
  /// Of the disk that holds the app's files.
  static double getFreeSDCard();
  static double getFreeMemory();
  /// In percent, since the previous call.
  static double getCpuUsage();

  static int64_t getTimeOfTodayStart();
  /// "2017-05-01"
  static std::string getDayTimeStr();
  /// "2017-05-01-12-30-00"
  static std::string getFullTimeFileStrBy(int64_t ms);
  /// "2017-05-01 12:30:00.000 +0800"
  static std::string getFullTimeMsStr(int64_t ms);
};
