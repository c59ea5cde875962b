#pragma once

#include "platform/desk/WebPage.h"
#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/text/KeyTarget.h"

namespace desk {

class WebView;

class WebViewDelegate {
 public:
  virtual ~WebViewDelegate() = default;
  /// Before each load, with the address as the page wrote it.
  virtual bool shouldStartLoad(WebView&, const QString& /*url*/, WebNavigation) { return true; }
  virtual void didStartLoad(WebView&) {}
  virtual void didFinishLoad(WebView&) {}
  /// −999: cancelled by a newer load or stop(); "WebKitErrorDomain" 102: the delegate refused it.
  virtual void didFailLoad(WebView&, const platform::Error&) {}
  virtual void didProgress(WebView&, double /*share*/) {}
  virtual void didChangeTitle(WebView&, const QString&) {}
  virtual void didReceiveMessage(WebView&, const QString& /*handler*/, const QVariant&) {}
  virtual void didTakeKeyboard(WebView&) {}
};

/// Shows a web page, painted like any other view, so that whatever lies over it covers it.
/// Scrolling is an ordinary scroll view's: drag events, offset and content size are found there.
class WebView : public ui::View, public ui::KeyTarget, private WebPageEvents {
 public:
  WebView();
  ~WebView() override;

  virtual void setDelegate(ui::Weak<WebViewDelegate> delegate) { delegate_ = delegate; }
  ui::ScrollView& scrollView() { return *scroll_; }
  /// Null when the program has no browser; all calls below then do nothing.
  WebPage* page() const { return page_.get(); }

  virtual void load(const WebRequest& request);
  void loadUrl(const QString& url) { load({.url = url}); }
  void loadFile(const QString& path);
  void loadHtml(const QByteArray& html, const QString& baseUrl = {});
  void stop();
  void reload();
  virtual void goBack();
  virtual void goForward();
  bool canGoBack() const { return page_ && page_->canGoBack(); }
  bool canGoForward() const { return page_ && page_->canGoForward(); }
  const QString& title() const { return title_; }
  void evaluate(const QString& script, std::function<void(const QVariant&)> answer = {});
  void addHandler(const QString& name);
  /// For pages to write in: a drag selects text, the wheel scrolls.
  void setDragsSelect(bool select) { scroll_->setDragScrolls(!select); }
  void becomeFocus() override;
  /// While it does not, keys wait: for a page that is typed into before it has loaded.
  void setTakesKeys(bool takes);
  bool hasWaitingText() const;

  void layout() override;
  void didMoveToWindow() override;

 private:
  class Surface;

  void keyEvent(QKeyEvent& event) override;
  void inputMethodEvent(QInputMethodEvent& event) override;
  QVariant inputMethodQuery(Qt::InputMethodQuery query) override;
  void updateCaret() override;

  bool mayStart(const QString& url, WebNavigation kind) override;
  void started() override;
  void finished() override;
  void failed(const platform::Error& error) override;
  void progressed(double share) override;
  void titled(const QString& title) override;
  void said(const QString& handler, const QVariant& message) override;
  void alerted(const QString& text) override;
  void sized(QSizeF content) override;
  void scrolled(QPointF offset) override;
  void repainted() override;

  std::unique_ptr<WebPage> page_;
  std::shared_ptr<Surface> surface_;
  std::shared_ptr<ui::ScrollView> scroll_;
  ui::Weak<WebViewDelegate> delegate_;
  QString title_;
  /// What was typed while it took no keys, also through an input method.
  std::vector<std::unique_ptr<QEvent>> waitingKeys_;
  bool takesKeys_ = true;
};

}  // namespace desk
