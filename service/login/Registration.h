#pragma once

#include "sdk/login/wire/RegisterCommands.h"
#include "service/login/Pending.h"
#include "service/login/SmsOutbox.h"

namespace service {

/// Who has proven a phone number, and the account that came of it.
struct PhoneProof : SmsCode {
  using SmsCode::SmsCode;
  uint32_t account = 0;
};

/// Makes an account for whoever proves a phone number by an SMS code. One thread at a time.
class Registration {
 public:
  Registration(LoginAccounts& accounts, SmsOutbox& outbox) : accounts_(accounts), outbox_(outbox) {}

  /// Null for a damaged request and for a step that this service never asks for.
  QByteArray answer(const QByteArray& request);

 private:
  /// Each fills the answer; false for a damaged request.
  bool checkName(RegisterCmd_0x7& command, const QByteArray& request);
  bool takePhone(RegisterCmd_0x1& command, const QByteArray& request);
  bool sendAgain(RegisterCmd_0x4& command, const QByteArray& request);
  bool checkCode(RegisterCmd_0x5& command, const QByteArray& request);
  bool createAccount(RegisterAccountCmd& command, const QByteArray& request);
  /// Once for each proof: then it is made anew. False when it refuses.
  bool addAccount(RegisterAccountCmd& command, PhoneProof& proof, const QByteArray& password);

  /// Reads a request that is encrypted with the SMS code. Null, with the refusal in the command,
  /// unless that is the right code.
  PhoneProof* openWithCode(RegisterCmd& command, QString& msgCode, const QByteArray& request);

  LoginAccounts& accounts_;
  SmsOutbox& outbox_;
  Pending<PhoneProof> codes_{std::chrono::minutes(30)};
};

}  // namespace service
