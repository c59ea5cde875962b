#pragma once

#include <cstdarg>
#include <string>

namespace base {

/// What format() does (Log.h), for a function that is called like printf itself.
[[gnu::format(printf, 1, 0)]] std::string formatArguments(const char* pattern,
                                                          std::va_list arguments);

}  // namespace base
