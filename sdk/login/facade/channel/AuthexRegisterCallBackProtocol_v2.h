#pragma once

#include <QByteArray>

#include "sdk/login/store/AuthexErrInfo.h"

/// How each step of a registration ends, told on the main queue. Held weakly. Where there is a
/// detailed and a plain form of one event, the detailed one falls back on the plain one.
class AuthexRegisterCallBackProtocol_v2 {
 public:
  virtual ~AuthexRegisterCallBackProtocol_v2() = default;

  virtual void regCheck_secc(bool /*flag*/) {}
  virtual void regCheck_accountFailed(bool /*flag*/, const QString& /*msg*/) {}
  /// sErrorAdd names the account that the phone is bound to.
  virtual void regCheck_accountFailedWithErrInfo(bool flag, const AuthexErrInfo& error) {
    regCheck_accountFailed(flag, error.sErrorMsg);
  }

  virtual void regReqSmsCode_secc(const QString& /*returnInfo*/) {}
  /// The user has to send this text to that number.
  virtual void regReqSmsCode_needUpSms(const QString& /*number*/, const QString& /*text*/) {}
  /// Asked on the login queue. True: the next one is called, with the server's own text.
  virtual bool takesUpSmsWithJsonData() const { return false; }
  virtual void regReqSmsCode_needUpSmsWithJsonData(const QString& /*number*/,
                                                   const QString& /*text*/,
                                                   const QByteArray& /*json*/) {}
  virtual void regReqSmsCode_nextResentTime(uint16_t /*seconds*/, uint16_t /*timeOut*/) {}

  virtual void regCheckSmsCode_secc() {}
  virtual void regCheckSmsCode_codeFailed(const QString& /*msg*/) {}
  virtual void regCheckUpSms_secc() {}
  virtual void regCheckUpSms_notRecv(uint16_t /*nextCheck*/, uint16_t /*timeOut*/) {}
  virtual void regCheckUpSms_codeFailed(const QString& /*msg*/) {}

  virtual void regGetAcctount_secc(const QString& /*account*/, const QString& /*kxAccount*/,
                                   const QString& /*password*/) {}
  virtual void regGetAcctount_pwdFailed(const QString& /*msg*/) {}
  virtual void regEmailActivation_secc(const QString& /*url*/) {}
  virtual void regPhoneNoActivation_secc(const QByteArray& /*msgValidSig*/) {}

  /// The user has to go on on a web page.
  virtual void regReqFailed_jumpUrl(const QString& /*url*/, const QString& /*msg*/) {}
  /// 1 network, 16 refused, 17 not understood.
  virtual void regFailed(int /*code*/, const QString& /*msg*/) {}
  /// Asked on the login queue. True: the next one is called for the replies 6 and 44, and after 6
  /// only the phone number may be submitted again.
  virtual bool takesErrInfo() const { return false; }
  virtual void regFailedWithErrInfo(int /*code*/, const AuthexErrInfo&) {}
};
