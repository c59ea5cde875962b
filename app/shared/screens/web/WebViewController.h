#pragma once

#include "app/routes/ZVSchemeHandlerDelegate.h"
#include "app/shared/views/messages/LoadingTip.h"
#include "platform/desk/WebView.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/foundation/text/Url.h"
#include "platform/ui/pages/NavigationController.h"

class WebToolBar;

/// The app's page for web content: an address or a plain text, under a title that follows the page,
/// with buttons to go back and to close. Set what it shows before it is shown. Main thread.
class WebViewController : public ui::ViewController,
                          public desk::WebViewDelegate,
                          public ZVSchemeHandlerDelegate {
 public:
  // Pages for links. A link may name a web address or a text; for any other scheme these give null.
  static QStringList requiredParams() { return {"url"}; }
  static std::shared_ptr<WebViewController> viewControllerWithUserInfos(const QVariantMap& params);
  /// For "scheme://openweb?tageturl=BASE64", in a navigation stack of its own.
  static std::shared_ptr<ui::NavigationController> viewControllerWithSchemeURL(
      const platform::Url& link);
  ZVTransitionType transitionType() const override { return ZVTransitionType::modal; }
  std::optional<bool> hasDismissButton() const override { return false; }

  /// Parts without an equals sign are skipped; the last of equal keys holds.
  static QMap<QString, QString> dictionaryForQueryString(const QString& query);
  static QString urlDecode(QString text);

  WebViewController();

  const platform::Url& loadedURL() const { return loadedURL_; }
  /// A bare "www" address gets "http://"; another one without a scheme is shown as text.
  void setLoadedURL(const platform::Url& url);
  QString loadedText;
  /// Unless null, page titles do not replace it.
  QString defaultTitle;
  /// The Cookie header of the first request.
  QString cookie;
  /// Links to the deployment's app store go to the system.
  bool canOpeniTunesLink = true;

  const std::shared_ptr<desk::WebView>& webView() const { return webView_; }
  /// Of the latest navigation request.
  const platform::Url& currentURL() const { return currentURL_; }
  void reloadURL(const platform::Url& url);
  virtual void loadURLRequest();
  void loadURLString(const QString& encoded);
  void executJS(const QString& script) { webView_->evaluate(script); }
  /// Hands the link to another program; false when there is none.
  bool openURL(const platform::Url& url);
  /// The tool bar is hidden whenever the page appears.
  void setToolbarHidden(bool hidden, bool animated);
  void closeAction() { dismiss(true); }

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;
  void viewDidLayoutSubviews() override;

 protected:
  bool shouldStartLoad(desk::WebView&, const QString& url, desk::WebNavigation kind) override;
  void didStartLoad(desk::WebView&) override;
  void didFinishLoad(desk::WebView&) override;
  void didFailLoad(desk::WebView&, const platform::Error& error) override;

  void startLoading();
  void stopLoading();
  /// Covers the browser's own page, which speaks of protocols.
  void showFailure();
  virtual void resetNavigationItem();
  void delayResetNavigationItem();

 private:
  void modifyUserAgent();
  void showText();
  void showTitle(const QString& title);
  void updateToolbar();
  void refreshAction();
  void backAction();
  void leavePage();
  void hideSpinner();

  const std::shared_ptr<desk::WebView> webView_;
  const std::shared_ptr<WebToolBar> toolBar_;
  ui::ViewPtr failure_;
  platform::Url loadedURL_;
  platform::Url currentURL_;
  int load_ = 0;  // counts starts and failures, so that a late title is dropped
  platform::DelayedCalls calls_;
  LoadingTip loadingTip_;
};
