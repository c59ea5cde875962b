#pragma once

#include "app/shared/screens/web/WebViewController.h"

/// The service's web page on which a forgotten separate password is reset. Main thread.
class ZVForgetSeparatePasswordViewController final : public WebViewController {
 public:
  /// The one in the user's record, else the deployment's.
  static platform::Url getURL();

  ZVForgetSeparatePasswordViewController() { setLoadedURL(getURL()); }
};
