#pragma once

#include <memory>

#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/core/QelLogUploads.h"
#include "sdk/link/log/QelLogReportRequest.h"

class QelContext;

/// Decides when a log upload may go: one at a time, some only over Wi-Fi. Those that wait are kept
/// in the settings, also over starts. On the SDK task.
class QelLogReportManager final : public QelLogUploads,
                                  public Observer,
                                  public QelLogReportCallback,
                                  public std::enable_shared_from_this<QelLogReportManager> {
 public:
  explicit QelLogReportManager(QelContext* context) : context_(context) {}

  void init();
  void handleLogUploadReq(const NEWZMF_LOG::QelCmdLogUploadReq& request) override;
  void beginUploadLog(const LogUploadInfo& info) override;
  void notifyReceiveSilentPush() override;

  void notify(const std::string& name, const std::any& payload) override;
  const char* observerName() const override { return "QelLogReportManager"; }

 private:
  void didUploadSuccess(const LogUploadInfo& job) override;
  void didUploadFail(const LogUploadInfo& job, const QelErrorInfos& error) override;
  void didUploadTimeout(const LogUploadInfo& job) override;

  bool mayGo(const LogUploadInfo& info) const;
  void startUploadLog(const LogUploadInfo& info);
  void startPending();
  void ended(const LogUploadInfo& job, int result);
  void tellResult(int result) const;

  QelContext* const context_;
  std::shared_ptr<QelLogReportRequest> running_;
  int64_t lastSilentPush_ = 0;
};
