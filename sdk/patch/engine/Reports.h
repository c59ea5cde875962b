#pragma once

#include <QVariant>
#include <functional>

#include "sdk/patch/runtime/Class.h"

/// The hooks through which the engine reports. They are set before the first script runs, and are
/// called on the thread that reports.
namespace patch {

/// The numbers are part of the delegate's interface.
enum class ExceptionType : int64_t {
  uncaught = 1,
  topLevel = 2,
  noScript = 3,
  unknownSelector = 4,
  unknownClass = 5,
  nilReceiver = 6,
  notStarted = 89,
  noPrelude = 90,
  oldSystem = 91,
};

void logToConsole(const QString& line);

struct Hooks {
  std::function<void(const QString& line)> log = logToConsole;
  std::function<void(const QString& message, ExceptionType)> exception =
      [this](const QString& message, ExceptionType) { log(message); };
  std::function<void(const QString& error)> error = [this](const QString& text) { log(text); };
  std::function<void(const QVariant& receiver, const QString& selector)> overrideRuns =
      [](const QVariant&, const QString&) {};
};
Hooks& hooks();

inline void report(ExceptionType type, const QString& message) {
  hooks().exception(message, type);
}

/// Thrown by every use of a script value after a script has run for too long, until the outermost
/// script on this thread has ended. The stop itself has been reported.
struct Stopped {};

/// Runs script code on behalf of the app. An Exception ends in a report, unless a catching()
/// further out on this thread waits for it.
void guarded(const std::function<void()>& run);
/// Gives the Exception that ended the call, if one did.
std::optional<Exception> catching(const std::function<void()>& run);

}  // namespace patch
