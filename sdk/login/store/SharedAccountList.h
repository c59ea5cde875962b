#pragma once

#include <QList>
#include <QMap>
#include <optional>

#include "sdk/login/store/AuthexUserInfo.h"
#include "sdk/login/store/tickets/TicketKeys.h"

/// The accounts that are logged in on this phone, on a pasteboard that the maker's apps share. The
/// list is encrypted with the GUID, each account number in it with the writer's ticket key. The
/// last writer wins. One thread at a time.
class SharedAccountList {
 public:
  SharedAccountList(QByteArray guid, const TicketKeys& keys);

  /// Face address, nickname and the still encrypted number of each. None when there is no list or
  /// it cannot be read.
  std::optional<QList<AuthexUserInfo>> read() const;
  /// Replaces the account's entry. A list that cannot be read begins anew.
  bool insert(const AuthexUserInfo& user) const;
  /// False, and the list stays, when it cannot be read or written.
  bool remove(uint32_t uin) const;

 private:
  using Users = QMap<uint32_t, AuthexUserInfo>;
  /// Leaves out the entries whose number does not decrypt.
  std::optional<Users> readByNumber() const;
  bool write(const Users& users) const;

  const QByteArray guid_;
  const TicketKeys& keys_;
};
