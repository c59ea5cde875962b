#pragma once

#include "app/shared/screens/web/WebViewController.h"

/// The page behind the tip for a failed transfer. It may restart all transfers and close itself.
/// Main thread.
class taskListBarWebViewController final : public WebViewController {
 protected:
  bool shouldStartLoad(desk::WebView& view, const QString& url, desk::WebNavigation kind) override;
};
