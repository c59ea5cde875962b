#pragma once

#include <memory>

#include "platform/foundation/text/Url.h"
#include "sdk/chatapp/GXApiObject.h"

namespace ui {
class ViewController;
}

/// The entry point of the Gabblo chat app's SDK. A request leaves as a URL of the chat app, with a
/// record on a pasteboard where it needs one; the response comes back as a URL whose scheme is the
/// app id. Main thread.
class GXApi {
 public:
  /// Before everything else. Also starts the SDK's analytics.
  static bool registerApp(const QString& appId, const QString& description = {});

  /// False before the registration.
  static bool isGXAppInstalled();
  static bool isGXAppSupportApi();
  /// Empty when the deployment names no store page.
  static QString getGXAppInstallUrl();
  static QString getApiVersion();

  /// These tell whether the chat app was opened. What breaks a size limit is not sent.
  static bool openGXApp();
  static bool sendReq(const GXReq& request);
  static bool sendResp(const GXResp& response);
  /// Without the chat app, presents the chat platform's web pages over the view controller. The
  /// delegate hears of a cancel; every other outcome arrives as a URL.
  static bool sendAuthReq(const SendAuthReq& request, ui::ViewController& viewController,
                          std::weak_ptr<GXApiDelegate> delegate);

  /// Calls the delegate before it returns. False when the URL is not the SDK's, or announces a
  /// record that is missing or damaged.
  static bool handleOpenURL(const platform::Url& url, GXApiDelegate& delegate);
  /// Whether handleOpenURL() would take the URL for the result of an authorisation.
  static bool isAuthOpenUrl(const platform::Url& url);
};
