#pragma once

#include "sdk/crash/capture/TolmCrashData.h"

/// Captures of problems that the app reports itself and survives. On the thread that reports.
/// The app does not use it yet.
class CaughtError {
 public:
  /// A C++ exception doesn't know where it was thrown: the stack is that of this call.
  static TolmCapture errorWithNSException(const std::exception_ptr& exception,
                                          const std::string& message);
  /// With a text about the threads, the live ones are not read.
  static TolmCapture errorWithName(const std::string& name, const std::string& reason,
                                   const std::string& callStack, const std::string& threads);
};
