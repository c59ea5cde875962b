#pragma once

#include "sdk/login/facade/AuthexSdk_v2.h"
#include "sdk/login/facade/core/LoginRequests.h"
#include "sdk/login/facade/core/UserLoginProcessManager.h"

/// The core behind a facade: finds the session for a request, refuses what is not its turn, and
/// ends a login that could not start. Gives AuthexResults. On the login queue.
class AuthexSdk {
 public:
  using Delegate = AuthexSdk_v2::Delegate;
  using NewTag = AuthexSdk_v2::NewTag;
  using Request = std::function<int(LoginRequests)>;

  /// The other app of a quick login.
  struct Requester {
    QString scheme;
    QuickLoginLink::QuickType quickType = QuickLoginLink::requestersKey;
    QString publicKey;
    AuthexTlv_0x148 application;
  };

  explicit AuthexSdk(std::weak_ptr<AuthexSdk_v2> facade);

  int start(const Delegate& delegate, NewTag tag, const Request& request);
  int loginWithPasswd(const LoginRequest& request, const QVariant& password, int loginFlag,
                      const Delegate& delegate, NewTag tag);
  int checkSmsVerifyLoginAccount(const LoginRequest& request, const Delegate& delegate, NewTag tag);
  int loginBySmsVerifyLogin(const LoginRequest& request, const Delegate& delegate, NewTag tag);
  /// A failure is also reported to the delegate.
  int quickLoginStart(const LoginRequest& request, const Requester& requester,
                      const Delegate& delegate, int64_t* tag);
  void quickLoginCancelled(const QString& scheme, const Delegate& delegate, int64_t* tag);

  /// The next step of a login that waits for the host. It stays open when the step fails.
  int goOn(const Delegate& delegate, int64_t tag, const Request& step);

  bool resetLoginProcess(int64_t tag);
  void resetAll();
  void setDefaultDelegate(const Delegate& delegate) { defaultDelegate_ = delegate; }
  void setLoginDelegate(const Delegate& delegate, int64_t tag);

  LoginContext context;
  const platform::Queue queue;
  /// The last one that was made in the default session.
  LoginRequest defaultRequest;

 private:
  /// Gives the session the waiting settings and its host, and tells the caller its tag.
  void handOut(UserLoginProcess& session, const Delegate& delegate, NewTag tag);
  void chooseHost(UserLoginProcess& session, const Delegate& delegate) const;
  int startOn(UserLoginProcess& session, const Delegate& delegate, NewTag tag,
              const Request& request);

  UserLoginProcessManager sessions_;
  std::weak_ptr<AuthexCallbackProtocol_v2> defaultDelegate_;
};
