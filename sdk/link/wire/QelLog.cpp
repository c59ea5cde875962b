#include "sdk/link/wire/QelLog.h"

#include <cstdarg>
#include <cstdio>
#include <string>

void QelLogLine::operator()(const char* pattern, ...) const {
  if (!base::logs(level_)) return;
  std::va_list arguments;
  va_start(arguments, pattern);
  std::va_list again;
  va_copy(again, arguments);
  const int size = std::vsnprintf(nullptr, 0, pattern, arguments);
  va_end(arguments);
  std::string text(size > 0 ? static_cast<size_t>(size) : 0, '\0');
  std::vsnprintf(text.data(), text.size() + 1, pattern, again);
  va_end(again);
  base::log(level_, module_, text, place_);
}
