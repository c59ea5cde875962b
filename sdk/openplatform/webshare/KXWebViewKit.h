#pragma once

#include "sdk/openplatform/objects/KXApiMessage.h"
#include "sdk/openplatform/objects/KXApiSendResult.h"
#include "sdk/openplatform/web/MWWebViewKit.h"
#include "sdk/openplatform/webshare/KXOpenUpload.h"

/// Shares through a web page instead of the messenger. The result comes back as one link of the
/// app's own scheme. One share at a time; main thread.
class KXWebViewKit : public ui::Object, public MWWebViewKitDelegate {
 public:
  static KXWebViewKit& instance();

  /// Whether the page inside the app takes this kind of object.
  static bool canShow(const KXApiObject& object);
  /// Shows the page inside the app, for an object that it can show.
  KXApiSendResult openSDKWebKXShare(const KXApiMessage& message);
  /// Shows the older page in a browser, for a KXApiURLObject.
  static KXApiSendResult openWebKXShare(const KXApiMessage& message);

  static bool canHanleOpenUrlFromSafari(const platform::Url& url);
  /// None unless the link tells of a share.
  static std::optional<KXApiMessage> messageWithSafariUrl(const platform::Url& url);

 private:
  bool shouldStartLoad(const QString& url) override;
  void didFinishedWithError(const platform::Error&) override;

  openplatform::Fields prepareContent(const KXApiObject& object);
  void handleOpenJSBridge(const platform::Url& url);
  void sendResult(const QString& fragment);

  const std::shared_ptr<MWWebViewKit> webViewKit_ = std::make_shared<MWWebViewKit>();
  const std::shared_ptr<KXOpenUpload> upload_ = std::make_shared<KXOpenUpload>();
  int ret_ = 0;
  bool isComplete_ = false;
  bool isClosed_ = false;
};
