#pragma once

#include <functional>
#include <source_location>
#include <string>
#include <string_view>

namespace base {

enum class LogLevel { error = 0, warning = 1, info = 2, debug = 3 };

struct LogLine {
  LogLevel level;
  std::string_view module;
  std::string_view text;
  std::source_location place;
};

using LogHook = std::function<void(const LogLine&)>;

/// Where all lines go; standard error until set. The hook is called on the thread that logs, does
/// no file work there and must not log itself.
void setLogHook(LogHook hook);
/// Lines above this level cost one comparison. Errors and warnings only, until set.
void setLogLevel(LogLevel level);
bool logs(LogLevel level);

/// Never log passwords, tickets, keys or cookies: log their length.
void log(LogLevel level, std::string_view module, std::string_view text,
         std::source_location place = std::source_location::current());

inline void logError(std::string_view module, std::string_view text,
                     std::source_location place = std::source_location::current()) {
  log(LogLevel::error, module, text, place);
}
inline void logWarning(std::string_view module, std::string_view text,
                       std::source_location place = std::source_location::current()) {
  log(LogLevel::warning, module, text, place);
}
inline void logInfo(std::string_view module, std::string_view text,
                    std::source_location place = std::source_location::current()) {
  log(LogLevel::info, module, text, place);
}

}  // namespace base
