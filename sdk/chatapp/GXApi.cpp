#include "sdk/chatapp/GXApi.h"

#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "sdk/chatapp/DJApiRegister.h"
#include "sdk/chatapp/transport/AppCommunicate.h"
#include "sdk/chatapp/transport/GabbloApiUtil.h"
#include "sdk/chatapp/transport/UrlMessages.h"
#include "sdk/chatapp/web/WapAuthHandler.h"

using platform::Url;

namespace {

struct Session {
  QString appId;
  /// Of the chat from which the last record came; goes back with the next one.
  QString conversationAccount;
};

Session& session() {
  return *base::shared<Session>();
}

platform::UrlOpener& opener() {
  return platform::Application::shared()->urlOpener();
}

bool openChatApp(const QString& extraUrl) {
  return opener().open(Url(GabbloApiUtil::getGabbloUrl(session().appId, extraUrl)));
}

/// Null stands for a request that is refused.
bool openUnlessRefused(const QString& extraUrl) {
  return !extraUrl.isNull() && openChatApp(extraUrl);
}

bool hasPrefix(const Url& url, const char* afterScheme) {
  return GabbloApiUtil::isAppOpenUrl(url, session().appId) &&
         url.text().startsWith(GabbloApiUtil::getAppUrl(session().appId) + afterScheme);
}

AppCommunicateData newRecord() {
  AppCommunicateData record;
  record.conversationAccount = session().conversationAccount;
  return record;
}

bool sendRecord(const AppCommunicateData& record, const char* extraUrl) {
  if (!AppCommunicate::setAppCommunicateData(record, session().appId)) return false;
  session().conversationAccount = {};
  return openChatApp(extraUrl);
}

bool send(const GXReq& request) {
  AppCommunicateData record = newRecord();
  return record.ReqToData(request) && sendRecord(record, "sendreq/?");
}

bool auth(const SendAuthReq& request) {
  if (!GabbloApiUtil::isiOS7plus()) return send(request);
  const QString extraUrl = chatapp::authUrl(request);
  if (!extraUrl.isNull()) session().conversationAccount = {};
  return openUnlessRefused(extraUrl);
}

bool handleRecord(GXApiDelegate& delegate) {
  const auto record = AppCommunicate::appCommunicateDataForAppID(session().appId);
  if (!record) return false;
  session().conversationAccount = record->conversationAccount;
  if (const auto request = record->DataToReq()) {
    delegate.onReq(*request);
  } else if (const auto response = record->DataToResp()) {
    delegate.onResp(*response);
  } else {
    // A media message must hold something to show; an unknown command may be a newer app's.
    return record->command() != GXCommand::mediaMessage;
  }
  return true;
}

}  // namespace

bool GXApi::registerApp(const QString& appId, const QString& description) {
  if (appId.isEmpty()) return false;
  session().appId = appId;
  DJApiRegister::registerApp(appId, description);
  return true;
}

bool GXApi::isGXAppInstalled() {
  return opener().canOpen(Url(GabbloApiUtil::getGabbloUrl(session().appId)));
}

bool GXApi::isGXAppSupportApi() {
  return GabbloApiUtil::isGXAppSupportApi();
}

QString GXApi::getGXAppInstallUrl() {
  return platform::deploymentText("store.gabblo");
}

QString GXApi::getApiVersion() {
  return GabbloApiUtil::kApiVersion;
}

bool GXApi::openGXApp() {
  session().conversationAccount = {};
  return openChatApp({});
}

bool GXApi::sendReq(const GXReq& request) {
  if (const auto* login = std::get_if<SendAuthReq>(&request)) return auth(*login);
  if (const auto* profile = std::get_if<JumpToBizProfileReq>(&request)) {
    return openUnlessRefused(chatapp::profileUrl(*profile));
  }
  if (const auto* page = std::get_if<JumpToBizWebviewReq>(&request)) {
    return openUnlessRefused(chatapp::bizWebviewUrl(*page));
  }
  if (const auto* cards = std::get_if<AddCardToGXCardPackageReq>(&request)) {
    return openUnlessRefused(chatapp::cardPackageUrl(*cards));
  }
  return send(request);
}

bool GXApi::sendResp(const GXResp& response) {
  AppCommunicateData record = newRecord();
  record.returnFromApp = true;
  record.result = std::visit([](const BaseResp& base) { return base.errCode; }, response);
  return record.RespToData(response) && sendRecord(record, "sendresp/?");
}

bool GXApi::sendAuthReq(const SendAuthReq& request, ui::ViewController& viewController,
                        std::weak_ptr<GXApiDelegate> delegate) {
  if (isGXAppInstalled()) return sendReq(request);
  WapAuthHandler::shareWapAuthHandlerInstance()->beginWapAuth(request, viewController,
                                                              session().appId, std::move(delegate));
  return true;
}

bool GXApi::handleOpenURL(const Url& url, GXApiDelegate& delegate) {
  const auto& web = WapAuthHandler::shareWapAuthHandlerInstance();
  if (isAuthOpenUrl(url)) {
    web->endWapAuth();
    delegate.onResp(chatapp::authResponse(url));
    return true;
  }
  if (web->handleWapOAuthOpenUrl(url)) return true;
  if (hasPrefix(url, "cardPackage/") && url.rest() != "//cardPackage/") {
    delegate.onResp(chatapp::cardPackageResponse(url));
    return true;
  }
  return GabbloApiUtil::isAppOpenUrl(url, session().appId) && handleRecord(delegate);
}

bool GXApi::isAuthOpenUrl(const Url& url) {
  return hasPrefix(url, "oauth");
}
