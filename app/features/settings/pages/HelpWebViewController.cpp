#include "app/features/settings/pages/HelpWebViewController.h"

#include "app/common/LogModules.h"
#include "app/common/items/CloudItems.h"
#include "app/common/text/Links.h"
#include "app/features/settings/pages/ZVSettingFeedbackViewController.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/Log.h"
#include "platform/net/HttpClient.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/pages/Steps.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace {

constexpr int kCannotShowUrl = 101;
constexpr int kLoadInterrupted = 102;

QString helpAddress() {
  const ZelvarUserPtr user = currentLoginUser();
  const QString own = user ? user->helpUrl() : QString();
  return own.isEmpty() ? platform::deploymentText("web.help") : own;
}

}  // namespace

HelpWebViewController::HelpWebViewController() {
  defaultTitle = "帮助与反馈";
  setLoadedURL(URLWithUTF8String(helpAddress()));
}

void HelpWebViewController::viewDidLoad() {
  WebViewController::viewDidLoad();
  navigationItem()->setBackTitle("");
  navigationItem()->setRightItem(ui::BarItem::text(
      "反馈", weakly([this](ui::BarItem&) { ui::push<ZVSettingFeedbackViewController>(*this); })));
}

void HelpWebViewController::didFailLoad(desk::WebView& view, const platform::Error& error) {
  platform::logError(kModuleUI,
                     QString("Load help url failed : %1 %2").arg(error.domain).arg(error.code));
  stopLoading();
  if (error.code == platform::httpCancelled) return;
  if (error.code == kLoadInterrupted && error.domain == "WebKitErrorDomain") return;
  const bool isUnsupported = error.code == platform::httpBadScheme || error.code == kCannotShowUrl;
  if (!isUnsupported || !loadedURL().isValid()) {
    showFailure();
    return ZVMessageTip::tip("加载帮助文档失败");
  }
  loadedText = loadedURL().text();
  view.loadHtml(htmlStringFromText(loadedText).toUtf8());
}
