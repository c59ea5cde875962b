#include "sdk/chatapp/transport/UrlMessages.h"

#include <QJsonArray>
#include <QJsonDocument>

#include "platform/foundation/records/Json.h"
#include "platform/foundation/text/Query.h"
#include "platform/foundation/text/Text.h"
#include "sdk/chatapp/transport/GabbloApiUtil.h"

namespace chatapp {
namespace {

constexpr qsizetype kLongestName = 1024;
constexpr qsizetype kLongestExtMsg = 2048;
constexpr qsizetype kMostCards = 40;

bool fits(const QString& name, const QString& extMsg) {
  return !name.isEmpty() && name.size() <= kLongestName && extMsg.size() <= kLongestExtMsg;
}

QString withExtMsg(const QString& url, const QString& extMsg) {
  return extMsg.isEmpty() ? url : url + "&extmsg=" + extMsg;
}

constexpr platform::QueryRules kRawQuery{platform::QueryRules::SecondEquals::endsValue, false,
                                         false};

}  // namespace

QString authUrl(const SendAuthReq& request) {
  if (request.scope.isEmpty()) return {};
  return "auth/?scope=" + gxApi_stringByEscapingForURLArgument(request.scope) +
         "&state=" + gxApi_stringByEscapingForURLArgument(request.state);
}

QString profileUrl(const JumpToBizProfileReq& request) {
  if (!fits(request.username, request.extMsg)) return {};
  return withExtMsg("openprofile/?username=" + request.username +
                        "&profiletype=" + QString::number(request.profileType),
                    request.extMsg);
}

QString bizWebviewUrl(const JumpToBizWebviewReq& request) {
  if (request.webType != 0 || !fits(request.tousrname, request.extMsg)) return {};
  return withExtMsg("jumptobizwebview/?webtype=0&tousername=" + request.tousrname, request.extMsg);
}

QString cardPackageUrl(const AddCardToGXCardPackageReq& request) {
  if (request.cardAry.isEmpty() || request.cardAry.size() > kMostCards) return {};
  QJsonObject cards;
  for (qsizetype index = 0; index < request.cardAry.size(); ++index) {
    const GXCardItem& card = request.cardAry[index];
    if (!fits(card.cardId, card.extMsg)) return {};
    cards[QString("id%1").arg(index)] = card.cardId;
    cards[QString("ext%1").arg(index)] = card.extMsg;
  }
  const QString json = QString::fromUtf8(QJsonDocument(cards).toJson(QJsonDocument::Indented));
  return "cardpackage/?" + platform::percentEncoded(json, ";/?:@=&$+!*'(),");
}

SendAuthResp authResponse(const platform::Url& url) {
  const auto params = platform::parseQuery(url.query(), kRawQuery);
  SendAuthResp response{
      .state = params["state"], .lang = params["lang"], .country = params["country"]};
  response.errStr = params["reason"];
  if (!params.contains("code")) {
    response.errCode = GXErrCodeCommon;
  } else if (params["code"] == "authdeny") {
    response.errCode = GXErrCodeAuthDeny;
  } else {
    response.code = params["code"];
  }
  return response;
}

AddCardToGXCardPackageResp cardPackageResponse(const platform::Url& url) {
  const auto params = platform::parseQuery(url.query(), kRawQuery);
  AddCardToGXCardPackageResp response;
  response.errCode = static_cast<int>(platform::integerValue(params["errCode"]));
  const QByteArray json = platform::percentDecoded(params["addCardInfo"]).toUtf8();
  for (const QJsonValue element : QJsonDocument::fromJson(json).array()) {
    const QJsonValue added = element["is_succ"];
    const GXCardItem card{
        .cardId = platform::jsonText(element["card_id"]),
        .extMsg = platform::jsonText(element["card_ext"]),
        .cardState = static_cast<uint32_t>(platform::jsonInteger(added).value_or(added.toBool()))};
    if (!card.cardId.isEmpty()) response.cardAry << card;
  }
  return response;
}

}  // namespace chatapp
