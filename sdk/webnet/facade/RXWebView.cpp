#include "sdk/webnet/facade/RXWebView.h"

#include "base/Process.h"
#include "platform/foundation/UserDefaults.h"
#include "sdk/webnet/core/common/Statistics.h"
#include "sdk/webnet/core/device/RXInfo.h"
#include "sdk/webnet/core/load/RXProxyURLProtocol.h"
#include "sdk/webnet/core/load/RXResponseCache.h"

namespace webnet {

using desk::WebViewDelegate;

RXWebView::RXWebView() {
  WebView::setDelegate(this);
  if (!page()) return;
  const QString custom = platform::UserDefaults::standard()->text(kUserAgentKey);
  page()->setRequestUserAgent((custom.isEmpty() ? page()->userAgent() : custom) + kUserAgentToken);
}

RXWebView::~RXWebView() {
  platform::NotificationCenter::shared()->post(kRXDoReportNotification);
}

void RXWebView::load(const desk::WebRequest& request) {
  willNavigate();
  WebView::load(request);
}

void RXWebView::goBack() {
  willNavigate();
  WebView::goBack();
}

void RXWebView::goForward() {
  willNavigate();
  WebView::goForward();
}

void RXWebView::willNavigate() {
  startNewRequest_ = isUserAction_ = true;
  base::shared<RXResponseCache>()->clear();
}

ui::View* RXWebView::hitTest(QPointF point) {
  isUserAction_ = true;
  return WebView::hitTest(point);
}

template <class Event, class... Values>
void RXWebView::relay(Event event, const Values&... values) {
  if (const auto client = client_.lock()) (*client.*event)(*this, values...);
}

/// Of the addresses that the engine loads, it asks only about the main frame's.
bool RXWebView::shouldStartLoad(WebView&, const QString& url, desk::WebNavigation kind) {
  if (url.startsWith("http")) {
    const bool isTimed = std::exchange(isUserAction_, false);
    base::shared<RXProxyURLProtocol>()->setCurrentMainURL(
        url, isTimed ? std::optional(nowSeconds()) : std::nullopt);
    startNewRequest_ = true;
  }
  const auto client = client_.lock();
  return !client || client->shouldStartLoad(*this, url, kind);
}

void RXWebView::didFinishLoad(WebView&) {
  const auto client = std::dynamic_pointer_cast<RXWebViewDelegate>(client_.lock());
  if (client && std::exchange(startNewRequest_, false)) client->mainFrameDidFinishLoading(*this);
  relay(&WebViewDelegate::didFinishLoad);
}

void RXWebView::didStartLoad(WebView&) {
  relay(&WebViewDelegate::didStartLoad);
}
void RXWebView::didFailLoad(WebView&, const platform::Error& error) {
  relay(&WebViewDelegate::didFailLoad, error);
}
void RXWebView::didProgress(WebView&, double share) {
  relay(&WebViewDelegate::didProgress, share);
}
void RXWebView::didChangeTitle(WebView&, const QString& title) {
  relay(&WebViewDelegate::didChangeTitle, title);
}
void RXWebView::didReceiveMessage(WebView&, const QString& handler, const QVariant& message) {
  relay(&WebViewDelegate::didReceiveMessage, handler, message);
}

}  // namespace webnet
