#pragma once

#include <mutex>
#include <optional>

#include "sdk/login/store/ReadFailures.h"
#include "sdk/login/store/tickets/SafeSingleItemWrapper.h"

/// The two secrets of this installation: the key that protects stored tickets, made at the first
/// start, and the ksid by which the server knows the device. Any thread.
class TicketKeys {
 public:
  explicit TicketKeys(ReadFailures& failures);

  QByteArray tgtgtKeyFromKeyChain() const;
  /// The same, but none unless it is on the disk: what it encrypts must open after a restart.
  std::optional<QByteArray> storedKey();
  /// Tries the given key, then this installation's, then those of earlier versions.
  std::optional<QByteArray> tryDecrypt(const QByteArray& cipher, const QByteArray& key = {}) const;

  QByteArray ksidFromKeyChain() const;
  bool setKsidToKeyChain(const QByteArray& ksid);
  /// Forgets the ksid. The key stays, or every stored ticket would be lost with it.
  void resetKeyChain();

 private:
  void adoptKey();
  void adoptKsid();

  ReadFailures& failures_;
  mutable std::mutex mutex_;
  SafeSingleItemWrapper ksidWrapper_;
};
