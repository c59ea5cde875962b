#pragma once

#include <functional>

#include "sdk/login/engine/AuthexProtocol.h"
#include "sdk/login/facade/AuthexCallbackProtocol_v2.h"
#include "sdk/login/facade/HostLink.h"
#include "sdk/login/facade/core/LoginContext.h"
#include "sdk/login/facade/core/LoginRequest.h"
#include "sdk/login/facade/core/ProcessRecord.h"
#include "sdk/login/facade/quick/QuickLoginLink.h"

class LoginResponses;

/// A session: one engine, and the one login that runs on it. LoginRequests starts its steps,
/// LoginResponses hears how they end. On the login queue.
class UserLoginProcess {
 public:
  using Host = AuthexCallbackProtocol_v2;
  using Step = std::function<AuthexProtocol::StepResult(AuthexProtocol&)>;

  enum class State {
    idle = 0,
    password = 1,
    nameToUin = 2,
    exchange = 3,
    exchangeD2 = 6,
    quickLogin = 9,
    smsAccount = 10,
    smsRefresh = 11,
    smsCode = 12,
    smsAccepted = 13,
  };

  /// All that is forgotten when the login ends.
  struct Login {
    State state = State::idle;
    bool awaitsResponse = false;
    HostLink<Host> host;
    LoginRequest request;

    int loginFlag = 0;
    /// The digest of the password, or a password signature. The text itself is never kept.
    QByteArray password;
    MemSig tgtgt;
    QByteArray noPicSig;
    /// Stored once the server has let us in with it.
    std::optional<AuthexConfig::SecGuidInfo> secGuid;

    /// Of the app that waits for a quick login.
    QString requesterScheme;
    QString requesterKey;
    QuickLoginLink::QuickType quickType = QuickLoginLink::requestersKey;

    QVariantMap retryHost;
    std::optional<QByteArray> ecdhBackSig;
    std::optional<ProcessRecord> record;
  };

  UserLoginProcess(LoginContext& context, int64_t tag);
  UserLoginProcess(const UserLoginProcess&) = delete;

  int64_t tag() const { return tag_; }
  LoginContext& context() const { return context_; }
  AuthexProtocol& engine() const { return *engine_; }
  bool isIdle() const { return login.state == State::idle; }
  bool isSmsLogin() const { return login.state >= State::smsAccount; }

  /// Enters a state and opens the record; one that is still open ends well.
  void begin(State state, const QString& recordType, const LoginRequest& request);
  /// Gives an AuthexResult. `name` is for the log.
  int send(const char* name, Step step);
  /// Sends the last step once more, after the server has refused the key exchange. False when it
  /// has been repeated before or does not go out.
  bool repeatStep();
  void resetEcdhBackSig();

  /// Closes the record with the result and forgets the login. The host hears nothing of it.
  void end(int result);

  /// Calls the host later with the facade, the arguments and the tag.
  template <class Method, class... Arguments>
  void tellHost(Method method, const Arguments&... arguments) const {
    login.host.post([=, facade = context_.facade, tag = tag_](Host& host) {
      if (const auto sdk = facade.lock()) (host.*method)(*sdk, arguments..., tag);
    });
  }

  Login login;

 private:
  void closeRecord(int result);

  LoginContext& context_;
  const int64_t tag_;
  const std::shared_ptr<LoginResponses> answers_;
  const std::shared_ptr<AuthexProtocol> engine_;
  const char* stepName_ = "";
  Step step_;
  bool hasRepeated_ = false;
};
