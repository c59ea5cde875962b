#pragma once

#include <memory>

#include "sdk/crash/wire/Packages.h"

/// What the server's strategy says of hangs, and how much was reported today. On tolm::queue().
class TolmBlockMonitorConfigManager {
 public:
  enum class Network { unknown = -1, wifi = 0, mobile = 1 };

  static const std::shared_ptr<TolmBlockMonitorConfigManager>& sharedManager();
  static Network currentNetwork();

  /// The keys "B1" to "B10".
  void updateStrategy(const tolm::TextMap& values);
  bool isMonitorEnable() const { return monitorEnable_; }
  bool isReporterEnable() const { return reporterEnable_; }
  int64_t blockTimeoutMs() const { return blockTimeout_; }

  /// The bytes that the next report may have; 0 when the day's share is used up.
  int64_t isLimitToReport() const;
  void updateTodayConfig(int64_t bytesSent, Network network);

 private:
  bool monitorEnable_ = false;
  bool reporterEnable_ = false;
  int64_t blockTimeout_ = 3000;
  /// Reports a day and kilobytes a report, under the strategy's keys.
  std::map<std::string, int64_t> limits_;
};
