#pragma once

#include "base/Process.h"

namespace base {

/// This machine: its clocks, its randomness, a thread for each serial executor.
class RealWorld final : public World {
 public:
  const Clock& clock() const override;
  RandomSource& random() override;
  ExecutorPtr makeSerial(std::string name) override;
  ExecutorPtr makeConcurrent(std::string name) override;
  bool wait(const std::function<bool()>& condition, std::optional<Millis> limit) override;
  void wakeWaiters() override;
};

}  // namespace base
