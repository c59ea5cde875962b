#include "sdk/openplatform/share/KXApiInterface.h"

#include "sdk/openplatform/config/MWDataReport.h"
#include "sdk/openplatform/share/KXApi.h"
#include "sdk/openplatform/share/KXApiMessageAndUrlConverter.h"
#include "sdk/openplatform/share/KXApiTask.h"

using Result = KXApiSendResult;
using Type = KXApiMessage::Type;

namespace {

constexpr int kPresenceReport = 15;

/// Only success and the caller's own mistakes are reported.
void reportSDKCheck(Result result, bool isTovra) {
  const QList<Result> reported{Result::sent,        Result::badMessageType, Result::noContent,
                               Result::badContent,  Result::notRegistered,  Result::tovraNoText,
                               Result::tovraNoImage};
  if (!reported.contains(result)) return;
  MWDataReport::reportCheck("SHARE_CHECK_SDK", result == Result::sent ? 0 : 1,
                            static_cast<int>(result), isTovra ? "share_type=4" : "share_type=0");
}

Result share(const SendMessageToKXReq& request, Type type) {
  const Result result = KXApi::sendMessage({request.message, type});
  reportSDKCheck(result, type == Type::shareToTovra);
  return result;
}

}  // namespace

bool KXApiInterface::isKXInstalled() {
  return KXApi::isKXInstalled();
}

bool KXApiInterface::isKXSupportApi() {
  return KXApi::isKXSupportApi();
}

QString KXApiInterface::getKXInstallUrl() {
  return KXApi::getKXInstallURL();
}

bool KXApiInterface::openKX() {
  return KXApi::openKXApp();
}

Result KXApiInterface::sendReq(const SendMessageToKXReq& request) {
  return share(request, Type::share);
}

Result KXApiInterface::SendReqToTovra(const SendMessageToKXReq& request) {
  return share(request, Type::shareToTovra);
}

Result KXApiInterface::SendReqToKXGroupTribe(const SendMessageToKXReq& request) {
  return share(request, Type::shareToGroupTribe);
}

Result KXApiInterface::sendResp(const GetMessageFromKXResp& response) {
  return KXApi::sendMessage({response.message, Type::getResponse});
}

Result KXApiInterface::sendResp(const ShowMessageFromKXResp& response) {
  const auto result = std::make_shared<KXApiResultObject>();
  result->error = response.result;
  result->errorDescription = response.errorDescription;
  return KXApi::sendMessage({result, Type::showResponse});
}

bool KXApiInterface::handleOpenURL(const platform::Url& url, KXApiInterfaceDelegate& delegate) {
  const auto message = KXApiMessageAndUrlConverter::messageWithUrl(url);
  if (!message) return false;
  if (message->type == Type::getRequest) {
    delegate.onReq(GetMessageFromKXReq{});
  } else if (message->type == Type::showRequest) {
    delegate.onReq(ShowMessageFromKXReq{message->object});
  } else if (const auto* result = message->object->as<KXApiResultObject>()) {
    delegate.onResp({result->error, result->errorDescription, result->extendInfo});
  }
  return true;
}

void KXApiInterface::getKXUinOnlineStatues(const QStringList& uins,
                                           ui::Weak<KXApiInterfaceDelegate> delegate) {
  KXApiTask::getKXUinOnlineStatues(uins, [delegate](const QMap<QString, bool>& online) {
    if (const auto told = delegate.lock()) told->isOnlineResponse(online);
  });
  MWDataReport::cgiStatisticReport(0, kPresenceReport);
}
