#pragma once

#include "platform/foundation/text/Url.h"
#include "sdk/chatapp/GXApiObject.h"
#include "sdk/chatapp/web/GXUIWebViewControll.h"

/// An authorisation on the chat platform's web pages, for phones without the chat app: first the
/// mobile check, then the SMS code. One runs at a time. Main thread.
class WapAuthHandler final : public ui::Object, public GXUIWebViewControllDelegate {
 public:
  static const std::shared_ptr<WapAuthHandler>& shareWapAuthHandlerInstance();

  /// Ends a running authorisation without a report.
  void beginWapAuth(const SendAuthReq& request, ui::ViewController& currentVC, const QString& appId,
                    std::weak_ptr<GXApiDelegate> delegate);
  /// True when the URL leads the running authorisation to its second page.
  bool handleWapOAuthOpenUrl(const platform::Url& url);
  /// Closes the page. False when none was open.
  bool endWapAuth();

 private:
  void cancelWapOAuth();
  void onHiddenLeftBar() override;
  void onShowLeftBar() override;

  /// Null while no authorisation runs.
  std::shared_ptr<GXUIWebViewControll> webViewController_;
  QString appId_;
  /// Ties the two pages of one authorisation together, so it must not be guessable.
  QString uid_;
  SendAuthReq sendAuthReq_;
  std::weak_ptr<GXApiDelegate> delegate_;
};
