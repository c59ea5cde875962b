#pragma once

#include <cstdint>
#include <optional>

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
  /// Bytes of the log file that is being written; nullopt without one. Any thread.
  virtual std::optional<int64_t> currentLogSize() const { return std::nullopt; }
};
