#pragma once

#include "platform/desk/WebView.h"
#include "platform/ui/pages/ViewController.h"

namespace ui {
class Spinner;
}

/// One of the SDK's web pages, with a spinner while it loads. Main thread.
class MWWebViewController : public ui::ViewController, public desk::WebViewDelegate {
 public:
  struct Delegate {
    std::function<bool(const QString& url)> shouldStartLoad;
    std::function<void(const platform::Error&)> didFailLoad;
    std::function<void(const MWWebViewController&)> didDisappear;
  };

  explicit MWWebViewController(Delegate delegate) : delegate_(std::move(delegate)) {}

  /// With a null title the page's own is shown. A file is shown as a page of the social space.
  void loadReqURL(const QString& url, const QString& title);
  void evaluate(const QString& script);
  /// Why the last load failed.
  const platform::Error& error() const { return error_; }

  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;
  void viewDidDisappear(bool) override { delegate_.didDisappear(*this); }

 private:
  bool shouldStartLoad(desk::WebView&, const QString& url, desk::WebNavigation) override;
  void didStartLoad(desk::WebView&) override;
  void didFinishLoad(desk::WebView&) override;
  void didFailLoad(desk::WebView&, const platform::Error& error) override;

  const Delegate delegate_;
  std::shared_ptr<desk::WebView> webView_;
  std::shared_ptr<ui::Spinner> spinner_;
  bool showsPageTitle_ = false;
  platform::Error error_;
};
