#include "sdk/openplatform/web/MWWebViewController.h"

#include "platform/foundation/files/Files.h"
#include "platform/foundation/text/Url.h"
#include "platform/ui/controls/Spinner.h"
#include "sdk/openplatform/common/Endpoints.h"

void MWWebViewController::viewDidLoad() {
  setReachesUnderBars(false);
  view()->setBackgroundColor(Qt::white);
  webView_ = view()->add(std::make_shared<desk::WebView>());
  webView_->setDelegate(this);
  spinner_ = view()->add(std::make_shared<ui::Spinner>(Qt::gray));
  spinner_->sizeToFit();
}

void MWWebViewController::viewDidLayoutSubviews() {
  webView_->setFrame(view()->bounds());
  spinner_->setCenter(view()->bounds().center());
}

void MWWebViewController::loadReqURL(const QString& url, const QString& title) {
  view();
  showsPageTitle_ = title.isNull();
  setTitle(title);
  error_ = {};
  const platform::Url link(url);
  if (!link.isFile()) return webView_->load({.url = url, .usesCache = false});
  webView_->loadHtml(
      platform::files::read(link.path()).value_or(""),
      openplatform::address(openplatform::Service::social, "/local?" + link.query()));
}

void MWWebViewController::evaluate(const QString& script) {
  if (webView_) webView_->evaluate(script);
}

bool MWWebViewController::shouldStartLoad(desk::WebView&, const QString& url, desk::WebNavigation) {
  return delegate_.shouldStartLoad(url);
}

void MWWebViewController::didStartLoad(desk::WebView&) {
  spinner_->start();
}

void MWWebViewController::didFinishLoad(desk::WebView& webView) {
  spinner_->stop();
  if (showsPageTitle_) setTitle(webView.title());
}

void MWWebViewController::didFailLoad(desk::WebView&, const platform::Error& error) {
  spinner_->stop();
  const bool wasRefusedByUs = error.domain == "WebKitErrorDomain" && error.code == 102;
  if (wasRefusedByUs || error.code == -999) return;
  error_ = error;
  delegate_.didFailLoad(error);
}
