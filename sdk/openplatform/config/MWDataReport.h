#pragma once

#include <QString>
#include <optional>

/// The SDK's usage reports, which the server can switch off. Each is sent once, and nobody waits
/// for the answer. Main thread.
class MWDataReport {
 public:
  struct Share {
    int type;
    int actType;
    int reportType;
    int callSource;
  };

  static void reportData(const QString& action, const QString& appId,
                         std::optional<double> seconds = {});
  static void cgiLoginReport(int result);
  static void cgiShareReport(const Share& share);
  static void cgiStatisticReport(int result, int reportType);
  static void reportCheck(const QString& command, int result, int code, const QString& detail = {});
};
