#include "app/features/preview/online/PreviewWebView.h"

#include "app/common/LogModules.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/records/Json.h"
#include "platform/net/HttpClient.h"

namespace {

void logProtocol(const QString& text) {
  platform::logDebug(kModuleProtocol, text);
}

/// The value of the first query item; empty unless that is a JSON object.
QJsonObject parseJsbridgeReq(const QString& query) {
  const QString value = query.section('&', 0, 0).section('=', 1);
  const QJsonObject params = platform::jsonObject(QByteArray::fromPercentEncoding(value.toUtf8()));
  logProtocol("paramDict:" + platform::toJson(params));
  return params;
}

}  // namespace

PreviewWebView::PreviewWebView(OnlinePreview preview, std::function<void()> failed,
                               std::shared_ptr<desk::WebView> webView)
    : preview_(std::move(preview)), failed_(std::move(failed)), webView_(add(std::move(webView))) {
  webView_->setDelegate(this);
}

// --- Loading the page ---

void PreviewWebView::loadRequest(double timeout) {
  logProtocol("url:" + preview_.pageUrl());
  firstLoadPage_ = true;
  timeout_ = timeout;
  restartTimeout();
  loadingTip_.show();
  webView_->load({.url = preview_.pageUrl(), .usesCache = false});
}

void PreviewWebView::restartTimeout() {
  timeoutTimer_.once(timeout_, weakly([this] { fail("timed out"); }));
}

void PreviewWebView::didProgress(desk::WebView&, double) {
  if (timeoutTimer_.isActive()) restartTimeout();
}

/// The indicator stays until the page has content.
void PreviewWebView::didFinishLoad(desk::WebView&) {
  platform::logDebug(kModuleView, "web view load finished");
  timeoutTimer_.cancel();
  if (!firstLoadPage_ || !showsOwnPage()) return loadingTip_.hide();
  firstLoadPage_ = false;
  start();
}

/// Not at once: the owner drops this view, and the browser is still telling of its failure.
void PreviewWebView::didFailLoad(desk::WebView&, const platform::Error& error) {
  if (error.code == platform::httpCancelled) return;
  timeoutTimer_.once(0, weakly([this, code = error.code] { fail(QString::number(code)); }));
}

void PreviewWebView::fail(const QString& reason) {
  logProtocol("loadwebview error " + reason);
  loadingTip_.hide();
  failed_();
}

// --- Speaking with the page ---

bool PreviewWebView::showsOwnPage() const {
  return webView_->page() && preview_.isOnServer(webView_->page()->url());
}

void PreviewWebView::sendInit(const QString& path) {
  logProtocol("js:" + preview_.masked().initScript(path));
  webView_->evaluate(preview_.initScript(path));
}

void PreviewWebView::sendCommand(const QString& name, const QString& values) {
  webView_->evaluate("qpreview.onClientResponse('" + name + "'," + values + ")");
}

bool PreviewWebView::shouldStartLoad(desk::WebView&, const QString& url, desk::WebNavigation) {
  if (url.startsWith("jsbridge:") && showsOwnPage()) obey(url);
  return true;
}

/// The query does not name the command: a folder in an archive may be called anything.
void PreviewWebView::obey(const QString& url) {
  const auto is = [head = url.section('?', 0, 0)](const char* command) {
    if (!head.contains(command, Qt::CaseInsensitive)) return false;
    logProtocol(command);
    return true;
  };
  const QJsonObject params = parseJsbridgeReq(url.section('?', 1));
  if (is("loadFinish")) {
    loadingTip_.hide();
    hasMore_ = params["hasMore"].toVariant().toInt() != 0;
    contentDidLoad(params);
  } else if (is("updatePage")) {
    addPageIfNearEnd();
  } else if (is("openFile")) {
    openFile(params);
  } else {
    is("webLog");
  }
}

void PreviewWebView::addPageIfNearEnd() {
  const double length = scrollView().contentSize().height();
  const double offset = scrollView().offset().y();
  if (!hasMore_ || length - offset > 2 * height()) return;
  logProtocol(QString::asprintf("contentsize.height:%f, offset.y:%f, bounds.height:%f", length,
                                offset, height()));
  loadingTip_.show();
  sendCommand("addMorePage");
}
