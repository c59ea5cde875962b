#pragma once

#include "platform/foundation/NotificationCenter.h"
#include "sdk/openplatform/auth/LoginResult.h"
#include "sdk/openplatform/common/URLTools.h"
#include "sdk/openplatform/web/MWWebViewKit.h"

/// One login on the platform's web page, which may hand it on to a browser. Reports once. Main
/// thread.
class MWLoginViewKit : public ui::Object, public MWWebViewKitDelegate {
 public:
  struct Request {
    QString appId;
    /// With or without a scheme.
    QString redirectURI;
    QStringList permissions;
    openplatform::Fields extraParams;
    /// A browser login asks for a code instead of a token.
    bool isServerSide = false;
  };

  MWLoginViewKit(Request request, openplatform::LoginEnded ended);

  void open();
  /// The link by which a browser comes back. Without our key for it, it does nothing.
  bool canHandleOpenURL(const platform::Url& url) const;
  bool handleOpenURL(const platform::Url& url);

 private:
  bool shouldStartLoad(const QString& url) override;
  void didLoadWithNetworkError(const platform::Error& error) override;
  void didFinishedWithError(const platform::Error& error) override;

  QString pageAddress(const openplatform::Fields& own) const;
  QString redirectTarget() const;
  QString getOwnBaseUrl() const;
  bool openWithSafari();
  /// True when the page may go on loading.
  bool handOverToBrowser(const QString& url);
  void takeRedirect(const QString& url);
  void takeBrowserAnswer(const openplatform::Fields& answer, const QString& key);
  void finish(const openplatform::LoginResult& result);

  Request request_;
  openplatform::LoginEnded ended_;
  const QString serial_;
  const std::shared_ptr<MWWebViewKit> window_ = std::make_shared<MWWebViewKit>();
  /// Reported when the window has gone.
  std::optional<openplatform::LoginResult> result_;
  /// Veils the token on its way back; null unless a browser has the login.
  QString tokenKey_;
  platform::Observer observer_;
};
