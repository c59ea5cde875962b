#pragma once

#include <source_location>

#include "base/Log.h"

/// One log line of the link, written only when somebody reads its level:
/// qelDebug()("send request seqNo %ld", seqNo). Never log tickets, keys or tokens: log their size.
class QelLogLine {
 public:
  static constexpr const char* kModule = "qel";
  /// Debug lines that the link's logger keeps only at its level 4.
  static constexpr const char* kVerboseModule = "qel.verbose";

  QelLogLine(base::LogLevel level, std::source_location place, const char* module = kModule)
      : level_(level), place_(place), module_(module) {}

  [[gnu::format(printf, 2, 3)]] void operator()(const char* pattern, ...) const;

 private:
  base::LogLevel level_;
  std::source_location place_;
  const char* module_;
};

inline QelLogLine qelError(std::source_location place = std::source_location::current()) {
  return QelLogLine(base::LogLevel::error, place);
}
inline QelLogLine qelWarning(std::source_location place = std::source_location::current()) {
  return QelLogLine(base::LogLevel::warning, place);
}
inline QelLogLine qelInfo(std::source_location place = std::source_location::current()) {
  return QelLogLine(base::LogLevel::info, place);
}
inline QelLogLine qelDebug(std::source_location place = std::source_location::current()) {
  return QelLogLine(base::LogLevel::debug, place);
}
inline QelLogLine qelVerbose(std::source_location place = std::source_location::current()) {
  return QelLogLine(base::LogLevel::debug, place, QelLogLine::kVerboseModule);
}
