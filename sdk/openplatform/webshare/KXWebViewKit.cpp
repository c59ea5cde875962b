#include "sdk/openplatform/webshare/KXWebViewKit.h"

#include "base/Process.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/records/Json.h"
#include "platform/foundation/text/Text.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/common/MwApiTool.h"
#include "sdk/openplatform/config/ConfigManager.h"
#include "sdk/openplatform/objects/KXApiDatastore.h"

using namespace openplatform;
using platform::Url;
using Result = KXApiSendResult;

namespace {

const QString& appId() {
  return KXApiDatastore::instance().appId;
}

bool goesToTovra(const KXApiMessage& message) {
  return message.type == KXApiMessage::Type::shareToTovra;
}

QString shortened(const QString& text, qsizetype longest) {
  return text.size() > longest ? platform::cut(text, longest - 1) : text;
}

/// What both pages are told. Null values are left out.
QString pageAddress(const QString& base, const KXApiMessage& message, const Fields& own) {
  const KXApiObject& object = *message.object;
  Fields query = MwApiTool::SDKInfo();
  query.insert({{"title", shortened(object.title, 40)},
                {"summary", shortened(object.description, 200)},
                {"appId", appId()},
                {"site", KXApiDatastore::instance().appName},
                {"bundleid", platform::Bundle::main()->text("CFBundleIdentifier")}});
  if (const auto* link = object.as<KXApiURLObject>()) {
    query.insert({{"targeturl", link->url.text()}, {"imageUrl", link->previewImageURL.text()}});
  }
  query.insert(goesToTovra(message) ? Fields{{"page", "tzshare.html"},
                                             {"loginpage", "loginindex.html"},
                                             {"logintype", "tovra"}}
                                    : Fields{{"page", "shareindex.html"}, {"style", "9"}});
  query.insert(own);
  query.removeIf([](Fields::iterator entry) { return entry->isNull(); });
  return GetURLWithParam(base, query);
}

/// Why no result could come back; none when it can.
std::optional<Result> registrationProblem() {
  if (appId().isEmpty()) return Result::failed;
  if (!MwApiTool::isRegistSchemeInfoPlistFile(ownScheme(appId()))) return Result::notInstalled;
  return std::nullopt;
}

/// Empty unless the link tells of a share.
Fields shareResultOf(const QString& url) {
  const Fields fields = dictionaryByParseUrlFromSeparator(url, "?#");
  return fields["action"] == "shareToKX" || fields["action"] == "share" ? fields : Fields();
}

void updateWebShareSwitch(const Fields& query) {
  const QString wish = query["sdkWebShare"];
  if (query["appid"] != appId() || (wish != "0" && wish != "1")) return;
  ConfigManager::GetInstance().updateServerSDKWebKXShare(
      wish == "1" ? ConfigManager::WebShare::allowed : ConfigManager::WebShare::forbidden);
}

}  // namespace

KXWebViewKit& KXWebViewKit::instance() {
  return *base::shared<KXWebViewKit>();
}

bool KXWebViewKit::canShow(const KXApiObject& object) {
  if (const auto* image = object.as<KXApiImageObject>()) return image->imageDataArray.isEmpty();
  return object.isExactly<KXApiTextObject, KXApiWebImageObject, KXApiNewsObject, KXApiAudioObject,
                          KXApiVideoObject>();
}

Result KXWebViewKit::openSDKWebKXShare(const KXApiMessage& message) {
  if (const auto problem = registrationProblem()) return *problem;
  webViewKit_->doCloseWithNotAnimation();
  ret_ = 0;
  isComplete_ = isClosed_ = false;

  const KXApiDatastore& store = KXApiDatastore::instance();
  const bool isWifi = platform::NetworkFacts::current().status == platform::NetworkFacts::wifi;
  Fields query = prepareContent(*message.object);
  query.insert({{"nobar", "1"},
                {"wifi", isWifi ? "1" : "0"},
                {"openid", store.openId.isNull() ? "" : store.openId},
                {"access_token", store.webviewToken.isNull() ? "" : store.webviewToken}});
  const QString page = goesToTovra(message) ? "sdk_tzshare/index.htm" : "kxshare/index.html";
  const QString base = address(Service::widget, "/open/connect/widget/mobile/" + page);
  webViewKit_->openWithUrl(pageAddress(base, message, query), "分享", this);
  return Result::sent;
}

/// Hands the picture to the upload, and gives the page's keys for this kind of object.
Fields KXWebViewKit::prepareContent(const KXApiObject& object) {
  if (const auto* text = object.as<KXApiTextObject>()) {
    return {{"shareType", "6"}, {"textData", text->text}};
  }
  QString type = "1";
  if (const auto* image = object.as<KXApiImageObject>()) upload_->uploadImageData = image->data;
  if (const auto* web = object.as<KXApiWebImageObject>()) {
    upload_->uploadImageUrl = web->previewImageURL;
  }
  if (const auto* link = object.as<KXApiURLObject>()) {
    const bool isNews = object.as<KXApiNewsObject>();
    const bool isAudio = object.as<KXApiAudioObject>();
    if (link->previewImageData.isEmpty() || (isNews && link->previewImageURL.isValid())) {
      return {{"shareType", isNews ? "3" : isAudio ? "4" : "5"}};
    }
    type = isNews ? "2" : isAudio ? "7" : "8";
    upload_->uploadImageData = link->previewImageData;
  }
  return {{"shareType", type}, {"uploadid", QString::number(upload_->getUploadID())}};
}

Result KXWebViewKit::openWebKXShare(const KXApiMessage& message) {
  if (message.object->title.isEmpty()) return Result::badContent;
  if (const auto problem = registrationProblem()) return *problem;
  const QString base =
      address(Service::mobileWeb, goesToTovra(message) ? "/api/check2" : "/api/check");
  const QString page = pageAddress(base, message, {});
  const auto browser = std::ranges::find_if(kBrowserSchemes, canOpen);
  const QString link = browser == kBrowserSchemes.end() ? page : *browser + ("url=" + page);
  return open(link) ? Result::sent : Result::notInstalled;
}

bool KXWebViewKit::canHanleOpenUrlFromSafari(const Url& url) {
  return url.text().contains(ownScheme(appId())) && url.text().contains(callbackHost());
}

std::optional<KXApiMessage> KXWebViewKit::messageWithSafariUrl(const Url& url) {
  const Fields fields = shareResultOf(url.text());
  if (fields.isEmpty()) return std::nullopt;
  const auto result = std::make_shared<KXApiResultObject>();
  if (fields["result"] == "complete") {
    const QJsonObject response = platform::jsonObject(fields["response"].toUtf8());
    result->error = response["ret"].toVariant().toString();
    result->errorDescription = platform::jsonText(response["msg"]);
  } else if (fields["result"] == "cancel") {
    result->error = "-4";
    result->errorDescription = "the user give up the current operation";
  } else {
    result->error = "-5";
    result->errorDescription = "unknown error";
  }
  return KXApiMessage{result, KXApiMessage::Type::shareResult};
}

bool KXWebViewKit::shouldStartLoad(const QString& url) {
  const Url link(url);
  if (link.scheme() == "openjsbridge") {
    handleOpenJSBridge(link);
    return false;
  }
  const Fields result = shareResultOf(url);
  if (result.isEmpty() || link.host() != callbackHost()) return true;
  // Whichever scheme the page chose, it cannot make us open another app.
  sendResult(url.section("?#", 1));
  webViewKit_->doClose();
  return false;
}

void KXWebViewKit::handleOpenJSBridge(const Url& url) {
  const Fields query = parseQuery(url.query(), kBridgeQuery);
  if (url.host() == "uploadImage") {
    upload_->postUploadImage(
        query, weakly([this](const QVariantMap& result) {
          webViewKit_->evaluate("uploadImageCallback(" + MwApiTool::scriptLiteral(result) + ')');
        }));
  } else if (url.host() == "updateSDKWebShare") {
    updateWebShareSwitch(query);
  } else if (url.host() == "updateShareResult") {
    if (query.contains("ret")) ret_ = query["ret"].toInt();
    if (ret_ == 0) isComplete_ = true;
  }
}

void KXWebViewKit::didFinishedWithError(const platform::Error&) {
  const QString response = platform::percentEncoded(QString(R"({"ret":%1})").arg(ret_));
  sendResult("action=shareToKX&result=" +
             (isComplete_ ? "complete&response=" + response : QString("cancel")));
}

void KXWebViewKit::sendResult(const QString& fragment) {
  upload_->cancelUpload();
  if (std::exchange(isClosed_, true)) return;
  open(ownScheme(appId()) + "://" + callbackHost() + "/?#" + fragment);
}
