#pragma once

#include "app/common/LogModules.h"
#include "platform/foundation/Log.h"

/// The log calls of the backup. Any thread.
namespace backup {

inline void trace(const QString& text, const QString& module = kModuleGalleryBackup,
                  std::source_location place = std::source_location::current()) {
  platform::log(base::LogLevel::debug, module, text, place);
}

inline void logInfo(const QString& text, const QString& module = kModuleGalleryBackup,
                    std::source_location place = std::source_location::current()) {
  platform::log(base::LogLevel::info, module, text, place);
}

inline void logError(const QString& text, const QString& module,
                     std::source_location place = std::source_location::current()) {
  platform::log(base::LogLevel::error, module, text, place);
}

}  // namespace backup
