#pragma once

#include "app/shared/screens/web/WebViewController.h"
#include "platform/foundation/NotificationCenter.h"

/// The service's current activity. Follows a change of its address. Main thread.
class ActivityWebViewController final : public WebViewController {
 public:
  ActivityWebViewController();

  void viewDidLoad() override;

 private:
  bool shouldStartLoad(desk::WebView& view, const QString& url, desk::WebNavigation kind) override;
  void didFinishLoad(desk::WebView& view) override;

  platform::Observer observer_{this};
};
