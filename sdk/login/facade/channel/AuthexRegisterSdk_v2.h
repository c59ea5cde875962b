#pragma once

#include "platform/foundation/text/Url.h"
#include "sdk/login/facade/HostLink.h"
#include "sdk/login/facade/channel/AuthexRegisterCallBackProtocol_v2.h"
#include "sdk/login/facade/channel/RegisterProcess.h"

class RegisterAccountCmd;

/// Creates an account step by step: check the name, submit the phone number, submit the SMS code,
/// get the account. A step answers 0 when it has gone out, 6 when it is not its turn. Any thread;
/// make it with std::make_shared.
class AuthexRegisterSdk_v2 final : public RegisterProcess {
 public:
  using Delegate = AuthexRegisterCallBackProtocol_v2;
  static constexpr int kMalformedEmail = 18;

  AuthexRegisterSdk_v2(uint8_t country, uint8_t language, uint32_t appid,
                       const std::weak_ptr<Delegate>& delegate);

  int registerCheckAccount(const QString& account, int type);
  int registerSubmitPhoneNo(const QString& phoneNo, const QString& appName, const QString& appVer,
                            const QString& verifyCodeSig = {});
  int registerCheckUpSmsState(const QString& phoneNo);
  /// Without a type, that of the account check.
  int registerGetAccount(const QString& password, std::optional<int> type = {});
  /// An account without a password; log in with getUserSigAndBasicInfoBySmsVerifyLoginReg_v2().
  int registerGetSmsVerifyLoginAccount(uint32_t subAppid);
  /// True when the link ends our own registration by e-mail.
  bool registerEmailHandleOpenURL(const platform::Url& url);

  void setAppUrl(const QString& url);
  void setUserNick(const QString& nick);
  /// Not 0: the new account has its device lock on.
  void setRegDevLockFlag(uint32_t flag);

  static bool checkEmailFormat(const QString& text);

 private:
  std::shared_ptr<RegisterAccountCmd> accountCommand() const;

  void tranSuccessWithData(const QByteArray& data) override;
  void tranFailed(int code, const QString& msg) override;
  /// Each gives false for a reply code that it does not know.
  bool accountChecked(const RegisterCmd_0x7& response);
  bool smsRequested(RegisterCmd& response);
  bool upSmsChecked(const RegisterCmd_0x3& response);
  bool smsCodeChecked(const RegisterCmd& response);
  bool accountAnswered(const RegisterAccountCmd& response);
  void askForUpSms(RegisterCmd& response);
  void phoneRefused(const RegisterCmd& response);

  const HostLink<Delegate> host_;
  QString appUrl_;
  QString userNick_;
  uint32_t devLockFlag_ = 0;
};
