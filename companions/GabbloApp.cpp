#include "companions/GabbloApp.h"

#include <QUrlQuery>

#include "companions/CloudAtHome.h"
#include "platform/events/Application.h"
#include "sdk/chatapp/transport/AppCommunicate.h"
#include "sdk/chatapp/transport/GabbloApiUtil.h"

namespace companions {
namespace {

using platform::Url;

/// Leaves the result for the app, and gives the link that announces it.
Url answerShare(const QString& appId, bool agreed) {
  AppCommunicateData record;
  record.returnFromApp = true;
  record.result = agreed ? GXSuccess : GXErrCodeUserCancel;
  record.RespToData(SendMessageToGXResp());
  AppCommunicate::setAppCommunicateData(record, appId);
  return Url(GabbloApiUtil::getAppUrlWithPlatformId(appId));
}

}  // namespace

GabbloApp::GabbloApp()
    : GabbloApp([](const auto& done) {
        askCloudAtHome("authorise", [done](const QByteArray& code) { done(code); });
      }) {}

GabbloApp::GabbloApp(Authoriser authoriser)
    : CompanionApp("Gabblo", {"gabblo"}), authoriser_(std::move(authoriser)) {}

void GabbloApp::open(const Url& url) {
  const QString appId = url.path().section('/', 1, 1);
  const QString action = url.path().section('/', 2, 2);
  if (action == "auth") authorise(url, appId);
  if (action == "sendreq") share(url, appId);
}

void GabbloApp::authorise(const Url& url, const QString& appId) {
  const QString state = QUrlQuery(url.query()).queryItemValue("state", QUrl::FullyEncoded);
  const auto linkWith = [=](const QString& code) {
    return Url(appId + "://oauth?" + (code.isEmpty() ? "" : "code=" + code + '&') +
               "state=" + state);
  };
  decide({.action = "授权登录", .text = signInQuestion(), .url = url},
         [authoriser = authoriser_, linkWith](bool agreed) {
           if (!agreed) return linkWith("authdeny");
           authoriser([linkWith](const QString& code) {
             platform::Application::shared()->openUrl(linkWith(code));
           });
           return Url();
         });
}

void GabbloApp::share(const Url& url, const QString& appId) {
  const auto record = AppCommunicate::appCommunicateDataForAppID(appId);
  if (!record) return;
  const auto message = record->mediaInternalMessage().value_or(
      GXMediaInternalMessage{.description = record->textMessage()});
  decide({.action = record->scene == GXSceneTimeline ? "分享到Cirvel" : "分享给好友",
          .title = message.title,
          .text = message.description,
          .link = message.mediaUrl,
          .thumbnail = message.thumbData,
          .picture = message.fileData,
          .url = url},
         [appId](bool agreed) { return answerShare(appId, agreed); });
}

}  // namespace companions
