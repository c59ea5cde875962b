#include "sdk/chatapp/web/GXUIWebViewControll.h"

#include "platform/events/Application.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/chatapp/transport/GabbloApiUtil.h"

GXUIWebViewControll::GXUIWebViewControll(ui::Weak<GXUIWebViewControllDelegate> delegate,
                                         QString appId)
    : delegate_(std::move(delegate)), appId_(std::move(appId)) {}

void GXUIWebViewControll::refresh(const QString& url) {
  webView_->loadUrl(url);
}

void GXUIWebViewControll::viewDidLoad() {
  view()->setBackgroundColor(Qt::white);
  webView_->setDelegate(this);
  setAdjustsScrollInsets(false);
  view()->add(webView_);
}

void GXUIWebViewControll::viewDidLayoutSubviews() {
  webView_->setFrame(view()->bounds().adjusted(0, topGuideLength(), 0, 0));
}

bool GXUIWebViewControll::shouldStartLoad(desk::WebView&, const QString& url, desk::WebNavigation) {
  if (const auto delegate = delegate_.lock()) {
    url.contains("#hide") ? delegate->onHiddenLeftBar() : delegate->onShowLeftBar();
  }
  const platform::Url link(url);
  if (!GabbloApiUtil::isAppOpenUrl(link, appId_)) return true;
  // Later, since the link may close this page.
  platform::Queue::main().async([link] { platform::Application::shared()->openUrl(link); });
  return false;
}
