#pragma once

#include <atomic>
#include <source_location>
#include <string>

/// 0 writes nothing, 1 errors, 3 warnings too, 4 and more everything.
inline std::atomic<int> tolm_LogLevel = 0;

/// The crash reporter's log lines. Any thread, but not in a signal handler.
namespace tolm {

using Place = std::source_location;
void logError(const std::string& text, Place place = Place::current());
void logWarning(const std::string& text, Place place = Place::current());
void logInfo(const std::string& text, Place place = Place::current());
/// Written at any level.
void logWorking(const std::string& text, Place place = Place::current());

}  // namespace tolm
