#pragma once

namespace NEWZMF_LOG {
struct QelCmdLogUploadReq;
}
struct LogUploadInfo;

/// Uploads of the log files; the log-report manager implements it. On the SDK task.
class QelLogUploads {
 public:
  virtual ~QelLogUploads() = default;

  /// The server asks for them.
  virtual void handleLogUploadReq(const NEWZMF_LOG::QelCmdLogUploadReq& request) = 0;
  /// The application asks for them.
  virtual void beginUploadLog(const LogUploadInfo& info) = 0;
  virtual void notifyReceiveSilentPush() = 0;
};
