#pragma once

#include "platform/desk/WebView.h"
#include "platform/ui/pages/ViewController.h"

class GXUIWebViewControllDelegate {
 public:
  virtual ~GXUIWebViewControllDelegate() = default;
  /// One of them before each load: a page whose URL contains "#hide" must not be cancelled.
  virtual void onHiddenLeftBar() {}
  virtual void onShowLeftBar() {}
};

/// Shows the chat platform's authorisation pages. Their links to the app's own scheme arrive at the
/// app's URL entry. Main thread. The app does not use it yet.
class GXUIWebViewControll final : public ui::ViewController, public desk::WebViewDelegate {
 public:
  GXUIWebViewControll(ui::Weak<GXUIWebViewControllDelegate> delegate, QString appId);

  void refresh(const QString& url);

  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;

 private:
  bool shouldStartLoad(desk::WebView&, const QString& url, desk::WebNavigation) override;

  const ui::Weak<GXUIWebViewControllDelegate> delegate_;
  const QString appId_;
  const std::shared_ptr<desk::WebView> webView_ = std::make_shared<desk::WebView>();
};
