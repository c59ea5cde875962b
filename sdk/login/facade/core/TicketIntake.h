#pragma once

#include "sdk/login/facade/core/UserLoginProcess.h"

/// Takes what the replies of a login have brought out of its engine and into the store: tickets,
/// the user's data, the password ticket, what admits this device. On the login queue.
class TicketIntake {
 public:
  explicit TicketIntake(UserLoginProcess& session);

  /// Everything, in memory and on the disk. Gives the new tickets for the host: one of each type,
  /// and all that belong to other appids or to the open platform.
  QList<MemSig> takeAll();
  /// A new password ticket, if there is a whole one.
  void takePasswordTicket();
  /// The number of the name that the user has given, if the reply tells it.
  void takeAccountNumber();
  /// The one ticket that comes with a failure. In memory only.
  void takeFailureTicket();

 private:
  void takeUserInfo(AuthexUserInfo& user) const;
  void takeTypedTickets(MemAppidSigManager& sigs);
  void takeOtherAppids(MemAppidSigManager& sigs);
  void takeOpenTickets(MemAppidSigManager& sigs);
  void takeWebKeys(MemAppidSigManager& sigs) const;
  void takeAccountSettings(const AuthexUserInfo& user);
  void takeDeviceValues();

  /// Issued now.
  MemSig ticket(const QString& name, uint32_t appid, const QByteArray& sig) const;
  /// Of a tag that comes once; null when it has not come.
  QByteArray single(uint16_t tag) const;

  UserLoginProcess::Login& login_;
  const AuthexProtocol& engine_;
  AuthexPlatformInfo& platform_;
  const uint32_t uin_;
  const uint32_t now_;
  QList<MemSig> reported_;
};
