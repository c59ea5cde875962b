#include "app/services/account/ZelvarContext.h"

#include "app/common/LogModules.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/device/ZVUtil.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/ZVLoginManager.h"
#include "base/Process.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/records/Json.h"
#include "platform/foundation/text/Text.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

namespace {

using platform::Error;

constexpr uint64_t kTimeoutSeconds = 30;
constexpr uint32_t kResends = 1;

Error linkError(int code, const QVariant& text = {}) {
  return {QelErrorDomain, code, text.toString(), {}};
}

/// The link's codes that the user has a text for.
int localErrorCodeTransform(int sdkCode) {
  using namespace QelErrorCode;
  switch (sdkCode) {
    case OpenSessionFailInBackground:
    case OpenSessionFail:
    case SendFail:
      return ZelvarErrorCode::noConnection;
    case ReceiveTimeout:
    case SendTimeout:
    case -620:
    case RequestTimeout:
      return ZelvarErrorCode::noResponse;
    case NetworkNotReachable:
      return ZelvarErrorCode::noNetwork;
    default:
      return sdkCode;
  }
}

/// The service may put "code|words for the user" into its text. Those words are kept for the code.
Error businessError(const QVariantMap& info) {
  const QString text = info.value("qeldesc").toString();
  const auto code = static_cast<int>(platform::integerValue(text));
  if (code == 0) return linkError(info.value("bizcode").toInt(), info.value("bizdesc"));
  ZelvarErrorMessage::setErrorMessge(text.section('|', -1), code);
  return linkError(code, text);
}

Error failureError(const QVariantMap& info) {
  const int sdkCode = info.value("sdkcode").toInt();
  if (sdkCode != 0 && sdkCode != QelErrorCode::NoBusinessData) {
    return linkError(localErrorCodeTransform(sdkCode), info.value("sdkdesc"));
  }
  if (info.value("bizcode").toInt() != 0) return businessError(info);
  // The same numbers mean something else among the cloud's codes: 1053 a full cloud.
  if (info.value("qelcode").toInt() != 0) return linkError(ZelvarErrorCode::noConnection);
  return linkError(-1, "Unknow Reason for QelSDK Failed");
}

}  // namespace

const std::shared_ptr<ZelvarContext>& ZelvarContext::sharedInstance() {
  return base::shared<ZelvarContext>();
}

QString ZelvarContext::getDeviceId() const {
  return platform::deviceIdentifier();
}

QString ZelvarContext::getDeviceName() const {
  return ZVUtil::getDeviceName();
}

QString ZelvarContext::getDeviceInfo() const {
  return QString::fromUtf8(platform::toJsonInOrder(
      {{"model", ZVUtil::getDeviceName()},
       {"os_version", QString("iOS " + platform::DeviceFacts::current().systemVersion)},
       {"app_version", CloudDeviceManager::appVersion()},
       {"network", CloudNetworkUtils::currentNetworkTypeDescription()}}));
}

QSizeF ZelvarContext::getScreenSize() const {
  const auto device = platform::DeviceFacts::current();
  return QSizeF(device.screenWidth, device.screenHeight) * device.screenScale;
}

int64_t ZelvarContext::getUin() const {
  return platform::integerValue(ZVLoginManager::lastestUid());
}

void ZelvarContext::traceLog(const QString& line, ZelvarLogLevel level) {
  // The SDK counts its levels the other way round.
  const int ours = 3 - static_cast<int>(level);
  if (ours >= 0 && ours <= 3) platform::log(base::LogLevel(ours), kModuleProtocol, line);
}

void ZelvarContext::sendRequest(const QByteArray& request, const QString& cmd, Response response) {
  // Held across the send, which only queues: close() must find every request that the link has.
  std::unique_lock lock(mutex_);
  const int32_t seqno =
      !isOpen_ ? kCancelled
               : NewQelSdkHelper::sharedInstance()->sendBizData({.data = request,
                                                                 .command = cmd,
                                                                 .timeout = kTimeoutSeconds,
                                                                 .bizDelegate = shared_from_this(),
                                                                 .queue = ioQueue_,
                                                                 .retryCnt = kResends});
  if (seqno > 0) return void(waiting_.emplace(seqno, std::move(response)));
  lock.unlock();
  // The link reports a refusal under the number 0, where nobody waits.
  ioQueue_.async(
      [response = std::move(response), code = seqno < 0 ? seqno : QelErrorCode::NoCollaborator] {
        response({}, linkError(code));
      });
}

ZelvarSDKContext::Response ZelvarContext::take(int64_t seqno) {
  const std::lock_guard lock(mutex_);
  auto entry = waiting_.extract(seqno);
  return entry ? std::move(entry.mapped()) : nullptr;
}

void ZelvarContext::didReceviedData(const NewQelBizRecvData& answer, const QVariantMap& errorInfo) {
  const Response response = take(answer.seqno);
  if (!response) return;
  if (errorInfo.value("bizcode").toInt() != 0) {
    return response(answer.data, businessError(errorInfo));
  }
  response(answer.data.isNull() ? QByteArray("") : answer.data, {});
}

void ZelvarContext::didSendDataFail(const QVariantMap& errorInfo, int32_t seqno) {
  if (const Response response = take(seqno)) response({}, failureError(errorInfo));
}

void ZelvarContext::close() {
  std::unique_lock lock(mutex_);
  isOpen_ = false;
  auto cancelled = std::exchange(waiting_, {});
  lock.unlock();
  for (auto& [seqno, response] : cancelled) {
    NewQelSdkHelper::sharedInstance()->cancelRequest(seqno);
    ioQueue_.async([response = std::move(response)] { response({}, linkError(kCancelled)); });
  }
}

void ZelvarContext::open() {
  const std::lock_guard lock(mutex_);
  isOpen_ = true;
}
