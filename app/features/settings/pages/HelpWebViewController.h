#pragma once

#include "app/shared/screens/web/WebViewController.h"

/// The service's help page, with the way to the feedback page. Main thread.
class HelpWebViewController final : public WebViewController {
 public:
  HelpWebViewController();

  void viewDidLoad() override;

 private:
  void didFailLoad(desk::WebView& view, const platform::Error& error) override;
};
