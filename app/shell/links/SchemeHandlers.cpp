#include "app/shell/links/SchemeHandlers.h"

#include <QFileInfo>

#include "app/common/LogModules.h"
#include "app/features/files/ZVTypeFrameViewController.h"
#include "app/features/files/directory/ZVDirectoryViewController.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ShareableLog.h"
#include "app/services/account/TrustedLinks.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/reports/CrashReportHelper.h"
#include "app/shared/share/partners/KXSharing.h"
#include "app/shell/Features.h"
#include "app/shell/Masked.h"
#include "app/shell/ShownPage.h"
#include "platform/events/Application.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Folders.h"
#include "platform/ui/pages/Question.h"

using platform::Queue;
using platform::Url;

namespace {

constexpr int kModal = static_cast<int>(ZVTransitionType::modal);

/// The partners' schemes open any other screen as the product's scheme does.
bool namesOtherHost(const Url& url, const QString& ownHost) {
  return url.host() != ownHost && shell::features().linkHosts.contains(url.host());
}

/// Whoever drops a file onto it means this one. Null when another page is open.
ZelvarDirPtr openFolder() {
  ui::ViewController* page = shell::topViewController();
  const auto* const tab = dynamic_cast<ZVTypeFrameViewController*>(page);
  if (tab) page = tab->currentViewController().get();
  const auto* const folder = dynamic_cast<ZVDirectoryViewController*>(page);
  return folder ? folder->currentDir() : nullptr;
}

void offerToOtherApps(const QString& path) {
  ui::Question{
      .title = QFileInfo(path).fileName(), .button = "用其他应用打开", .form = ui::Question::sheet}
      .ask([path] { platform::Application::shared()->urlOpener().open(Url::fromFile(path)); });
}

void shareLog() {
  Queue::global().async([] {
    const QString path = account::shareableLogFile();
    if (!path.isEmpty()) Queue::main().async([path] { offerToOtherApps(path); });
  });
}

void uploadLog(const QVariantMap& options) {
  CloudSettingManager::uploadLogRequest(
      "日志通过URL CMD上报", CrashReportHelper::shareInstance()->attachLog(), "reportLog",
      options.value("batchid").toString(), options.value("attach_info").toString());
}

}  // namespace

bool ZVWebSchemeHandler::openURL(const IncomingLink& link) const {
  QVariantMap params = link.options;
  params[kWebUrlKey] = QVariant::fromValue(account::withUserStateIfTrusted(link.url));
  return openHost("web", params);
}

/// Symbolic links and ".." are resolved first.
bool ZVFileSchemeHandler::liesInInbox(const Url& file) {
  const QString inbox = QFileInfo(platform::documentsFolder() + "/Inbox").canonicalFilePath();
  const QFileInfo own(QFileInfo(file.path()).canonicalFilePath());
  return own.isFile() && !inbox.isEmpty() && own.path() == inbox;
}

bool ZVFileSchemeHandler::offer(const QVariantList& files) {
  QVariantMap params{{kFilePathKey, files}, {kVcTransitionKey, kModal}};
  params["folder"] = QVariant::fromValue(openFolder());
  return openHostUnchecked("savefile", params);
}

bool ZVOfficeSchemeHandler::openURL(const IncomingLink& link) const {
  if (namesOtherHost(link.url, "docpreview")) return ZVSchemeHandler::openURL(link);
  QStringList parts = platform::percentDecoded(link.url.text()).split('|');
  QVariantMap params;
  if (parts.size() % 2 == 1) {
    const QStringList pieces = parts.takeFirst().split(':');
    if (pieces.size() > 1) params["host"] = pieces.last();
  }
  for (qsizetype key = 0; key < parts.size(); key += 2) params[parts[key]] = parts[key + 1];
  params[kVcTransitionKey] = kModal;
  return openHost("docpreview", params);
}

bool ZVOauthSchemeHandler::openURL(const IncomingLink& link) const {
  if (namesOtherHost(link.url, "oauth")) return ZVSchemeHandler::openURL(link);
  QVariantMap params = parseQuery(platform::percentDecoded(link.url.rest()));
  params[kVcTransitionKey] = kModal;
  return openHost("oauth", params);
}

bool ZVKXSchemeHandler::openURL(const IncomingLink& link) const {
  const QString& text = link.url.text();
  if (text.contains("action=2") && !text.contains("data") && !text.contains("result")) return false;
  const auto& login = ZVLoginManager::sharedInstance();
  if (login->loginState() == ZVLoginState::loggedIn) return false;
  showReturnSpinner();
  login->loginWithKXUrl(link.url, {});
  return true;
}

bool ZVKXShareSchemeHandler::openURL(const IncomingLink& link) const {
  return partners::kx::handleOpenURL(link.url);
}

bool ZVCMDSchemeHandler::openURL(const IncomingLink& link) const {
  if (link.url.host() == "sharelog") shareLog();
  if (link.url.host() == "uploadlog") uploadLog(link.options);
  return false;
}
