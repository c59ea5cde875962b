#pragma once

#include <sys/types.h>
#include <ucontext.h>

#include <array>
#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <vector>

/// Reading the stacks of this process's threads. It follows the unwind tables, so neither our code
/// nor the system's libraries need frame pointers.
namespace tolm {

/// The program counter, then the return addresses.
struct Backtrace {
  std::array<uintptr_t, 256> frames{};
  size_t count = 0;

  std::vector<uintptr_t> addresses() const { return {frames.begin(), frames.begin() + count}; }
};

/// Does the loading that a signal handler must not do. Call it before one may run.
void prepareBacktraces();

/// Of the calling thread, from where a signal has interrupted it, or from here without a context.
/// Safe in a signal handler.
void captureOwnBacktrace(const ucontext_t* context, Backtrace& trace);
/// For the handler of fatal signals: when the fault lies in this thread's walk over a damaged
/// stack, the walk ends with what it has and this call does not return.
void abandonBacktraceIfFaulted();

/// Interrupts each thread for a moment. Empty for one that does not answer.
std::map<pid_t, std::vector<uintptr_t>> backtracesOf(std::span<const pid_t> threads);

/// The main thread first.
std::vector<pid_t> allThreads();
std::string threadName(pid_t thread);
/// Four to a line.
std::string describeRegisters(const mcontext_t& registers);

}  // namespace tolm
