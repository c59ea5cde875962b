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
#include "platform/foundation/files/Files.h"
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
    isOfferingFiles_ = false;
    offerFiles();
  });
  observer_.observe(platform::kFileIsBeingReceived, [this](const auto&) {
    ++filesToCome_;
    receivingTip_.show("正在接收文件...");
  });
  observer_.observe(platform::kFileWasNotReceived, [this](const platform::Notification& note) {
    fileCame();
    const bool isFolder = note.value("isFolder").toBool();
    ZVMessageTip::error(QString(isFolder ? "没有接收文件夹“%1”，请选择其中的文件"
                                         : "无法接收“%1”，请检查设备存储空间")
                            .arg(note.value("name").toString()));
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

  if (url.isFile()) {
    const bool isReceived = ZVFileSchemeHandler::liesInInbox(url);
    if (isReceived) {
      files_.push_back({url, ZVLoginManager::sharedInstance()->uid()});
    } else {
      platform::logError(kModuleNone, "OpenURL打开失败" + masked(url));
    }
    fileCame();
    return isReceived && isMainScreenReady();
  }
  const IncomingLink link{url, options, fromLaunch};
  const ZVSchemeHandler& handler = schemeHandlerWithUrl(url);
  if (!handler.loginRequired() || isMainScreenReady()) return handler.openURL(link);
  pending_ = link;
  return false;
}

bool ZVSchemeManager::startPendingHandler() {
  const std::optional<IncomingLink> link = std::exchange(pending_, std::nullopt);
  if (link) schemeHandlerWithUrl(link->url).openURL(*link);
  isOfferingFiles_ = false;
  return offerFiles() || link.has_value();
}

void ZVSchemeManager::fileCame() {
  filesToCome_ = std::max(filesToCome_ - 1, 0);
  if (filesToCome_ > 0) return;
  receivingTip_.hide();
  offerFiles();
}

/// A page that saves its files leads to the folder, and closes the pages below it.
bool ZVSchemeManager::offerFiles() {
  if (filesToCome_ > 0 || isOfferingFiles_ || !isMainScreenReady()) return false;
  QVariantList offered;
  for (const HandedFile& file : std::exchange(files_, {})) {
    const bool isOwn = file.uid.isNull() || file.uid == ZVLoginManager::sharedInstance()->uid();
    if (isOwn) {
      offered << QVariant::fromValue(file.url);
    } else {
      platform::files::remove(file.url.path());
    }
  }
  isOfferingFiles_ = !offered.isEmpty() && ZVFileSchemeHandler::offer(offered);
  return isOfferingFiles_;
}
