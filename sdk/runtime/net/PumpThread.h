#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "base/BlockQueue.h"
#include "base/Executor.h"
#include "sdk/runtime/xpfe.h"

struct pollfd;

namespace runtime {

/// A serial executor whose thread sleeps in poll(): it runs blocks and serves the descriptors of a
/// pump. Lives until it is stopped, which its task does.
class PumpThread final : public base::Executor {
 public:
  static std::shared_ptr<PumpThread> start(std::string name, std::shared_ptr<xpfe> pump);
  ~PumpThread() override;

  void post(base::Block block) override;
  base::Delayed postAfter(base::Millis delay, base::Block block) override;
  bool cancel(const base::Delayed& delayed) override;
  void stop() override;
  const std::string& name() const override { return name_; }

 private:
  PumpThread(std::string name, std::shared_ptr<xpfe> pump);

  void run();
  bool isStopping();
  bool runReady();
  void serveDescriptors();
  int fallAsleep();
  void wakeIfAsleep();

  const std::string name_;
  const std::shared_ptr<xpfe> pump_;
  const int wake_;  // readable when the thread has to look at its blocks
  std::thread thread_;

  std::mutex mutex_;
  base::BlockQueue blocks_;
  bool asleep_ = false;
  bool stopping_ = false;

  // The thread's own, kept to save allocations.
  std::vector<xpfe::Event> events_;
  std::vector<pollfd> polled_;
};

}  // namespace runtime
