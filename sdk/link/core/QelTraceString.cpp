#include "sdk/link/core/QelTraceString.h"

#include <cstdarg>
#include <cstdio>

#include "base/Clock.h"

namespace {

std::string formatted(const char* pattern, std::va_list arguments) {
  std::va_list again;
  va_copy(again, arguments);
  const int size = std::vsnprintf(nullptr, 0, pattern, arguments);
  std::string text(size > 0 ? static_cast<size_t>(size) : 0, '\0');
  std::vsnprintf(text.data(), text.size() + 1, pattern, again);
  va_end(again);
  return text;
}

}  // namespace

void QelTraceString::traceFormat(const char* pattern, ...) {
  std::va_list arguments;
  va_start(arguments, pattern);
  traceStr(formatted(pattern, arguments));
  va_end(arguments);
}

void QelTraceString::traceFormatWithTime(const char* pattern, ...) {
  std::va_list arguments;
  va_start(arguments, pattern);
  const std::string text = formatted(pattern, arguments);
  va_end(arguments);
  traceStr(text + "(time:" + std::to_string(base::clock().wallSeconds()) + ")");
}
