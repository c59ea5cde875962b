#include "sdk/openplatform/messages/MarvaneApiInterface.h"

#include "base/Log.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/Pasteboard.h"
#include "platform/foundation/records/Archive.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/common/MwApiTool.h"

using namespace openplatform;
using platform::Archive;
using platform::Pasteboard;

namespace {

constexpr auto kMarvaneApiSchemeIdenfiter = "marvaneApiIdentifier";
constexpr auto kTovraSupportSDK = "marvaneapi.tovra.reqContent://";
constexpr auto kKXSupportSDK = "marvaneapi.kx.reqContent://";
constexpr auto kHost = "kMarvaneReqContent";
constexpr auto kRequestPath = "/kMarvaneReqContent";
constexpr auto kResponsePath = "/kMarvaneRespContent";
constexpr auto kPastboardName = "kPastboardName";
constexpr auto kPastboardType = "kPastboardType";
constexpr qsizetype kLargestArchive = 10 << 20;

QString ownPasteboardType() {
  const QString bundleId = platform::Bundle::main()->text("CFBundleIdentifier");
  if (!bundleId.isNull()) return MwApiTool::md5(bundleId);
  base::logError("OpenPlatform", "marvaneApi error: CFBundleIdentifier没填写");
  return MwApiTool::md5("kMarvaneApiPastBoard");
}

}  // namespace

bool MarvaneApiInterface::isMarvaneAppInstall(MarvanePlatform app) {
  return canOpen(app == MarvanePlatform::kx ? "mkx://" : "mtovra://");
}

bool MarvaneApiInterface::isMarvaneAppSupportMarvaneApi(MarvanePlatform app) {
  return canOpen(app == MarvanePlatform::kx ? kKXSupportSDK : kTovraSupportSDK);
}

bool MarvaneApiInterface::openThirdApp(const QString& appId) {
  return open(ownScheme(appId) + ".content://");
}

bool MarvaneApiInterface::canOpenURL(const platform::Url& url) {
  return MwApiTool::schemesOfUrlType(kMarvaneApiSchemeIdenfiter).contains(url.scheme()) &&
         url.host() == kHost && (url.path() == kRequestPath || url.path() == kResponsePath);
}

bool MarvaneApiInterface::handleOpenURL(const platform::Url& url,
                                        MarvaneApiInterfaceDelegate* delegate) {
  if (!canOpenURL(url)) return false;
  const QString type = parseQuery(url.query(), kRawQuery).value(kPastboardType);
  const auto request =
      std::dynamic_pointer_cast<MarvaneApiReq>(messageWithData(Pasteboard::general().take(type)));
  if (!request) return false;
  if (delegate && !delegate->onMarvaneReq(request)) {
    MarvaneApiResp refusal(request);
    refusal.nRetCode = -1;
    sendRespMessageToMarvaneApp(refusal);
  }
  return true;
}

MarvaneApiInterface::Result MarvaneApiInterface::sendRespMessageToMarvaneApp(
    const MarvaneApiResp& response) {
  if (!response.objReq || response.objReq->nPlatform != MarvanePlatform::tovra) return Result::sent;
  if (!isMarvaneAppInstall(MarvanePlatform::tovra)) return Result::notInstalled;
  if (!isMarvaneAppSupportMarvaneApi(MarvanePlatform::tovra)) return Result::notSupported;
  const auto isValid = [](const auto& message) { return message->isVaild(); };
  if (!std::ranges::all_of(response.objReq->arrMessage, isValid)) return Result::invalid;
  const QByteArray data = dataWithMarvaneReqMessage(std::make_shared<MarvaneApiResp>(response));
  if (data.isNull() || data.size() > kLargestArchive) return Result::invalid;

  const Pasteboard board = Pasteboard::general();
  const QString type = ownPasteboardType();
  const QString url = GetURLWithParam(QString(kTovraSupportSDK) + kHost + kResponsePath,
                                      {{kPastboardName, board.name()}, {kPastboardType, type}});
  return board.setData(type, data) && open(url) ? Result::sent : Result::notOpened;
}

QByteArray MarvaneApiInterface::dataWithMarvaneReqMessage(const platform::RecordPtr& message) {
  return Archive::writeKeyed(*message, "object");
}

platform::RecordPtr MarvaneApiInterface::messageWithData(const QByteArray& data) {
  const QVariant root =
      Archive::read<MarvaneApiReq, MarvaneApiResp, MarvaneTextMessageObjV1,
                    MarvaneImageMessageObjV1, MarvaneAudioMessageObjV1, MarvaneVideoMessageV1,
                    MarvaneImageAndVideoMessageObjV1>(data);
  const auto message = root.value<platform::RecordPtr>();
  if (!message) base::logWarning("OpenPlatform", "exception 序列化对象的时候出错");
  return message;
}
