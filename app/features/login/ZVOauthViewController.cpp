#include "app/features/login/ZVOauthViewController.h"

#include <QRegularExpression>

#include "app/common/LogModules.h"
#include "app/features/login/LoginControls.h"
#include "app/services/account/ZVConfigManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/Log.h"
#include "platform/net/CookieJar.h"
#include "sdk/cloud/model/ZelvarUser.h"

using platform::deploymentText;

namespace {

constexpr char kHandler[] = "getCode";

QString orBuiltIn(const QString& configured, const char* path) {
  return configured.isEmpty() ? deploymentText("web.origin") + path : configured;
}

QString authorisationPage() {
  return orBuiltIn(ZVConfigManager::sharedInstance()->officeOauth2CodeURL(),
                   "/mobile/office/authorize.html");
}

QString tokenEndpoint() {
  return orBuiltIn(ZVConfigManager::sharedInstance()->officeOauth2TokenURL(), "/wopi/oauth2/token");
}

/// What a query allows, less the characters that would end the value.
QString queryValue(const QString& text) {
  return platform::percentEncoded(text, "!$'()*,/:;?@");
}

bool isSameOrigin(const QUrl& one, const QUrl& other) {
  return one.scheme() == other.scheme() && one.host() == other.host() && one.port() == other.port();
}

platform::UrlOpener& opener() {
  return platform::Application::shared()->urlOpener();
}

}  // namespace

ZVOauthViewController::ZVOauthViewController(QVariantMap outlinkInfo)
    : outlinkInfo_(std::move(outlinkInfo)) {
  setReachesUnderBars(false);
}

void ZVOauthViewController::viewDidLoad() {
  view()->setBackgroundColor(Qt::white);
  ui::Pin(view()->add(webView_)).edges();
  progressView_->setColors(colors::button, Qt::transparent);
  ui::Pin(view()->add(progressView_)).left().right().top().height(2);
  webView_->setDelegate(this);
  webView_->addHandler(kHandler);
  setupCookies();
  loadOauthWebView();
}

void ZVOauthViewController::setupCookies() {
  // Web views take their cookies from the shared jar.
  const QString domain = deploymentText("web.domain");
  ZVConfigManager::sharedInstance()->setupCookiesForDomain(domain);
  QStringList names;
  for (const QNetworkCookie& cookie : platform::CookieJar::shared()->all()) {
    if (cookie.domain().endsWith(domain)) names << cookie.name();
  }
  platform::logDebug(kModuleUI, "ZVOauthViewController 种的cookies 是" + names.join(','));
}

void ZVOauthViewController::loadOauthWebView() {
  const ZelvarUserPtr user = ZVUserManager::sharedInstance()->user();
  webView_->loadUrl(QStringLiteral("%1?client_id=%2&file_type=%3&nick_name=%4")
                        .arg(authorisationPage(), queryValue(param("client_id")),
                             queryValue(param("app")),
                             queryValue(user ? user->name() : QString())));
}

bool ZVOauthViewController::shouldStartLoad(desk::WebView&, const QString& url,
                                            desk::WebNavigation) {
  if (url != deploymentText("web.origin") + "/mobile/office/agreement.html") return true;
  opener().open(platform::Url(url));
  return false;
}

QString ZVOauthViewController::buildPassbackScheme() const {
  if (!outlinkInfo_.contains("passback")) {
    const QString app = param("app").toLower();
    return QStringList{"word", "powerpoint", "excel"}.contains(app) ? "ms-" + app + "-tp"
                                                                    : QString();
  }
  // Anything but an app's bare scheme could send the code to a web address.
  const QString scheme = param("passback");
  const QStringList forbidden{"http", "https", "file", "data", "javascript"};
  const bool isBare = scheme.contains(QRegularExpression("\\A[A-Za-z][A-Za-z0-9+.-]*\\z"));
  return isBare && !forbidden.contains(scheme, Qt::CaseInsensitive) ? scheme : QString();
}

platform::Url ZVOauthViewController::returnLink(const QVariantMap& outcome) const {
  const QString scheme = buildPassbackScheme();
  const bool isGranted = outcome.contains("code");
  if (scheme.isNull() || !(isGranted || outcome.contains("err"))) return {};

  const QString result = isGranted ? "code=" + queryValue(outcome["code"].toString())
                                   : "error=" + queryValue(outcome["err"].toString());
  const QString action = isGranted ? param("action") : outcome["action"].toString();
  // The office apps decode the endpoint twice.
  const QString endpoint = queryValue(platform::percentEncoded(tokenEndpoint()));
  return platform::Url(scheme + ':' + result + "&tk=" + endpoint + "&action=" + queryValue(action));
}

void ZVOauthViewController::didReceiveMessage(desk::WebView&, const QString& handler,
                                              const QVariant& body) {
  // Only the main frame has the handler, but it may have gone on to another site.
  if (handler != kHandler) return;
  if (!isSameOrigin(QUrl(webView_->page()->url()), QUrl(authorisationPage()))) return;

  const platform::Url link = returnLink(body.toMap());
  if (!link.isValid() || !opener().canOpen(link)) return ZVMessageTip::error("返回授权失败");
  platform::logDebug(
      kModuleUI, QStringLiteral("return scheme to %1 is %2:***").arg(param("app"), link.scheme()));
  dismiss(true, [link] { opener().open(link); });
}
