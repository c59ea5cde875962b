#include "sdk/link/session/QelSessionManager.h"

#include <algorithm>
#include <cmath>

#include "base/Format.h"
#include "base/Text.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelHeartbeats.h"
#include "sdk/link/core/QelKeyLog.h"
#include "sdk/link/core/QelSegmentSizes.h"
#include "sdk/link/core/Util.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/request/QelRequestMonitor.h"
#include "sdk/link/request/QelRequestPacker.h"
#include "sdk/link/session/IPStrategyManager.h"
#include "sdk/link/session/QelDNSManager.h"
#include "sdk/link/session/QelHttpModeMonitor.h"
#include "sdk/link/session/QelSessionMonitor.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace {

/// After this time without a session, more addresses join the race.
constexpr base::Millis kSecondBatch = std::chrono::seconds(10);

/// A server that sends clients on may be wrong, or two may send them to each other.
constexpr size_t kMostRedirects = 4;

/// So many races in a row are lost, then the link rests unless somebody waits for a response.
constexpr int kRacesBeforeRest = 2;

constexpr base::Millis kShortPause = std::chrono::seconds(1);

/// Between races while every address fails: about a quarter of the time that they have failed for.
base::Millis racePause(int racesLost) {
  constexpr double kFirstMs = 250, kLongestMs = 120'000, kGrowth = 1.25;
  const double ms = std::min(kFirstMs * std::pow(kGrowth, racesLost - 1), kLongestMs);
  return base::Millis(static_cast<int64_t>(ms));
}

using State = QelSessionManagerState;

}  // namespace

QelSessionManager::QelSessionManager(QelContext* context)
    : context_(context), raceTimer_(context->task), trace_(context) {}

QelSessionManager::~QelSessionManager() {
  for (const QelSessionPtr& session : sessions_) session->close();
}

void QelSessionManager::init() {
  for (const std::string& name : {QelReachabilityChanged, QelDnsResolveFinished}) {
    context_->notificationCenter->addObserver(shared_from_this(), name);
  }
}

void QelSessionManager::onTask(std::function<void()> body) {
  CXPTaskBase::Run(context_->task, weak_from_this(), std::move(body));
}

void QelSessionManager::keyLog(const std::string& event) {
  qelInfo()("%s", event.c_str());
  if (context_->keyLogCollector) context_->keyLogCollector->traceSession(event + "\n");
}

// ---- The race.

void QelSessionManager::start() {
  onTask([this] {
    runSession();
    context_->sessionMonitor->start();
  });
}

void QelSessionManager::reInitSession() {
  qelInfo()("[Reset & Init] 重置，并重新尝试建立session");
  clearSession(true);
  start();
}

void QelSessionManager::clearSession(bool retry) {
  keyLog(base::format("清除所有session, retry:%d", retry));
  // Whoever is told of the end below finds no old session to send over.
  const auto sessions = std::exchange(sessions_, {});
  for (const QelSessionPtr& session : sessions) session->close();
  raceTimer_.stop();
  context_->httpModeMonitor->stop();
  context_->requestMonitor->reset();
  context_->ipStrategyManager->reload();
  context_->heartbeatManager->stop();
  setState(retry ? State::Connecting : State::NoAvail);
}

void QelSessionManager::clearOtherSession() {
  qelInfo()("省电模式，清除所有session，留一个备用");
  const auto kept = std::ranges::find_if(sessions_, [](const QelSessionPtr& session) {
    return session->last(&QelSession::isEstablished) != nullptr;
  });
  if (kept == sessions_.end()) {
    qelInfo()("current session == NULL, sessionList.size:%zu", sessions_.size());
    return clearSession(false);
  }
  const QelSessionPtr session = *kept;
  qelInfo()("stay one session. ipInfo:%s", session->ipModel.toString().c_str());
  const auto sessions = std::exchange(sessions_, {session});
  for (const QelSessionPtr& other : sessions) {
    if (other == session) continue;
    requestsBroken(*other);
    other->close();
  }
  raceTimer_.stop();
  context_->httpModeMonitor->stop();
}

void QelSessionManager::runSession() {
  if (context_->keyLogCollector) context_->keyLogCollector->clearLog();
  if (!mayRunSession()) return;
  trace_.sessionRun();
  setState(State::Connecting);
  raceTimer_.once(kSecondBatch, weak_from_this(), [this] {
    keyLog("10s没有任何session连上, 得选另外一批候选IP来跑马");
    runNextSession(true);
  });
  runNextSession(false);
}

bool QelSessionManager::mayRunSession() {
  if (!sessions_.empty()) {
    keyLog(
        base::format("sessionList.size() > 0 || failCount > 1, do nothing. state:%d, failCount:%d",
                     static_cast<int>(state_), failCount_));
    return false;
  }
  if (raceTimer_.isSet()) {
    keyLog("the pause after the last race is not over");
    return false;
  }
  context_->requestMonitor->reset();
  const int reachability = context_->dataSource->getCurrentReachabilityStatus();
  if (reachability == 0) {
    keyLog("当前没有网络，不创建session");
    return false;
  }
  keyLog(base::format("当前有网络，类型:%d", reachability));
  const auto pause =
      context_->configManager->commParameter.seconds(&CommonParameter::overloadInterval);
  if (overloaded() && base::clock().monotonicMs() - overloadSince_ < pause.count()) {
    keyLog(base::format(
        "当前后台过载，不创建session. currentTime %ld - lastTimeReceiveOverload %ld < "
        "overloadRunSessionInterval %ld",
        base::clock().monotonicMs() / 1000, overloadSince_ / 1000, pause.count() / 1000));
    return false;
  }
  return true;
}

void QelSessionManager::runNextSession(bool ignoreTryingLatest) {
  std::vector<IPInfoModel> candidates;
  context_->ipStrategyManager->getCandidateIPs(candidates, ignoreTryingLatest, false);
  if (!candidates.empty()) {
    if (context_->dataSource->getCurrentReachabilityStatus() != 0) runIpModels(candidates);
    return;
  }
  qelError()("ips is empty. sessionNum:%zu", sessions_.size());
  if (sessions_.empty()) {
    trace_.sessionRunFinish(nullptr, context_->sessionMonitor->cdnTestOk());
    runSessionFail();
  }
}

void QelSessionManager::runSessionFail() {
  raceTimer_.stop();
  keyLog("openSession失败，无路可走了，重置下策略内部状态");
  context_->dnsManager->renew();
  context_->ipStrategyManager->reload();
  setState(State::NoAvail);
  if (context_->dataSource->getCurrentReachabilityStatus() == 0) {
    failCount_ = 0;
    return context_->requestManager->NotifyOpenSessionError();
  }
  // Also while nobody waits: a request that comes by itself must not begin a new series.
  raceTimer_.once(racePause(++failCount_), weak_from_this(), [this] {
    const QelRequestManager& requests = *context_->requestManager;
    const bool mayRest = failCount_ >= kRacesBeforeRest && !requests.hasAwaitedRequest();
    if (requests.requestCount() == 0 || mayRest) return;
    qelInfo()("有网络，并且请求队列中有请求(%zu)，则再次跑session, failCount:%d, network:%s",
              requests.requestCount(), failCount_, context_->dataSource->getNetworkType().c_str());
    runSession();
  });
}

void QelSessionManager::endPause() {
  if (!sessions_.empty()) return;
  // A short one soon ends by itself: while connections are refused, each turn of a wheel would
  // begin a race.
  if (raceTimer_.isSet() && racePause(failCount_) < kShortPause) return;
  failCount_ = 0;
  if (!raceTimer_.isSet()) return;
  raceTimer_.stop();
  runSession();
}

void QelSessionManager::runIpModels(const std::vector<IPInfoModel>& models) {
  keyLog("Prepare to run this sessions:");
  for (const IPInfoModel& model : models) {
    keyLog(model.toString());
    if (model.type == QelIpType::CDN) context_->sessionMonitor->startCDNImgTest();
    const auto session =
        std::make_shared<QelSession>(model, weak_from_this(), context_, ++lastSessionNo_);
    trace_.logSetting(*session);
    insertSession(session);
  }
  runWaitingSessions();
}

void QelSessionManager::insertSession(const QelSessionPtr& session) {
  const auto lower = std::ranges::find_if(
      sessions_, [&](const QelSessionPtr& each) { return each->priority() < session->priority(); });
  sessions_.insert(lower, session);
}

/// Those with a host name wait for its address.
void QelSessionManager::runWaitingSessions() {
  const auto sessions = sessions_;  // a session may fail at once and change the list
  for (const QelSessionPtr& session : sessions) {
    const bool known = session->ipModel.ip.empty() || isValidIp(session->ipModel.ip);
    if (session->state() != QelSessionState::Init) continue;
    known ? session->run()
          : keyLog("先不启动该session，等QelDnsManager通知, ipInfo:" + session->ipModel.toString());
  }
}

// ---- What sessions report.

void QelSessionManager::notifySessionResult(const QelSessionPtr& session, QelSessionResult result,
                                            const std::string& serverIp) {
  const auto self = shared_from_this();
  qelInfo()("[sessionNo:%ld], result:%d, type:%d, ipInfo:%s", session->number(),
            static_cast<int>(result), static_cast<int>(session->sessionType()),
            session->ipModel.toString().c_str());
  if (session->sessionType() == QelSessionType::Renew) {
    renewed(session, result == QelSessionResult::Success);
  } else if (result == QelSessionResult::Success) {
    sessionWon(session, serverIp);
  } else if (result == QelSessionResult::Disconnect) {
    sessionLost(session);
  } else {
    sessionFailed(session, result);
  }
}

void QelSessionManager::renewed(const QelSessionPtr& session, bool success) {
  if (success) {
    trace_.logSessionSuccess(*session);
    postStatus(State::Avail);
    context_->heartbeatManager->fireHeartbeat(QelHeartBeatScene::AvailableAgain);
  }
  context_->requestMonitor->renewSessionResult(success);
}

void QelSessionManager::sessionWon(const QelSessionPtr& session, const std::string& serverIp) {
  keyLog("===========================session创建成功================================");
  keyLog(session->ipModel.toString());
  trace_.logSessionSuccess(*session);
  const bool http = session->ipModel.protocol == QelProtocol::Http;
  qelInfo()(http ? "取消其他http类型session" : "取消其他所有session");
  stopOthers(session, http);
  http ? context_->httpModeMonitor->start() : context_->httpModeMonitor->stop();
  context_->ipStrategyManager->update(session->ipModel, QelIpStatus::Success, serverIp);
  raceTimer_.stop();
  failCount_ = 0;
  setState(State::Avail);
  if (std::ranges::none_of(sessions_, [](const auto& each) { return each->isRunning(); })) {
    trace_.sessionRunFinish(session.get(), context_->sessionMonitor->cdnTestOk());
  }
}

/// TCP may still win against HTTP.
void QelSessionManager::stopOthers(const QelSessionPtr& winner, bool httpOnly) {
  std::list<QelSessionPtr> stopped;
  for (auto each = sessions_.begin(); each != sessions_.end();) {
    const QelSessionPtr session = *each;
    const bool stays = session->last([&](const QelSession& part) {
      return part.isEstablished() || &part == winner.get();
    }) != nullptr;
    if (stays || (httpOnly && session->ipModel.protocol == QelProtocol::Tcp)) {
      ++each;
    } else {
      stopped.push_back(session);
      each = sessions_.erase(each);
    }
  }
  for (const QelSessionPtr& session : stopped) {
    qelDebug()("stopping session %s", session->ipModel.toString().c_str());
    session->close();
    context_->ipStrategyManager->update(session->ipModel, QelIpStatus::Init, "");
  }
}

void QelSessionManager::sessionLost(const QelSessionPtr& session) {
  keyLog("session disconnect error.");
  trace_.logSessionError(*session, "session disconnect error.");
  const bool followed = session->last(&QelSession::isEstablished) != nullptr;
  const bool replaced = std::ranges::any_of(sessions_, [&](const QelSessionPtr& other) {
    const auto isLost = [&](const QelSession& part) { return &part == session.get(); };
    return !other->last(isLost) && other->last(&QelSession::isEstablished) &&
           other->priority() >= session->priority();
  });
  if (replaced) {
    qelError()("忽略该链接事件，当前存在更高级可用(进行中)的session:%s",
               currentSession()->ipModel.toString().c_str());
  } else {
    qelInfo()(followed ? "不需要重置session" : "需要重置session");
  }
  if (!followed && !replaced) return reInitSession();
  if (!followed) std::erase(sessions_, session);
  requestsBroken(*session);
}

void QelSessionManager::sessionFailed(const QelSessionPtr& session, QelSessionResult result) {
  keyLog(base::format("session connect error, result %d.", static_cast<int>(result)));
  trace_.logSessionError(*session, "session connect error.");
  context_->ipStrategyManager->update(session->ipModel, QelIpStatus::Fail, "");
  const bool inRace = session->sessionType() == QelSessionType::Normal;
  if (inRace) std::erase(sessions_, session);
  const bool alone = !currentSession();
  const bool wasAvailable = isAvaliable();
  if (inRace && alone && !session->ipModel.tcpProbe) setState(State::Connecting);
  // Leaving Avail has told every request already. A second time would cost it another resend.
  if (!wasAvailable || isAvaliable()) requestsBroken(*session);
  if (inRace && !session->ipModel.tcpProbe) runNextSession(false);
}

void QelSessionManager::requestsBroken(QelSession& session) {
  qelInfo()("processSessionDisconnect event session:%p, sType:%d, ipModel:%s",
            static_cast<void*>(&session), static_cast<int>(session.sessionType()),
            session.ipModel.toString().c_str());
  const std::vector<int64_t> requests = session.seqList();
  for (const int64_t seqNo : requests) context_->requestManager->NotifySessionBroken(seqNo);
}

void QelSessionManager::setState(State state) {
  if (state == state_) {
    if (state != State::Avail) return;
    postStatus(state);  // over HTTP, nobody has noticed whether the service was away
    context_->heartbeatManager->start(QelHeartBeatScene::AvailableAgain);
    lastTimeSessionAvaliable = base::clock().wallSeconds();
    return;
  }
  const State old = std::exchange(state_, state);
  if (old == State::Avail) context_->requestManager->NotifySessionBrokenAll();
  if (state_ != state) return;  // somebody who was told has started anew
  postStatus(state);
  if (state != State::Avail) return;
  lastTimeSessionAvaliable = base::clock().wallSeconds();
  context_->heartbeatManager->start(QelHeartBeatScene::Available);
  context_->notificationCenter->postNotification(QelSessionManagerBecomeAvailable);
}

void QelSessionManager::postStatus(State state) {
  const bool requestsWait = context_->requestManager->requestCount() > 0;
  const State shown = state == State::NoAvail && requestsWait ? State::Connecting : state;
  const int exception =
      (state == State::NoAvail && trace_.consecutiveFailCount() == kRacesBeforeRest) ||
      (state != State::Avail && failCount_ >= kRacesBeforeRest);
  const int status = static_cast<int>(shown);
  qelInfo()(
      "postQelSessionStatusNotify kQelStatus:%d, kQelSessionException:%d, (0:NoAvail 1:Connecting "
      "2:Avail)",
      status, exception);
  context_->notificationCenter->postNotification(
      QelConnectionStatusChanged,
      std::map<std::string, int>{{"kQelStatus", status}, {"kQelSessionException", exception}});
  if (!context_->dataSource->localSystem) return;
  // The platform's number for "connecting" is another one.
  const int platformStatus = shown == State::Connecting ? 3 : status;
  context_->dataSource->localSystem->postNotification(
      "QelConnectionStatus",
      std::map<std::string, BridgeObject>{{"kQelStatus", platformStatus},
                                          {"kQelSessionException", exception}});
}

void QelSessionManager::postNetReachableNotification(bool reachable) {
  if (!context_->dataSource->localSystem) return;
  context_->dataSource->localSystem->postNotification(
      "kQelNetReachableNotify",
      std::map<std::string, BridgeObject>{{"isReachable", int{reachable}}});
}

// ---- Handshake responses, redirects and renewals.

void QelSessionManager::processHandshakeRsp(const QelSessionPtr& session,
                                            const NEWZMF_SERVICE::QelCmdHandShakeRsp& response) {
  context_->sessionMonitor->notifyActive();
  learnClientInfo(response.clientInfo);
  if (!response.redirectIps.empty()) redirect(session, response);
  context_->configManager->saveConfigToFile();
}

/// Address/.../.../.../carrier.
void QelSessionManager::learnClientInfo(const std::string& info) {
  if (!info.empty()) qelInfo()("clientinfo:%s", info.c_str());
  const auto fields = base::split(info, '/');
  if (fields.size() < 5 || (fields.size() == 5 && fields[4].empty())) return;
  clientIp_ = fields[0];
  const std::string carrier(fields[4]);
  IpInfoCenter& center = context_->configManager->ipInfoCenter;
  center.wwanCarrierType = carrier;
  const std::string bssid = context_->dataSource->getWifiBssid();
  if (context_->dataSource->getCurrentApn() == QelAPNType::wifi && !bssid.empty()) {
    center.bssid2carrier[bssid] = carrier;
  }
}

void QelSessionManager::redirect(const QelSessionPtr& session,
                                 const NEWZMF_SERVICE::QelCmdHandShakeRsp& response) {
  const NEWZMF_SERVICE::QelIpInfo& target = response.redirectIps.front();
  IPInfoModel model{.ip = Util::Int2ip(target.ip),
                    .port = static_cast<uint16_t>(target.port),
                    .protocol = response.protocol == 0 ? QelProtocol::Tcp : QelProtocol::Http,
                    .type = QelIpType::Redirect,
                    .apnInUse = session->ipModel.apnInUse,
                    .apnInfo = session->ipModel.apnInfo,
                    .status = QelIpStatus::InTry};
  model.setSupportAPN(static_cast<QelAPNType>(target.apn));
  const IPStrategyManager& strategy = *context_->ipStrategyManager;
  if (strategy.isDevMode)
    return qelInfo()("开发环境下不处理重定向, redirect:%s", model.toString().c_str());
  if (strategy.isHttpOnly && model.protocol == QelProtocol::Tcp) {
    return qelInfo()("体验包只允许HTTP协议情况下，不处理重定向到TCP");
  }
  const std::vector<QelSessionPtr> chain = chainOf(*session);
  const bool wasThere = std::ranges::any_of(chain, [&](const QelSessionPtr& each) {
    return each->ipModel.ip == model.ip && each->ipModel.port == model.port;
  });
  if (wasThere) return qelError()("重定向的ip和port与原来的相同，不再重定向");
  if (chain.size() > kMostRedirects) return qelError()("重定向次数过多，不再重定向");
  keyLog(base::format("准备重定向至 ip %s port %u protocol %d", model.ip.c_str(), model.port,
                      static_cast<int>(model.protocol)));
  followWith(session, model, QelSessionType::Redirect);
}

std::vector<QelSessionPtr> QelSessionManager::chainOf(const QelSession& session) const {
  std::vector<QelSessionPtr> chain;
  for (const QelSessionPtr& first : sessions_) {
    chain.clear();
    for (QelSessionPtr part = first; part; part = part->redirectSession()) {
      if (part->state() != QelSessionState::Error) chain.push_back(part);
      if (part.get() == &session) return chain;
    }
  }
  return {};
}

void QelSessionManager::followWith(const QelSessionPtr& session, const IPInfoModel& model,
                                   QelSessionType type) {
  if (session->isBeingReplaced()) return qelError()("逻辑错误,不应该已经有重定向的session");
  const auto next =
      std::make_shared<QelSession>(model, weak_from_this(), context_, ++lastSessionNo_, type);
  session->setRedirectSession(next);
  next->run();
}

void QelSessionManager::renewCurSession(QelSessionType type) {
  onTask([this, type] {
    const QelSessionPtr current = currentSession();
    if (!current) return qelWarning()("renewCurSession currentSession is nil");
    qelInfo()("hookNewSession 将启动新连接:%s sType:%d", current->ipModel.toString().c_str(),
              static_cast<int>(type));
    postStatus(State::Connecting);
    followWith(current, current->ipModel, type);
  });
}

void QelSessionManager::resetTimeoutCounter() {
  for (const QelSessionPtr& session : sessions_) {
    for (auto part = session; part; part = part->redirectSession()) part->clearReqTimeoutCnt();
  }
}

// ---- Frames.

/// One that the server has agreed to carries frames before one that is only connected: that may
/// still fail, and take them with it. A session that is being renewed is the worse bet, though.
QelSessionPtr QelSessionManager::currentSession() const {
  for (const auto condition : {&QelSession::isPreferred, &QelSession::isOK}) {
    for (const QelSessionPtr& session : sessions_) {
      if (const QelSessionPtr usable = session->last(condition)) return usable;
    }
  }
  return nullptr;
}

std::shared_ptr<QelWatchedSession> QelSessionManager::watchedSession(int64_t seqNo) {
  for (const QelSessionPtr& session : sessions_) {
    const auto carrier = session->last([&](const QelSession& part) { return part.carries(seqNo); });
    if (carrier) return carrier;
  }
  return nullptr;
}

QelProtocol QelSessionManager::ipPrinciple() const {
  const QelSessionPtr session = currentSession();
  return session ? session->ipModel.protocol : QelProtocol::Tcp;
}

bool QelSessionManager::httpMode() const {
  return ipPrinciple() == QelProtocol::Http;
}

bool QelSessionManager::activeTCPMode() const {
  return std::ranges::any_of(sessions_, [](const QelSessionPtr& session) {
    return session->last([](const QelSession& part) {
      return part.isEstablished() && part.ipModel.protocol == QelProtocol::Tcp;
    }) != nullptr;
  });
}

bool QelSessionManager::validSession() const {
  return std::ranges::any_of(sessions_, [](const QelSessionPtr& session) {
    return session->last([](const QelSession& part) {
      return part.state() != QelSessionState::Error;
    }) != nullptr;
  });
}

bool QelSessionManager::send(const std::shared_ptr<QelRequestPacker>& packer, int64_t seqNo,
                             QelReqPriority priority, bool useSessionHash) {
  const QelSessionPtr session = currentSession();
  if (!session) {
    qelDebug()("no available session");
    sessions_.empty() ? runSession() : reInitSession();
    return false;
  }
  const bool isTcp = session->ipModel.protocol == QelProtocol::Tcp;
  const QelDataPtr frame = packer->generateRequestData(useSessionHash, isTcp, session->sessionId());
  if (!frame) {
    qelError()("generateRequestData fail, abort send.");
    return false;
  }
  return session->send(
      frame, seqNo, priority,
      context_->configManager->commParameter.seconds(&CommonParameter::sendTimeout));
}

void QelSessionManager::cancelPacket(int64_t seqNo) {
  const auto sessions = sessions_;
  for (const QelSessionPtr& session : sessions) session->cancelPacket(seqNo);
}

void QelSessionManager::sendDataSuccess(const QelSessionPtr&, const QelDataPtr& data) {
  qelDebug()("sendDataSuccess. seqNo:%ld, len %u", data->seqNo, data->dataLen);
  context_->requestManager->requestSendSuccess(data);
}

void QelSessionManager::sendDataFail(const QelSessionPtr&, const QelDataPtr& data) {
  qelDebug()("sendDataFail. seqNo:%ld, len %u", data->seqNo, data->dataLen);
  context_->requestManager->requestSendFail(data);
}

void QelSessionManager::dataReceived(const QelSessionPtr& session, const QelDataPtr& data) {
  qelDebug()("receive data. seqNo:%ld, len %u", data->seqNo, data->dataLen);
  context_->sessionMonitor->notifyActive();
  data->isCurrentSession = session == currentSession();
  if (data->isTlvBody) {
    context_->requestManager->receivedTLV(data);
  } else {
    context_->requestManager->responseReceived(data);
  }
}

// ---- The world around.

void QelSessionManager::notifyOverload(bool overloaded) {
  overloadSince_ = overloaded ? std::max<int64_t>(base::clock().monotonicMs(), 1) : 0;
}

void QelSessionManager::notify(const std::string& name, const std::any& payload) {
  if (name == QelReachabilityChanged) {
    onTask([this] { reachabilityChanged(); });
  } else if (const auto* const result = std::any_cast<QelDnsResolved>(&payload)) {
    onTask([this, result = *result] { resolved(result); });
  }
}

void QelSessionManager::reachabilityChanged() {
  const int status = context_->dataSource->getCurrentReachabilityStatus();
  keyLog(base::format("@reach:Reachablity changed:%d", status));
  clientIp_.clear();
  failCount_ = 0;
  context_->mmsManager->reset();
  context_->ipStrategyManager->notifyAPNChange();
  context_->sessionMonitor->stopCDNImgTest();
  trace_.resetAPNFirstReport();
  qelInfo()("reach:%s, count:%d",
            status == 0   ? "Access Not Available"
            : status == 1 ? "Reachable WWAN"
                          : "Reachable WiFi",
            ++reachabilityChanges_);
  status == 0 ? clearSession(false) : reInitSession();
  postNetReachableNotification(status != 0);
}

void QelSessionManager::resolved(const QelDnsResolved& result) {
  const auto& [host, address] = result;
  keyLog("domain resolve result:" + host + " ==> " + address);
  const auto sessions = sessions_;
  for (const QelSessionPtr& session : sessions) {
    if (session->state() != QelSessionState::Init || session->ipModel.ip != host) continue;
    if (address.empty()) {
      session->trace.setResult(QelSessionResult::DnsFail);
      sessionFailed(session, QelSessionResult::DnsFail);
    } else {
      session->ipModel.ip = address;
      session->run();
    }
  }
}
