#pragma once

#include "sdk/crash/capture/TolmCrashData.h"

/// Notes the name and text of an exception that nobody has caught, so that the abort which follows
/// is reported under them. The stack is still that of the throw then. Any thread.
class TolmNSExpHandler {
 public:
  static void install();
  static void uninstall();
  static bool checkHandler();

  /// Its name, as "std::runtime_error", and its text.
  static TolmCapture captureOf(const std::exception_ptr& exception);
};
