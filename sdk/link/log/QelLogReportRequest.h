#pragma once

#include <memory>
#include <string>

#include "sdk/link/config/LogUploadInfo.h"
#include "sdk/link/log/UploadSource.h"
#include "sdk/link/request/QelRequest.h"
#include "sdk/runtime/CXPHttpClient.h"

class CXPTaskIO;

/// Hears how an upload ended, once. On the SDK task.
class QelLogReportCallback : public QelRequestCallback {
 public:
  virtual void didUploadSuccess(const LogUploadInfo& job) = 0;
  virtual void didUploadFail(const LogUploadInfo& job, const QelErrorInfos& error) = 0;
  virtual void didUploadTimeout(const LogUploadInfo& job) = 0;
};

/// One upload: the logs of a time, a file or a folder, in pieces that are posted to the log server
/// one after the other, each once the server has the one before. It needs no session. On the SDK
/// task; what takes long (reading, packing) is done on the "report" task.
class QelLogReportRequest final : public QelRequest, private IHttpClientSink {
 public:
  QelLogReportRequest(int64_t seqNo, LogUploadInfo job, QelContext* context);
  ~QelLogReportRequest() override;

  void start();

  /// A path that begins with a dot lies below the app's home.
  static std::filesystem::path resolve(const std::string& path, const QelContext& context);

 private:
  void buildBusiData() override;
  std::string reportName() const override;
  void dispatchSuccess() override;
  void dispatchError() override;
  void dispatchTimeout() override;

  void gatherLogs();
  void gatherPath();
  void begin(std::shared_ptr<qel::UploadSource> source);
  void sendNext();
  void sendPiece(std::string piece);
  void post(const QelDataPtr& packet);
  void OnDownloadComplete(IHttpClient& client, HttpResult result) override;

  std::shared_ptr<QelLogReportRequest> self();
  /// Runs the work on the report task, then hands its result to the SDK task, unless this has
  /// ended.
  template <class Work, class Then>
  void onWorker(Work work, Then then);

  const LogUploadInfo job_;
  const uint32_t batchId_;
  std::shared_ptr<CXPTaskIO> worker_;
  CXPHttpClient client_;
  std::shared_ptr<qel::UploadSource> source_;
  std::string piece_;
  int64_t sent_ = 0;
  int piecesSent_ = 0;
};
