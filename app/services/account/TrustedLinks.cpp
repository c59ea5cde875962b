#include "app/services/account/TrustedLinks.h"

#include <algorithm>

#include "app/services/account/ZVConfigManager.h"
#include "app/services/account/ZVUserManager.h"

namespace account {
namespace {

bool isOwnHost(const QString& host) {
  return std::ranges::any_of(ZVConfigManager::webKeyDomains(), [&](const QString& domain) {
    return host.compare(domain, Qt::CaseInsensitive) == 0 ||
           host.endsWith('.' + domain, Qt::CaseInsensitive);
  });
}

}  // namespace

platform::Url withUserStateIfTrusted(const platform::Url& link) {
  // A browser reads a backslash as a slash, and so finds another host than we do.
  if (link.text().contains('\\') || !isOwnHost(link.host()) || !isOwnHost(link.toQUrl().host())) {
    return link;
  }
  if (link.scheme().compare("https", Qt::CaseInsensitive) == 0) {
    return ZVUserManager::webURLByAppendingUserState(link.text());
  }
  const QString uin = QString::number(ZVUserManager::sharedInstance()->uin());
  return platform::Url(QString(link.text()).replace("${clientuin}", uin));
}

}  // namespace account
