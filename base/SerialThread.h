#pragma once

#include <thread>

#include "base/Executor.h"

namespace base {

/// A serial executor of the real world: one thread of its own.
class SerialThread final : public Executor {
 public:
  explicit SerialThread(std::string name);
  ~SerialThread() override;

  void post(Block block) override;
  Delayed postAfter(Millis delay, Block block) override;
  bool cancel(const Delayed& delayed) override;
  void stop() override;
  const std::string& name() const override { return name_; }

 private:
  struct State;
  static void loop(const std::shared_ptr<State>& state);

  const std::string name_;
  const std::shared_ptr<State> state_;
  std::thread thread_;
};

}  // namespace base
