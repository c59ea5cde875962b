#include "base/Process.h"

#include "base/RealWorld.h"
#include "base/RunContext.h"

namespace base {
namespace {

/// Threads run on while a program ends, so its one process and its world are never destroyed.
Process& realProcess() {
  static RealWorld& world = *std::make_unique<RealWorld>().release();
  static Process& process = *std::make_unique<Process>(world).release();
  return process;
}

}  // namespace

Process::Process(World& world) : world_(world) {}
Process::~Process() {
  dropShared();
}

Process& Process::current() {
  Process* const running = RunContext::process();
  return running ? *running : realProcess();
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

}  // namespace base
