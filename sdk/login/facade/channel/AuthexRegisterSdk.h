#pragma once

#include "sdk/login/facade/HostLink.h"
#include "sdk/login/facade/channel/RegisterProcess.h"

/// How each step of the older registration ends, told on the main queue. Held weakly.
class AuthexRegisterCallBackProtocol {
 public:
  virtual ~AuthexRegisterCallBackProtocol() = default;

  virtual void regStep0_secc() {}
  virtual void regStep0_accountFailed(const QString& /*msg*/, int /*code*/) {}
  virtual void regStep1_secc(const QString& /*returnInfo*/) {}
  virtual void regStep1_needPic(const QByteArray& /*picData*/) {}
  virtual void regStep1_upSms(const QString& /*number*/, const QString& /*text*/) {}
  virtual void regStep1_jumpUrl(const QString& /*url*/) {}
  virtual void regStep1_notRecvUpSms(uint16_t /*nextCheck*/, uint16_t /*timeOut*/) {}
  virtual void regStep1_nextResentTime(uint16_t /*seconds*/, uint16_t /*timeOut*/) {}
  virtual void regStep2_secc() {}
  virtual void regStep2_codeFailed(const QString& /*msg*/) {}
  virtual void regStep3_secc(const QString& /*account*/, const QString& /*password*/) {}
  virtual void regStep3_pwdFailed(const QString& /*msg*/) {}
  virtual void regFailed(int /*code*/, const QString& /*msg*/) {}
};

/// The older form of registration, in which the server may ask for a picture code. A step answers 0
/// when it has gone out, 6 when it is not its turn. Any thread; make it with std::make_shared.
/// The app does not use it yet.
class AuthexRegisterSdk final : public RegisterProcess {
 public:
  using Delegate = AuthexRegisterCallBackProtocol;

  AuthexRegisterSdk(uint8_t country, uint8_t language, uint32_t appid,
                    const std::weak_ptr<Delegate>& delegate);

  int registerCheckAccount(const QString& account, int type);
  int registerSubmitPhoneNo(const QString& phoneNo, const QString& appVer);
  int registerCheckPicCode(const QString& code, uint8_t type);
  int registerCheckUpSmsState(const QString& phoneNo);
  int registerGetAccount(const QString& password);

 private:
  void tranSuccessWithData(const QByteArray& data) override;
  void tranFailed(int code, const QString& msg) override;
  /// Each gives false for a reply code that it does not know.
  bool accountChecked(const RegisterCmd_0x7& response);
  bool phoneAnswered(const RegisterCmd& response);
  bool smsCodeChecked(const RegisterCmd& response);
  bool accountAnswered(const RegisterAccountCmd& response);

  const HostLink<Delegate> host_;
};
