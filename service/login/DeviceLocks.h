#pragma once

#include "sdk/login/wire/DevLockPacket.h"
#include "service/login/Pending.h"
#include "service/login/SmsOutbox.h"

namespace service {

/// Turns the device lock of an account on and off. Turning it on takes an SMS code, which shows
/// that the owner can get past the lock, or a device that the account knows already. One thread at
/// a time.
class DeviceLocks {
 public:
  DeviceLocks(LoginAccounts& accounts, SmsOutbox& outbox) : accounts_(accounts), outbox_(outbox) {}

  /// `user` is the holder of the ticket that the request came under. Null for a damaged request.
  QByteArray answer(uint32_t user, const QByteArray& request);

 private:
  /// What a status query has begun.
  struct Query {
    uint32_t uin;
    SmsCode code;
    /// Empty unless it may stand for the code.
    QByteArray sppKey;
  };
  struct Call {
    LoginAccount& account;
    const TlvList& request;
    TlvList& reply;
  };

  /// Each gives the result for the client.
  uint32_t dispatch(uint16_t message, const Call& call);
  uint32_t status(const Call& call);
  uint32_t sendSms(const Call& call, Query& query);
  uint32_t turnOn(const Call& call, Query& query);
  uint32_t setLocked(LoginAccount& account, bool isLocked);

  LoginAccounts& accounts_;
  SmsOutbox& outbox_;
  Pending<Query> queries_;
};

}  // namespace service
