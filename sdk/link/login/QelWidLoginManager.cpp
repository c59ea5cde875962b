#include "sdk/link/login/QelWidLoginManager.h"

#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/login/LoginCallbacks.h"
#include "sdk/link/wire/QelLog.h"

namespace {

using Key = QelLoginInfoType;

constexpr int kNoWid = -801;
constexpr int kTicketExpired = 1065;
constexpr int kOverloaded = 2103;
constexpr int64_t kPauseWhenOverloaded = 600;  // s

void logRefusal(int code) {
  if (code == kTicketExpired) {
    qelError()("Get QEL_CODE_LOGIN_B2_EXPIRED error in GetWidRequest, weird");
  } else if (code == kOverloaded) {
    qelError()(
        "Get QEL_CODE_GET_WID_OVERLOAD error in GetWidRequest, set isBackendOverload to yes");
  } else {
    qelError()("GetWidRequest return %d", code);
  }
}

/// Its events are reported apart from those of accounts.
QelCommandNames widNames() {
  return {
      .handshakeCommand = "qelcloud.handshake",
      .heartbeatCommand = "qelcloud.heartbeat",
      .logoffCommand = "qelcloud.logoff",
      .registerCommand = "qelcloud.push.register",
      .gettestipCommand = "qelcloud.gettestip",
      .speedtestCommand = "qelcloud.speed4test",
      .pushrspCommand = "qelcloud.pushrsp",
      .reportlogCommand = "qelcloud.reportlog",
      .authexLogCmd = "qelcloud.login.ah",
      .b2LoginLogCmd = "qelcloud.login.b2",
      .connectLogCmd = "qelcloud.connect",
      .connectBgLogCmd = "qelcloud.connect.bg",
      .connectFirstLogCmd = "qelcloud.connect.first",
      .dnsLogCmd = "qelcloud.dnsresolve",
      .handshakeLogCmd = "qelcloud.handshake",
      .handshakeBgLogCmd = "qelcloud.handshake.bg",
      .heartbeatLogCmd = "qelcloud.heartbeat",
      .sessionLogCmd = "qelcloud.session",
      .sessionBgLogCmd = "qelcloud.session.bg",
      .openSessionLogCmd = "qelcloud.opensession",
      .openSessionBgLogCmd = "qelcloud.opensession.bg",
      .notReachableLogCmd = "qelcloud.opensession.nr",
      .noRouteToHostLogCmd = "qelcloud.opensession.noroute",
      .openSessionTimeLogCmd = "qelcloud.opensession.time",
      .sessionMonitorLogCmd = "qelcloud.sessionMonitor",
      .timeoutReconnectLogCmd = "qelcloud.timeoutreconnect",
      .threadExceptionLogCmd = "qelcloud.threadexception",
      .socketMMSLogCmd = "qelcloud.socketmms",
      .reportLogLogCmd = "qelcloud.reportlog",
      .b2NoUinLoginLogCmd = "qel.loginnouin",
      .getUidLogCmd = "qel.getuid",
      .getAnonymousUidLogCmd = "qel.getanonymousuid",
  };
}

}  // namespace

QelWidLoginManager::QelWidLoginManager(QelContext* context) : QelLoginManager(context) {
  loginType = QelLoginType::WID;
  names_ = widNames();
}

std::vector<Key> QelWidLoginManager::storedKeys() const {
  std::vector<Key> keys;
  for (const auto& [key, value] : allInfo()) keys.push_back(key);
  return keys;
}

void QelWidLoginManager::init() {
  const auto self = std::static_pointer_cast<QelWidLoginManager>(shared_from_this());
  context_->notificationCenter->addObserver(self, QelSessionManagerBecomeAvailable);
  const auto& phone = context_->dataSource->localSystem;
  std::map<std::string, QelLoginInfo> accounts;
  if (phone) phone->getLoginInfo(QelLoginType::WID, accounts);
  for (auto& [account, stored] : accounts) {
    for (const Key key : {Key::Uin, Key::Uid, Key::B2, Key::B2Key}) setInfo(key, stored[key]);
  }
}

void QelWidLoginManager::notify(const std::string& name, const std::any&) {
  if (name == QelSessionManagerBecomeAvailable && !isEncryptKeyReady()) renewEncryptKey();
}

void QelWidLoginManager::startLogin() {
  isEncryptKeyReady() ? succeed() : loginWithKey();
}

int QelWidLoginManager::requestKey() {
  const int64_t now = base::clock().monotonicMs() / 1000;
  store({Key::B2, Key::B2Key});  // the next start must not take up an expired ticket
  const int64_t interval = now - lastRequest_;
  if (isBackendOverload_ && interval < kPauseWhenOverloaded) {
    qelDebug()(
        "isBackendOverload==true && interval(%ld)<requestInterval(%ld), now:%ld, "
        "lastTimeGetB2:%ld, return.",
        interval, kPauseWhenOverloaded, now, lastRequest_);
    return QelErrorCode::ServerRefused;
  }
  qelDebug()(
      "isBackendOverload==%d || interval(%ld)>=requestInterval(%ld), now:%ld, lastTimeGetB2:%ld, "
      "renewB2.",
      isBackendOverload_, interval, kPauseWhenOverloaded, now, lastRequest_);
  lastRequest_ = now;
  const auto callback = std::make_shared<qel::WidCallback>();
  callback->ifCurrent = ofThisAttempt();
  callback->failure = [this](const QelErrorInfos& error) {
    logRefusal(error.qelCode);
    if (error.qelCode != kTicketExpired) isBackendOverload_ = error.qelCode == kOverloaded;
    keyFailed(error);
  };
  callback->success = [this](int64_t wid, const std::string& b2, const std::string& b2Key) {
    didGetWid(wid, b2, b2Key);
  };
  send({.type = QelRequestKind::GetWid, .callback = callback, .uin = getWid()});
  return 0;
}

void QelWidLoginManager::didGetWid(int64_t wid, const std::string& b2, const std::string& b2Key) {
  qelInfo()("wid is %ld, b2 len is %zu b2key len is %zu", wid, b2.size(), b2Key.size());
  isBackendOverload_ = false;
  if (wid == 0 || b2.empty() || b2Key.empty()) {
    qelError()("wid:%ld, b2:%zu bytes, b2key:%zu bytes", wid, b2.size(), b2Key.size());
    return keyFailed(BuildErrorInfo(kNoWid));
  }
  setInfo(Key::Uin, std::to_string(wid));
  setInfo(Key::B2, b2);
  setInfo(Key::B2Key, b2Key);
  keyObtained();
}
