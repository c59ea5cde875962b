#pragma once

#include "platform/desk/WebView.h"

/// Stores the encrypted token in the local storage of the social space's site, where its pages
/// look for it, by way of a web view that nobody sees. Main thread. The app does not use it yet.
class MWWebViewLoadJs : public ui::Object, public desk::WebViewDelegate {
 public:
  /// Does nothing when one of the three is null. Takes the place of a load that is running.
  void loadJS(const QString& appId, const QString& openId, const QString& key);

 private:
  void didFinishLoad(desk::WebView& webView) override;
  void didFailLoad(desk::WebView& webView, const platform::Error&) override;
  void dropLater(desk::WebView& webView);

  std::shared_ptr<desk::WebView> webView_;
  QString script_;
};
