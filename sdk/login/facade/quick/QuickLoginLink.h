#pragma once

#include <QMap>
#include <QString>

#include "platform/foundation/text/Url.h"

/// The links by which two apps hand a login over. Any thread.
namespace QuickLoginLink {

/// Whose RSA key protects the answer.
enum QuickType { requestersKey = 1, deploymentsKey = 2 };

/// The scheme of app 1, 2 or 3; null for any other.
QString providerScheme(int app);
/// False for a text that would make an answer go elsewhere than to an app.
bool isAppScheme(const QString& scheme);

/// Decoded; a piece without "=" is left out.
QMap<QString, QString> parameters(const platform::Url& link);

platform::Url request(const QString& providerScheme, const QString& ownScheme, uint32_t appid,
                      uint32_t subAppid, const QString& publicKey);
platform::Url answer(const QString& scheme, QuickType type, const QByteArray& encryptedPackage);
platform::Url cancellation(const QString& scheme);

}  // namespace QuickLoginLink
