#pragma once

#include <QByteArray>
#include <QList>
#include <optional>

/// What one app hands to another in a quick login, before it is encrypted.
struct QuickLoginPackage {
  struct Account {
    uint64_t uin = 0;
    uint32_t appid = 0;
    /// Records with the password ticket, as the server has sent them.
    QByteArray tickets;
  };

  QList<Account> accounts;
  /// Of the app that logged in: the tickets are bound to it.
  QByteArray guid;

  QByteArray encode() const;
  /// None for damaged bytes. Items of unknown types are skipped.
  static std::optional<QuickLoginPackage> decode(const QByteArray& bytes);
};
