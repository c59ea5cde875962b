#include "app/shell/links/ZVSchemeManager.h"

#include "app/account/ZVLoginManager.h"
#include "app/account/reports/ZVStatisticsReportManager.h"
#include "app/common/KXSharing.h"
#include "app/routes/Link.h"
#include "app/routes/Routes.h"
#include "app/shell/ShellLog.h"
#include "app/shell/launch/ZVLaunchingManager.h"
#include "app/shell/links/SchemeHandlers.h"
#include "app/shell/links/ZVGabbloSchemeHandler.h"
#include "base/Process.h"
#include "platform/foundation/Text.h"

using platform::Url;
using shell::masked;

namespace {

bool isMainScreenReady() {
  return ZVLaunchingManager::sharedInstance()->mainVcDidshow() &&
         ZVLoginManager::sharedInstance()->loginState() == ZVLoginState::loggedIn;
}

}  // namespace

const std::shared_ptr<ZVSchemeManager>& ZVSchemeManager::sharedInstance() {
  return base::shared<ZVSchemeManager>();
}

ZVSchemeManager::ZVSchemeManager()
    : schemeHandlers_{
          {"http", std::make_shared<ZVWebSchemeHandler>()},
          {"https", std::make_shared<ZVWebSchemeHandler>()},
          {"file", std::make_shared<ZVFileSchemeHandler>()},
          {"zelvarquicklogin", std::make_shared<ZVKXSchemeHandler>()},
          {ZVGabbloSchemeHandler::scheme(), std::make_shared<ZVGabbloSchemeHandler>()},
          {partners::kx::kMessengerScheme, std::make_shared<ZVKXShareSchemeHandler>()},
          {partners::kx::kPlatformScheme, std::make_shared<ZVKXShareSchemeHandler>()},
          {partners::kx::kContentScheme, std::make_shared<ZVKXShareSchemeHandler>()},
          {"zelvaroffice", std::make_shared<ZVOfficeSchemeHandler>()},
          {"zelvaroauth", std::make_shared<ZVOauthSchemeHandler>()},
          {"zelvarcmd", std::make_shared<ZVCMDSchemeHandler>()},
      } {}

void ZVSchemeManager::addRoutes() {
  routes::add<route::Link>([](ui::ViewController&, const route::Link& link) {
    sharedInstance()->openURL(link.url, link.transition);
  });
}

Url ZVSchemeManager::linkOf(const QVariantMap& payload) {
  return Url(payload.value("schema").toString());
}

const ZVSchemeHandler& ZVSchemeManager::schemeHandlerWithUrl(const Url& url) const {
  const auto found = schemeHandlers_.find(url.scheme());
  return found == schemeHandlers_.end() ? generalHandler_ : **found;
}

void ZVSchemeManager::handleLaunchOptions(const platform::LaunchOptions& options) {
  const Url url = options.url.isValid() ? options.url : linkOf(options.remoteNotification);
  shell::logInfo("启动的options " + masked(url));
  handleOpenURL(url, true);
}

bool ZVSchemeManager::openURL(const QString& url, ZVTransitionType animation) {
  return handleOpenURL(Url(url), false, {{kVcTransitionKey, static_cast<int>(animation)}});
}

bool ZVSchemeManager::handleOpenURL(const Url& url, bool fromLaunch, const QVariantMap& options) {
  if (options.contains("push_id")) {
    const int64_t code = platform::integerValue(options["push_id"].toString());
    ZVStatisticsReportManager::sharedInstance()->reportTouchLevel1(code);
  }
  if (url.text().isEmpty()) return false;
  shell::logInfo("url scheme to invoke zelvar is " + masked(url));

  const IncomingLink link{url, options, fromLaunch};
  const ZVSchemeHandler& handler = schemeHandlerWithUrl(url);
  if (!handler.loginRequired() || isMainScreenReady()) return handler.openURL(link);
  pending_ = link;
  return false;
}

bool ZVSchemeManager::startPendingHandler() {
  const std::optional<IncomingLink> link = std::exchange(pending_, std::nullopt);
  if (link) schemeHandlerWithUrl(link->url).openURL(*link);
  return link.has_value();
}
