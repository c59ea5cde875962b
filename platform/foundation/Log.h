#pragma once

#include <QString>

#include "base/Log.h"

namespace platform {

using LogPlace = std::source_location;

/// The app's log lines, written through the one hook of base/. The text is made by the caller;
/// guard costly ones with base::logs().
inline void log(base::LogLevel level, const QString& module, const QString& text,
                LogPlace place = LogPlace::current()) {
  if (!base::logs(level)) return;
  base::log(level, module.toStdString(), text.toStdString(), place);
}

inline void logError(const QString& module, const QString& text,
                     LogPlace place = LogPlace::current()) {
  log(base::LogLevel::error, module, text, place);
}
inline void logWarning(const QString& module, const QString& text,
                       LogPlace place = LogPlace::current()) {
  log(base::LogLevel::warning, module, text, place);
}
inline void logInfo(const QString& module, const QString& text,
                    LogPlace place = LogPlace::current()) {
  log(base::LogLevel::info, module, text, place);
}
inline void logDebug(const QString& module, const QString& text,
                     LogPlace place = LogPlace::current()) {
  log(base::LogLevel::debug, module, text, place);
}

/// Sends what Qt itself reports the same way. Call once, at start.
void catchQtMessages();

}  // namespace platform
