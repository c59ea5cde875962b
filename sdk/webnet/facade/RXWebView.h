#pragma once

#include "platform/desk/WebView.h"

namespace webnet {

/// A user default: the user agent that the library's web views append their token to.
inline const QString kUserAgentKey = QStringLiteral("UserAgent");

class RXWebViewDelegate : public desk::WebViewDelegate {
 public:
  /// Once for each page that was asked for, before didFinishLoad().
  virtual void mainFrameDidFinishLoading(desk::WebView&) {}
};

/// A web view whose plain-http requests load through the library, once RXWebViewHelper has started
/// it. Towards its delegate it is a web view like any other. Main thread.
class RXWebView final : public desk::WebView, public desk::WebViewDelegate {
 public:
  RXWebView();
  /// Has the usage report sent.
  ~RXWebView() override;

  void setDelegate(ui::Weak<desk::WebViewDelegate> delegate) override { client_ = delegate; }
  void load(const desk::WebRequest& request) override;
  void goBack() override;
  void goForward() override;
  ui::View* hitTest(QPointF point) override;

 private:
  void willNavigate();
  template <class Event, class... Values>
  void relay(Event event, const Values&... values);

  bool shouldStartLoad(WebView&, const QString& url, desk::WebNavigation kind) override;
  void didStartLoad(WebView&) override;
  void didFinishLoad(WebView&) override;
  void didFailLoad(WebView&, const platform::Error& error) override;
  void didProgress(WebView&, double share) override;
  void didChangeTitle(WebView&, const QString& title) override;
  void didReceiveMessage(WebView&, const QString& handler, const QVariant& message) override;

  ui::Weak<desk::WebViewDelegate> client_;
  bool startNewRequest_ = false;
  bool isUserAction_ = false;  // the next page is, as opposed to a redirect or a script's jump
};

}  // namespace webnet
