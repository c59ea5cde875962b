#include "sdk/login/facade/AuthexSdk_v2.h"

#include "sdk/login/engine/AuthexAlert.h"
#include "sdk/login/facade/core/AuthexSdk.h"
#include "sdk/login/store/AuthexWording.h"
#include "sdk/login/store/LoginQueue.h"
#include "sdk/login/store/log/ErrorLogReport.h"

// Creation, logins and settings. The quick login and the questions about stored tickets have files
// of their own.

namespace {

constexpr uint32_t kClientType = 1;
constexpr uint32_t kOpenPlatformAppid = 0x2A9E5427;
constexpr uint32_t kOpenTickets = SigType::openKey | SigType::accessToken | SigType::payToken;

/// Four numbers up to 255, the first in the lowest byte; 0 for any other text.
uint32_t publicationNumber(const QString& version) {
  const QStringList parts = version.split('.');
  uint32_t number = 0;
  for (qsizetype i = 0; i < parts.size(); ++i) {
    bool isNumber = false;
    const uint part = parts[i].toUInt(&isNumber);
    if (parts.size() != 4 || !isNumber || part > 255) return 0;
    number |= part << (8 * i);
  }
  return number;
}

/// Runs on the login queue, unless the request names no account.
int withAccount(const char* name, LoginRequest request,
                const std::function<int(const LoginRequest&)>& start) {
  request.account = request.account.trimmed();
  if (request.account.isEmpty()) {
    authexError("Input error, userAccount=nil!");
    return AuthexResult::noAccount;
  }
  return onLoginQueue([&] {
    authexInfo(name);
    return start(request);
  });
}

int exchange(AuthexSdk& core, const LoginRequest& given, const AuthexSdk::Delegate& delegate,
             AuthexSdk::NewTag tag) {
  return withAccount("getUserSigAndBasicInfoByExchage_v2", given, [&](const LoginRequest& request) {
    return core.start(delegate, tag,
                      [&](LoginRequests requests) { return requests.loginByExchangeSig(request); });
  });
}

/// One of the steps by which a login goes on.
template <class... Parameters>
int goOn(AuthexSdk& core, const AuthexSdk::Delegate& delegate, int64_t tag,
         int (LoginRequests::*step)(Parameters...), const auto&... arguments) {
  return onLoginQueue([&] {
    return core.goOn(delegate, tag,
                     [&](LoginRequests steps) { return (steps.*step)(arguments...); });
  });
}

}  // namespace

std::shared_ptr<AuthexSdk_v2> AuthexSdk_v2::initWithBasicInfo_v2(
    const QString& appVersion, const std::shared_ptr<AuthexLogProtocol_v2>& logDelegate) {
  if (logDelegate) ErrorLogReport::singleton()->setLogDelegate(logDelegate);
  const std::shared_ptr<AuthexSdk_v2> facade(new AuthexSdk_v2);
  AuthexPlatformInfo& platform = *facade->platform_;
  platform.dwMyClientType = kClientType;
  platform.dwMyVer = platform.dwMyPubNo = publicationNumber(appVersion);
  platform.setAppVer(appVersion);
  facade->core_ = std::make_shared<AuthexSdk>(facade);
  // Ready by the time that the user has typed a password.
  authexRunQueue().async([platform = facade->platform_] { platform->ecdhKeys(); });
  return facade;
}

AuthexSdk_v2::AuthexSdk_v2() : platform_(AuthexPlatformInfo::shared()) {}

AuthexSdk_v2::~AuthexSdk_v2() {
  if (!core_) return;
  const platform::Queue queue = core_->queue;
  queue.async([core = std::move(core_)] {
    authexWarn("AuthexSdk_v2 dealloc!!!");
    core->resetAll();
  });
}

int AuthexSdk_v2::getUserSigAndBasicInfoByLogin_v2(const QString& account, uint32_t appid,
                                                   uint32_t sigBitmap, const Appids& otherAppids,
                                                   const QVariant& password, int loginFlag,
                                                   const Delegate& delegate, NewTag tag) {
  return withAccount("getUserSigAndBasicInfoByLogin_v2", {account, appid, sigBitmap, otherAppids},
                     [&](const LoginRequest& request) {
                       return core_->loginWithPasswd(request, password, loginFlag, delegate, tag);
                     });
}

int AuthexSdk_v2::getUserSigAndBasicInfoByExchage_v2(const QString& account, uint32_t byAppid,
                                                     uint32_t forAppid, uint32_t sigBitmap,
                                                     const Appids& otherAppids,
                                                     const Delegate& delegate, NewTag tag) {
  return exchange(*core_, {account, forAppid, sigBitmap, otherAppids, 0, byAppid}, delegate, tag);
}

int AuthexSdk_v2::getUserSigAndBasicInfoByNQF_v2(const MemSig& tgt, const MemSig& d2,
                                                 const QString& account, uint32_t appid,
                                                 uint32_t sigBitmap, const Appids& otherAppids,
                                                 const Delegate& delegate, NewTag tag) {
  return withAccount("getUserSigAndBasicInfoByNQF_v2", {account, appid, sigBitmap, otherAppids},
                     [&](const LoginRequest& request) {
                       return core_->start(delegate, tag, [&](LoginRequests requests) {
                         return requests.loginByD2(tgt, d2, request);
                       });
                     });
}

int AuthexSdk_v2::getUserSigAndBasicInfoByJump_v2(const QByteArray& buffer, const QString& account,
                                                  uint32_t appid, uint32_t sigBitmap,
                                                  const Appids& otherAppids,
                                                  const Delegate& delegate) {
  return withAccount("getUserSigAndBasicInfoByJump_v2", {account, appid, sigBitmap, otherAppids},
                     [&](const LoginRequest& request) {
                       return core_->start(delegate, {}, [&](LoginRequests requests) {
                         return requests.loginByJumpBuffer(buffer, request);
                       });
                     });
}

int AuthexSdk_v2::getOpenSig_v2(const QString& account, uint32_t byAppid, uint32_t openAppid,
                                uint32_t sigBitmap, const Delegate& delegate, NewTag tag) {
  if ((sigBitmap & kOpenTickets) != kOpenTickets) {
    authexError(
        "tagopen dwBitmap=0x%x must include AUTHEX_GET_OPENKEY | AUTHEX_GET_TOKEN | "
        "AUTHEX_GET_PAYTOKEN",
        sigBitmap);
  }
  authexInfo("tagopen byAppid: 0x%x openAppid:%u dwBitmap: 0x%x", byAppid, openAppid, sigBitmap);
  return exchange(*core_, {account, kOpenPlatformAppid, sigBitmap, {}, openAppid, byAppid},
                  delegate, tag);
}

int AuthexSdk_v2::loginWithPasswd_v2(const QString& account, const QVariant& password,
                                     int loginFlag, const Delegate& delegate) {
  const LoginRequest last = onLoginQueue([&] { return core_->defaultRequest; });
  return getUserSigAndBasicInfoByLogin_v2(account, last.appid, last.sigBitmap, last.otherAppids,
                                          password, loginFlag, delegate);
}

int AuthexSdk_v2::checkSmsVerifyLoginAccount_v2(const QString& phone, uint32_t appid,
                                                const Delegate& delegate, NewTag tag) {
  return withAccount("checkSmsVerifyLoginAccount_v2", {phone, appid},
                     [&](const LoginRequest& request) {
                       return core_->checkSmsVerifyLoginAccount(request, delegate, tag);
                     });
}

int AuthexSdk_v2::getUserSigAndBasicInfoBySmsVerifyLoginReg_v2(const QString& phone, uint32_t appid,
                                                               uint32_t sigBitmap,
                                                               const Appids& otherAppids,
                                                               const Delegate& delegate,
                                                               NewTag tag) {
  return withAccount("getUserSigAndBasicInfoByLogin_v2", {phone, appid, sigBitmap, otherAppids},
                     [&](const LoginRequest& request) {
                       return core_->loginBySmsVerifyLogin(request, delegate, tag);
                     });
}

int AuthexSdk_v2::refreshPictureData_v2(const Delegate& delegate, int64_t tag) {
  return goOn(*core_, delegate, tag, &LoginRequests::refreshPictureData);
}

int AuthexSdk_v2::checkPictureAndLogin_v2(const QString& code, const Delegate& delegate,
                                          int64_t tag) {
  return goOn(*core_, delegate, tag, &LoginRequests::checkPictureAndLogin, code);
}

int AuthexSdk_v2::checkWebVerifyAndLogin_v2(const QByteArray& ticket, const Delegate& delegate,
                                            int64_t tag) {
  return goOn(*core_, delegate, tag, &LoginRequests::checkWebVerifyAndLogin, ticket);
}

int AuthexSdk_v2::refreshSmsCode_v2(uint32_t smsAppid, uint8_t mobileType, const Delegate& delegate,
                                    int64_t tag) {
  return goOn(*core_, delegate, tag, &LoginRequests::refreshSmsCode, smsAppid, mobileType);
}

int AuthexSdk_v2::checkSmsCodeAndLogin_v2(const QString& code, uint8_t verifyType,
                                          const Delegate& delegate, int64_t tag) {
  return goOn(*core_, delegate, tag, &LoginRequests::checkSmsCodeAndLogin, code, verifyType);
}

int AuthexSdk_v2::refreshSmsVerifyLoginCode_v2(const Delegate& delegate, int64_t tag) {
  return goOn(*core_, delegate, tag, &LoginRequests::refreshSmsVerifyLoginCode);
}

int AuthexSdk_v2::checkSmsVerifyLoginCode_v2(const QString& code, const Delegate& delegate,
                                             int64_t tag) {
  return goOn(*core_, delegate, tag, &LoginRequests::checkSmsVerifyLoginCode, code);
}

bool AuthexSdk_v2::resetLoginProcess_v2(int64_t tag) {
  return onLoginQueue([&] { return core_->resetLoginProcess(tag); });
}

void AuthexSdk_v2::postResetLoginProcess_v2(int64_t tag) {
  core_->queue.async([core = core_, tag] { core->resetLoginProcess(tag); });
}

uint8_t AuthexSdk_v2::serverReplyErrorCode() const {
  return core_->context.replyCode;
}

int AuthexSdk_v2::serverReplyErrorActionType() const {
  return core_->context.replyActionType;
}

uint32_t AuthexSdk_v2::dwFailedCount() const {
  return core_->context.dwFailedCount;
}

void AuthexSdk_v2::setLoginDelegate(const Delegate& delegate) {
  core_->queue.sync([&] {
    core_->setDefaultDelegate(delegate);
    core_->setLoginDelegate(delegate, 0);
  });
}

void AuthexSdk_v2::setLoginDelegate(const Delegate& delegate, int64_t tag) {
  core_->queue.sync([&] { core_->setLoginDelegate(delegate, tag); });
}

void AuthexSdk_v2::setLoginSubAppid(uint32_t subAppid) {
  if (subAppid != 0) core_->context.subAppid = subAppid;
}

void AuthexSdk_v2::setAuthexTimeout(uint16_t seconds) {
  platform_->stServerinfo.setHostTimeout(seconds);
}

void AuthexSdk_v2::setLogLevel(int level) {
  ErrorLogReport::singleton()->setLogLevel(level);
}

void AuthexSdk_v2::setLanguage(int language) {
  if (language != 0) platform_->lang = language;
}

void AuthexSdk_v2::setFaceImgType(uint16_t type) {
  const auto record = std::make_shared<AuthexTlv_0x166>();
  record->cImgType = static_cast<uint8_t>(type);
  core_->queue.async([core = core_, record] { core->context.basicInfoTlvStore.set(record); });
}

void AuthexSdk_v2::setClientPicInfo(uint16_t picType, uint8_t capType, uint8_t picRetType) {
  const auto record = std::make_shared<AuthexTlv_0x107>();
  record->wPicType = picType;
  record->cCapType = capType;
  record->cPicRetType = picRetType;
  core_->queue.async([core = core_, record] { core->context.basicInfoTlvStore.set(record); });
}

void AuthexSdk_v2::setCanWebVerify(uint8_t can) {
  platform_->cCanWebVerify = can;
}

void AuthexSdk_v2::setRemortServer(const QString& host, uint16_t port) {
  authexInfo("Set SDK Remote Server ip:%@  port %d", host, port);
  platform_->stServerinfo.setHostType(RemortServerList::fixed, host, port);
  platform_->stServerinfo.setWHostType(RemortServerList::fixed);
  AuthexAlert{wording(kWordingTipsFromAuthexSDK), wording(kWordingUsingTestEnv),
              wording(kWordingOK)}
      .show();
}
