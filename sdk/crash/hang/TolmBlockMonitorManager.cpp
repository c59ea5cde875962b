#include "sdk/crash/hang/TolmBlockMonitorManager.h"

#include "sdk/crash/TolmQueue.h"
#include "sdk/crash/hang/TolmBlockMonitorConfigManager.h"
#include "sdk/crash/hang/TolmBlockReportManager.h"

namespace {

constexpr int64_t kCheckMs = 500;

}  // namespace

const std::shared_ptr<TolmBlockMonitorManager>& TolmBlockMonitorManager::sharedManager() {
  return base::shared<TolmBlockMonitorManager>();
}

void TolmBlockMonitorManager::start() {
  stop();
  if (!TolmBlockMonitorConfigManager::sharedManager()->isMonitorEnable()) return;
  TolmBlockReportManager::sharedManager()->upload();
  checkRunLoopTimeout();
}

void TolmBlockMonitorManager::stop() {
  if (nextCheck_) tolm::queue().cancel(std::exchange(nextCheck_, {}));
}

void TolmBlockMonitorManager::checkRunLoopTimeout() {
  if (!isAsking_.exchange(true)) {
    unansweredMs_ = 0;
    isReported_ = false;
    platform::Queue::main().async([] { sharedManager()->isAsking_ = false; });
  } else {
    unansweredMs_ += kCheckMs;
    const bool hangs =
        unansweredMs_ >= TolmBlockMonitorConfigManager::sharedManager()->blockTimeoutMs();
    if (hangs && !std::exchange(isReported_, true)) TolmBlockReportManager::sharedManager()->dump();
  }
  nextCheck_ =
      tolm::queue().after(kCheckMs / 1000.0, [] { sharedManager()->checkRunLoopTimeout(); });
}
