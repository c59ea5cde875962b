#pragma once

#include <functional>
#include <mutex>

#include "sdk/login/store/tickets/MemUserAppidSig.h"
#include "sdk/login/store/tickets/TicketKeys.h"

/// The tickets of all accounts, in memory and in one encrypted file. Readers get copies and never
/// wait for the disk. Any thread.
class TicketStore {
 public:
  explicit TicketStore(TicketKeys& keys);

  std::optional<MemUserAppidSig> user(uint32_t uin) const;
  std::optional<MemSig> sigByAppid(uint32_t uin, uint32_t appid, const QString& name) const;

  /// In memory, in one step for all readers; makes the user's set when it is missing. `edit` runs
  /// under the lock.
  void change(uint32_t uin, const std::function<void(MemUserAppidSig&)>& edit);
  void removeUser(uint32_t uin);
  /// Also writes the file. False when there was no such ticket.
  bool removeSig(const QString& name, uint32_t uin, uint32_t appid);
  /// All tickets for the appid. Also writes the file, and tells whether it could.
  bool removeSigs(uint32_t uin, uint32_t appid);

  /// Replaces the file in one step.
  bool writeSigDataTofile();

  /// The app group that gets an unencrypted copy for extensions; none by default.
  void setExtensionShareGroupsId(const QString& group);
  void writeExtensionShareSig();

 private:
  using Users = QMap<QString, MemUserAppidSig>;
  Users users() const;

  TicketKeys& keys_;
  const QString sigFilePath_;
  /// Held while a file is written, so that an older state never lands on a newer one.
  std::mutex writeMutex_;
  QString extensionGroup_;

  mutable std::mutex mutex_;
  Users users_;
};
