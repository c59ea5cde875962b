#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "sdk/link/core/QelReports.h"
#include "sdk/link/log/ReportBody.h"
#include "sdk/link/log/ReportCache.h"
#include "sdk/runtime/CXPHttpClient.h"

class CXPTaskIO;
class QelContext;

/// Collects events into batches and posts them to the statistics service, one after the other. What
/// cannot be delivered waits in a file for the next start. Events may come from any thread; the
/// work is done on the SDK task, the file's on the "report" task.
class QelStatisticsReportManager final
    : public QelReports,
      public std::enable_shared_from_this<QelStatisticsReportManager> {
 public:
  /// `appId` 0 takes that of the application.
  QelStatisticsReportManager(QelContext* context, std::string cacheFileName, int32_t appId);
  ~QelStatisticsReportManager() override;

  /// Sends what earlier starts left.
  void init();
  void reportData(const QelReport& report) override;
  void reportAllData(const QelReport& report) override;
  void setCommonReportInfo(const QelCommonStatisticsReportModel& info) override { common_ = info; }
  void reportLocalData() override;

 private:
  class Post;

  void record(const QelReport& report, uint32_t frequency);
  void run(std::function<void()> step);
  void cutBatch();
  bool isReadyForReport() const;
  QelCommonStatisticsReportModel commonInfo() const;

  void sendNext(const std::string& host);
  void sent(HttpResult result);
  void sendOldest();
  void cachedSent(HttpResult result);
  std::string host() const;

  QelContext* const context_;
  const std::string cacheFileName_;
  const int32_t appId_;
  std::optional<QelCommonStatisticsReportModel> common_;
  int64_t lastReportMs_;
  std::vector<QelStatisticsReportModel> pending_;

  /// The first one is being sent.
  std::deque<std::string> sending_;
  bool retriesAtBackup_ = false;
  std::shared_ptr<Post> fresh_;

  std::shared_ptr<CXPTaskIO> reportTask_;
  std::shared_ptr<qel::ReportCache> cache_;  // the report task's
  std::shared_ptr<Post> cached_;
  std::string cachedInFlight_;
};
