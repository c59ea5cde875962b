#pragma once

#include "sdk/login/facade/core/UserLoginProcess.h"

/// Hears how each step of a session ends, and either takes the next step, asks the host, or ends
/// the login with exactly one report. On the login queue.
class LoginResponses final : public AuthexSelfCallBackProcotol {
 public:
  explicit LoginResponses(UserLoginProcess& session) : session_(session) {}

  void protocolLoginSuccessSig() override;
  void protocolLoginFailed(int result, const AuthexErrInfo& error) override;
  void protocolLoginError(int result, const AuthexErrInfo& error) override;
  void protocolShowPicture() override;
  void protocolInputSmsCode(const AuthexMbPhoneInfo& phone) override;
  void protocolInputSmsCodeBySmsVerifyLogin() override;
  void caculateChallenge() override;
  void protocolNegotiateSecGUID() override;

  void protocolSetPwdFlag(int8_t flag) override;
  void networkInfo(const ProcessNetworkInfo& exchange) override;
  void addRetryHost(const QString& key, const QVariantMap& entry) override;
  void setEcdhBackSig(const QByteArray& signature) override;
  std::optional<QByteArray> ecdhBackSig() const override { return session_.login.ecdhBackSig; }
  bool isSmsVerifyLogin() const override { return session_.isSmsLogin(); }

 private:
  using State = UserLoginProcess::State;
  using Host = UserLoginProcess::Host;

  void noteReply() const;
  /// The user may take long: no connection stays open meanwhile.
  void awaitHost() const;

  void loginSucceeded();
  void nameLookedUp();
  void quickLoginSucceeded();
  void stepFailed(int result, const AuthexErrInfo& error);
  void loginFailed(int result, const AuthexErrInfo& error);
  /// Ends the login when the step that the SDK took by itself did not go out.
  void failUnlessSent(int result, const char* logPattern);
  /// Tells the host in the way of the login's kind, and ends it.
  void fail(int result, int recordedResult, AuthexErrInfo error);

  UserLoginProcess& session_;
};
