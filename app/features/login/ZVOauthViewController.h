#pragma once

#include "app/routes/ZVSchemeHandlerDelegate.h"
#include "platform/desk/WebView.h"
#include "platform/foundation/text/Url.h"
#include "platform/ui/controls/ProgressView.h"
#include "platform/ui/pages/ViewController.h"

/// Lets the user authorise an office app on the service's web page, and returns the outcome to that
/// app by its own link scheme. Main thread.
class ZVOauthViewController final : public ui::ViewController,
                                    public desk::WebViewDelegate,
                                    public ZVSchemeHandlerDelegate {
 public:
  static QStringList requiredParams() { return {"client_id", "app", "action"}; }
  static std::shared_ptr<ZVOauthViewController> viewControllerWithUserInfos(
      const QVariantMap& params) {
    return std::make_shared<ZVOauthViewController>(params);
  }
  ZVTransitionType transitionType() const override { return ZVTransitionType::modal; }
  std::optional<bool> hasDismissButton() const override { return false; }

  /// The parameters are those of a link from outside, and untrusted.
  explicit ZVOauthViewController(QVariantMap outlinkInfo);

  void viewDidLoad() override;

 private:
  QString param(const QString& name) const { return outlinkInfo_.value(name).toString(); }
  void setupCookies();
  void loadOauthWebView();
  /// Null when there is no scheme that the code may be sent to.
  QString buildPassbackScheme() const;
  platform::Url returnLink(const QVariantMap& outcome) const;

  bool shouldStartLoad(desk::WebView&, const QString& url, desk::WebNavigation) override;
  void didProgress(desk::WebView&, double share) override { progressView_->setProgress(share); }
  void didFinishLoad(desk::WebView&) override { progressView_->setProgress(0); }
  void didFailLoad(desk::WebView&, const platform::Error&) override {
    progressView_->setProgress(0);
  }
  void didReceiveMessage(desk::WebView&, const QString& handler, const QVariant& body) override;

  const QVariantMap outlinkInfo_;
  const std::shared_ptr<desk::WebView> webView_ = std::make_shared<desk::WebView>();
  const std::shared_ptr<ui::ProgressView> progressView_ = std::make_shared<ui::ProgressView>();
};
