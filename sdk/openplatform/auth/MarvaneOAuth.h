#pragma once

#include "platform/foundation/NotificationCenter.h"
#include "sdk/openplatform/auth/MarvaneSession.h"

class APIBase;
class MWLoginViewKit;

/// An app's entry point to the KX open platform. Making it registers the app with the share API; it
/// gets the user's authorisation through the messenger, or else on a web page. Calls with that
/// authorisation are made by OpenApiCalls, SocialCommands and MWUiKit. One authorisation at a
/// time: a new one takes the place of an open one. Main thread.
class MarvaneOAuth : public ui::Object, public MarvaneSession {
 public:
  enum class AuthorizeState { none, waitingForKX, webLoginOpen };

  /// With a text that is no app id, nothing is registered.
  explicit MarvaneOAuth(const QString& appId, ui::Weak<MarvaneSessionDelegate> delegate = {});

  /// The web login's; the messenger's web host unless set.
  QString redirectURI;

  /// Without a delegate, and after a logout, the messenger is not asked.
  void setSessionDelegate(ui::Weak<MarvaneSessionDelegate> delegate);
  AuthorizeState authorizeState() const { return state_; }
  static bool iphoneKXSupportSSOLogin();
  static bool iphoneTovraSupportSSOLogin();
  /// Why the messenger was last not asked.
  static QString getLastErrorMsg();

  /// The session delegate hears the end, or else the given one.
  void authorize(const QStringList& permissions, const openplatform::Fields& extraParams = {},
                 ui::Weak<MarvaneLoginDelegate> delegate = {});
  /// Both end in marvaneDidUpdate() or marvaneFailedUpdate(). False without permissions or a token.
  bool incrAuthWithPermissions(const QStringList& permissions);
  void reauthorizeWithPermissions(const QStringList& permissions);
  /// Takes a token that was obtained elsewhere, and fetches its open id.
  void marvaneDialogLogin(const QString& token, const QDateTime& expiry);
  void logout();

  bool canHandleOpenURL(const platform::Url& url) const;
  bool handleOpenURL(const platform::Url& url);

  /// Prefers the web share page, as long as the server has no opinion.
  static void openSDKWebViewKXShareEnable();

 private:
  using Outcome = openplatform::LoginResult::Outcome;
  using Ended = std::function<void(Outcome)>;

  static Ended telling(ui::Weak<MarvaneLoginDelegate> delegate);
  Ended tellingOfUpdate(const QString& reportAction);
  void start(QStringList permissions, const openplatform::Fields& extraParams,
             ui::Weak<MarvaneLoginDelegate> asked, Ended ended);
  void abandonAuthorisation();
  bool startWebLogin(const QStringList& permissions, const openplatform::Fields& extraParams);
  void loginEnded(const openplatform::LoginResult& result);
  void getOpenId(const openplatform::LoginResult& granted);
  void finish(Outcome outcome);

  AuthorizeState state_ = AuthorizeState::none;
  Ended ended_;
  std::shared_ptr<MWLoginViewKit> loginViewKit_;
  std::shared_ptr<APIBase> openIdCall_;
  platform::Observer observer_;
};
