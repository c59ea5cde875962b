#pragma once

#include <QVariantMap>

#include "app/common/LogModules.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Url.h"

/// The shell's log lines. Logs are uploaded and shared, so links and payloads, which carry sign-in
/// codes, go through masked(). Any thread.
namespace shell {

using Place = std::source_location;

inline void logError(const QString& text, const QString& module = kModuleNone,
                     Place place = Place::current()) {
  platform::log(base::LogLevel::error, module, text, place);
}

inline void logInfo(const QString& text, const QString& module = kModuleNone,
                    Place place = Place::current()) {
  platform::log(base::LogLevel::info, module, text, place);
}

inline void logDebug(const QString& text, const QString& module = kModuleNone,
                     Place place = Place::current()) {
  platform::log(base::LogLevel::debug, module, text, place);
}

/// Scheme, host and path; "***" stands for all that follows.
QString masked(const platform::Url& link);
/// The keys alone.
QString masked(const QVariantMap& payload);
/// The length alone.
QString masked(const QByteArray& token);

}  // namespace shell
