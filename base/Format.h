#pragma once

#include <cstdarg>
#include <string>

namespace base {

/// printf into a string.
[[gnu::format(printf, 1, 2)]] std::string format(const char* pattern, ...);
/// The same for a function that is called like printf itself.
[[gnu::format(printf, 1, 0)]] std::string formatArguments(const char* pattern,
                                                          std::va_list arguments);

}  // namespace base
