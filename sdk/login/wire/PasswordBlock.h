#pragma once

#include "sdk/login/wire/Fields.h"

/// What proves a password without sending it: a block that only the holder of the password's digest
/// can open, with the key under which the tickets are to come back. Any thread.
struct PasswordBlock {
  /// Where the password comes from.
  enum SigSrc : uint32_t { typed = 1, smsLogin = 3 };

  uint32_t dwRandom = 0;
  uint32_t dwDBBufVer = 0;
  uint32_t dwAppID = 0;
  uint32_t dwAppClientVer = 0;
  uint64_t ddwUin = 0;
  uint32_t dwServerTime = 0;
  uint32_t dwClientIP = 0;
  uint8_t cFlag = 0;
  QByteArray passwordMd5;
  QByteArray A1_Key;
  uint8_t cIsGetGuid = 0;
  QByteArray guid;
  uint32_t dwSubAppID = 0;
  uint32_t dwSigSrc = typed;
  /// Null for a login by number.
  QString name;

  /// The key of the block: the password's digest, salted with a number of the account.
  static QByteArray keyFor(const QByteArray& passwordMd5, uint64_t salt);

  /// Empty when the key or the name refuses.
  QByteArray seal(const QByteArray& key) const;
  static std::optional<PasswordBlock> open(const QByteArray& cipher, const QByteArray& key);

  void fields(Fields& f);
};
