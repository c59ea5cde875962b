#include "base/Process.h"

#include <cstdlib>

#include "base/Log.h"
#include "base/RealWorld.h"
#include "base/RunContext.h"
#include "base/Wait.h"

namespace base {
namespace {

thread_local Process* runningProcess = nullptr;
thread_local Executor* runningExecutor = nullptr;

/// Threads run on while a program ends, so its one process and its world are never destroyed.
Process& realProcess() {
  static RealWorld& world = *std::make_unique<RealWorld>().release();
  static Process& process = *std::make_unique<Process>(world).release();
  return process;
}

}  // namespace

RunContext::RunContext(Process* process, Executor* executor)
    : oldProcess_(runningProcess), oldExecutor_(runningExecutor) {
  runningProcess = process;
  runningExecutor = executor;
}

RunContext::~RunContext() {
  runningProcess = oldProcess_;
  runningExecutor = oldExecutor_;
}

Process* RunContext::process() {
  return runningProcess;
}
Executor* RunContext::executor() {
  return runningExecutor;
}

Process::Process(World& world) : world_(world) {}
Process::~Process() {
  dropShared();
}

Process& Process::current() {
  return runningProcess ? *runningProcess : realProcess();
}

ExecutorPtr Process::main() {
  std::lock_guard lock(mutex_);
  if (!main_) {
    const RunContext context(this == &realProcess() ? nullptr : this, RunContext::executor());
    main_ = world_.makeSerial("main");
  }
  return main_;
}

ExecutorPtr Process::global() {
  std::lock_guard lock(mutex_);
  if (!global_) {
    const RunContext context(this == &realProcess() ? nullptr : this, RunContext::executor());
    global_ = world_.makeConcurrent("global");
  }
  return global_;
}

void Process::setMain(ExecutorPtr executor) {
  std::lock_guard lock(mutex_);
  main_ = std::move(executor);
}

Process::Slot& Process::slot(std::type_index type) {
  std::lock_guard lock(mutex_);
  std::unique_ptr<Slot>& place = slots_[type];
  if (!place) place = std::make_unique<Slot>();
  return *place;
}

void Process::remember(std::type_index type) {
  std::lock_guard lock(mutex_);
  order_.push_back(type);
}

void Process::dropShared() {
  for (;;) {
    std::unique_ptr<Slot> youngest;
    {
      std::lock_guard lock(mutex_);
      if (order_.empty()) return;
      auto node = slots_.extract(order_.back());
      order_.pop_back();
      youngest = std::move(node.mapped());
    }
  }
}

const Clock& clock() {
  return Process::current().world().clock();
}
RandomSource& random() {
  return Process::current().world().random();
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

std::shared_ptr<Executor> Executor::current() {
  return runningExecutor ? runningExecutor->weak_from_this().lock() : nullptr;
}

bool wait(const std::function<bool()>& condition, std::optional<Millis> limit) {
  return Process::current().world().wait(condition, limit);
}

void wakeWaiters() {
  Process::current().world().wakeWaiters();
}

void pause(Millis time) {
  wait([] { return false; }, time);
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
