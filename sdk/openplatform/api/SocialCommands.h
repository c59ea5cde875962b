#pragma once

#include "sdk/openplatform/auth/MarvaneSession.h"
#include "sdk/openplatform/web/MWWebViewKit.h"

/// What a user sends to friends in the social space: through its app when that is new enough,
/// else through a local page. Each gives false without a valid session, or after an alert about
/// its arguments; the session's delegate gets the answer. Main thread. The app does not use it yet.
class SocialCommands : public ui::Object, public MWWebViewKitDelegate {
 public:
  struct Challenge {
    QString receiver;
    /// "pk" or "brag".
    QString type;
    QString imageURL, message, source;
  };
  struct GiftRequest {
    QString receiver, exclude, specified;
    bool only = false;
    /// "request" or "freegift".
    QString type;
    QString title, message, imageURL, source;
  };

  explicit SocialCommands(std::shared_ptr<MarvaneSession> session) : session_(std::move(session)) {}

  /// Always through the page. "title", and "summary", "description", "pics", "act", "shareurl".
  bool sendStory(openplatform::Fields params, const QStringList& friends);
  bool sendAppInvitationWithDescription(const QString& description, const QString& imageURL,
                                        const QString& source);
  bool sendChallenge(const Challenge& challenge);
  bool sendGiftRequest(const GiftRequest& gift);

 private:
  struct Command {
    QString name;
    QString pageTitle;
    QString source;
    openplatform::Fields forBoth, forApp, forPage;
  };

  bool send(const Command& command);
  void showPage(const QString& name, const QString& title, openplatform::Fields fields);
  bool shouldStartLoad(const QString& url) override;

  const std::shared_ptr<MarvaneSession> session_;
  const std::shared_ptr<MWWebViewKit> window_ = std::make_shared<MWWebViewKit>();
};
