#include "base/Executor.h"

#include <cstdlib>

#include "base/Log.h"
#include "base/Process.h"
#include "base/RunContext.h"
#include "base/Wait.h"

namespace base {

std::shared_ptr<Executor> Executor::current() {
  Executor* const running = RunContext::executor();
  return running ? running->weak_from_this().lock() : nullptr;
}

ExecutorPtr makeExecutor(std::string name) {
  return Process::current().world().makeSerial(std::move(name));
}
ExecutorPtr globalExecutor() {
  return Process::current().global();
}
ExecutorPtr mainExecutor() {
  return Process::current().main();
}

void runAndWait(const ExecutorPtr& executor, const Block& block) {
  if (executor->isCurrent()) return block();
  if (executor == mainExecutor()) {
    logError("base", "a thread waits for the main executor; that can lock the program up");
    std::abort();
  }
  // Raised when the call is over, or dropped unrun.
  struct Done {
    Signal signal;
    ~Done() { signal.raise(); }
  };
  auto done = std::make_shared<Done>();
  const Signal ended = done->signal;
  executor->post([done = std::move(done), &block] { block(); });
  ended.wait();
}

}  // namespace base
