#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

#include "base/Database.h"
#include "base/Files.h"
#include "service/account/Cloud.h"

namespace service {

struct LoginAccount {
  uint32_t uin = 0;
  /// A name and a phone number stand for the number at a login; either may be empty.
  QString name{};
  QString phone{};
  /// By which others know the user; without one, add() makes it of the phone number.
  QString nickname{};
  /// Opens the password block. It does not make one, so a copy of the database logs nobody in.
  QByteArray passwordKey{};
  bool hasPassword = true;
  /// Devices that the account does not know need an SMS code.
  bool isLocked = false;
  int wrongPasswords = 0;
  /// The address of the picture, which the cloud draws; find() tells it.
  QString avatar{};
};

/// Who may log in, and the devices that each account knows. One thread at a time.
class LoginAccounts {
 public:
  /// `durable` is what a change has to survive.
  LoginAccounts(const std::filesystem::path& file, Cloud& cloud,
                base::Durable durable = base::Durable::process);

  /// Also makes the user in the cloud. An account without a number gets a free one; one that exists
  /// is replaced.
  uint32_t add(LoginAccount account, const QByteArray& password);
  void update(const LoginAccount& account);
  /// Signs the user out everywhere and takes the place of a forgotten password.
  void resetPassword(uint32_t uin, const QByteArray& password);
  /// Clients cut a longer one before they log in with it.
  static bool takesPassword(qsizetype length) { return length >= 6 && length <= 16; }
  std::optional<LoginAccount> find(uint32_t uin);
  /// By name or phone number.
  std::optional<LoginAccount> findNamed(const QString& name);

  /// None for a device that the account does not know; empty until it has agreed on a secret.
  std::optional<QByteArray> deviceSecret(uint32_t uin, const QByteArray& guid);
  void admitDevice(uint32_t uin, const QByteArray& guid, const QByteArray& secret);

  /// "86-138..." without its country, "1-555..." as "001555...".
  static QString plainPhone(const QString& phone);

 private:
  uint32_t freeNumber();

  base::Database database_;
  Cloud& cloud_;
};

}  // namespace service
