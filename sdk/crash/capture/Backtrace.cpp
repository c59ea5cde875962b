#include "sdk/crash/capture/Backtrace.h"

#include <setjmp.h>
#include <signal.h>
#include <unistd.h>
#include <unwind.h>

#include <atomic>
#include <filesystem>
#include <fstream>

#include "base/Format.h"
#include "base/Text.h"
#include "sdk/crash/CrashSafeMutex.h"
#include "sdk/crash/capture/Semaphore.h"

namespace tolm {
namespace {

/// After the last answer.
constexpr int kAnswerLimitMs = 150;

[[gnu::tls_model("initial-exec")]] thread_local sigjmp_buf* walkInProgress = nullptr;

/// To another thread, for its stack.
struct Request {
  /// Whoever takes it back to 0, the thread or the one who gave up on it, decides the outcome.
  std::atomic<pid_t> thread = 0;
  Backtrace trace;
};
/// They are never released, as a thread may look for its own at any later time.
struct {
  CrashSafeMutex mutex;
  std::array<Request, 64> requests;
  Semaphore answered;
} round;

int requestSignal() {
  return SIGRTMIN + 5;
}

uintptr_t programCounter(const mcontext_t& registers) {
#if defined(__x86_64__)
  return static_cast<uintptr_t>(registers.gregs[REG_RIP]);
#else
  return registers.pc;
#endif
}

struct Walk {
  Backtrace& trace;
  /// The frames of the signal handler, up to this one, are left out.
  uintptr_t interruptedAt;
};

_Unwind_Reason_Code takeFrame(_Unwind_Context* frame, void* argument) {
  Walk& walk = *static_cast<Walk*>(argument);
  const uintptr_t address = _Unwind_GetIP(frame);
  if (walk.interruptedAt != 0) {
    if (address == walk.interruptedAt) walk.interruptedAt = 0;
    return _URC_NO_REASON;
  }
  if (address == 0 || walk.trace.count == walk.trace.frames.size()) return _URC_END_OF_STACK;
  walk.trace.frames[walk.trace.count++] = address;
  return _URC_NO_REASON;
}

void answerRequest(int, siginfo_t*, void* context) {
  const int savedErrno = errno;
  for (Request& request : round.requests) {
    pid_t self = ::gettid();
    if (!request.thread.compare_exchange_strong(self, 0)) continue;
    captureOwnBacktrace(static_cast<const ucontext_t*>(context), request.trace);
    round.answered.post();
    break;
  }
  errno = savedErrno;
}

/// Asks the thread, unless it is this one. Returns whether an answer is to come.
bool ask(pid_t thread, Request& request) {
  request.trace.count = 0;
  if (thread == ::gettid()) {
    captureOwnBacktrace(nullptr, request.trace);
    return false;
  }
  request.thread = thread;
  if (::tgkill(::getpid(), thread, requestSignal()) == 0) return true;
  request.thread = 0;
  return false;
}

void askAll(std::span<const pid_t> threads) {
  size_t missing = 0;
  for (size_t index = 0; index < threads.size(); ++index)
    missing += ask(threads[index], round.requests[index]);
  while (missing > 0 && round.answered.wait(kAnswerLimitMs)) --missing;
  if (missing == 0) return;
  for (Request& request : round.requests) missing -= request.thread.exchange(0) != 0;
  for (; missing > 0; --missing) round.answered.wait();  // these have just begun
}

}  // namespace

void prepareBacktraces() {
  static std::atomic<bool> isPrepared = false;
  if (isPrepared) return;
  Backtrace warmUp;
  captureOwnBacktrace(nullptr, warmUp);
  struct sigaction action = {};
  action.sa_sigaction = answerRequest;
  action.sa_flags = SA_SIGINFO | SA_RESTART;
  ::sigaction(requestSignal(), &action, nullptr);
  isPrepared = true;
}

void captureOwnBacktrace(const ucontext_t* context, Backtrace& trace) {
  Walk walk{trace, context ? programCounter(context->uc_mcontext) : 0};
  trace.count = 0;
  if (context) trace.frames[trace.count++] = walk.interruptedAt;
  sigjmp_buf escape;
  if (sigsetjmp(escape, 1) == 0) {
    walkInProgress = &escape;
    _Unwind_Backtrace(takeFrame, &walk);
  }
  walkInProgress = nullptr;
}

void abandonBacktraceIfFaulted() {
  if (walkInProgress) siglongjmp(*walkInProgress, 1);
}

std::map<pid_t, std::vector<uintptr_t>> backtracesOf(std::span<const pid_t> threads) {
  prepareBacktraces();
  std::lock_guard lock(round.mutex);
  std::map<pid_t, std::vector<uintptr_t>> traces;
  while (!threads.empty()) {
    const auto batch = threads.first(std::min(threads.size(), round.requests.size()));
    askAll(batch);
    for (size_t index = 0; index < batch.size(); ++index)
      traces[batch[index]] = round.requests[index].trace.addresses();
    threads = threads.subspan(batch.size());
  }
  return traces;
}

std::vector<pid_t> allThreads() {
  std::vector<pid_t> threads;
  std::error_code error;
  for (std::filesystem::directory_iterator entry("/proc/self/task", error), end;
       !error && entry != end; entry.increment(error)) {
    if (const auto id = base::toNumber<pid_t>(entry->path().filename().string())) {
      threads.push_back(*id);
    }
  }
  return threads;
}

std::string threadName(pid_t thread) {
  std::string name;
  std::getline(std::ifstream("/proc/self/task/" + std::to_string(thread) + "/comm"), name);
  return name;
}

std::string describeRegisters(const mcontext_t& registers) {
  std::vector<std::pair<std::string, unsigned long long>> values;
#if defined(__x86_64__)
  for (const auto name :
       base::split("r8 r9 r10 r11 r12 r13 r14 r15 rdi rsi rbp rbx rdx rax rcx rsp rip efl", ' ')) {
    values.emplace_back(name, registers.gregs[values.size()]);
  }
#else
  for (const auto value : registers.regs)
    values.emplace_back("x" + std::to_string(values.size()), value);
  values.insert(values.end(), {{"sp", registers.sp}, {"pc", registers.pc}});
#endif
  std::string text;
  for (size_t i = 0; i < values.size(); ++i) {
    text += base::format("%5s: 0x%016llx", values[i].first.c_str(), values[i].second);
    if (i % 4 == 3 || i + 1 == values.size()) text += '\n';
  }
  return text;
}

}  // namespace tolm
