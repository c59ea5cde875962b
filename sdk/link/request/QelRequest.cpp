#include "sdk/link/request/QelRequest.h"

#include <algorithm>

#include "base/Format.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelKeyLog.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/core/QelReports.h"
#include "sdk/link/core/Util.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/link/wire/ZmfCompress.h"
#include "sdk/runtime/CXPTaskIO.h"

using NEWZMF_PROTOCAL::ZmfBusiControl;

namespace {

/// The server's codes that ask for more than a report.
enum ServerCode {
  identityUnknown = 1053,
  refused = 1054,
  keyExpired = 1065,
  notOnWhiteList = 1915,
  loggedOffElsewhere = 3020,
};

bool isOneOf(int code, std::initializer_list<int> codes) {
  return std::find(codes.begin(), codes.end(), code) != codes.end();
}

bool asksForRelogin(int code) {
  return isOneOf(
      code, {1052, 1903, 1904, 1905, 1906, 1907, 1909, 1941, 1951, 1953, 1954, loggedOffElsewhere});
}

bool isRetryErrCode(int code) {
  return isOneOf(code, {QelErrorCode::SendFail, QelErrorCode::OpenSessionFail,
                        QelErrorCode::OpenSessionFailInBackground, QelErrorCode::SessionBroken});
}

int64_t nowMs() {
  return base::clock().wallMs();
}

base::Millis defaultTimeout(const QelContext* context) {
  constexpr auto setting = &CommonParameter::requestTimeout;
  return context && context->configManager ? context->configManager->commParameter.seconds(setting)
                                           : CommonParameter().seconds(setting);
}

}  // namespace

QelRequest::QelRequest(int64_t number, QelContext* context)
    : seqNo(number),
      timeout(defaultTimeout(context)),
      packer(std::make_shared<QelRequestPacker>(*this, context)),
      context_(context) {
  if (const std::shared_ptr<QelLogin> current = login()) {
    wid = Util::str2Int(current->getUin());
    uid = current->getUid();
  }
  trace.createTime = nowMs();
  trace.traceStr("初始化");
}

QelRequest::~QelRequest() {
  qelDebug()("执行过程 : %s, seqNo %ld cmd %s", trace.text().c_str(), seqNo, command.c_str());
}

std::shared_ptr<QelLogin> QelRequest::login() const {
  return context_ ? context_->login() : nullptr;
}

std::string QelRequest::loginInfo(QelLoginInfoType type) const {
  const std::shared_ptr<QelLogin> current = login();
  return current ? current->getLoginInfoByType(type) : "";
}

void QelRequest::setCanRecvTlv(bool can) {
  packetFlags = can ? packetFlags | QelPacketFlag::Tlv : packetFlags & ~QelPacketFlag::Tlv;
}

void QelRequest::useOwnTicket(std::string b2, std::string b2Key) {
  hasOwnTicket_ = true;
  packer->b2 = std::move(b2);
  packer->b2Key = std::move(b2Key);
}

// ---- Sending.

void QelRequest::start(bool useSessionHash, const CScopeCall& atLimit) {
  if (!context_ || isFinished_) return;
  startRequestTimer(atLimit);
  if (!context_->sessionManager) return;
  if (needNetwork && !context_->sessionManager->isAvaliable()) context_->sessionManager->start();
  useSessionHash_ = useSessionHash;
  if (needNetwork && !networkAvailable()) {
    onRequestFail(QelErrorCode::NetworkNotReachable);
    context_->sessionManager->postNetReachableNotification(false);
    return;
  }
  const std::shared_ptr<QelLogin> current = login();
  if (!current) return;
  if (lacksKey(*current)) {
    qelInfo()("No B2 & try getB2 seqNo = %ld", seqNo);
    current->renewEncryptKey();
  }
  if (isReadyForSend()) executeRequest();
}

bool QelRequest::networkAvailable() const {
  return context_->dataSource && context_->dataSource->getCurrentReachabilityStatus() != 0;
}

bool QelRequest::lacksKey(QelLogin& login) const {
  return encryptType == QelEncryptTypeB2 && !hasOwnTicket_ && !login.isEncryptKeyReady();
}

bool QelRequest::isReadyForSend() {
  const std::shared_ptr<QelLogin> current = login();
  if (!current || !context_->sessionManager || !context_->dataSource) return false;
  const char* lack = nullptr;
  if (needAuth && !current->isAuthReady()) {
    lack = "No authinfo";
    qelError()("authinfo is not ready, this request[seq %ld command %s] can't be send.", seqNo,
               command.c_str());
  } else if (awaitsCredentials_ || lacksKey(*current)) {
    lack = "No B2 & try getB2";
    qelError()("b2 is not ready, this request[seq %ld command %s] can't be send.", seqNo,
               command.c_str());
  } else if (needNetwork && (!networkAvailable() || !context_->sessionManager->isAvaliable())) {
    lack = "no session";
    qelError()("network is not ready, this request can't be send. sessionStatus:%d netAvail:%d",
               static_cast<int>(context_->sessionManager->state()), networkAvailable());
  }
  trace.traceStr(lack ? lack : "ready");
  return !lack;
}

bool QelRequest::initPackerParam() {
  const std::shared_ptr<QelLogin> current = login();
  if (!current) return false;
  if (hasOwnTicket_) return true;
  packer->b2 = current->getLoginInfoByType(QelLoginInfoType::B2);
  packer->b2Key = current->getLoginInfoByType(QelLoginInfoType::B2Key);
  if (encryptType != QelEncryptTypeB2 || !packer->b2Key.empty()) return true;
  if (current->isTransferRequestNeedEncrypt()) {
    // Everybody who has the deployment's settings has the other key.
    current->renewEncryptKey();
    return false;
  }
  encryptType = QelEncryptTypeFixedKey;
  return true;
}

bool QelRequest::preparePacker() {
  buildBusiData();
  return initPackerParam() && packer->pack();
}

QelDataPtr QelRequest::buildRequestPacket() {
  uint32_t noSession = 0;
  const QelDataPtr packet =
      preparePacker() ? packer->generateRequestData(false, false, noSession) : nullptr;
  if (!packet) {
    qelError()("preparePacker fail, abort send.");
    return nullptr;
  }
  trace.reqSize = packet->dataLen;
  return packet;
}

void QelRequest::executeRequest() {
  if (autoRetryCount < 0 && forceRetryCount < 0) {
    return qelDebug()("executeRequest return autoRetryCount:%d forceRetryCnt:%d", autoRetryCount,
                      forceRetryCount);
  }
  if (isExecuted_) return qelDebug()("request isExecuted.");
  if (!preparePacker()) {
    qelError()("packer pack fail.");
    return;
  }
  qelInfo()("prepareExecute entry: cmd = %s, seqNo = %ld", command.c_str(), seqNo);
  trace.traceFormat("开始运行 : wid = %ld, uid = %s, 命令字 = %s, seqNo = %ld", wid, uid.c_str(),
                    command.c_str(), seqNo);
  trace.sendStartTime = nowMs();
  if (trace.executeTime == 0) trace.executeTime = trace.sendStartTime;
  isExecuted_ = true;
  sendSuccess_ = false;
  if (!context_->sessionManager->send(packer, seqNo, priority, useSessionHash_)) {
    isExecuted_ = false;  // it goes once its tickets are there
  }
  trace.reqSize = static_cast<uint32_t>(packer->frameSize());
}

void QelRequest::onSendSuccess(const QelData& data) {
  sendSuccess_ = true;
  trace.serverIp = data.serverIp;
  trace.serverPort = data.serverPort;
  trace.sendDoneTime = nowMs();
  trace.traceFormat("发送成功 packet size = %u (绝对时间 = %s) (cost time = %ldms)", data.dataLen,
                    QelRequestTrace::getTimeStr(trace.sendDoneTime).c_str(), trace.sendCost());
  if (!needResponse) reportSuccess();
}

void QelRequest::onSendFail(const QelData& data) {
  errorInfo.sdkCode = QelErrorCode::SendFail;
  trace.serverIp = data.serverIp;
  trace.serverPort = data.serverPort;
  trace.sendDoneTime = nowMs();
  trace.traceFormat("发送失败 :(%d) (cost time = %ldms)", data.errCode, trace.sendCost());
  if (!tryRetryRequest()) fail(QelErrorCode::SendFail);
}

// ---- Time limit.

void QelRequest::startRequestTimer(const CScopeCall& atLimit) {
  if (timer_) return;
  if (timeout <= base::Millis::zero()) timeout = defaultTimeout(context_);
  timer_.emplace(context_->task);
  atLimit_ = atLimit;
  setTimer(timeout);
}

void QelRequest::setTimer(base::Millis limit) {
  timerStartMs_ = base::clock().monotonicMs();
  timer_->once(limit, weak_from_this(), atLimit_);
}

void QelRequest::stopRequestTimer() {
  if (timer_) timer_->stop();
}

void QelRequest::updateRequestTimer() {
  if (!timer_ || !timer_->isSet() || timerRearmed_) return;
  const int64_t running = base::clock().monotonicMs() - timerStartMs_;
  const base::Millis half = timeout / 2;
  if (running >= half.count()) return;
  // A resend early in the request's time gets half of it, from now on.
  timerRearmed_ = true;
  qelInfo()("openSession成功，seqNo:%ld, 请求cmd:%s, runningTime:%ld, intervalMS:%ld，延长%ld秒",
            seqNo, command.c_str(), running, timeout.count(), half.count() / 1000);
  setTimer(half);
}

void QelRequest::onTimeout() {
  trace.recvTime = nowMs();
  trace.traceFormat("超时(cost time:%ldms)", trace.recvTime - trace.createTime);
  errorInfo.sdkCode = sendSuccess_ ? QelErrorCode::ReceiveTimeout : QelErrorCode::SendTimeout;
  reportTimeout();
}

// ---- Failures and resends.

void QelRequest::NotifySessionBroken() {
  if (isFinished_) return qelError()("NotifySessionBroken but request finish seqNo:%ld", seqNo);
  qelError()("NotifySessionBroken cmd = %s, seqNo = %ld, sendSuccess:%d, aRetry:%d fRetry:%d",
             command.c_str(), seqNo, sendSuccess_, autoRetryCount, forceRetryCount);
  onRequestFail(QelErrorCode::SessionBroken);
}

void QelRequest::NotifyOpenSessionError() {
  if (isFinished_ || !context_->dataSource) return;
  qelError()("创建session失败. cmd = %s, seqNo = %ld, sendSuccess:%d, aRetry:%d fRetry:%d",
             command.c_str(), seqNo, sendSuccess_, autoRetryCount, forceRetryCount);
  onRequestFail(context_->dataSource->isBackground() ? QelErrorCode::OpenSessionFailInBackground
                                                     : QelErrorCode::OpenSessionFail);
}

void QelRequest::onRequestFail(int sdkCode) {
  qelError()(
      "onRequestFail errorCode:%d autoRetry:%d forceRetryCnt:%d sendSuccess:%d cmd:%s "
      "seqNo = %ld",
      sdkCode, autoRetryCount, forceRetryCount, sendSuccess_, command.c_str(), seqNo);
  if (isRetryErrCode(sdkCode) && tryRetryRequest()) return;
  trace.traceFormat("失败:%d(send cost time:%ldms)", sdkCode,
                    trace.sendStartTime ? nowMs() - trace.sendStartTime : 0);
  const bool networkGone = sdkCode == QelErrorCode::SessionBroken && !networkAvailable();
  fail(networkGone ? QelErrorCode::NetworkNotReachable : sdkCode);
}

bool QelRequest::tryRetryRequest() {
  if (isFinished_) return false;
  // Once written, the server may have acted on it: then only resends that the caller allowed.
  if (!sendSuccess_ && autoRetryCount > 0) {
    --autoRetryCount;
  } else if (forceRetryCount > 0) {
    --forceRetryCount;
  } else {
    qelError()("重试条件不满足，sendSuccess:%d, qelRetryCount:%d, forceRetryCount:%d", sendSuccess_,
               autoRetryCount, forceRetryCount);
    return false;
  }
  retryReq();
  return true;
}

void QelRequest::retryReq() {
  isExecuted_ = false;
  sendSuccess_ = false;
  errorInfo = {};
  qelInfo()("重发请求 seqNo = %ld autoCnt:%d forceCnt:%d", seqNo, autoRetryCount, forceRetryCount);
  trace.traceFormat("重试 qelRetryCnt:%d forceRetryCnt:%d", autoRetryCount, forceRetryCount);
  if (!isReadyForSend()) return;
  updateRequestTimer();
  executeRequest();
}

// ---- The response.

bool QelRequest::isAnsweredBy(const Response& response, const QelPacketWrapper& wrapper) const {
  // The number in the head is not encrypted: the response to another request could be sent again.
  if (wrapper.isUnder(encryptType)) return response.Seq == static_cast<int32_t>(seqNo);
  // A server has no key for a ticket that it does not know.
  return response.QelCode == keyExpired && wrapper.isUnder(QelEncryptTypeFixedKey);
}

void QelRequest::onReceive(Response* response, const QelDataPtr& data,
                           const QelPacketWrapper& wrapper) {
  // An earlier attempt may be answered as well, while the pieces of another response still come.
  if (isFinished_ || nextPiece_ != 0) return;
  packetWrapper_ = wrapper;
  trace.recvTime = nowMs();
  trace.rspSize = data->dataLen;
  qelDebug()("unpacking %s, seqNo:%ld, busiData.size:%u, wid=[%ld],uid=[%s]", command.c_str(),
             seqNo, data->dataLen, wid, uid.c_str());
  trace.traceFormat(
      "收到数据(size = %u,接收耗时:%ldms(纯耗时%ums)):QelCode = %d, BizCode = %d, BusiBuff length "
      "= %zu",
      data->dataLen, trace.recvCost(), data->timeCost, response ? response->QelCode : 0,
      response ? response->BizCode : 0, response ? response->BusiBuff.size() : 0);
  onReceiveData(response, data);
}

void QelRequest::onReceiveData(Response* response, const QelDataPtr&) {
  if (!response) return;
  errorInfo.qelCode = response->QelCode;
  errorInfo.bizCode = response->BizCode;
  errorInfo.qelMsg = errorInfo.bizMsg = response->QelMsg;
  unpackBusinessData(*response);
  if (judge(*response)) handleResponse(*response);
}

void QelRequest::handleResponse(Response&) {
  reportSuccess();
}

void QelRequest::awaitPieces() {
  nextPiece_ = 1;
  autoRetryCount = 0;
  forceRetryCount = 0;
}

void QelRequest::unpackBusinessData(Response& response) const {
  if (response.Extra.empty()) return;
  try {
    qelgask::UniAttribute extra;
    extra.decode(response.Extra);
    if (!extra.contains(NEWZMF_PROTOCAL::KEY_EXTRA_BUSICOMPCONTROL)) return;
    ZmfBusiControl control;
    extra.get(NEWZMF_PROTOCAL::KEY_EXTRA_BUSICOMPCONTROL, control);
    if (control.CompFlag != 1 || control.LenBeforeComp == 0) return;
    const int result = QELXP::CZmfCompressCli::UnCompress(
        QELXP::kIsCompressed | QELXP::kMethodZlib, response.BusiBuff, response.BusiBuff,
        static_cast<uint64_t>(control.LenBeforeComp));
    if (result != 0) qelError()("Uncompress error : %d", result);
  } catch (const std::exception& error) {
    qelError()("Unpack Extra field error : %s", error.what());
  }
}

bool QelRequest::judge(const Response& response) {
  const int code = errorInfo.qelCode;
  if (code == 0) return true;
  qelError()("errorInfo.qelCode is %d, seqNo:%ld", code, seqNo);
  if (code == refused) {
    qelError()("receive qelCode:%d, seqNo:%ld, set qelCode:%d", code, seqNo,
               QelErrorCode::ServerRefused);
    errorInfo.qelCode = QelErrorCode::ServerRefused;
    fail(QelErrorCode::ServerRefused);
  } else if (code >= 2400 && code <= 2499) {
    fail(QelErrorCode::CannotComplete);
  } else if (code >= 1918 && code <= 1928 && code != 1920 && code != 1922) {
    fail(QelErrorCode::AuthenticationFail);
  } else {
    handleSpecificQELError(response);
  }
  return false;
}

void QelRequest::handleSpecificQELError(const Response& response) {
  const int code = errorInfo.qelCode;
  if (isOneOf(code, {identityUnknown, keyExpired, 1920, 1922, 1950, 1952}) &&
      !resentAfter_.insert(code).second) {
    // The same again although we have mended what it complains of.
    fail(0);
    return;
  }
  if (asksForRelogin(code)) {
    needRelogin(response.QelMsg);
  } else if (code == identityUnknown) {
    packer->keepIdentifier();
    retryReq();
  } else if (code == keyExpired) {
    qelError()("qelcode = %d, 将启动B2续期流程 uid:%s, wid:%ld", code, uid.c_str(), wid);
    resendWithNewKey();
  } else if (isOneOf(code, {1920, 1922})) {
    resendWithNewToken();
  } else if (isOneOf(code, {1950, 1952})) {
    if (packer->upstream().Token.Type == NEWZMF_SERVICE::TokenInfo::kAccessToken) {
      resendWithNewToken();
    } else {
      needRelogin(response.QelMsg);
    }
  } else if (code == notOnWhiteList) {
    qelError()("qelcode = %d, 灰度版本限制访问，非白名单账号 uid:%s, wid:%ld", code, uid.c_str(),
               wid);
    handleGrayControl(response);
  } else {
    fail(0);
  }
}

void QelRequest::resendWithNewKey() {
  if (hasOwnTicket_) return fail(0);
  packer->keepIdentifier();
  const std::shared_ptr<QelLogin> current = login();
  if (!current) return;
  // Another request may have had it renewed since this one was sent.
  const bool isOld = packer->b2 == current->getLoginInfoByType(QelLoginInfoType::B2);
  if (isOld && current->isTransferRequestNeedEncrypt()) {
    awaitsCredentials_ = true;
    current->renewEncryptKey();
  }
  updateRequestTimer();
  retryReq();
}

void QelRequest::resendWithNewToken() {
  packer->keepIdentifier();
  const std::shared_ptr<QelLogin> current = login();
  awaitsCredentials_ = true;
  if (!current || !current->renewAccessToken()) {
    // Nothing to renew: the request ends by its time limit.
    awaitsCredentials_ = false;
    return;
  }
  qelError()("accesstoken 过期需要重新获取 uid:%s", uid.c_str());
  trace.traceStr("accesstoken 过期需要重新获取");
  retryReq();
}

void QelRequest::needRelogin(const std::string& message) {
  qelError()("qelcode = %d, 将回到登录界面，重新登录 uid:%s, wid:%ld", errorInfo.qelCode,
             uid.c_str(), wid);
  trace.traceFormat("need relogin, qelcode = %d uid:%s, wid:%ld", errorInfo.qelCode, uid.c_str(),
                    wid);
  // A copy: the response may go with the request.
  const std::string words =
      message.empty() ? context_->configManager->loginConfig.reLoginMsg : message;
  const std::shared_ptr<QelLogin> current = login();
  fail(QelErrorCode::NeedRelogin);
  if (current) current->needReLogin(words);
}

void QelRequest::handleGrayControl(const Response& response) const {
  std::string url;
  try {
    qelgask::UniAttribute extra;
    extra.decode(response.Extra);
    extra.get(NEWZMF_PROTOCAL::KEY_EXTRA_APP_DOWNLOAD, url);
  } catch (const std::exception& error) {
    qelError()("Unpack Extra field error : %s", error.what());
  }
  if (url.empty() || !context_->dataSource || !context_->dataSource->localSystem) return;
  context_->dataSource->localSystem->postNotification(
      "QelUinNotInWhiteList",
      {{"QELCODE", int{notOnWhiteList}}, {"ERRMSG", response.QelMsg}, {"APPURL", url}});
}

bool QelRequest::checkBusiness(int result, const char* name) {
  if (result == Gask::Ok) return true;
  if (result == kNoBusiness) {
    qelError()("downstream->BusiBuff.size == 0");
  } else {
    qelError()("Unpack %s fail, ret %d", name, result);
  }
  fail(QelErrorCode::NoBusinessData);
  return false;
}

void QelRequest::logPackError(const char* name, int result) const {
  qelError()("pack %s error, ret %d", name, result);
}

// ---- The end.

void QelRequest::reportSuccess() {
  finish(End::success);
}

void QelRequest::reportTimeout() {
  finish(End::timeout);
}

void QelRequest::fail(int sdkCode) {
  if (sdkCode != 0) errorInfo.sdkCode = sdkCode;
  finish(End::error);
}

void QelRequest::cancel() {
  qelInfo()("cancelled: cmd = %s, seqNo = %ld", command.c_str(), seqNo);
  errorInfo.sdkCode = QelErrorCode::Cancelled;
  finish(End::cancel);
}

void QelRequest::finish(End end) {
  if (isFinished_) return qelWarning()("request's status already finished");
  // Whoever is told may cancel it or drop it.
  const std::shared_ptr<QelRequest> self = shared_from_this();
  isFinished_ = true;
  stopRequestTimer();
  trace.finishTime = nowMs();
  if (end != End::cancel) reportRequestResult(reportName());
  BuildErrorInfo(errorInfo);
  switch (end) {
    case End::success:
      dispatchSuccess();
      break;
    case End::error:
      dispatchError();
      break;
    case End::timeout:
      dispatchTimeout();
      break;
    case End::cancel:
      dispatchCancel();
      callback = nullptr;
      break;
  }
  trace.traceStr("请求完成");
  if (context_ && context_->keyLogCollector) context_->keyLogCollector->traceRequest(trace.text());
}

void QelRequest::reportRequestResult(const std::string& name) {
  if (name.empty() || !context_ || !context_->statisticsReportManager) return;
  qelVerbose()("reportRequestResult. seqNo:%ld, command:%s, qelCode:%d, sdkCode:%d, bizCode:%d",
               seqNo, name.c_str(), errorInfo.qelCode, errorInfo.sdkCode, errorInfo.bizCode);
  const int64_t end = trace.finishTime ? trace.finishTime : nowMs();
  const auto ms = [](int64_t span) { return static_cast<double>(span); };
  QelReport report;
  report.cmd = name;
  report.ret = errorInfo.qelCode   ? errorInfo.qelCode
               : errorInfo.sdkCode ? errorInfo.sdkCode
                                   : errorInfo.bizCode;
  report.uin = report.wid = wid;
  report.uid = uid;
  report.tmcost = trace.sendStartTime ? static_cast<int32_t>(end - trace.sendStartTime) : 0;
  report.reqsize = static_cast<int32_t>(trace.reqSize);
  report.rspsize = static_cast<int32_t>(trace.rspSize);
  report.seq = std::to_string(seqNo);
  report.serverip = trace.serverIp;
  report.port = trace.serverPort;
  report.detail = base::format(
      "REQUEST |CMD = %s |SEQ = %ld |ALL = %.1fms |QUEUE = %.1fms |SENT = %.1fms |NETWORK = "
      "%.1fms |RECV = %.1fms |REQ_SIZE = %ub |RSP_SIZE = %ub",
      command.c_str(), seqNo, ms(end - trace.createTime), ms(trace.queueTime()),
      ms(trace.sendCost()), ms(trace.networkTime()), ms(trace.recvCost()), trace.reqSize,
      trace.rspSize);
  report.sdkcode = errorInfo.sdkCode;
  report.qelcode = errorInfo.qelCode;
  report.bizcode = errorInfo.bizCode;
  context_->statisticsReportManager->reportData(report);
}
