#pragma once

#include <QList>
#include <QNetworkCookie>
#include <QUrl>
#include <mutex>

#include "platform/net/HttpClient.h"

namespace platform {

/// Posted on the main thread after a change, for the web views that keep the same cookies.
inline const QString kCookiesChanged = QStringLiteral("CookiesChanged");

/// The cookies of one user in this run; none outlives it. Requests without a Cookie header of their
/// own carry those that fit, and answers may set new ones. Any thread.
class CookieJar {
 public:
  static std::shared_ptr<CookieJar> shared();
  /// For the next user. What requests of the last one still bring goes into the old jar.
  static void replaceShared();

  /// Takes the place of one with the same name, domain and path. One that has expired only removes.
  void set(const QNetworkCookie& cookie);
  void remove(const QNetworkCookie& cookie);
  QList<QNetworkCookie> all() const;

  /// What a request for the address sends; null when there is nothing.
  QByteArray headerFor(const QUrl& url) const;
  /// Takes over what an answer from the address sets, as far as it may.
  void take(const HttpHeaders& answer, const QUrl& url);

 private:
  bool replace(const QNetworkCookie& cookie);

  mutable std::mutex mutex_;
  QList<QNetworkCookie> cookies_;
};

}  // namespace platform
