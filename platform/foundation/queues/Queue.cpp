#include "platform/foundation/queues/Queue.h"

#include <cmath>

namespace platform {

Queue::Queue(const QString& name) : executor_(base::makeExecutor(name.toStdString())) {}

Queue Queue::main() {
  return Queue(base::mainExecutor());
}
Queue Queue::global() {
  return Queue(base::globalExecutor());
}

Queue Queue::current() {
  base::ExecutorPtr executor = base::Executor::current();
  return executor ? Queue(std::move(executor)) : global();
}

void Queue::runHereOrAsync(Block block) const {
  if (isCurrent()) return block();
  async(std::move(block));
}

base::Delayed Queue::after(double seconds, Block block) const {
  const auto delay = base::Millis(std::llround(std::max(seconds, 0.0) * 1000));
  return executor_->postAfter(delay, std::move(block));
}

}  // namespace platform
