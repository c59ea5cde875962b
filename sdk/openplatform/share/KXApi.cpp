#include "sdk/openplatform/share/KXApi.h"

#include "base/Process.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/common/MwApiTool.h"
#include "sdk/openplatform/config/ConfigManager.h"
#include "sdk/openplatform/config/MWDataReport.h"
#include "sdk/openplatform/objects/KXApiDatastore.h"
#include "sdk/openplatform/share/KXApiLog.h"
#include "sdk/openplatform/share/KXApiMessageAndUrlConverter.h"
#include "sdk/openplatform/share/KXApiTask.h"
#include "sdk/openplatform/share/KXOpenApiUtility.h"
#include "sdk/openplatform/share/ShareChecks.h"
#include "sdk/openplatform/webshare/KXWebViewKit.h"

using namespace openplatform;
using platform::Bundle;
using platform::Url;
using Outgoing = KXApiMessageAndUrlConverter::Outgoing;
using Result = KXApiSendResult;
using Type = KXApiMessage::Type;

namespace {

constexpr int kChatReport = 16;
constexpr int kGroupBindingReport = 18;
constexpr qsizetype kMostIcons = 2;

struct ErrorPage : MWWebViewKit {};

QStringList iconNames() {
  for (const char* key : {"CFBundleIconFiles", "Icon files", "CFBundleIconFile", "Icon file"}) {
    const QStringList names = Bundle::main()->value(key).toStringList();
    if (!names.isEmpty()) return names;
  }
  return {};
}

QVariantMap readIcons(const QStringList& names) {
  QVariantMap icons;
  for (const QString& name : names) {
    const auto bytes = platform::files::read(Bundle::main()->resource(name));
    if (bytes && !bytes->isEmpty() && icons.size() < kMostIcons) icons[name] = *bytes;
  }
  return icons;
}

Result refuse(Result result, const QString& line) {
  KXApiLog(line);
  return result;
}

/// Calls `send` with the message's link form, if it has one.
Result withLink(const KXApiMessage& message, const std::function<Result(const Outgoing&)>& send) {
  const auto link = KXApiMessageAndUrlConverter::urlWithMessage(message);
  return link ? send(*link) : refuse(Result::badContent, "param error: illegal object param");
}

void reportShare(const KXApiObject& object, int actType, int reportType, int callSource) {
  const int type = object.isExactly<KXApiNewsObject>()    ? 1
                   : object.isExactly<KXApiImageObject>() ? 2
                   : object.isExactly<KXApiAudioObject>() ? 3
                   : object.isExactly<KXApiTextObject>()  ? 5
                                                          : 0;
  if (type != 0) MWDataReport::cgiShareReport({type, actType, reportType, callSource});
}

Result sendByWebSharePage(const KXApiMessage& message) {
  return withLink(message, [&](const Outgoing&) {
    if (!KXWebViewKit::canShow(*message.object)) return Result::notSupported;
    return KXWebViewKit::instance().openSDKWebKXShare(message);
  });
}

Result sendByBrowser(const KXApiMessage& message) {
  return withLink(message, [&](const Outgoing&) { return KXWebViewKit::openWebKXShare(message); });
}

Result showErrorWithWebView(const KXApiObject& object) {
  const bool isFavourite = object.cflag == KXApiObject::kToFavourites;
  const QString path = isFavourite ? "/favorite/favorite_error.html" : "/favorite/share_error.html";
  base::shared<ErrorPage>()->openWithUrl(address(Service::share, path), "出错提示");
  return Result::errorPageShown;
}

void openInstallPage() {
  KXOpenApiUtility::openURL(Url(KXApi::getKXInstallURL()));
}

/// A chat or a group binding: a page of the messenger rather than content.
Result openMessengerPage(const KXApiMessage& message, bool isSupported, int reportType) {
  if (!isSupported) {
    MWDataReport::cgiStatisticReport(1, reportType);
    if (reportType == kChatReport) openInstallPage();
    return Result::notSupported;
  }
  return withLink(message, [&](const Outgoing& link) {
    const bool opened = KXOpenApiUtility::openURL(link.url);
    if (!opened) openInstallPage();
    MWDataReport::cgiStatisticReport(opened ? 0 : 1, reportType);
    return opened ? Result::sent : Result::failed;
  });
}

Result handOver(const KXApiMessage& message) {
  const KXApiObject& object = *message.object;
  if (object.isExactly<KXApiObject, KXApiResultObject>()) {
    return refuse(Result::badContent, "param error: illegal object type");
  }
  if (const auto* card = object.as<KXApiURLObject>()) {
    if (!checkMessage(message)) return Result::badContent;
    const bool lacksPreview = card->previewImageURL.isValid() && card->previewImageData.isNull();
    if (lacksPreview && !message.isAssociatedWithTask) {
      KXApiTask::downloadPreview(message);
      return Result::pending;
    }
  }
  return withLink(message, [&](const Outgoing& link) {
    // Without it the messenger would send what an earlier share left there.
    if (link.largeData && !KXApiDatastore::setApiLargeData(*link.largeData)) return Result::failed;
    if (!KXOpenApiUtility::openURL(link.url)) return Result::failed;
    const int ownReport = object.cflag == KXApiObject::kToFavourites ? 21
                          : object.cflag == KXApiObject::kToDataLine ? 22
                                                                     : 0;
    ownReport != 0 ? reportShare(object, 28, ownReport, 1) : reportShare(object, 3, 10, 1);
    return Result::sent;
  });
}

Result sendToTovra(const KXApiMessage& message) {
  const KXApiObject& object = *message.object;
  if (!object.as<KXApiURLObject>()) {
    return refuse(object.isExactly<KXApiTextObject>()    ? Result::tovraNoText
                  : object.isExactly<KXApiImageObject>() ? Result::tovraNoImage
                                                         : Result::notSupported,
                  "param error:tovra not support type");
  }
  if (KXApi::isKXSupportTovraShare()) return handOver(message);
  return withLink(message, [&](const Outgoing&) {
    reportShare(object, 3, 11, 2);
    return KXWebViewKit::openWebKXShare(message);
  });
}

Result sendToMessenger(const KXApiMessage& message) {
  const KXApiObject* const object = message.object.get();
  const bool isLink = object && object->as<KXApiURLObject>();
  if (!KXApi::isKXInstalled()) return isLink ? sendByBrowser(message) : Result::notInstalled;
  const bool addsFriend = object && object->as<KXApiAddFriendObject>();
  if (!(addsFriend ? KXApi::isKXSupportAddFriend() : KXApi::isKXSupportApi())) {
    return isLink ? sendByBrowser(message) : Result::notSupported;
  }
  if (KXApiDatastore::instance().scheme.isNull()) return Result::notRegistered;
  const QList<Type> outgoing{Type::showResponse, Type::getResponse, Type::share, Type::shareToTovra,
                             Type::shareToGroupTribe};
  if (!outgoing.contains(message.type)) {
    return refuse(Result::badMessageType, "parame error: illegal message type");
  }
  if (!object) return refuse(Result::noContent, "param error: nil object");
  if (message.type == Type::shareToTovra) return sendToTovra(message);
  if (message.type == Type::shareToGroupTribe && !KXApi::isKXSupportKXGroupTribeShare()) {
    return Result::notSupported;
  }
  return handOver(message);
}

}  // namespace

void KXApi::registerPluginWithId(const QString& scheme) {
  KXApiDatastore::instance().appName = MwApiTool::getAppDisplayName();
  KXApiDatastore::instance().scheme = scheme;
  // Later, as the disk may be busy.
  platform::Queue::global().async([scheme, appName = KXApiDatastore::instance().appName] {
    KXPluginMetadata metadata;
    metadata.scheme = scheme;
    metadata.bundleIdentifier = Bundle::main()->text("CFBundleIdentifier");
    metadata.version = Bundle::main()->text("CFBundleVersion");
    metadata.displayName = appName;
    metadata.iconFiles = readIcons(iconNames());
    if (metadata.iconFiles.isEmpty()) metadata.iconFiles = readIcons({"icon.png"});
    KXApiDatastore::registerWithMetadata(metadata);
  });
}

QString KXApi::getKXInstallURL() {
  return platform::deploymentText("store.kx");
}

bool KXApi::openKXApp() {
  return KXOpenApiUtility::openURL(Url("mkx://sourceScheme=" + KXApiDatastore::instance().scheme));
}

bool KXApi::joinGroup(const QString& groupUin, const QString& key) {
  Fields query{{"src_type", "internal"},
               {"version", "1"},
               {"key", key},
               {"card_type", "group"},
               {"source", "external"}};
  if (!groupUin.isEmpty()) query["uin"] = groupUin;
  return open(GetURLWithParam("mkxapi://card/show_pslcard", query));
}

Result KXApi::sendMessage(const KXApiMessage& message) {
  MwApiTool::assertMainThread();
  if (ConfigManager::GetInstance().usesWebSharePage()) return sendByWebSharePage(message);
  if (!message.object) return sendToMessenger(message);

  const KXApiObject& object = *message.object;
  if (object.as<KXApiWebImageObject>()) return Result::notSupported;
  const bool needsDataLine =
      object.cflag == KXApiObject::kToFavourites || object.cflag == KXApiObject::kToDataLine;
  if (needsDataLine && !isKXSupportApiForDataLine()) return showErrorWithWebView(object);
  if (object.isExactly<KXApiWPAObject, KXApiGroupChatObject>()) {
    return openMessengerPage(message, isKXSupportApiForWPA(), kChatReport);
  }
  if (object.as<KXApiGameConsortiumBindingGroupObject>()) {
    return openMessengerPage(message, isKXSupportApiForGameConsortiumBindingGroup(),
                             kGroupBindingReport);
  }
  return sendToMessenger(message);
}
