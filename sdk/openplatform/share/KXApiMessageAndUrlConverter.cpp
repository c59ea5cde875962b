#include "sdk/openplatform/share/KXApiMessageAndUrlConverter.h"

#include "platform/foundation/records/Archive.h"
#include "sdk/openplatform/common/MwApiTool.h"
#include "sdk/openplatform/objects/KXApiDatastore.h"
#include "sdk/openplatform/share/KXOpenApiUtility.h"
#include "sdk/openplatform/share/ShareChecks.h"
#include "sdk/openplatform/webshare/KXWebViewKit.h"

using namespace openplatform;
using platform::Url;
using Outgoing = KXApiMessageAndUrlConverter::Outgoing;
using Type = KXApiMessage::Type;

namespace {

/// In the order of KXApiURLObject::Target.
const QStringList kLinkTypes{"url", "audio", "video", "news"};

/// The query of a link to the messenger, which begins with the object's caption and the way back.
/// Null values are left out.
class Link {
 public:
  explicit Link(const KXApiObject& object) {
    set("src_type", "app").set("version", "1");
    encode("title", object.title).encode("description", object.description);
    const QString& scheme = KXApiDatastore::instance().scheme;
    if (!scheme.isNull()) set("callback_type", "scheme").set("callback_name", scheme);
  }

  Link& set(const QString& key, const QString& value) {
    if (!value.isNull()) query_[key] = value;
    return *this;
  }
  Link& encode(const QString& key, const QString& value) {
    return set(key, KXOpenApiUtility::base64EncodedStringWithUTF8String(value));
  }
  Link& encodeUnlessEmpty(const QString& key, const QString& value) {
    return value.isEmpty() ? *this : encode(key, value);
  }
  Link& onPasteboard(const QString& fileType, std::optional<QVariantMap> largeData) {
    largeData_ = std::move(largeData);
    return set("file_type", fileType).set("objectlocation", "pasteboard");
  }

  /// The messenger reads Base64 as it stands, so punctuation stays; "&" would begin another key.
  Outgoing to(const QString& base) const {
    return {Url(base + '?' + joinQuery(query_, "!*'();:@=+$,/?")), largeData_};
  }

 private:
  Fields query_;
  std::optional<QVariantMap> largeData_;
};

void addData(Link& link, const KXApiExtendObject& object) {
  QVariantMap data{{"previewimagedata", object.previewImageData}, {"file_data", object.data}};
  if (!object.imageDataArray.isEmpty()) {
    data["image_data_list"] = QVariant::fromValue(object.imageDataArray);
  }
  if (const auto* file = object.as<KXApiFileObject>()) {
    link.onPasteboard("localFile", data).set("fileName", "").set("fileName", file->fileName);
    return;
  }
  link.onPasteboard(object.as<KXApiImageObject>() ? "img" : "file", data);
  if (const auto* tribe = object.as<KXApiGroupTribeImageObject>()) {
    link.encodeUnlessEmpty("groupTribe_bid", tribe->bid);
    link.encodeUnlessEmpty("groupTribe_name", tribe->bname);
  }
}

/// False for an object that is no content.
bool addContent(Link& link, const KXApiObject& object) {
  if (const auto* text = object.as<KXApiTextObject>()) {
    link.set("file_type", "text").encode("file_data", text->text);
  } else if (const auto* data = object.as<KXApiExtendObject>()) {
    addData(link, *data);
  } else if (object.as<KXApiWebImageObject>()) {
    link.onPasteboard("img", std::nullopt);
  } else if (const auto* card = object.as<KXApiURLObject>()) {
    link.onPasteboard(kLinkTypes.value(static_cast<int>(card->targetContentType), "unknown"),
                      QVariantMap{{"previewimagedata", card->previewImageData}})
        .encode("url", card->url.text())
        .encode("previewimageUrl", card->previewImageURL.text())
        .encode("flashurl", card->flashURL.text());
  } else if (const auto* content = object.as<KXApiCommonContentObject>()) {
    link.onPasteboard(
        "common",
        QVariantMap{{"file_data", platform::Archive::writeKeyed(content->toDictionary())}});
  } else {
    return false;
  }
  return true;
}

std::optional<Outgoing> shareLink(const KXApiObject& object, Type type) {
  static const QMap<Type, QString> shareTypes{
      {Type::share, "0"}, {Type::shareToTovra, "1"}, {Type::shareToGroupTribe, "2"}};
  const KXApiDatastore& store = KXApiDatastore::instance();
  Link link(object);
  if (!addContent(link, object)) return std::nullopt;
  if (type == Type::getResponse) link.set("messagetype", "responsefromapp");
  if (KXApiDatastore::isKXSupportApiGeneralPastboard()) link.set("generalpastboard", "1");
  return link.encode("thirdAppDisplayName", store.appName)
      .set("shareType", shareTypes.value(type))
      .set("openId", store.openId)
      .set("uin", store.uin)
      .set("cflag", QString::number(object.cflag))
      .to("mkxapi://share/to_fri");
}

Outgoing chatLink(const KXApiObject& object, const QString& chatType, const QString& number) {
  const QString appName = MwApiTool::getAppDisplayName();
  return Link(object)
      .set("chat_type", chatType)
      .set("uin", number)
      .encode("thirdAppDisplayName", appName.isNull() ? "返回" : appName)
      .to("mkxwpa://im/chat");
}

Outgoing addFriendLink(const KXApiAddFriendObject& object) {
  return Link(object)
      .set("addfriend_to_openid", object.openID)
      .set("addfriend_sourceid", object.subID)
      .encodeUnlessEmpty("addfriend_remark", object.remark)
      .encode("addfriend_displayname", MwApiTool::getAppDisplayName())
      .set("openId", KXApiDatastore::instance().openId)
      .to("mkxopensdkfriend://friend/addfriend");
}

Outgoing bindingLink(const KXApiGameConsortiumBindingGroupObject& object) {
  const KXApiDatastore& store = KXApiDatastore::instance();
  return Link(object)
      .set("openId", store.openId)
      .set("appid", store.appId)
      .set("signature", object.signature)
      .set("unionid", object.unionid)
      .set("zoneid", object.zoneID)
      .encode("displayName", MwApiTool::getAppDisplayName())
      .encode("displayName", object.appDisplayName)
      .to("mkxgamebindinggroup://game/bindinggroup");
}

QString decoded(const Fields& query, const QString& key) {
  return KXOpenApiUtility::UTF8StringWithBase64String(query.value(key));
}

QByteArray bytesIn(const QVariantMap& largeData, const QString& key) {
  return platform::FieldValue<QByteArray>::fromVariant(largeData.value(key));
}

template <class T>
KXApiObjectPtr readData(const Fields&) {
  const QVariantMap largeData = KXApiDatastore::getApiLargeData();
  const auto object = std::make_shared<T>();
  object->data = bytesIn(largeData, "file_data");
  object->previewImageData = bytesIn(largeData, "previewimagedata");
  return object;
}

template <class T>
KXApiObjectPtr readLink(const Fields& query) {
  const auto object = std::make_shared<T>();
  object->url = Url(decoded(query, "url"));
  object->previewImageData = bytesIn(KXApiDatastore::getApiLargeData(), "previewimagedata");
  return object;
}

KXApiObjectPtr readText(const Fields& query) {
  const auto object = std::make_shared<KXApiTextObject>();
  object->text = decoded(query, "file_data");
  return object;
}

KXApiObjectPtr readCommonContent(const Fields&) {
  return KXApiCommonContentObject::objectWithDictionary(KXApiDatastore::getApiLargeData());
}

KXApiObjectPtr getObjectByUrl(const Fields& query) {
  static const QMap<QString, KXApiObjectPtr (*)(const Fields&)> readers{
      {"text", readText},
      {"img", readData<KXApiImageObject>},
      {"image", readData<KXApiImageObject>},
      {"file", readData<KXApiExtendObject>},
      {"url", readLink<KXApiURLObject>},
      {"audio", readLink<KXApiAudioObject>},
      {"video", readLink<KXApiVideoObject>},
      {"news", readLink<KXApiNewsObject>},
      {"common", readCommonContent},
  };
  const auto read = readers.value(query.value("file_type"));
  const KXApiObjectPtr object = read ? read(query) : nullptr;
  if (!object) return nullptr;
  object->title = decoded(query, "title");
  object->description = decoded(query, "description");
  return object;
}

KXApiMessage messageWithResponseFromKX(const Fields& query) {
  const auto result = std::make_shared<KXApiResultObject>();
  result->error = query.value("error");
  result->errorDescription = decoded(query, "error_description");
  result->extendInfo = decoded(query, "error_extend_info");
  return {result, Type::shareResult};
}

}  // namespace

std::optional<Outgoing> KXApiMessageAndUrlConverter::urlWithMessage(const KXApiMessage& message) {
  if (!checkMessage(message)) return std::nullopt;
  const KXApiObject& object = *message.object;
  if (const auto* chat = object.as<KXApiWPAObject>()) return chatLink(object, "wpa", chat->uin);
  if (const auto* group = object.as<KXApiGroupChatObject>()) {
    return chatLink(object, "group", group->groupID);
  }
  if (const auto* person = object.as<KXApiAddFriendObject>()) return addFriendLink(*person);
  if (const auto* binding = object.as<KXApiGameConsortiumBindingGroupObject>()) {
    return bindingLink(*binding);
  }
  return shareLink(object, message.type);
}

std::optional<KXApiMessage> KXApiMessageAndUrlConverter::messageWithUrl(const Url& url) {
  if (KXWebViewKit::canHanleOpenUrlFromSafari(url)) return KXWebViewKit::messageWithSafariUrl(url);
  const Fields query = parseQuery(url.query(), kRawQuery);
  if (query.isEmpty()) return std::nullopt;
  if (url.host() == "response_from_kx") return messageWithResponseFromKX(query);
  if (url.host() != "request_from_kx") return std::nullopt;
  if (url.path() == "/pick") return KXApiMessage{nullptr, Type::getRequest};
  if (url.path() == "/view") return KXApiMessage{getObjectByUrl(query), Type::showRequest};
  return std::nullopt;
}

std::optional<KXApiMessage> KXApiMessageAndUrlConverter::messageWithUrlUsedClipboard(
    const Url& url) {
  if (KXWebViewKit::canHanleOpenUrlFromSafari(url)) return KXWebViewKit::messageWithSafariUrl(url);
  const bool isMeant = parseQuery(url.query(), kRawQuery).value("NeedToGetData") == "true";
  return isMeant ? KXApiDatastore::getApiMessage() : std::nullopt;
}
