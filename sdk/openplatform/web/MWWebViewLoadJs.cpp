#include "sdk/openplatform/web/MWWebViewLoadJs.h"

#include "platform/foundation/queues/Queue.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/common/MwApiTool.h"

using namespace openplatform;

void MWWebViewLoadJs::loadJS(const QString& appId, const QString& openId, const QString& key) {
  if (appId.isNull() || openId.isNull() || key.isNull()) return;
  const platform::Url site(address(Service::social, "/"));
  // A redirect may have led to another site.
  script_ = QString(
                "if (location.hostname == %1 && window.localStorage) try { document.domain = %1; "
                "localStorage[%2] = encodeURIComponent(%3); } catch (e) {}")
                .arg(MwApiTool::scriptLiteral(site.host()),
                     MwApiTool::scriptLiteral(openId + '_' + appId), MwApiTool::scriptLiteral(key));
  webView_ = std::make_shared<desk::WebView>();
  webView_->setDelegate(this);
  webView_->loadUrl(site.text());
}

void MWWebViewLoadJs::didFinishLoad(desk::WebView& webView) {
  webView.evaluate(script_, weakly([this, &webView](const QVariant&) { dropLater(webView); }));
}

void MWWebViewLoadJs::didFailLoad(desk::WebView& webView, const platform::Error&) {
  dropLater(webView);
}

void MWWebViewLoadJs::dropLater(desk::WebView& webView) {
  if (&webView != webView_.get()) return;
  platform::Queue::main().async([done = std::exchange(webView_, nullptr)] {});
}
