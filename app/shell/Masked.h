#pragma once

#include <QVariantMap>

#include "platform/foundation/text/Url.h"

/// Logs are uploaded and shared, so links and payloads, which carry sign-in codes, are written like
/// this. Any thread.
namespace shell {

/// Scheme, host and path; "***" stands for all that follows.
QString masked(const platform::Url& link);
/// The keys alone.
QString masked(const QVariantMap& payload);
/// The length alone.
QString masked(const QByteArray& token);

}  // namespace shell
