#pragma once

#include <source_location>

#include "platform/foundation/Log.h"

inline void logDownload(base::LogLevel level, const QString& text,
                        std::source_location place = std::source_location::current()) {
  platform::log(level, QStringLiteral("Download"), text, place);
}
