#include "sdk/login/facade/core/AuthexSdk.h"

#include "sdk/login/store/LoginQueue.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

using Host = UserLoginProcess::Host;
using State = UserLoginProcess::State;

bool hasRightType(const QVariant& password, int loginFlag) {
  const bool isText = loginFlag == AuthexLoginFlag::text;
  if (!password.isValid()) return true;
  if (password.typeId() == (isText ? QMetaType::QString : QMetaType::QByteArray)) return true;
  authexError("Argc andPasswd:(id)userPasswd should be the type of %s !!!!!",
              isText ? "NSString" : "NSData");
  return false;
}

}  // namespace

AuthexSdk::AuthexSdk(std::weak_ptr<AuthexSdk_v2> facade)
    : context{std::move(facade)}, queue(authexRunQueue()), sessions_(context) {}

int AuthexSdk::start(const Delegate& delegate, NewTag tag, const Request& request) {
  UserLoginProcess& session =
      tag ? sessions_.emptyUserLoginProcess() : sessions_.defaultUserLoginProcess();
  if (session.isIdle()) return startOn(session, delegate, tag, request);
  authexWarn("Has in Login Process, return error %d", session.login.state);
  return AuthexResult::wrongState;
}

int AuthexSdk::startOn(UserLoginProcess& session, const Delegate& delegate, NewTag tag,
                       const Request& request) {
  handOut(session, delegate, tag);
  const int result = request(LoginRequests(session));
  if (session.tag() == 0) defaultRequest = session.login.request;
  if (result != AuthexResult::sent) {
    ++context.dwFailedCount;
    session.end(result);
  }
  return result;
}

int AuthexSdk::loginWithPasswd(const LoginRequest& request, const QVariant& password, int loginFlag,
                               const Delegate& delegate, NewTag tag) {
  if (!hasRightType(password, loginFlag)) return AuthexResult::refused;
  if (loginFlag == AuthexLoginFlag::rememberedOld) loginFlag = AuthexLoginFlag::remembered;
  return start(delegate, tag, [&](LoginRequests requests) {
    return requests.loginWithPasswd(request, password, loginFlag);
  });
}

int AuthexSdk::checkSmsVerifyLoginAccount(const LoginRequest& request, const Delegate& delegate,
                                          NewTag tag) {
  // After a wrong phone number the user simply gives another.
  const UserLoginProcess& session = sessions_.defaultUserLoginProcess();
  if (!tag && session.isSmsLogin() && !session.login.awaitsResponse) resetLoginProcess(0);
  return start(delegate, tag, [&](LoginRequests requests) {
    return requests.checkSmsVerifyLoginAccount(request);
  });
}

int AuthexSdk::loginBySmsVerifyLogin(const LoginRequest& request, const Delegate& delegate,
                                     NewTag tag) {
  AuthexPlatformInfo& platform = *context.platform;
  const AuthexPlatformInfo::Pending& pending = platform.pending;
  if (pending.cSmsVerifyLoginFlag != 1 || pending.mVerifyLoginPassWordMd5.isEmpty()) {
    authexError("Phone err %@ vs %@, flag %u lenth %lu", request.account,
                pending.SmsVerifyLoginPhone, pending.cSmsVerifyLoginFlag,
                pending.mVerifyLoginPassWordMd5.size());
    return AuthexResult::wrongState;
  }
  if (!tag) platform.config.clearNameToUin(request.account);
  authexInfo("login usercount %@ ddwMUin %llu.", request.account, pending.ddwSmsVerifyLoginMUin);
  const Request login = [&](LoginRequests requests) {
    return requests.loginWithPasswd(request, pending.mVerifyLoginPassWordMd5,
                                    AuthexLoginFlag::afterSmsLogin);
  };
  UserLoginProcess* const accepted = sessions_.find([&](const UserLoginProcess& session) {
    return session.login.state == State::smsAccepted &&
           session.login.request.account == request.account;
  });
  return accepted ? startOn(*accepted, delegate, tag, login) : start(delegate, tag, login);
}

int AuthexSdk::quickLoginStart(const LoginRequest& request, const Requester& requester,
                               const Delegate& delegate, int64_t* tag) {
  UserLoginProcess& session = sessions_.emptyUserLoginProcess();
  handOut(session, delegate, tag);
  session.login.requesterScheme = requester.scheme;
  session.login.requesterKey = requester.publicKey;
  session.login.quickType = requester.quickType;
  const int result = requester.publicKey.isEmpty()
                         ? AuthexResult::internalError
                         : LoginRequests(session).quickLoginStart(request, requester.application);
  if (result != AuthexResult::sent) {
    authexError("ret = 0x%x", result);
    session.tellHost(&Host::quickLoginFailed_v2, result, AuthexErrInfo());
    session.end(result);
  }
  return result;
}

void AuthexSdk::quickLoginCancelled(const QString& scheme, const Delegate& delegate, int64_t* tag) {
  UserLoginProcess& session = sessions_.emptyUserLoginProcess();
  chooseHost(session, delegate);
  if (tag) *tag = session.tag();
  session.tellHost(&Host::quickLoginEnd_v2, QuickLoginLink::cancellation(scheme));
  session.end(AuthexResult::cancelled);
}

int AuthexSdk::goOn(const Delegate& delegate, int64_t tag, const Request& step) {
  UserLoginProcess* const session = sessions_.userLoginProcessByTag(tag);
  if (!session || session->isIdle() || session->login.awaitsResponse) {
    authexWarn("Not in Login Process, return error");
    return AuthexResult::wrongState;
  }
  chooseHost(*session, delegate);
  return step(LoginRequests(*session));
}

bool AuthexSdk::resetLoginProcess(int64_t tag) {
  UserLoginProcess* const session = sessions_.userLoginProcessByTag(tag);
  if (session && !session->isIdle()) {
    authexInfo("outter resetLoginProcess.tag=%ld", tag);
    session->end(AuthexResult::cancelled);
  }
  return session != nullptr;
}

void AuthexSdk::resetAll() {
  while (UserLoginProcess* running = sessions_.find(std::not_fn(&UserLoginProcess::isIdle))) {
    running->end(AuthexResult::cancelled);
  }
}

void AuthexSdk::setLoginDelegate(const Delegate& delegate, int64_t tag) {
  authexInfo("set delegate tag %ld", tag);
  if (UserLoginProcess* session = sessions_.userLoginProcessByTag(tag)) {
    session->login.host = HostLink<Host>(delegate);
  }
}

void AuthexSdk::handOut(UserLoginProcess& session, const Delegate& delegate, NewTag tag) {
  for (const AuthexTlvPtr& record : std::exchange(context.basicInfoTlvStore, TlvList())) {
    session.engine().addBasicTlv(record);
  }
  chooseHost(session, delegate);
  if (tag && *tag) **tag = session.tag();
}

void AuthexSdk::chooseHost(UserLoginProcess& session, const Delegate& delegate) const {
  if (delegate) {
    session.login.host = HostLink<Host>(delegate);
  } else if (!session.login.host.lock()) {
    session.login.host = HostLink<Host>(defaultDelegate_);
  }
}
