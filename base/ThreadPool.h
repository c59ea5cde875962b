#pragma once

#include "base/Executor.h"

namespace base {

/// The global executor of the real world: blocks run side by side, each on a thread of its own
/// while it runs, so that blocks which sleep or wait never hold up others. Idle threads end by
/// themselves.
class ThreadPool final : public Executor {
 public:
  explicit ThreadPool(std::string name);
  ~ThreadPool() override;

  void post(Block block) override;
  Delayed postAfter(Millis delay, Block block) override;
  bool cancel(const Delayed& delayed) override;
  void stop() override;
  const std::string& name() const override { return name_; }

 private:
  struct State;
  static void work(const std::shared_ptr<State>& state);

  const std::string name_;
  const std::shared_ptr<State> state_;
  const ExecutorPtr timer_;
};

}  // namespace base
