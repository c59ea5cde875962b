#pragma once

#include "sdk/login/facade/channel/TranClient.h"
#include "sdk/login/wire/RegisterCommands.h"

/// What the two forms of registration share: one step at a time over the side channel, with the
/// token that each response hands to the next step. Public calls come from any thread and wait for
/// the login queue; the rest lives there.
class RegisterProcess : public TranClient {
 public:
  /// What an account is to be known by.
  enum Type { none = 0, phone = 1, email = 3, numberByPhone = 4, numberOnly = 5 };

  void setCountry(uint8_t country, uint8_t language);
  void setPicType(uint8_t type);
  /// Begins anew, with the same delegate and settings.
  void resetRegProcess();
  QString phoneNoForReg() const;

  int registerResendSms();
  int registerSubmitSmsCode(const QString& code);

 protected:
  enum class State {
    idle,
    phoneSubmitted,
    needsPicture,
    awaitsUpSms,
    resending,
    submitting,
    checkingAccount,
    phoneRefused,
  };
  enum Reply : uint8_t { wrongSmsCode = 118 };

  /// What is forgotten when the registration begins anew.
  struct Progress {
    State state = State::idle;
    /// The last one that was sent, with its response.
    std::shared_ptr<RegisterCmd> command;
    int type = none;
    QString account;  // as the server has confirmed it
    QString phone;
    QString smsCode;
  };

  RegisterProcess(uint8_t country, uint8_t language, uint32_t appid, uint16_t commandVersion);

  /// Both log a refusal.
  bool isIn(State needed) const;
  bool hasToken() const;
  /// A command that carries the token of the last response.
  template <class Command>
  std::shared_ptr<Command> following() const {
    auto command = std::make_shared<Command>();
    if (progress_.command) command->tokenData = progress_.command->tokenData;
    return command;
  }
  /// Only a command that has gone out changes the state and becomes the current one.
  int send(const std::shared_ptr<RegisterCmd>& command, State next);

  int checkAccount(const QString& account, int type, int queryType);
  int submitPhone(const std::shared_ptr<RegisterCmd_0x1>& command, const QString& phoneNo,
                  const QString& appVer);
  static bool isPasswordRefusal(uint8_t reply) {
    return (reply >= 1 && reply <= 3) || reply == 126;
  }

  const uint32_t appid_;
  uint8_t language_;
  Progress progress_;

 private:
  const uint16_t commandVersion_;
  uint8_t country_;
  uint8_t picType_ = 0;
};
