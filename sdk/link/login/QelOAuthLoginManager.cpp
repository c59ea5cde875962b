#include "sdk/link/login/QelOAuthLoginManager.h"

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/core/Util.h"
#include "sdk/link/login/LoginCallbacks.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace {

using Key = QelLoginInfoType;

constexpr int64_t kRenewBefore = 600;  // s before the access token ends
/// Between two requests for an access token.
constexpr base::Millis kShortestPause = std::chrono::seconds(2);
constexpr base::Millis kLongestPause = std::chrono::minutes(5);

/// How the server tells tokens apart.
constexpr int32_t kGabbloRefreshToken = 192;
constexpr int32_t kKXToken = 224;
constexpr int32_t kOpenIdEntry = 1;

int64_t now() {
  return base::clock().wallSeconds();
}

}  // namespace

std::vector<Key> QelOAuthLoginManager::loadedKeys() const {
  return {Key::B2,
          Key::B2Key,
          Key::IsRegister,
          Key::OpenId,
          Key::RefreshToken,
          Key::TokenExpireTime,
          Key::TokenGenerateTime,
          Key::AccessToken,
          Key::AccessTokenExpireTime};
}

std::vector<Key> QelOAuthLoginManager::storedKeys() const {
  std::vector<Key> keys = loadedKeys();
  keys.insert(keys.end(), {Key::LoginType, Key::LoginState, Key::Uin, Key::Uid, Key::Suid});
  return keys;
}

std::string QelOAuthLoginManager::getUid() {
  const std::string uid = info(Key::Uid);
  if (!uid.empty()) return uid;
  const std::string code = info(Key::OAuthCode);
  const std::string authorisation = code.empty() ? info(Key::OpenId) : code;
  return authorisation.empty() ? "" : std::to_string(SuperFastHash(authorisation));
}

// ---- Signing in.

void QelOAuthLoginManager::startLogin() {
  if (const std::string uid = getUid(); !uid.empty()) {
    setInfo(Key::Uid, uid);
    setInfo(Key::Uin, uid);
  }
  loginWithKey();
}

int QelOAuthLoginManager::requestKey() {
  showsRefreshToken_ = false;
  if (info(Key::OAuthCode).empty() && info(Key::OpenId).empty()) {
    return QelErrorCode::InvalidParameter;
  }
  const auto callback = std::make_shared<qel::B2Callback>();
  callback->ifCurrent = ofThisAttempt();
  callback->failure = [this](const QelErrorInfos& error) { keyFailed(error); };
  callback->success = [this](const std::string&, const std::string& b2, const std::string& b2Key) {
    requestUid(b2, b2Key);
  };
  send({.type = QelRequestKind::B2NoUin, .callback = callback});
  return 0;
}

void QelOAuthLoginManager::requestUid(const std::string& b2, const std::string& b2Key) {
  showsRefreshToken_ = true;
  const auto callback = std::make_shared<qel::UidCallback>();
  callback->ifCurrent = ofThisAttempt();
  callback->failure = [this](const QelErrorInfos& error) {
    showsRefreshToken_ = false;
    keyFailed(error);
  };
  callback->success = [this](const QelLoginInfo& info) { didGetUid(info); };
  send({.type = QelRequestKind::GetUid, .callback = callback, .b2 = b2, .b2Key = b2Key});
}

void QelOAuthLoginManager::didGetUid(const QelLoginInfo& response) {
  showsRefreshToken_ = false;
  const auto copy = [&](Key from, Key to) {
    const auto entry = response.find(from);
    setInfo(to, entry == response.end() ? "" : entry->second);
  };
  setInfo(Key::LoginType, std::to_string(static_cast<int>(loginType.load())));
  copy(Key::Uid, Key::Uin);
  for (const Key key : {Key::Uid, Key::IsRegister, Key::B2, Key::B2Key, Key::ExtraData}) {
    copy(key, key);
  }
  const auto suid = response.find(Key::Suid);
  if (suid != response.end() && !suid->second.empty()) {
    qelInfo()("[LoginOAuthMgr] DataStore store suid:%zu bytes", suid->second.size());
    setInfo(Key::Suid, suid->second);
  }
  const bool isComplete = !info(Key::OpenId).empty() && !info(Key::RefreshToken).empty();
  if (loginType == QelLoginType::Gabblo || !isComplete) {
    for (const Key key : {Key::OpenId, Key::RefreshToken, Key::TokenExpireTime, Key::AccessToken,
                          Key::AccessTokenExpireTime}) {
      copy(key, key);
    }
    setInfo(Key::TokenGenerateTime, std::to_string(now()));
    // An authorisation code is good for one sign-in; from now on the openid names the account.
    if (!info(Key::OpenId).empty()) setInfo(Key::OAuthCode, "");
  }
  // Whoever is not registered yet signs in, but is not remembered.
  const bool known = info(Key::IsRegister) == "1" && !getUid().empty();
  if (known) {
    setInfo(Key::LoginState, std::to_string(static_cast<int>(QelLoginState::Online)));
  }
  keyObtained(known);
}

// ---- How long the login lasts.

QelLoginState QelOAuthLoginManager::getUserLoginState(const std::string& uin) {
  QelLoginState stored = QelLoginState::OffLine;
  onTaskAndWait([&] {
    stored = QelLoginManager::getUserLoginState(uin);
    if (stored == QelLoginState::Online && !isTokenValid(uin)) stored = kExpired;
  });
  return stored;
}

bool QelOAuthLoginManager::isTokenValid(const std::string& uin) {
  const LoginConfig& settings = context_->configManager->loginConfig;
  const int64_t lifetime = loginType == QelLoginType::Gabblo ? settings.stateExpireTimeForGabblo
                           : loginType == QelLoginType::KX   ? settings.stateExpireTimeForKX
                                                             : 0;
  const int64_t made = Util::str2Int(getLoginInfoByType(uin, Key::TokenGenerateTime));
  const int64_t end = Util::str2Int(getLoginInfoByType(uin, Key::TokenExpireTime));
  qelInfo()("expireTime %ld generateTime %ld configExpireInterval %ld current %ld", end, made,
            lifetime, now());
  return now() < (lifetime > 0 ? made + lifetime : end);
}

// ---- Tokens.

bool QelOAuthLoginManager::isAuthReady() {
  if (info(Key::OpenId).empty() || info(Key::RefreshToken).empty()) {
    qelError()("openid or refreshToken empty error, openid:%zu bytes, refreshToken:%zu bytes",
               info(Key::OpenId).size(), info(Key::RefreshToken).size());
    return false;
  }
  const int64_t end = Util::str2Int(info(Key::AccessTokenExpireTime));
  if (loginType == QelLoginType::Gabblo && end < now() + kRenewBefore) {
    onTask([this] { getNewAccessToken(); });
  }
  return true;
}

bool QelOAuthLoginManager::isAccessTokenStillValid() const {
  return !info(Key::AccessToken).empty() && now() < Util::str2Int(info(Key::AccessTokenExpireTime));
}

bool QelOAuthLoginManager::getZmfTokenInfo(NEWZMF_PROTOCAL::ZmfTokenInfo& token) {
  return fillToken(token, isAccessTokenStillValid() && !showsRefreshToken_);
}

bool QelOAuthLoginManager::getRefreshTokenInfo(NEWZMF_PROTOCAL::ZmfTokenInfo& token) {
  return fillToken(token, false);
}

bool QelOAuthLoginManager::fillToken(NEWZMF_PROTOCAL::ZmfTokenInfo& token,
                                     bool useAccessToken) const {
  qelDebug()("shouldUseAccessToken is %d", useAccessToken);
  if (loginType == QelLoginType::Gabblo) {
    token.Type = useAccessToken ? NEWZMF_SERVICE::TokenInfo::kAccessToken : kGabbloRefreshToken;
  } else {
    token.Type = loginType == QelLoginType::KX ? kKXToken : 0;
  }
  token.Token = info(useAccessToken ? Key::AccessToken : Key::RefreshToken);
  const std::string openId = info(Key::OpenId);
  if (!openId.empty()) token.Ext[kOpenIdEntry] = openId;
  return !token.Token.empty();
}

bool QelOAuthLoginManager::renewAccessToken() {
  if (loginType != QelLoginType::Gabblo) return false;
  setInfo(Key::AccessTokenExpireTime, "0");
  storeLoginInfo();
  onTask([this] {
    getNewAccessToken();
    if (!renewal_.isUnderWay) releaseRequests();
  });
  return true;
}

void QelOAuthLoginManager::getNewAccessToken() {
  if (renewal_.attempt != attempt()) renewal_ = {.attempt = attempt()};
  // Without a session each failure would let waiting requests go, and they would ask at once, for
  // as long as the cloud is away.
  if (!context_->sessionManager->isAvaliable()) return;
  if (renewal_.isUnderWay || base::clock().monotonicMs() < renewal_.next.count()) {
    return qelDebug()("getToken 上次请求还没回包或者间隔太短, 暂不发送");
  }
  renewal_.isUnderWay = true;
  const auto callback = std::make_shared<qel::TokenCallback>();
  callback->ifCurrent = ofThisAttempt();
  callback->success = [this](const std::string& token, int64_t end) { didGetToken(token, end); };
  callback->failure = [this](const QelErrorInfos& error) {
    qelError()("didGetTokenFail: %s", error.description().c_str());
    tokenSettled(false);
  };
  const int64_t seqNo = send({.type = QelRequestKind::GetToken, .callback = callback});
  qelDebug()("send getToken:%ld", seqNo);
}

void QelOAuthLoginManager::didGetToken(const std::string& token, int64_t expireTime) {
  if (token.empty()) {
    qelError()("didGetTokenSuccess accessToken.size() == 0");
  } else {
    qelInfo()("get new token, expire time %ld", expireTime);
    setInfo(Key::AccessToken, token);
    setInfo(Key::AccessTokenExpireTime, std::to_string(expireTime));
    storeLoginInfo();
    if (const auto listener = callback()) listener->accessTokenRenewed(token, expireTime);
  }
  tokenSettled(!token.empty());
}

void QelOAuthLoginManager::tokenSettled(bool isRenewed) {
  renewal_.isUnderWay = false;
  renewal_.pause = isRenewed ? kShortestPause : std::min(2 * renewal_.pause, kLongestPause);
  renewal_.next = base::Millis(base::clock().monotonicMs()) + renewal_.pause;
  releaseRequests();
}

void QelOAuthLoginManager::releaseRequests() {
  context_->notificationCenter->postNotification(QelB2KeyIsReady);
}
