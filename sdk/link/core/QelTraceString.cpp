#include "sdk/link/core/QelTraceString.h"

#include "base/Clock.h"
#include "base/Format.h"

void QelTraceString::traceFormat(const char* pattern, ...) {
  std::va_list arguments;
  va_start(arguments, pattern);
  traceStr(base::formatArguments(pattern, arguments));
  va_end(arguments);
}

void QelTraceString::traceFormatWithTime(const char* pattern, ...) {
  std::va_list arguments;
  va_start(arguments, pattern);
  const std::string text = base::formatArguments(pattern, arguments);
  va_end(arguments);
  traceStr(text + "(time:" + std::to_string(base::clock().wallSeconds()) + ")");
}
