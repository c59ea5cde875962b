#include "app/shared/screens/web/WebViewController.h"

#include <QRegularExpression>

#include "app/common/LogModules.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/text/Links.h"
#include "app/shared/screens/web/WebToolBar.h"
#include "app/shared/views/bars/ZVCustomNavigationBar.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Query.h"
#include "platform/net/HttpClient.h"

using platform::Url;

namespace {

constexpr const char* kLoadingTitle = "正在加载...";
constexpr int kCannotShowUrl = 101;
constexpr int kLoadInterrupted = 102;
constexpr int kFirstHttpError = 400;
/// Most pages are there before it shows.
constexpr double kSecondsBeforeSpinner = 1;

bool hasScheme(const Url& url, const char* scheme) {
  return url.scheme().compare(QLatin1String(scheme), Qt::CaseInsensitive) == 0;
}

/// The address is untrusted: file:, javascript: and data: would run with the app's cookies and
/// files.
std::shared_ptr<WebViewController> pageForLink(const Url& url) {
  if (!url.isValid()) return nullptr;
  if (!url.scheme().isEmpty() && !hasScheme(url, "http") && !hasScheme(url, "https")) {
    platform::logError(kModuleNone, "link refused, scheme: " + url.scheme());
    return nullptr;
  }
  const auto page = std::make_shared<WebViewController>();
  page->setLoadedURL(url);
  return page;
}

bool isAppStoreLink(const Url& url) {
  const auto store = platform::deploymentText("web.app_store_host");
  return !store.isEmpty() && ('.' + url.host()).endsWith('.' + store, Qt::CaseInsensitive);
}

}  // namespace

// --- Links ---

std::shared_ptr<WebViewController> WebViewController::viewControllerWithUserInfos(
    const QVariantMap& params) {
  const QVariant value = params.value("url");
  if (value.typeId() != QMetaType::QString) return pageForLink(value.value<Url>());
  const QString text = value.toString();
  if (!isPlainText(text)) return pageForLink(URLWithUTF8String(text));
  const auto page = std::make_shared<WebViewController>();
  page->loadedText = text;
  return page;
}

std::shared_ptr<ui::NavigationController> WebViewController::viewControllerWithSchemeURL(
    const Url& link) {
  const QString prefix = "//openweb?";
  if (!link.rest().startsWith(prefix)) return nullptr;
  const QString encoded = platform::parseQuery(link.rest().mid(prefix.size()))["tageturl"];
  if (encoded.isEmpty()) return nullptr;
  const auto page = pageForLink(Url(QString::fromUtf8(QByteArray::fromBase64(encoded.toLatin1()))));
  if (!page) return nullptr;
  return std::make_shared<ui::NavigationController>(page, std::make_shared<BlurNavigationBar>());
}

QMap<QString, QString> WebViewController::dictionaryForQueryString(const QString& query) {
  return platform::parseQuery(QString(query).replace('+', ' '), {.decodesKeys = true});
}

QString WebViewController::urlDecode(QString text) {
  return platform::percentDecoded(text.replace('+', ' '));
}

bool WebViewController::openURL(const Url& url) {
  return platform::Application::shared()->urlOpener().open(url);
}

// --- The screen ---

WebViewController::WebViewController()
    : webView_(std::make_shared<desk::WebView>()), toolBar_(std::make_shared<WebToolBar>()) {
  setAdjustsScrollInsets(false);
  setHidesBottomBarWhenPushed(true);
}

void WebViewController::viewDidLoad() {
  showTitle(kLoadingTitle);
  modifyUserAgent();
  view()->setBackgroundColor(Qt::white);
  view()->add(webView_)->setDelegate(this);
  view()->add(toolBar_);
  toolBar_->backwardButton->onTap(weakly([this](ui::Control&) { webView_->goBack(); }));
  toolBar_->forwardButton->onTap(weakly([this](ui::Control&) { webView_->goForward(); }));
  toolBar_->refreshButton->onTap(weakly([this](ui::Control&) { refreshAction(); }));
  loadURLRequest();
  resetNavigationItem();
}

void WebViewController::viewWillAppear(bool) {
  setToolbarHidden(true, false);
}

void WebViewController::viewWillDisappear(bool) {
  hideSpinner();
}

void WebViewController::viewDidLayoutSubviews() {
  const QRectF area = view()->bounds().marginsRemoved(barInsets());
  const double barHeight = toolBar_->isHidden() ? 0 : WebToolBar::kHeight;
  webView_->setFrame(area.adjusted(0, 0, 0, -barHeight));
  if (failure_) failure_->setFrame(webView_->frame());
  toolBar_->setFrame({0, area.bottom() - barHeight, area.width(), WebToolBar::kHeight});
}

void WebViewController::showTitle(const QString& title) {
  setTitle(defaultTitle.isNull() ? title : defaultTitle);
}

/// All pages share one agent, so the suffix is added once.
void WebViewController::modifyUserAgent() {
  desk::WebPage* page = webView_->page();
  if (!page || page->userAgent().endsWith("(IPhone)")) return;
  const QString& version = CloudDeviceManager::sharedManager()->zelvarVersionString;
  page->setUserAgent(QString("%1 Zelvar/%2 (IPhone)").arg(page->userAgent(), version));
}

// --- Loading ---

void WebViewController::setLoadedURL(const Url& url) {
  const bool isBare = url.scheme().isEmpty() && url.text().startsWith("www");
  loadedURL_ = isBare ? Url("http://" + url.text()) : url;
}

void WebViewController::reloadURL(const Url& url) {
  setLoadedURL(url);
  loadURLRequest();
}

void WebViewController::loadURLRequest() {
  if (!loadedURL_.scheme().isEmpty()) {
    // What follows may hold the user's key.
    static const QRegularExpression valuesStart("[?#]");
    showTitle(loadedURL_.text().left(loadedURL_.text().indexOf(valuesStart)));
    desk::WebRequest request{.url = loadedURL_.text()};
    if (!cookie.isNull()) request.headers["Cookie"] = cookie.toUtf8();
    return webView_->load(request);
  }
  if (loadedURL_.isValid()) loadedText = loadedURL_.text();
  if (loadedText.isNull()) return;
  showTitle(loadedText);
  showText();
}

void WebViewController::loadURLString(const QString& encoded) {
  const Url url(platform::percentDecoded(encoded));
  if (url.isValid()) webView_->loadUrl(url.text());
}

void WebViewController::showText() {
  webView_->loadHtml(htmlStringFromText(loadedText).toUtf8());
}

bool WebViewController::shouldStartLoad(desk::WebView&, const QString& url,
                                        desk::WebNavigation kind) {
  // The web view of a phone leaves links into an app to the system.
  if (kind == desk::WebNavigation::linkClicked && hasScheme(Url(url), "zelvar")) {
    openURL(Url(url));
    return false;
  }
  currentURL_ = Url(url);
  delayResetNavigationItem();
  if (hasScheme(currentURL_, "jsbridge")) return false;
  return !(canOpeniTunesLink && isAppStoreLink(currentURL_) && openURL(currentURL_));
}

void WebViewController::didStartLoad(desk::WebView&) {
  ++load_;
  if (const auto shown = std::exchange(failure_, nullptr)) {
    shown->removeFromParent();
    showTitle(kLoadingTitle);
  }
  startLoading();
}

void WebViewController::didFinishLoad(desk::WebView&) {
  if (defaultTitle.isNull()) {
    webView_->evaluate("document.title", weakly([this, load = load_](const QVariant& title) {
                         if (load != load_) return;
                         // A page in a sandbox, such as a shared note, answers nothing.
                         showTitle(title.isValid() ? title.toString() : webView_->title());
                       }));
  }
  stopLoading();
  resetNavigationItem();
}

void WebViewController::didFailLoad(desk::WebView& view, const platform::Error& error) {
  // The server's own page tells what is wrong, such as that a share is gone.
  if (error.code >= kFirstHttpError) return didFinishLoad(view);
  stopLoading();
  if (error.code == platform::httpCancelled) return;
  if (error.code == kLoadInterrupted && error.domain == "WebKitErrorDomain") return;
  ++load_;
  const bool isUnsupported = error.code == platform::httpBadScheme || error.code == kCannotShowUrl;
  if (isUnsupported && currentURL_.isValid()) {
    loadedText = currentURL_.text();
    return showText();
  }
  setTitle("加载失败");
  showFailure();
  platform::logInfo(kModuleNone, QString("web view load failed:errorCode=%1").arg(error.code));
}

void WebViewController::showFailure() {
  if (failure_) failure_->removeFromParent();
  failure_ =
      ZVEmptyView::initWithFullText("请检查网络后重新加载", ui::Image::named("img_qrcode_wifi"),
                                    "重新加载", weakly([this] { refreshAction(); }));
  failure_->setBackgroundColor(Qt::white);
  failure_->setFrame(webView_->frame());
  view()->insertAbove(failure_, webView_.get());
}

// --- Tool bar ---

void WebViewController::setToolbarHidden(bool hidden, bool animated) {
  if (hidden == toolBar_->isHidden()) return;
  toolBar_->setHidden(hidden);
  updateToolbar();
  if (!isViewLoaded()) return;
  view()->setNeedsLayout();
  if (animated) ui::animate(0.5, [&] { view()->layoutNow(); });
}

void WebViewController::startLoading() {
  toolBar_->setLoading(true);
  updateToolbar();
  calls_.cancel("spinner");
  calls_.later("spinner", kSecondsBeforeSpinner, [this] {
    if (isVisible()) loadingTip_.show();
  });
}

void WebViewController::stopLoading() {
  toolBar_->setLoading(false);
  updateToolbar();
  hideSpinner();
}

void WebViewController::hideSpinner() {
  calls_.cancel("spinner");
  loadingTip_.hide();
}

void WebViewController::updateToolbar() {
  toolBar_->backwardButton->setEnabled(webView_->canGoBack());
  toolBar_->forwardButton->setEnabled(webView_->canGoForward());
}

void WebViewController::refreshAction() {
  if (!loadedText.isNull()) return loadURLRequest();
  if (webView_->page() && !webView_->page()->url().isEmpty()) return webView_->reload();
  if (currentURL_.isValid()) webView_->loadUrl(currentURL_.text());
}

// --- Navigation bar ---

void WebViewController::resetNavigationItem() {
  // Later, because the action replaces the button that is calling it.
  const auto back =
      weakly([this](ui::BarItem&) { calls_.later("back", 0, [this] { backAction(); }); });
  ui::BarItems items{ui::BarItem::image(ui::Image::named("navbar_ic_back"), back)};
  if (webView_->canGoBack()) {
    items.push_back(ui::BarItem::text("关闭", weakly([this](ui::BarItem&) { leavePage(); })));
  }
  navigationItem()->setLeftItems(items);
}

void WebViewController::delayResetNavigationItem() {
  calls_.cancel("items");
  calls_.later("items", 0.1, [this] { resetNavigationItem(); });
}

void WebViewController::backAction() {
  if (!webView_->canGoBack()) return leavePage();
  webView_->goBack();
  delayResetNavigationItem();
}

void WebViewController::leavePage() {
  ui::NavigationController* navigation = navigationController();
  if (!navigation || navigation->pages().size() < 2) return closeAction();
  navigation->pop(true);
}
