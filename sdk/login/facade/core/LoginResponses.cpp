#include "sdk/login/facade/core/LoginResponses.h"

#include <algorithm>

#include "sdk/login/facade/AuthexResult.h"
#include "sdk/login/facade/core/LoginRequests.h"
#include "sdk/login/facade/core/LoginTag.h"
#include "sdk/login/facade/core/TicketIntake.h"
#include "sdk/login/facade/quick/QuickLoginPackage.h"
#include "sdk/login/store/AuthexWording.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/wire/RSAPublicKeyWrapper.h"

namespace {

namespace Engine = AuthexProtocolResult;

constexpr uint8_t kTgtExpiredReply = 15;

/// What the host is told of a failure of the engine, and what goes into the report.
struct Outcome {
  int engineResult;
  int reported;
  int recorded;
  const char* warning = nullptr;
};

Outcome outcomeOf(int engineResult) {
  using namespace AuthexResult;
  static constexpr Outcome kOutcomes[] = {
      {Engine::networkError, networkError, networkError},
      {Engine::notConnected, noConnection, noConnection},
      {Engine::badReply, networkError, internalError, "登录失败请稍后重试：0x6"},
      {Engine::refused, refused, refused, "登录失败请稍后重试：0x11"},
      {Engine::smsNotSent, refused, refused, "登录失败请稍后重试：0x11"},
      {Engine::otherRefusal, refused, refused, "登录失败请稍后重试：0x10"},
  };
  const Outcome* const known = std::ranges::find(kOutcomes, engineResult, &Outcome::engineResult);
  if (known != std::end(kOutcomes)) return *known;
  return {engineResult, networkError, internalError, "登录失败请稍后重试：0xff"};
}

AuthexErrInfo tryAgainError(int code) {
  return {.wErrorCode = static_cast<uint16_t>(code),
          .sErrorTitle = wording(kWordingLoginFailed),
          .sErrorMsg = wording(kWordingLoginFailedAndTry)};
}

}  // namespace

void LoginResponses::protocolLoginSuccessSig() {
  noteReply();
  const State state = session_.login.state;
  authexInfo("State %d", state);
  switch (state) {
    case State::idle:
      return;
    case State::nameToUin:
      return nameLookedUp();
    case State::quickLogin:
      return quickLoginSucceeded();
    case State::smsAccount:
      TicketIntake(session_).takeAccountNumber();
      session_.resetEcdhBackSig();
      return protocolInputSmsCodeBySmsVerifyLogin();
    case State::smsRefresh:
      return protocolInputSmsCodeBySmsVerifyLogin();
    case State::smsCode:
      TicketIntake(session_).takeAccountNumber();
      session_.login.state = State::smsAccepted;
      awaitHost();
      return session_.tellHost(&Host::SmsCodeSuccessBySmsVerifyLogin_V2);
    default:
      return loginSucceeded();
  }
}

void LoginResponses::loginSucceeded() {
  LoginContext& context = session_.context();
  const uint32_t uin = session_.engine().pkgHeadUin();
  const uint32_t appid = session_.login.request.appid;
  const QList<MemSig> sigs = TicketIntake(session_).takeAll();
  const auto user = context.platform->tickets.user(uin).value_or(MemUserAppidSig());
  context.dwFailedCount = 0;
  authexInfo("loginSuccessSig_v2 return and call, tag:%ld", session_.tag());
  session_.tellHost(&Host::loginSuccessSig_v2, sigs, user.userInfo);
  session_.end(0);
  context.processLog->reportLog(QString::number(uin), appid);
}

void LoginResponses::nameLookedUp() {
  const AuthexProtocol& engine = session_.engine();
  const bool isFound =
      engine.basicTlv<AuthexTlv_0x113>() || engine.basicTlvByTag(LoginTag::nameSalt);
  TicketIntake(session_).takeAccountNumber();
  session_.resetEcdhBackSig();
  failUnlessSent(isFound ? LoginRequests(session_).sendPassword() : AuthexResult::refused,
                 "Name2Uin失败请稍后重试：0x%x");
}

void LoginResponses::quickLoginSucceeded() {
  const UserLoginProcess::Login& login = session_.login;
  TicketIntake(session_).takePasswordTicket();
  const QByteArray tickets = session_.engine().basicBytes(LoginTag::quickLoginTickets);
  const QuickLoginPackage package{{{session_.engine().pkgHeadUin(), login.request.appid, tickets}},
                                  session_.context().platform->guid()};
  const QByteArray cipher =
      RSAPublicKeyWrapper().encryptWithPubKey(login.requesterKey, package.encode().toBase64());
  if (tickets.isEmpty() || cipher.isEmpty()) {
    return failUnlessSent(AuthexResult::internalError, "快速登录失败请稍后重试：0x%x");
  }
  authexInfo("tagguid send: %@", cipher);
  session_.tellHost(&Host::quickLoginEnd_v2,
                    QuickLoginLink::answer(login.requesterScheme, login.quickType, cipher));
  session_.end(0);
}

void LoginResponses::protocolLoginFailed(int result, const AuthexErrInfo& given) {
  noteReply();
  authexInfo("failed rst=%d, code=%d, msg=%@, tag=%d", result, given.wErrorCode, given.sErrorMsg,
             session_.tag());
  if (session_.isIdle()) return authexInfo("PROCESS_NONE loginFailed");
  if (result == Engine::ecdhDisabled && session_.repeatStep()) return;

  session_.login.awaitsResponse = true;  // of the notice service
  session_.engine().applyNotice(
      given, result == Engine::networkError, given.wErrorCode,
      [this, result](const AuthexErrInfo& error) {
        stepFailed(error.wErrorCode == Engine::notice ? int{Engine::notice} : result, error);
      });
}

void LoginResponses::stepFailed(int result, const AuthexErrInfo& error) {
  TicketIntake(session_).takeFailureTicket();

  if (session_.isSmsLogin()) {
    authexWarn("短信登录失败, rst=0x%x, code=0x%x, state=%d", result, error.wErrorCode,
               session_.login.state);
    fail(result, result, error);
  } else if (session_.login.state == State::quickLogin) {
    authexWarn("快速登录失败请稍后重试：0x%x 0x%x", result, error.wErrorCode);
    fail(result, result, error);
  } else {
    loginFailed(result, error);
  }
}

void LoginResponses::loginFailed(int result, const AuthexErrInfo& error) {
  LoginContext& context = session_.context();
  AuthexPlatformInfo& platform = *context.platform;
  const LoginRequest request = session_.login.request;
  if (session_.engine().cReplyCode() == kTgtExpiredReply) {
    platform.tickets.removeSigs(session_.engine().pkgHeadUin(), request.byAppid);
  }
  const Outcome outcome = outcomeOf(result);
  const bool isRefused = outcome.reported == AuthexResult::refused;
  const bool isExplained = isRefused && session_.engine().basicTlv<AuthexTlv_0x146>();
  if (outcome.warning && !isExplained) authexWarn(outcome.warning);
  // The name may belong to another account by now.
  if (isRefused) platform.config.clearNameToUin(request.account);
  fail(outcome.reported, outcome.recorded, error);
  context.processLog->reportErrorLog(request.account, request.appid);
}

void LoginResponses::protocolLoginError(int result, const AuthexErrInfo& given) {
  noteReply();
  authexInfo("result:%d, err:%d", result, given.wErrorCode);
  const LoginRequest request = session_.login.request;
  awaitHost();
  if (result == Engine::wrongSmsLoginCode) {
    return session_.tellHost(&Host::inputSmsCodeErrorBySmsVerifyLogin_V2, given);
  }
  if (result == Engine::devLockVerify) {
    AuthexErrInfo error = given;
    const TlvStore::ByAppid pushSigs = session_.engine().sigTlvDictByTag(LoginTag::qrPushSig);
    if (!pushSigs.empty()) error.detailInfo["qrPushSig"] = buffOf(pushSigs.begin()->second);
    fail(result, result, error);
  } else {
    authexInfo("inputSmsCodeError_v2, tag:%ld.", session_.tag());
    session_.tellHost(&Host::inputSmsCodeError_v2, given);
  }
  session_.context().processLog->reportErrorLog(request.account, request.appid);
}

void LoginResponses::protocolShowPicture() {
  noteReply();
  awaitHost();
  AuthexProtocol& engine = session_.engine();
  if (const QByteArray url = engine.basicBytes(LoginTag::webVerifyUrl); !url.isEmpty()) {
    // The next demand may be for a picture.
    engine.removeBasicTlv(LoginTag::webVerifyUrl);
    authexInfo("url=%@", url);
    return session_.tellHost(&Host::showWebVerify, QString::fromUtf8(url));
  }
  QVariantMap wordings;
  if (const auto sent = engine.basicTlv<AuthexTlv_0x165>()) {
    for (const auto& [key, text] : sent->picWordings.asKeyValueRange()) wordings[key] = text;
  }
  if (wordings.isEmpty()) wordings["pic_reason"] = wording(kWordingNeedPic);
  const auto picture = engine.basicTlv<AuthexTlv_0x105>();
  session_.tellHost(&Host::showPicture_v2, picture ? picture->acPicData : QByteArray(), wordings);
}

void LoginResponses::protocolInputSmsCode(const AuthexMbPhoneInfo& phone) {
  noteReply();
  awaitHost();
  authexInfo("inputSmsCode_v2, tag:%ld.", session_.tag());
  session_.tellHost(&Host::inputSmsCode_v2, phone);
}

void LoginResponses::protocolInputSmsCodeBySmsVerifyLogin() {
  noteReply();
  awaitHost();
  const auto sent = session_.engine().basicTlv<AuthexTlv_0x182>();
  const AuthexTlv_0x182 allowance = sent ? *sent : AuthexTlv_0x182();
  session_.tellHost(&Host::inputSmsCodeBySmsVerifyLogin_V2, allowance.wMsgCnt, allowance.wTimeOut,
                    QString(session_.engine().basicBytes(LoginTag::smsMessage).toBase64()));
}

void LoginResponses::caculateChallenge() {
  noteReply();
  session_.engine().disconnect();
  failUnlessSent(LoginRequests(session_).answerChallenge(), "登录失败请稍后重试：0x12");
}

void LoginResponses::protocolNegotiateSecGUID() {
  noteReply();
  session_.resetEcdhBackSig();
  failUnlessSent(LoginRequests(session_).negotiateSecGUID(), "SecGUID协商失败请稍后重试：0x%x");
}

void LoginResponses::protocolSetPwdFlag(int8_t flag) {
  session_.context().platform->config.setNoPwdFlagToConfig(static_cast<uint32_t>(flag),
                                                           session_.login.request.account);
}

void LoginResponses::networkInfo(const ProcessNetworkInfo& exchange) {
  if (session_.login.record) session_.login.record->addExchange(exchange);
}

void LoginResponses::addRetryHost(const QString& key, const QVariantMap& entry) {
  session_.login.retryHost.insert(key, entry);
}

void LoginResponses::setEcdhBackSig(const QByteArray& signature) {
  authexInfo("ECDHBackSig flag:%d, 0x172 len:%lu", 1, signature.size());
  session_.login.ecdhBackSig = signature;
}

void LoginResponses::noteReply() const {
  session_.login.awaitsResponse = false;
  session_.context().replyCode = session_.engine().cReplyCode();
  session_.context().replyActionType = session_.engine().replyCodeActionType();
}

void LoginResponses::awaitHost() const {
  session_.engine().disconnect();
}

void LoginResponses::failUnlessSent(int result, const char* logPattern) {
  if (result == AuthexResult::sent) return;
  authexWarn(logPattern, result);
  fail(result, result, tryAgainError(result));
}

void LoginResponses::fail(int result, int recordedResult, AuthexErrInfo error) {
  const UserLoginProcess::Login& login = session_.login;
  error.sErrorUserAccount = login.request.account;
  if (error.detailInfo.isEmpty() && !session_.isSmsLogin()) error.detailInfo = login.retryHost;
  const auto report = [&](const char* logPattern, auto method) {
    authexError(logPattern, result, error.wErrorCode, error.sErrorMsg, session_.tag());
    session_.tellHost(method, result, error);
  };
  if (login.state != State::quickLogin) ++session_.context().dwFailedCount;
  if (login.state == State::quickLogin) {
    report("quickLoginFailed_v2, rst=%d, code=%d, msg=%@", &Host::quickLoginFailed_v2);
  } else if (session_.isSmsLogin()) {
    report("SmsVerifyLoginFailed_v2, rst=%d, code=%d, msg=%@, tag=%ld",
           &Host::SmsVerifyLoginFailed_v2);
  } else {
    report("loginFailed_v2_1, rst=%d, code=%d, msg=%@, tag=%ld", &Host::loginFailed_v2);
  }
  session_.end(recordedResult);
}
