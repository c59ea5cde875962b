#include "sdk/crash/capture/TolmSigHandler.h"

#include <unistd.h>

#include <atomic>
#include <cstring>
#include <thread>

#include "sdk/crash/CrashSafeMutex.h"
#include "sdk/crash/TolmLog.h"
#include "sdk/crash/capture/Semaphore.h"

namespace {

constexpr std::array kFatalSignals{SIGABRT, SIGBUS,  SIGFPE,  SIGILL,
                                   SIGSEGV, SIGTRAP, SIGPIPE, SIGSYS};

struct CodeName {
  int signal;
  int code;
  const char* name;
};
constexpr CodeName kCodeNames[] = {{SIGILL, 0, "ILL_NOOP"},
                                   {SIGILL, ILL_ILLOPC, "ILL_ILLOPC"},
                                   {SIGILL, ILL_ILLTRP, "ILL_ILLTRP"},
                                   {SIGILL, ILL_PRVOPC, "ILL_PRVOPC"},
                                   {SIGILL, ILL_ILLOPN, "ILL_ILLOPN"},
                                   {SIGILL, ILL_ILLADR, "ILL_ILLADR"},
                                   {SIGILL, ILL_PRVREG, "ILL_PRVREG"},
                                   {SIGILL, ILL_COPROC, "ILL_COPROC"},
                                   {SIGILL, ILL_BADSTK, "ILL_BADSTK"},
                                   {SIGFPE, 0, "FPE_NOOP"},
                                   {SIGFPE, FPE_FLTDIV, "FPE_FLTDIV"},
                                   {SIGFPE, FPE_FLTOVF, "FPE_FLTOVF"},
                                   {SIGFPE, FPE_FLTUND, "FPE_FLTUND"},
                                   {SIGFPE, FPE_FLTRES, "FPE_FLTRES"},
                                   {SIGFPE, FPE_FLTINV, "FPE_FLTINV"},
                                   {SIGFPE, FPE_FLTSUB, "FPE_FLTSUB"},
                                   {SIGFPE, FPE_INTDIV, "FPE_INTDIV"},
                                   {SIGFPE, FPE_INTOVF, "FPE_INTOVF"},
                                   {SIGSEGV, 0, "SEGV_NOOP"},
                                   {SIGSEGV, SEGV_MAPERR, "SEGV_MAPERR"},
                                   {SIGSEGV, SEGV_ACCERR, "SEGV_ACCERR"},
                                   {SIGBUS, 0, "BUS_NOOP"},
                                   {SIGBUS, BUS_ADRALN, "BUS_ADRALN"},
                                   {SIGBUS, BUS_ADRERR, "BUS_ADRERR"},
                                   {SIGBUS, BUS_OBJERR, "BUS_OBJERR"},
                                   {SIGTRAP, TRAP_BRKPT, "TRAP_BRKPT"},
                                   {SIGTRAP, TRAP_TRACE, "TRAP_TRACE"}};

struct {
  std::mutex installing;
  std::atomic<bool> isEnabled = true;
  std::atomic<bool> isInstalled = false;
  std::array<struct sigaction, NSIG> earlier;
  /// Somebody else's action lay over ours at the last uninstall(), and may chain to ours.
  std::array<bool, NSIG> isCovered{};
  alignas(16) std::array<char, 65'536> alternateStack;

  std::atomic<TolmSigHandler::Report> report = nullptr;
  /// The process of the waiting thread: a forked child has none.
  std::atomic<pid_t> process = 0;
  /// Held by the one thread whose fault is being reported.
  std::atomic<bool> isBusy = false;
  TolmSigHandler::Fault fault;
  tolm::Semaphore faulted;
  tolm::Semaphore reported;
} state;

void waitForFaults() {
  ::pthread_setname_np(::pthread_self(), "crash-reporter");
  tolm::isHandlingCrash = true;
  // Gives this thread an arena of its own now: a crash may leave another one locked.
  void* volatile first = std::malloc(1);
  std::free(first);
  for (;;) {
    state.faulted.wait();
    state.report.load()(state.fault);
    state.reported.post();
  }
}

void restoreEarlierActions() {
  state.isInstalled = false;
  for (const int signal : kFatalSignals) ::sigaction(signal, &state.earlier[signal], nullptr);
}

/// Returns whether the report was finished in time.
bool reportFault(const siginfo_t& info, const ucontext_t& context, bool endsProcess) {
  state.fault.info = info;
  state.fault.thread = ::gettid();
  state.fault.endsProcess = endsProcess;
  state.fault.registers = context.uc_mcontext;
  tolm::captureOwnBacktrace(&context, state.fault.trace);
  state.faulted.post();
  return state.reported.wait(TolmSigHandler::kDeadlineMs);
}

/// A second thread crashes while the first is reported: it waits, for the first one's signal is to
/// end the process. False when that does not happen.
bool takeTurn() {
  constexpr int kStepMs = 50;
  tolm::Semaphore never;
  for (int waited = 0; waited < 2 * TolmSigHandler::kDeadlineMs; waited += kStepMs) {
    if (!state.isBusy.exchange(true)) return true;
    never.wait(kStepMs);
  }
  return false;
}

void tolm_signal_handler(int signal, siginfo_t* info, void* context) {
  if (signal == SIGSEGV || signal == SIGBUS) tolm::abandonBacktraceIfFaulted();
  const int savedErrno = errno;
  const bool isIgnored = signal == SIGPIPE && state.earlier[signal].sa_handler == SIG_IGN;
  if (isIgnored && state.isBusy) return;
  // The report itself has crashed: what it has saved so far has to do. The first signal is to end
  // the process.
  if (tolm::isHandlingCrash) {
    state.reported.post();
    tolm::Semaphore().wait(TolmSigHandler::kDeadlineMs);
  }

  const bool hasTurn = state.isInstalled && state.process == ::getpid() && takeTurn();
  const bool wasReported =
      hasTurn && reportFault(*info, *static_cast<ucontext_t*>(context), !isIgnored);
  if (isIgnored && (wasReported || !hasTurn)) {
    if (hasTurn) state.isBusy = false;
    errno = savedErrno;
    return;
  }
  restoreEarlierActions();
  // A faulting instruction runs again by itself, and the earlier handler sees the true cause.
  const bool repeats =
      info->si_code > 0 && info->si_code != SI_KERNEL && signal != SIGTRAP && signal != SIGSYS;
  if (!repeats) ::raise(signal);
  errno = savedErrno;
}

bool isOwnAction(int signal) {
  struct sigaction action;
  return ::sigaction(signal, nullptr, &action) == 0 && action.sa_sigaction == tolm_signal_handler;
}

/// Ours, and those that were set after it. False when ours is not installed.
bool dropAllActions() {
  std::lock_guard lock(state.installing);
  if (!state.isInstalled) return false;
  restoreEarlierActions();
  state.isCovered = {};
  return true;
}

}  // namespace

void TolmSigHandler::enableHandler(bool enable) {
  state.isEnabled = enable;
}

bool TolmSigHandler::install(Report report) {
  std::lock_guard lock(state.installing);
  if (!state.isEnabled) {
    tolm::logWarning("signal handler disable");
    return false;
  }
  if (state.isInstalled) {
    tolm::logError("signal handler already installed");
    return false;
  }
  if (!state.report.exchange(report)) {
    state.process = ::getpid();
    // A thread outside the executors: they may be what has crashed.
    std::thread(waitForFaults).detach();
    // Once only, and never released: no second thread may share it.
    const stack_t stack{state.alternateStack.data(), 0, state.alternateStack.size()};
    stack_t present;
    if (::sigaltstack(nullptr, &present) == 0 && (present.ss_flags & SS_DISABLE)) {
      ::sigaltstack(&stack, nullptr);
    }
  }
  struct sigaction action = {};
  action.sa_sigaction = tolm_signal_handler;
  // Not deferred, so that a fault in the walk over a damaged stack reaches the handler.
  action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER | SA_RESTART;
  for (const int signal : kFatalSignals) {
    if (!state.isCovered[signal]) ::sigaction(signal, &action, &state.earlier[signal]);
  }
  state.isBusy = false;
  state.isInstalled = true;
  return true;
}

bool TolmSigHandler::uninstall() {
  std::lock_guard lock(state.installing);
  if (!state.isInstalled) {
    tolm::logError("sighandler already uninstalled");
    return false;
  }
  state.isInstalled = false;
  for (const int signal : kFatalSignals) {
    state.isCovered[signal] = !isOwnAction(signal);
    if (!state.isCovered[signal]) ::sigaction(signal, &state.earlier[signal], nullptr);
  }
  return true;
}

bool TolmSigHandler::checkHandler() {
  if (isOwnAction(SIGSEGV)) return true;
  tolm::logWarning("&&&&&&tolm sighandler is overwrited");
  return false;
}

bool TolmSigHandler::reset() {
  if (checkHandler()) {
    tolm::logInfo("the signal handler exist");
    return true;
  }
  const bool succeeded = dropAllActions() && install(state.report);
  tolm::logWarning(std::string("reset the signal handler ") + (succeeded ? "SUCC " : "FAILED "));
  return succeeded;
}

std::pair<std::string, std::string> TolmSigHandler::namesOf(const siginfo_t& info) {
  const char* const abbreviation = ::sigabbrev_np(info.si_signo);
  const auto* const code = std::ranges::find_if(kCodeNames, [&](const CodeName& each) {
    return each.signal == info.si_signo && each.code == info.si_code;
  });
  return {abbreviation ? std::string("SIG") + abbreviation : std::to_string(info.si_signo),
          code != std::end(kCodeNames) ? code->name : std::to_string(info.si_code)};
}
