#pragma once

#include <QString>

#include "base/Log.h"

namespace platform {

/// The app's log lines, written through the one hook of base/. The text is made by the caller;
/// guard costly ones with base::logs().
inline void log(base::LogLevel level, const QString& module, const QString& text,
                std::source_location place = std::source_location::current()) {
  if (!base::logs(level)) return;
  base::log(level, module.toStdString(), text.toStdString(), place);
}

/// Sends what Qt itself reports the same way. Call once, at start.
void catchQtMessages();

}  // namespace platform
