#pragma once

#include <vector>

#include "sdk/link/core/QelReports.h"

/// Keeps what would go to the statistics.
class TestReports final : public QelReports {
 public:
  void reportData(const QelReport& report) override { reports.push_back(report); }
  void reportAllData(const QelReport& report) override { reports.push_back(report); }
  void reportLocalData() override {}

  std::vector<QelReport> reports;
};
