#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "sdk/transfer/upload/xpRESTfulDelegate.h"

namespace journey {

/// Gives the upload engine files by their path, and keeps how its tasks ended. Any thread.
class DiskFiles final : public xpRESTfulDelegate {
 public:
  std::unique_ptr<xpRESTfulFile> createFile(const std::string& path) override;
  void uploadFinish(const std::string& taskID, int32_t code, const std::string& text) override;
  void uploadCancelled(const std::string& taskID) override;
  void uploadProgress(const std::string&, int64_t, int64_t, int64_t, int64_t) override {}
  void traceLogEx(const LogLine&) override {}
  int getAPN() override { return 4; }

  /// Waits for the end of a task; 0 for success.
  int32_t waitFor(const std::string& taskID);

 private:
  std::mutex mutex_;
  std::map<std::string, int32_t> ended_;
};

}  // namespace journey
