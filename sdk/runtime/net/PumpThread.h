#pragma once

#include <memory>
#include <string>
#include <thread>

#include "base/Executor.h"
#include "sdk/runtime/xpfe.h"

namespace runtime {

/// A serial executor whose thread sleeps in poll(): it runs blocks and serves the descriptors of a
/// pump. Lives until it is stopped, which its task does.
class PumpThread final : public base::Executor {
 public:
  static std::shared_ptr<PumpThread> start(std::string name, std::shared_ptr<xpfe> pump);

  void post(base::Block block) override;
  base::Delayed postAfter(base::Millis delay, base::Block block) override;
  bool cancel(const base::Delayed& delayed) override;
  void stop() override;
  const std::string& name() const override { return name_; }

 private:
  class Loop;
  PumpThread(std::string name, std::shared_ptr<xpfe> pump);

  const std::string name_;
  const std::shared_ptr<Loop> loop_;
  std::thread thread_;
};

}  // namespace runtime
