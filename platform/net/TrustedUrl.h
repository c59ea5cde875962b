#pragma once

#include <QString>

namespace platform {

/// Whether private data may be sent there: an https address, whose peer is verified, or plain http
/// to the deployment's own cloud on loopback. Any thread.
bool isTrustedUrl(const QString& url);

}  // namespace platform
