#include "app/shell/links/ZVSchemeManager.h"

#include "app/common/LogModules.h"
#include "app/features/files/openin/OpenInSaveFileViewController.h"
#include "app/routes/Link.h"
#include "app/routes/Routes.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/shared/share/partners/KXSharing.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "app/shell/Masked.h"
#include "app/shell/ZVLaunchingManager.h"
#include "app/shell/links/SchemeHandlers.h"
#include "app/shell/links/ZVGabbloSchemeHandler.h"
#include "base/Process.h"
#include "platform/events/HandedFiles.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Text.h"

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
      } {
  observer_.observe(kOpenInSavePageDidCloseNotification, [this](const platform::Notification&) {
    isOfferingFile_ = false;
    if (isMainScreenReady()) offerNextFile();
  });
  observer_.observe(platform::kFileIsBeingReceived,
                    [this](const auto&) { receivingTip_.show("正在接收文件..."); });
  observer_.observe(platform::kFileWasNotReceived, [this](const platform::Notification& note) {
    receivingTip_.hide();
    ZVMessageTip::error(
        QString("无法接收“%1”，请检查设备存储空间").arg(note.value("name").toString()));
  });
}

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
  platform::logInfo(kModuleNone, "启动的options " + masked(url));
  handleOpenURL(url, true);
}

bool ZVSchemeManager::openURL(const QString& url, ZVTransitionType animation) {
  return handleOpenURL(Url(url), false, {{kVcTransitionKey, static_cast<int>(animation)}});
}

bool ZVSchemeManager::handleOpenURL(const Url& url, bool fromLaunch, const QVariantMap& options) {
  if (options.contains("push_id")) {
    const int64_t code = platform::integerValue(options["push_id"].toString());
    reportTouch(code);
  }
  if (url.text().isEmpty()) return false;
  platform::logInfo(kModuleNone, "url scheme to invoke zelvar is " + masked(url));

  const IncomingLink link{url, options, fromLaunch};
  if (url.isFile()) {
    receivingTip_.hide();
    files_.push_back({link, ZVLoginManager::sharedInstance()->uid()});
    return isMainScreenReady() && (isOfferingFile_ || offerNextFile());
  }
  const ZVSchemeHandler& handler = schemeHandlerWithUrl(url);
  if (!handler.loginRequired() || isMainScreenReady()) return handler.openURL(link);
  pending_ = link;
  return false;
}

bool ZVSchemeManager::startPendingHandler() {
  const std::optional<IncomingLink> link = std::exchange(pending_, std::nullopt);
  if (link) schemeHandlerWithUrl(link->url).openURL(*link);
  isOfferingFile_ = false;
  return offerNextFile() || link.has_value();
}

/// A page that saves its file leads to the folder, and closes the pages below it.
bool ZVSchemeManager::offerNextFile() {
  while (!files_.empty()) {
    const HandedFile file = std::move(files_.front());
    files_.pop_front();
    if (!file.uid.isNull() && file.uid != ZVLoginManager::sharedInstance()->uid()) {
      ZVFileSchemeHandler::discard(file.link.url);
      continue;
    }
    isOfferingFile_ = schemeHandlerWithUrl(file.link.url).openURL(file.link);
    if (isOfferingFile_) return true;
  }
  return false;
}
