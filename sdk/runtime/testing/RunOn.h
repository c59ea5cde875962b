#pragma once

#include <functional>

#include "base/Simulation.h"
#include "sdk/runtime/CXPTaskBase.h"

namespace runtime {

/// Runs the body on a task of a simulated program, and the machine until it has ended. For tests.
inline void runOn(base::Simulation& machine, const base::Simulation::Program& program,
                  const CScopePtr<CXPTaskBase>& task, const std::function<void()>& body) {
  bool ended = false;
  machine.post(program, [&] {
    CXPTaskBase::PushTask(task, CScopeCall([&] {
                            body();
                            ended = true;
                          }));
  });
  machine.runUntil([&] { return ended; }, std::chrono::hours(1));
}

}  // namespace runtime
