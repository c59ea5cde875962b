#pragma once

#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "base/Executor.h"
#include "sdk/runtime/xpfe.h"

namespace runtime {

/// Serves a pump from an ordinary executor: asks what is ready whenever something may have changed.
class SimulatedPump : public std::enable_shared_from_this<SimulatedPump> {
 public:
  /// Everything that can happen on the descriptor now.
  using Ready = std::function<int(int64_t descriptor)>;

  SimulatedPump(std::weak_ptr<xpfe> pump, std::weak_ptr<base::Executor> executor, Ready ready)
      : pump_(std::move(pump)), executor_(std::move(executor)), ready_(std::move(ready)) {}

  /// The pump keeps its driver alive from now on.
  void start();
  /// Looks at the descriptors soon.
  void wake();

 private:
  void round();
  void collectReady(const xpfe& pump);
  void wakeAtDeadline(const xpfe& pump);

  const std::weak_ptr<xpfe> pump_;
  const std::weak_ptr<base::Executor> executor_;
  const Ready ready_;
  bool posted_ = false;
  base::Delayed deadline_;
  std::vector<xpfe::Event> events_;
};

}  // namespace runtime
