#pragma once

#include "platform/foundation/Log.h"
#include "sdk/chatapp/analytics/YELKGXOConfig.h"

/// The log lines of the analytics. Any thread.
namespace yelk {

inline void warn(const QString& text) {
  platform::logWarning("YELKGXO", text);
}

/// Written only while debugEnable is set.
inline void debug(const QString& text) {
  if (YELKGXOConfig::current()->debugEnable) platform::logInfo("YELKGXO", text);
}

}  // namespace yelk
