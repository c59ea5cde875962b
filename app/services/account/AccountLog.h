#pragma once

#include "app/common/LogModules.h"
#include "platform/foundation/Error.h"
#include "platform/foundation/Log.h"

/// Log lines of the module "Account". Any thread.
namespace account {

using Place = std::source_location;

inline void logError(const QString& text, Place place = Place::current()) {
  platform::log(base::LogLevel::error, kModuleAccount, text, place);
}

inline void logWarning(const QString& text, Place place = Place::current()) {
  platform::log(base::LogLevel::warning, kModuleAccount, text, place);
}

inline void logInfo(const QString& text, Place place = Place::current()) {
  platform::log(base::LogLevel::info, kModuleAccount, text, place);
}

inline void logDebug(const QString& text, Place place = Place::current()) {
  platform::log(base::LogLevel::debug, kModuleAccount, text, place);
}

using platform::describe;

}  // namespace account
