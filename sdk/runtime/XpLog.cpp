#include "sdk/runtime/XpLog.h"

#include <algorithm>
#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <ctime>
#include <string>

#include "sdk/runtime/XpSystem.h"

namespace {

constexpr size_t kLongestLine = 10'240;
constexpr int kHookExists = 17;

std::atomic<XPLogHook> installed{nullptr};

const char* wordOf(XPLogLevel level) {
  switch (level) {
    case XPLogLevel::important:
      return "[important   ]";
    case XPLogLevel::error:
      return "[error   ]";
    case XPLogLevel::warning:
      return "[warning ]";
    case XPLogLevel::notice:
      return "[notice  ]";
    case XPLogLevel::debug:
      return "[debug   ]";
  }
  return "";
}

/// Everything before the message; answers its length.
int writePrefix(char* to, size_t size, XPLogLevel level, const char* tag, int line) {
  const std::tm local = xp_localtime(xp_time());
  char time[32];
  std::strftime(time, sizeof time, "[%Y-%m-%d %H:%M:%S]", &local);
  const std::string name = xpthread_getname();
  const int length = std::snprintf(to, size, "%s[%u]%s[%.64s:%d][%.64s:%d]: ", time,
                                   static_cast<uint32_t>(xp_gettickcount()), wordOf(level),
                                   name.empty() ? "unnamed thread" : name.c_str(),
                                   static_cast<int>(xpthread_selfid()), tag, line);
  return length;
}

/// The length of the text up to its last whole character.
size_t wholeCharacters(const char* text, size_t length) {
  size_t last = length - 1;
  while (last > 0 && (text[last] & 0xC0) == 0x80) --last;
  const auto lead = static_cast<unsigned char>(text[last]);
  const size_t size = lead < 0x80 ? 1 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
  return last + size <= length ? length : last;
}

}  // namespace

int syslog_hook(XPLogHook hook) {
  XPLogHook none = nullptr;
  return installed.compare_exchange_strong(none, hook) ? 0 : kHookExists;
}

void xpsyslog(XPLogLevel level, const char* tag, int line, const char* pattern, ...) {
  const XPLogHook hook = installed.load(std::memory_order_acquire);
  if (!hook) return;

  char text[kLongestLine + 4];
  const size_t start = static_cast<size_t>(writePrefix(text, kLongestLine, level, tag, line));
  va_list arguments;
  va_start(arguments, pattern);
  const int length = std::vsnprintf(text + start, kLongestLine + 1 - start, pattern, arguments);
  va_end(arguments);

  size_t end = start + static_cast<size_t>(std::max(length, 0));
  if (end > kLongestLine) {
    end = wholeCharacters(text, kLongestLine);
    std::copy_n("...", 4, text + end);
    end += 3;
  }
  hook(level, tag, line, {text, end}, start);
}
