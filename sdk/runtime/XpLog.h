#pragma once

#include <string_view>

/// The runtime's log lines. They go to one hook; without it nothing is even formatted.

enum class XPLogLevel { important = 0, error = 1, warning = 2, notice = 3, debug = 4 };

/// Called on the thread that logs; must not log itself. The line holds everything, the text of the
/// message begins at messageStart.
using XPLogHook = void (*)(XPLogLevel level, std::string_view tag, int line, std::string_view text,
                           size_t messageStart);

/// Installs the hook for good. 0, or 17 when there is one already.
int syslog_hook(XPLogHook hook);

[[gnu::format(printf, 4, 5)]] void xpsyslog(XPLogLevel level, const char* tag, int line,
                                            const char* pattern, ...);
