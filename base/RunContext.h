#pragma once

#include "base/Process.h"

namespace base {

/// Which program and which executor the code on this thread runs for. Only executors set it.
class RunContext {
 public:
  RunContext(Process* process, Executor* executor);
  ~RunContext();
  RunContext(const RunContext&) = delete;
  RunContext& operator=(const RunContext&) = delete;

  static Process* process();
  static Executor* executor();

 private:
  Process* oldProcess_;
  Executor* oldExecutor_;
};

}  // namespace base
