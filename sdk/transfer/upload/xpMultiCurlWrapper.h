#pragma once

#include <mutex>

#include "base/Executor.h"
#include "sdk/transfer/upload/UploadTransport.h"

/// Posts forms over libcurl: one multi handle, driven by a loop on the lane of the tasks, since a
/// small file takes less time than handing it over to another thread and back. Only that lane
/// touches a request, so each ends exactly once. Any thread.
class xpMultiCurlWrapper final : public UploadTransport {
 public:
  xpMultiCurlWrapper();
  ~xpMultiCurlWrapper() override;

  void MultiFormPostEx(UploadRequest request) override;
  void Stop(const std::string& taskID) override;
  void interrupt() override;
  int postReport(const std::string& url, const std::string& json) override;

 private:
  class Loop;
  const std::shared_ptr<Loop> loop_;
  std::mutex reportMutex_;
  const std::shared_ptr<void> reportClient_;
};
