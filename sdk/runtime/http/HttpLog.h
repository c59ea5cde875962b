#pragma once

#include <cstdint>
#include <source_location>
#include <string>

#include "sdk/runtime/XpLog.h"

namespace runtime {

/// Writes a log line about the HTTP request with this id. Any thread.
inline void httpLog(uint64_t id, XPLogLevel level, const std::string& text,
                    std::source_location place = std::source_location::current()) {
  xpsyslog(level, "Http", static_cast<int>(place.line()), "Id[%llu] %s",
           static_cast<unsigned long long>(id), text.c_str());
}

}  // namespace runtime
