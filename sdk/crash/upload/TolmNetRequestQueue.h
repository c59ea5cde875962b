#pragma once

#include <deque>
#include <functional>

#include "platform/foundation/Error.h"
#include "sdk/crash/CrashSafeMutex.h"
#include "sdk/crash/wire/Packages.h"

/// One exchange with the report server.
struct TolmNetRequest {
  enum class Priority { normal = 1, urgent = 2 };
  /// Without a response the error tells why. Called on a global queue.
  using Completion =
      std::function<void(const std::optional<tolm::ResponsePkg>& response, const platform::Error&)>;

  tolm::RequestPkg package;
  Completion completion;
  Priority priority = Priority::normal;
  bool checkNetStatus = true;
};

/// Sends the crash reporter's requests: one at a time in order, urgent ones at once. Reports go to
/// the strategy's address, else to the deployment's, and only to one that can be trusted. Any
/// thread.
class TolmNetRequestQueue {
 public:
  static const std::shared_ptr<TolmNetRequestQueue>& defaultQueue();

  void addOneRequest(TolmNetRequest request);

 private:
  void start(TolmNetRequest request);
  void requestFinish();

  tolm::CrashSafeMutex mutex_;
  int running_ = 0;
  std::deque<TolmNetRequest> waitingQueue_;
  std::atomic<int32_t> nextRequestId_ = 0;
};
