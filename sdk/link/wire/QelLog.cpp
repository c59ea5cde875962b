#include "sdk/link/wire/QelLog.h"

#include "base/Format.h"

void QelLogLine::operator()(const char* pattern, ...) const {
  if (!base::logs(level_)) return;
  std::va_list arguments;
  va_start(arguments, pattern);
  const std::string text = base::formatArguments(pattern, arguments);
  va_end(arguments);
  base::log(level_, module_, text, place_);
}
