#include "base/RunContext.h"

namespace base {
namespace {

thread_local Process* runningProcess = nullptr;
thread_local Executor* runningExecutor = nullptr;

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

}  // namespace base
