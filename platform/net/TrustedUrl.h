#pragma once

#include <QString>
#include <QUrl>

namespace platform {

/// Whether private data may be sent there: an https address, whose peer is verified, or plain http
/// to the deployment's own cloud on loopback. Any thread.
bool isTrustedUrl(const QString& url);

/// Whether the address names the loopback host of the deployment's cloud, but another port: any
/// program of this computer may answer there. Cookies know no ports, so they are kept back.
bool isBesideCloud(const QUrl& url);

}  // namespace platform
