#pragma once

#include <QHash>
#include <QJsonArray>
#include <QJsonObject>
#include <deque>
#include <memory>

#include "platform/foundation/queues/Queue.h"
#include "platform/net/HttpClient.h"

/// One record for the report collector, with the rules of its kind.
struct TZCommDataReportModel {
  /// Records of one name travel together.
  QString reportName;
  QJsonObject reportData;
  QString reportUrl;
  /// Where a batch goes, once, when the first address fails.
  QString reportBackUrl;
  int64_t reportBatchCnt = 1;
  /// One in so many is kept, and every one with an error code.
  int32_t reportSample = 1;
  int64_t errcode = 0;
};

/// Collects records by kind and posts each full batch as one JSON document, three at a time. A
/// batch that cannot be delivered is dropped in silence. Any thread; works on its own queue.
class TZCommDataReportManager : public std::enable_shared_from_this<TZCommDataReportManager> {
 public:
  static const std::shared_ptr<TZCommDataReportManager>& sharedInstance();

  void startReportData(const TZCommDataReportModel& record);

 private:
  struct Post {
    platform::HttpRequest request;
    QString backUrl;
    int timeouts = 0;
  };

  void collect(const TZCommDataReportModel& record);
  void enqueue(Post post);
  void sendWaiting();
  void ended(Post post, int status, const platform::Error& error);

  const platform::Queue queue_{"quality reports"};
  QHash<QString, QJsonArray> batches_;
  std::deque<Post> waiting_;
  int running_ = 0;
};
