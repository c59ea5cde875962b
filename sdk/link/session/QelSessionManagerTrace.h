#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "sdk/link/config/IPInfoModel.h"
#include "sdk/link/core/QelReports.h"
#include "sdk/link/session/CdnImageProbe.h"

class QelContext;
class QelSession;

/// How the races for a session end, for the statistics: one report for each race. Belongs to the
/// session manager.
class QelSessionManagerTrace {
 public:
  explicit QelSessionManagerTrace(QelContext* context) : context_(context) {}

  void sessionRun();
  /// The race has made this session.
  void logSetting(QelSession& session);
  void logSessionSuccess(QelSession& session);
  void logSessionError(QelSession& session, const std::string& message);
  /// The winner, or null. `cdnTestOk` goes into the report of a lost race.
  void sessionRunFinish(const QelSession* session, bool cdnTestOk);
  /// The network is another one.
  void resetAPNFirstReport();

  /// Races lost in a row while there was a network.
  int consecutiveFailCount() const { return consecutiveFailCount_; }

 private:
  void finishSession(QelSession& session, bool success, const std::string& message);
  void openSessionFail();
  void reportLostRaces(bool hasInternet);
  void reportNotReachable(const QelReport& race);
  void report(const QelReport& event);
  void reportTime(int result, const std::string& ip, uint16_t port);
  int successCode() const;
  int tookMs() const;

  QelContext* const context_;
  IPInfoModel model_;
  std::string sessionLines_;
  int traceCount_ = 0;
  int64_t startMs_ = 0;
  int64_t endMs_ = 0;
  int consecutiveFailCount_ = 0;
  /// Of the last session that failed; 0 after a success.
  int lastErrorCode_ = 0;
  bool succeeded_ = false;
  bool reported_ = false;
  bool timeReportDue_ = true;
  bool firstConnect_ = true;
  struct LostRace {
    QelReport report;
    int errorCode;
  };
  /// They wait for the check that runs.
  std::vector<LostRace> lostRaces_;
  std::shared_ptr<qel::CdnImageProbe> internetCheck_;
};
