#pragma once

#include "platform/foundation/Error.h"
#include "platform/foundation/text/Url.h"
#include "platform/ui/Object.h"
#include "sdk/openplatform/common/SdkWindow.h"

namespace ui {
class BarItem;
class ViewController;
}  // namespace ui
class MWWebViewController;

class MWWebViewKitDelegate {
 public:
  virtual ~MWWebViewKitDelegate() = default;
  virtual bool shouldStartLoad(const QString& /*url*/) { return true; }
  /// The window stays.
  virtual void didLoadWithNetworkError(const platform::Error&) {}
  /// Once for each page, when it has gone; with the failure of its last load.
  virtual void didFinishedWithError(const platform::Error&) {}
};

/// A web page in a window of the SDK's own, which slides in over the app. The page sets title and
/// buttons, and closes it, by "MWWebViewKit://method/argument" links. Main thread.
class MWWebViewKit : public ui::Object {
 public:
  /// Takes the window away; the delegate is not told.
  ~MWWebViewKit() override;

  /// A window that is still there is closed first.
  void openWithUrl(const QString& url, const QString& title,
                   ui::Weak<MWWebViewKitDelegate> delegate = {});
  /// The page without a window, for the app to show.
  std::shared_ptr<ui::ViewController> getViewControllerWithUrl(
      const QString& url, const QString& title, ui::Weak<MWWebViewKitDelegate> delegate = {});
  /// In the page that is open, else in a new window.
  void loadReqURL(const QString& url, const QString& title,
                  ui::Weak<MWWebViewKitDelegate> delegate);
  const QString& requestUrl() const { return requestUrl_; }
  void evaluate(const QString& script);
  void setNavigationBarHidden(bool hidden, bool animated);

  bool isClosing() const { return isClosing_; }
  void doClose();
  void doCloseWithNotAnimation();
  /// Of all kits: for an app whose user has left.
  static void closeAllWindows();

 private:
  void makePage();
  void pageHasGone(const std::shared_ptr<MWWebViewController>& page);
  bool shouldStartLoad(const QString& url);
  void callFromPage(const platform::Url& url);
  std::shared_ptr<ui::BarItem> createNavigationBarButton(const QString& title,
                                                         const QString& script);

  SdkWindow window_;
  std::shared_ptr<MWWebViewController> page_;
  ui::Weak<MWWebViewKitDelegate> delegate_;
  QString requestUrl_;
  bool isClosing_ = false;
};
