#include "sdk/chatapp/web/WapAuthHandler.h"

#include "base/Process.h"
#include "base/RandomSource.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"

namespace {

constexpr double kLoadDelaySeconds = 0.1;

QString platformUrl(const QString& pathAndQuery) {
  return platform::deploymentText("chat.url") + pathAndQuery;
}

}  // namespace

const std::shared_ptr<WapAuthHandler>& WapAuthHandler::shareWapAuthHandlerInstance() {
  return base::shared<WapAuthHandler>();
}

void WapAuthHandler::beginWapAuth(const SendAuthReq& request, ui::ViewController& currentVC,
                                  const QString& appId, std::weak_ptr<GXApiDelegate> delegate) {
  endWapAuth();
  delegate_ = std::move(delegate);
  uid_ = QString::number(base::random().next());
  sendAuthReq_ = request;
  appId_ = appId;

  const auto page = webViewController_ = std::make_shared<GXUIWebViewControll>(this, appId);
  page->setTitle("Gabblo登录");
  onShowLeftBar();
  currentVC.present(std::make_shared<ui::NavigationController>(page), true);
  const QString url = platformUrl("/connect/mobilecheck?appid=" + appId_ + "&uid=" + uid_);
  platform::Queue::main().after(kLoadDelaySeconds,
                                page->weakly([&page = *page, url] { page.refresh(url); }));
}

bool WapAuthHandler::handleWapOAuthOpenUrl(const platform::Url& url) {
  const QString prefix = appId_ + "://wapoauth?";
  if (!webViewController_ || !url.text().startsWith(prefix) || url.text() == prefix) return false;
  webViewController_->refresh(platformUrl(
      "/connect/smsauthorize?appid=" + appId_ + "&redirect_uri=" + appId_ +
      "%3A%2F%2Foauth&response_type=code&scope=" + sendAuthReq_.scope +
      "&state=" + sendAuthReq_.state + "&uid=" + uid_ + '&' + url.text().mid(prefix.size())));
  return true;
}

bool WapAuthHandler::endWapAuth() {
  const auto page = std::exchange(webViewController_, nullptr);
  if (page) page->dismiss(true);
  return page != nullptr;
}

void WapAuthHandler::cancelWapOAuth() {
  const auto delegate = delegate_.lock();
  // Ended first: the delegate may begin the next one.
  if (!endWapAuth() || !delegate) return;
  SendAuthResp response;
  response.errCode = GXErrCodeUserCancel;
  delegate->onResp(response);
}

void WapAuthHandler::onHiddenLeftBar() {
  if (webViewController_) webViewController_->navigationItem()->setLeftItem(nullptr);
}

void WapAuthHandler::onShowLeftBar() {
  // Each load of a page asks for it: a new one would swallow the tap on the old.
  if (!webViewController_ || webViewController_->navigationItem()->leftItem()) return;
  webViewController_->navigationItem()->setLeftItem(
      ui::BarItem::text("取消", weakly([this](ui::BarItem&) { cancelWapOAuth(); })));
}
