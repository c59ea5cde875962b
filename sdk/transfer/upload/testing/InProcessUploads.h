#pragma once

#include <vector>

#include "base/Executor.h"
#include "sdk/transfer/upload/UploadTransport.h"
#include "service/content/Content.h"

/// Carries uploads to a service in the same process, for simulations. Under bad conditions
/// connections are refused or lost, answers come late, damaged or not at all; randomness decides.
class InProcessUploads final : public UploadTransport {
 public:
  struct Conditions {
    /// Of a hundred requests so many meet a fault.
    unsigned faults = 0;
    base::Millis slowest{200};
  };

  InProcessUploads(service::Content& content, Conditions conditions);

  void MultiFormPostEx(UploadRequest request) override;
  void Stop(const std::string& taskID) override;
  int postReport(const std::string& url, const std::string& json) override;

  /// Told of every request that sets out.
  std::function<void(const std::string& taskID)> departure;

 private:
  struct Running;
  using RunningPtr = std::shared_ptr<Running>;

  void arrive(const RunningPtr& running);
  void answer(const RunningPtr& running, int32_t code, const std::string& response);
  void later(const RunningPtr& running, std::function<void()> next);

  service::Content& content_;
  const Conditions conditions_;
  const base::ExecutorPtr network_ = base::makeExecutor("network");
  std::vector<RunningPtr> running_;  // on the network's executor
};
