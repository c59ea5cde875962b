#pragma once

#include <signal.h>

#include "sdk/crash/capture/Backtrace.h"

/// Catches the fatal signals. The handler itself only copies the thread's registers and stack and
/// wakes a thread that was started at installation, because the crash may have happened inside the
/// allocator or under a lock. It waits for that thread with a deadline, puts the earlier actions
/// back and lets the signal take its course. Signal actions belong to the whole process, so all of
/// this is static. Any thread; only the one that installs survives an overflow of its stack.
class TolmSigHandler {
 public:
  /// What the crashed thread leaves behind.
  struct Fault {
    siginfo_t info;
    pid_t thread;
    /// False for a signal that the app has ignored.
    bool endsProcess;
    mcontext_t registers;
    tolm::Backtrace trace;
  };
  /// Runs on the waiting thread, while the crashed one stands still.
  using Report = void (*)(const Fault& fault);

  static constexpr int kDeadlineMs = 9000;

  /// While false, install() installs nothing.
  static void enableHandler(bool enable);
  static bool install(Report report);
  /// An action that somebody has set since install() stays, also over the next install().
  static bool uninstall();
  /// Nobody has replaced the action of SIGSEGV.
  static bool checkHandler();
  /// Installs again when somebody has.
  static bool reset();

  /// "SIGSEGV" and "SEGV_MAPERR"; decimal numbers for what has no name.
  static std::pair<std::string, std::string> namesOf(const siginfo_t& info);
};
