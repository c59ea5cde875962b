#include "platform/net/CookieJar.h"

#include <QDateTime>
#include <algorithm>

#include "base/Process.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/records/Settable.h"

namespace platform {
namespace {

struct SharedJar : Settable<std::shared_ptr<CookieJar>> {
  SharedJar() { set(std::make_shared<CookieJar>()); }
};

/// A cookie for ".a.org" reaches a.org and all below it; one for "a.org" that host alone.
bool fitsHost(const QString& domain, const QString& host) {
  if (!domain.startsWith('.')) return domain.compare(host, Qt::CaseInsensitive) == 0;
  return ("." + host).endsWith(domain, Qt::CaseInsensitive);
}

bool fitsPath(const QString& cookiePath, const QString& path) {
  if (cookiePath.isEmpty() || cookiePath == path) return true;
  return path.startsWith(cookiePath.endsWith('/') ? cookiePath : cookiePath + "/");
}

bool hasExpired(const QNetworkCookie& cookie) {
  const QDateTime now = QDateTime::fromMSecsSinceEpoch(base::clock().wallMs());
  return !cookie.isSessionCookie() && cookie.expirationDate() < now;
}

}  // namespace

std::shared_ptr<CookieJar> CookieJar::shared() {
  return base::shared<SharedJar>()->get();
}

void CookieJar::replaceShared() {
  base::shared<SharedJar>()->set(std::make_shared<CookieJar>());
  NotificationCenter::shared()->postLater(kCookiesChanged);
}

bool CookieJar::replace(const QNetworkCookie& cookie) {
  std::lock_guard lock(mutex_);
  const auto old = std::find_if(cookies_.begin(), cookies_.end(), [&](const QNetworkCookie& each) {
    return each.hasSameIdentifier(cookie);
  });
  const bool gone = hasExpired(cookie);
  if (old != cookies_.end() ? !gone && *old == cookie : gone) return false;
  if (old != cookies_.end()) cookies_.erase(old);
  if (!gone) cookies_.append(cookie);
  return true;
}

void CookieJar::set(const QNetworkCookie& cookie) {
  if (replace(cookie)) NotificationCenter::shared()->postLater(kCookiesChanged);
}

void CookieJar::remove(const QNetworkCookie& cookie) {
  QNetworkCookie expired = cookie;
  expired.setExpirationDate(QDateTime::fromSecsSinceEpoch(1));
  set(expired);
}

QList<QNetworkCookie> CookieJar::all() const {
  std::lock_guard lock(mutex_);
  return cookies_;
}

QByteArray CookieJar::headerFor(const QUrl& url) const {
  const QString path = url.path().isEmpty() ? QStringLiteral("/") : url.path();
  QByteArray header;
  for (const QNetworkCookie& cookie : all()) {
    const bool allowed = !cookie.isSecure() || url.scheme() == "https";
    if (!allowed || hasExpired(cookie) || !fitsHost(cookie.domain(), url.host()) ||
        !fitsPath(cookie.path(), path)) {
      continue;
    }
    header += (header.isEmpty() ? "" : "; ") + cookie.toRawForm(QNetworkCookie::NameAndValueOnly);
  }
  return header;
}

void CookieJar::take(const HttpHeaders& answer, const QUrl& url) {
  for (const auto& [name, value] : answer) {
    if (name.compare("Set-Cookie", Qt::CaseInsensitive) != 0) continue;
    for (QNetworkCookie cookie : QNetworkCookie::parseCookies(value)) {
      cookie.normalize(url);
      // Nobody sets cookies for others, nor for a whole top-level domain.
      const bool wide = cookie.domain().startsWith('.') && cookie.domain().count('.') < 2;
      if (fitsHost(cookie.domain(), url.host()) && !wide) set(cookie);
    }
  }
}

}  // namespace platform
