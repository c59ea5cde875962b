// What QelSDK sends and receives: requests, configuration, pushes.

#include "sdk/link/facade/QelSDK.h"
#include "sdk/link/facade/login/QelWidLoginManagerImpl.h"
#include "sdk/link/facade/transport/QelCallbacks.h"
#include "sdk/link/facade/transport/QelHTTPMessage.h"
#include "sdk/link/universal/QelUniversalSDK.h"

namespace {

using platform::Error;

constexpr qsizetype kLongestAccount = 256;

Error errorOf(const QelErrorInfos& info) {
  return BuildQELError(info.cloudQelCode, info.cloudQelMsg);
}

Error subErrorOf(const QelErrorInfos& info) {
  return BuildQELError(info.cloudQelSubCode, info.cloudQelSubMsg);
}

Error businessErrorOf(const QelErrorInfos& info) {
  return BuildQELError(info.bizCode, info.bizMsg);
}

QelRequestData plainRequest(const QByteArray& body, const QString& command, uint32_t timeout,
                            QelTransferCallbackForBlock::Answered answered,
                            QelTransferCallbackForBlock::Failed failed) {
  return {.callback =
              std::make_shared<QelTransferCallbackForBlock>(std::move(answered), std::move(failed)),
          .command = command.toStdString(),
          .data = body.toStdString(),
          .timeout = base::Millis(timeout < 1000 ? timeout * 1000 : timeout),
          .priority = 3};
}

/// The device-id manager when it can bind the account; else the completion has been told.
std::shared_ptr<QelWidLoginManagerImpl> binder(const QelSDK& sdk, const QString& account,
                                               const QelSDK::Completion& completion) {
  auto manager = std::dynamic_pointer_cast<QelWidLoginManagerImpl>(sdk.loginManager());
  if (manager && !account.isEmpty() && account.size() <= kLongestAccount) return manager;
  completion({QelDomainSDKError, 1, {}, {}});
  return nullptr;
}

}  // namespace

int32_t QelSDK::sendBizData(const NewQelBizSendData& request) {
  if (!isSetUp()) return 0;
  const auto delegate = request.bizDelegate;
  const auto answered = [delegate](const NewQelBizRecvData& answer, const QelErrorInfos& info) {
    if (delegate) delegate->didReceviedData(answer, convertToDictionary(info));
  };
  const auto failed = [delegate](int64_t seqNo, const QelErrorInfos& info) {
    if (delegate) delegate->didSendDataFail(convertToDictionary(info), static_cast<int32_t>(seqNo));
  };
  return static_cast<int32_t>(core()->sendRequest(
      {.callback = std::make_shared<QelTransferCallbackForBlock>(answered, failed, request.queue),
       .command = request.command.toStdString(),
       .data = request.data.toStdString(),
       .timeout = std::chrono::seconds(request.timeout),
       .retryCnt = static_cast<int32_t>(request.retryCnt),
       .priority = request.priority,
       .canRecvTLV = request.canRecvTLV,
       .busiBufUpFlag = request.busiBufUpFlag,
       .busiBufDownFlag = request.busiBufDownFlag,
       .retryFlag = request.retryInfo.flag,
       .retryTimes = request.retryInfo.retryCount,
       .retryPkgId = request.retryInfo.pkgId}));
}

int64_t QelSDK::sendRequest(const QByteArray& body, const QString& command, uint32_t timeout,
                            std::function<void(const TransferResult&)> completion) {
  if (!isSetUp()) return 0;
  return core()->sendRequest(plainRequest(
      body, command, timeout,
      [=](const NewQelBizRecvData& answer, const QelErrorInfos& info) {
        completion({command, answer.data, businessErrorOf(info), {}, {}});
      },
      [=](int64_t, const QelErrorInfos& info) {
        completion({command, {}, businessErrorOf(info), errorOf(info), subErrorOf(info)});
      }));
}

int64_t QelSDK::sendHTTPRequest(const platform::HttpRequest& request, const QString& command,
                                uint32_t timeout, HttpCompletion completion) {
  if (!isSetUp()) return 0;
  const auto failed = [=](int64_t, const QelErrorInfos& info) {
    completion(command, nullptr, errorOf(info), subErrorOf(info));
  };
  const auto answered = [=, url = request.url](const NewQelBizRecvData& answer, const auto&) {
    const auto response = QelHTTPMessage::parse(answer.data, url);
    if (!response) return failed(answer.seqno, BuildErrorInfo(QelErrorCode::UnpackError));
    completion(command, &*response, {}, {});
  };
  return core()->sendRequest(
      plainRequest(QelHTTPMessage::serialize(request), command, timeout, answered, failed));
}

void QelSDK::cancelRequest(int64_t seqno) {
  core()->cancelRequest(seqno);
}

void QelSDK::cancelAllRequest() {
  core()->cancelAllRequest();
}

// ---- The server's configuration.

void QelSDK::regQelConfigDelegate(std::shared_ptr<QelConfigDelegate> delegate) {
  core()->setGetConfigCallback(
      std::make_shared<QelGetConfigCallbackForDelegate>(std::move(delegate)));
}

void QelSDK::getConfig(std::shared_ptr<QelConfigDelegate> delegate) {
  core()->getConfigAndSetCallback(
      std::make_shared<QelGetConfigCallbackForDelegate>(std::move(delegate)));
}

void QelSDK::setConfigCookie(const QString& cookie) {
  core()->setConfigCookie(cookie.toStdString());
}

// ---- Pushes.

void QelSDK::registerPushReceiver(std::shared_ptr<QelPushDelegate> receiver, bool remove) {
  const auto listener = std::make_shared<QelPushListenerForDelegate>(std::move(receiver));
  remove ? core()->removePushListener(listener) : core()->addPushListener(listener);
}

void QelSDK::setPushDataReceiveBlock(std::function<void(const QString&, const QByteArray&)> block) {
  core()->setPushCallback(std::make_shared<QelPushCallbackForBlock>(std::move(block), nullptr));
}

void QelSDK::setDeviceToken(const QString& token, bool enablePush, bool disableDetail,
                            int32_t scene, const QString& pushTemplate,
                            std::shared_ptr<QelDeviceTokenDelegate> delegate) {
  const auto registered = [delegate = std::move(delegate)](const QelErrorInfos* failure) {
    if (delegate) delegate->didSetDeviceToken(failure == nullptr);
  };
  core()->registerRemoteNotification(
      {static_cast<uint32_t>(scene), token.toStdString(), pushTemplate.toStdString(), enablePush,
       disableDetail},
      std::make_shared<QelPushCallbackForBlock>(nullptr, registered));
}

void QelSDK::registerRemoteNotification(const QString& token, Completion completion) {
  const auto registered = [completion = std::move(completion)](const QelErrorInfos* failure) {
    completion(failure ? errorOf(*failure) : Error());
  };
  core()->registerRemoteNotification(
      {.deviceToken = token.toStdString()},
      std::make_shared<QelPushCallbackForBlock>(nullptr, registered));
}

void QelSDK::cancelDeviceTokenReq() {
  core()->cancelPushReq();
}

void QelSDK::notifyReceiveSilentPush() {
  core()->notifyReceiveSilentPush();
}

void QelSDK::bind(const QString& account, const Completion& completion) {
  if (const auto manager = binder(*this, account, completion)) manager->bind(account, completion);
}

void QelSDK::unbind(const QString& account, const Completion& completion) {
  if (const auto manager = binder(*this, account, completion)) manager->unbind(account, completion);
}

int64_t QelSDK::wid() const {
  const auto manager = std::dynamic_pointer_cast<QelWidLoginManagerImpl>(loginManager());
  return manager ? manager->wid() : -1;
}
