#pragma once

#include "app/features/login/LoginPage.h"
#include "platform/desk/WebView.h"
#include "platform/foundation/text/Url.h"
#include "platform/ui/controls/Spinner.h"

/// Shows the user agreement above a button that accepts it. Its links open outside the app. Main
/// thread.
class AgreementViewController final : public login::LoginPage, public desk::WebViewDelegate {
 public:
  AgreementViewController() : LoginPage("用户协议", Qt::white) {}

  /// The document that ships with the app.
  static platform::Url agreementUrl();

  /// Called once, with true, when the user agrees.
  std::function<void(bool agreed)> completeHandler;

  void viewDidLoad() override;

 private:
  void agreeAction();

  bool shouldStartLoad(desk::WebView&, const QString& url, desk::WebNavigation kind) override;
  void didStartLoad(desk::WebView&) override { activityIndicator_->start(); }
  void didFinishLoad(desk::WebView&) override { activityIndicator_->stop(); }
  void didFailLoad(desk::WebView&, const platform::Error&) override { activityIndicator_->stop(); }

  const std::shared_ptr<ui::Spinner> activityIndicator_ = std::make_shared<ui::Spinner>();
};
