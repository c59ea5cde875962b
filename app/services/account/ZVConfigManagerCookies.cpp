// The cookies that sign web pages in.

#include "app/common/files/Coding.h"
#include "app/services/account/ZVConfigManager.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZelvarContext.h"
#include "base/Wait.h"
#include "platform/foundation/Deployment.h"
#include "platform/net/CookieJar.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

namespace {

using Cookies = QList<std::pair<QString, QString>>;

Cookies loginCookies(const ZVLoginManager& login) {
  switch (login.loginType()) {
    case ZVLoginType::gabblo:
      return {{"gx_login_ticket", co_hexString(login.gabbloTicket())},
              {"key_type", QString::number(login.gabbloKeyType())},
              {"refresh_token", login.refreshToken()},
              {"zv_uf", "1"},
              {"access_token", login.accessToken()},
              {"openid", login.openId()}};
    case ZVLoginType::kx: {
      const QByteArray skey = login.skeyData();
      return {{"uin", 'o' + login.uid()},
              {"skey", skey.isEmpty() ? QString("") : QString::fromUtf8(skey)},
              {"zv_uf", "0"}};
    }
    default:
      return {};
  }
}

void placeWebKeys(const ZVLoginManager& login) {
  for (const QString& domain : ZVConfigManager::webKeyDomains()) {
    for (const auto& ticket : NewQelSdkHelper::sharedInstance()->getSKeyByDomain(domain)) {
      if (ticket->sigName != domain) continue;
      ZVConfigManager::setCookieDomain('.' + domain, "p_skey", QString::fromUtf8(ticket->sig));
      ZVConfigManager::setCookieDomain('.' + domain, "p_uin", 'o' + login.uid());
    }
  }
}

/// Its pages get no cookies, which end before the login does, but webTicketFor().
bool isCloudAtHome() {
  return QUrl(platform::deploymentText("web.origin")).host() == "127.0.0.1";
}

/// On the login queue, so that no cookie is placed after its user's logout.
void placeCookies(const std::function<QStringList()>& domains) {
  if (isCloudAtHome()) return;
  const ZVLoginManager& login = *ZVLoginManager::sharedInstance();
  login.performBlockOnLoginQueueAndWait([&] {
    const Cookies cookies = loginCookies(login);
    for (const QString& domain : domains()) {
      for (const auto& [name, value] : cookies) {
        ZVConfigManager::setCookieDomain(domain, name, value);
      }
    }
    if (login.loginType() == ZVLoginType::kx) placeWebKeys(login);
  });
}

}  // namespace

QStringList ZVConfigManager::webKeyDomains() {
  QStringList domains;
  for (const char* const name : {"web.domain", "web.social-domain"}) {
    const std::string domain = platform::deployment()->text(name);
    if (!domain.empty()) domains << QString::fromStdString(domain);
  }
  return domains;
}

void ZVConfigManager::setupCookies() {
  placeCookies([this] { return cookieDomain(); });
}

void ZVConfigManager::setupCookiesForDomain(const QString& domain) {
  placeCookies([&] { return QStringList{domain}; });
}

void ZVConfigManager::unsetupCookie() {
  static const QByteArrayList names{"gx_login_ticket", "key_type", "uin",    "refresh_token",
                                    "access_token",    "skey",     "p_skey", "openid"};
  const auto& jar = platform::CookieJar::shared();
  for (const QNetworkCookie& cookie : jar->all()) {
    if (names.contains(cookie.name())) jar->remove(cookie);
  }
}

/// Over the encrypted link, so that no other program can ask for one; it counts for a minute.
QByteArray ZVConfigManager::webTicketFor(const QUrl& page) {
  const QStringList signedIn = platform::deploymentText("web.signed_in").split(',');
  const bool isNeeded = isCloudAtHome() && signedIn.contains(page.path().section('/', 1, 1));
  if (!isNeeded) return {};
  const base::Signal answered;
  const auto ticket = std::make_shared<QByteArray>();
  ZelvarContext::sharedInstance()->sendRequest(
      {}, "web.getticket", [=](const QByteArray& response, const platform::Error& error) {
        if (!error) *ticket = "skey=" + response;
        answered.raise();
      });
  return answered.wait(std::chrono::seconds(10)) ? *ticket : QByteArray();
}

void ZVConfigManager::setCookieDomain(const QString& domain, const QString& name,
                                      const QString& value) {
  if (domain.isEmpty() || name.isNull() || value.isNull()) return;
  QNetworkCookie cookie(name.toUtf8(), value.toUtf8());
  cookie.setDomain(domain);
  cookie.setPath("/");
  platform::CookieJar::shared()->set(cookie);
}
