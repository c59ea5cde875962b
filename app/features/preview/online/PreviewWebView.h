#pragma once

#include <QJsonObject>

#include "app/features/preview/online/OnlinePreview.h"
#include "app/shared/views/messages/LoadingTip.h"
#include "platform/desk/WebView.h"
#include "platform/foundation/queues/Timer.h"

/// Shows the server's preview page of one file and speaks with it: by script one way, by jsbridge:
/// requests the other, and both only while the page comes from the server that was asked. Main
/// thread.
class PreviewWebView : public ui::View, public desk::WebViewDelegate {
 public:
  /// `failed` is called when the page does not load. It may drop this view.
  PreviewWebView(OnlinePreview preview, std::function<void()> failed,
                 std::shared_ptr<desk::WebView> webView = std::make_shared<desk::WebView>());

  /// Fails when nothing has arrived for so many seconds.
  void loadRequest(double timeout);
  ui::ScrollView& scrollView() { return webView_->scrollView(); }
  void layout() override { webView_->setFrame(bounds()); }

 protected:
  /// The server's page has loaded, and has not been given the file yet.
  virtual void start() = 0;
  /// The page reports "loadFinish".
  virtual void contentDidLoad(const QJsonObject& /*params*/) {}
  /// The page reports "openFile".
  virtual void openFile(const QJsonObject& /*params*/) {}

  /// The path is a folder inside an archive.
  void sendInit(const QString& path = {});
  void sendCommand(const QString& name, const QString& values = "{}");
  /// Whether start() follows the load that runs. loadRequest() sets it.
  void setFirstLoadPage(bool first) { firstLoadPage_ = first; }

 private:
  bool shouldStartLoad(desk::WebView&, const QString& url, desk::WebNavigation) override;
  void didProgress(desk::WebView&, double share) override;
  void didFinishLoad(desk::WebView&) override;
  void didFailLoad(desk::WebView&, const platform::Error& error) override;

  bool showsOwnPage() const;
  void obey(const QString& url);
  void addPageIfNearEnd();
  void restartTimeout();
  void fail(const QString& reason);

  const OnlinePreview preview_;
  const std::function<void()> failed_;
  const std::shared_ptr<desk::WebView> webView_;
  platform::Timer timeoutTimer_;
  double timeout_ = 0;
  bool firstLoadPage_ = true;
  bool hasMore_ = false;
  LoadingTip loadingTip_;
};
