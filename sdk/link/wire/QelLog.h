#pragma once

#include <source_location>

#include "base/Log.h"

/// One log line of the link, written only when somebody reads its level:
/// qelDebug()("send request seqNo %lld", seqNo). Never log tickets, keys or tokens: log their size.
class QelLogLine {
 public:
  explicit QelLogLine(base::LogLevel level, std::source_location place)
      : level_(level), place_(place) {}

  [[gnu::format(printf, 2, 3)]] void operator()(const char* pattern, ...) const;

 private:
  base::LogLevel level_;
  std::source_location place_;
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
