#include "sdk/openplatform/api/SocialCommands.h"

#include "platform/foundation/Bundle.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/openplatform/auth/OpenApi.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/common/MwApiTool.h"
#include "sdk/openplatform/config/ConfigManager.h"
#include "sdk/openplatform/config/MWDataReport.h"
#include "sdk/openplatform/http/MWOpenSDKErrorUtil.h"

using namespace openplatform;

namespace {

constexpr int kFirstTovraWithCommands = 4;
constexpr auto kLocalPage = "MarvaneOpenApi_IOS_Bundle.bundle/local.html";
constexpr auto kStoryWithFriends = "10784";

/// Lets the pages recognise requests of this SDK; it is no secret.
QString localEncrytedToken(const MarvaneSession& session) {
  return MwApiTool::md5(
      QString("sdk:%1:%2:%3").arg(session.accessToken(), session.appId(), session.openId()));
}

bool refuse(const QString& title, const QString& message, const QString& button = "OK") {
  MwApiTool::showAlert(title, message, button);
  return false;
}

}  // namespace

bool SocialCommands::sendStory(Fields params, const QStringList& friends) {
  if (!session_->canCall()) return false;
  for (const char* key : {"title", "summary", "description"}) {
    if (params.contains(key)) params[key] = params[key].trimmed();
  }
  if (params.value("title").isEmpty()) return refuse("分享失败", "标题不能为空", "我知道啦");
  params.remove("userData");
  params.insert({{"act", params.value("act", "进入应用")},
                 {"keytype", "21"},
                 {"source", "4"},
                 {"receiver", friends.join(',')}});
  if (!friends.isEmpty()) {
    MWDataReport::reportData(kStoryWithFriends, session_->appId(),
                             platform::now().toSecsSinceEpoch());
  }
  showPage("SendStory", "分享", params);
  ConfigManager::GetInstance().updateConfig();
  return true;
}

bool SocialCommands::sendAppInvitationWithDescription(const QString& description,
                                                      const QString& imageURL,
                                                      const QString& source) {
  return session_->canCall() &&
         send({"AppInvitation", "应用邀请", source,
               Fields{{"desc", description.trimmed()}, {"picurl", imageURL}}});
}

bool SocialCommands::sendChallenge(const Challenge& challenge) {
  if (!session_->canCall()) return false;
  const bool isPk = challenge.type == "pk";
  if (challenge.receiver.isEmpty() || (!isPk && challenge.type != "brag")) {
    return refuse("挑战炫耀",
                  R"(参数错误: (receiver.length > 0 && ([type isEqualToString:@"pk"] || )"
                  R"([type isEqualToString:@"brag"])))");
  }
  const QString message = challenge.message.trimmed();
  return send(
      {.name = "AppChallenge",
       .pageTitle = isPk ? "发送挑战" : "向TA炫耀",
       .source = challenge.source,
       .forBoth = {{"receiver", challenge.receiver}},
       .forApp = {{"picurl", challenge.imageURL},
                  {"typeid", isPk ? "53" : "52"},
                  {"sendmsg", message}},
       .forPage = {{"img", challenge.imageURL}, {"type", challenge.type}, {"msg", message}}});
}

bool SocialCommands::sendGiftRequest(const GiftRequest& gift) {
  if (!session_->canCall()) return false;
  const bool asks = gift.type == "request";
  if (!asks && gift.type != "freegift") {
    return refuse("请求/赠送礼物", R"(参数错误: (([type isEqualToString:@"request"] || )"
                                   R"([type isEqualToString:@"freegift"])))");
  }
  const QString message = gift.message.trimmed();
  return send(
      {.name = "AppGiftRequest",
       .pageTitle = asks ? "请求礼物" : "赠送礼物",
       .source = gift.source,
       .forBoth = {{"receiver", gift.receiver},
                   {"title", gift.title},
                   {"exclude", gift.exclude},
                   {"specified", gift.specified},
                   {"only", gift.only ? "1" : "0"}},
       .forApp = {{"picurl", gift.imageURL}, {"typeid", asks ? "50" : "1"}, {"sendmsg", message}},
       .forPage = {{"img", gift.imageURL}, {"type", gift.type}, {"msg", message}}});
}

bool SocialCommands::send(const Command& command) {
  Fields fields = command.forBoth;
  if (OpenApi::tovraVersion() < kFirstTovraWithCommands) {
    fields.insert(command.forPage);
    fields.insert({{"source", command.source}, {"encrytoken", localEncrytedToken(*session_)}});
    showPage(command.name, command.pageTitle, fields);
    return true;
  }
  fields.insert(command.forApp);
  fields.insert({{"platform", "iosqz"},
                 {"appid", session_->appId()},
                 {"hopenid", session_->openId()},
                 {"keystr", session_->accessToken()},
                 {"keytype", "0x80"},
                 {"app_custom", command.source}});
  // A null text would be left out of the archive.
  for (QString& value : fields) value = value.isNull() ? "" : value;
  return OpenApi::instance().sendCommandToTovra(command.name, variantsOf(fields));
}

void SocialCommands::showPage(const QString& name, const QString& title, Fields fields) {
  const QString file = platform::Bundle::main()->resource(kLocalPage);
  if (file.isNull()) return;
  fields.insert({{"iface", name},
                 {"platform", "iosqz"},
                 {"oauth_consumer_key", session_->appId()},
                 {"openid", session_->openId()},
                 {"access_token", session_->accessToken()}});
  window_->openWithUrl(GetURLWithParam(platform::Url::fromFile(file).text(), fields), title, this);
  window_->setNavigationBarHidden(true, false);
}

bool SocialCommands::shouldStartLoad(const QString& url) {
  const platform::Url link(url);
  if (link.scheme() != ownScheme(session_->appId())) return true;
  const bool hasAnswered = window_->isClosing();
  window_->doClose();

  static const QMap<QString, MWOpenSDKError> outcomes{{"/success", MWOpenSDKError::success},
                                                      {"/cancel", MWOpenSDKError::userCancel},
                                                      {"/fail", MWOpenSDKError::server}};
  const auto told = session_->sessionDelegate.lock();
  if (!told || hasAnswered || link.host().isEmpty() || !outcomes.contains(link.path()))
    return false;
  APIResponse response = MWOpenSDKErrorUtil::apiResponseFromErrorCode(
      outcomes[link.path()], link.path() == "/cancel" ? 1 : 0);
  response.jsonResponse = variantsOf(parseQuery(link.query(), kStrictQuery));
  link.host() == "SendStory" ? told->sendStoryResponse(response)
                             : told->responseDidReceived(response, link.host());
  return false;
}
