#include "service/login/LoginAccounts.h"

#include "base/RandomSource.h"
#include "sdk/login/wire/PasswordBlock.h"
#include "service/account/KeptDatabase.h"
#include "service/account/Sql.h"

namespace service {
namespace {

/// Numbers of new users are drawn from [kFirstRegistered, 2 * kFirstRegistered).
constexpr uint32_t kFirstRegistered = 1'000'000'000;

constexpr const char* kSchema = R"(
  CREATE TABLE IF NOT EXISTS account (
    uin INTEGER PRIMARY KEY, name TEXT NOT NULL, phone TEXT NOT NULL, nickname TEXT NOT NULL,
    password_key BLOB NOT NULL, has_password INTEGER NOT NULL, locked INTEGER NOT NULL,
    wrong_passwords INTEGER NOT NULL);
  CREATE TABLE IF NOT EXISTS device (
    uin INTEGER NOT NULL, guid BLOB NOT NULL, secret BLOB NOT NULL, PRIMARY KEY (uin, guid));
)";

QByteArray keyOf(const QByteArray& password, uint32_t uin) {
  return PasswordBlock::keyFor(AuthexMd5HashBuffer(password), uin);
}

std::optional<LoginAccount> accountIn(SQLite::Statement& rows) {
  std::optional<LoginAccount> found;
  eachRow(rows, [&](Row row) {
    const auto text = [&] { return QString::fromStdString(row.text()); };
    found = LoginAccount{static_cast<uint32_t>(row.number()),
                         text(),
                         text(),
                         text(),
                         bytesOf(row.text()),
                         row.number() != 0,
                         row.number() != 0,
                         static_cast<int>(row.number())};
  });
  return found;
}

/// By which others know somebody who has told no name: "138****0001".
QString nicknameFor(const LoginAccount& account) {
  constexpr int kShownAtStart = 3;
  constexpr int kShownAtEnd = 4;
  if (account.phone.isEmpty()) return account.name;
  return account.phone.left(kShownAtStart) + "****" + account.phone.right(kShownAtEnd);
}

}  // namespace

LoginAccounts::LoginAccounts(const std::filesystem::path& file, Cloud& cloud, base::Durable durable)
    : database_(openKept(file,
                         [&] {
                           base::Database database(file, durable);
                           checkVersion(database);
                           // A log that begins anew with each change needs no room on a full disk.
                           database.execute("PRAGMA wal_autocheckpoint=1");
                           database.execute(kSchema);
                           upgrade(database);
                           return database;
                         })),
      cloud_(cloud) {}

uint32_t LoginAccounts::add(LoginAccount account, const QByteArray& password) {
  if (account.uin == 0) account.uin = freeNumber();
  account.phone = plainPhone(account.phone);
  if (account.nickname.isEmpty()) account.nickname = nicknameFor(account);
  account.passwordKey = keyOf(password, account.uin);
  // The cloud first: a kill in between leaves an unused number, not a login to nowhere.
  cloud_.addUser(account.uin, account.nickname.toStdString());
  update(account);
  return account.uin;
}

void LoginAccounts::update(const LoginAccount& account) {
  run(database_, "INSERT OR REPLACE INTO account VALUES (?, ?, ?, ?, ?, ?, ?, ?)", account.uin,
      account.name.toStdString(), account.phone.toStdString(), account.nickname.toStdString(),
      Blob{viewOf(account.passwordKey)}, account.hasPassword, account.isLocked,
      account.wrongPasswords);
}

/// The logins end first: a kill in between leaves a password that can be reset again.
void LoginAccounts::resetPassword(uint32_t uin, const QByteArray& password) {
  LoginAccount account = find(uin).value();
  cloud_.endLogins(uin);
  account.passwordKey = keyOf(password, uin);
  account.hasPassword = true;
  account.wrongPasswords = 0;
  update(account);
}

std::optional<LoginAccount> LoginAccounts::find(uint32_t uin) {
  auto account = accountIn(query(database_, "SELECT * FROM account WHERE uin = ?", uin));
  if (account) account->avatar = QString::fromStdString(cloud_.avatar(uin));
  return account;
}

std::optional<LoginAccount> LoginAccounts::findNamed(const QString& name) {
  if (name.isEmpty()) return std::nullopt;
  return accountIn(query(database_,
                         "SELECT * FROM account WHERE name = ? COLLATE NOCASE"
                         " OR (phone = ? AND phone != '') LIMIT 1",
                         name.toStdString(), plainPhone(name).toStdString()));
}

std::optional<QByteArray> LoginAccounts::deviceSecret(uint32_t uin, const QByteArray& guid) {
  std::optional<QByteArray> secret;
  eachRow(query(database_, "SELECT secret FROM device WHERE uin = ? AND guid = ?", uin,
                Blob{viewOf(guid)}),
          [&](Row row) { secret = bytesOf(row.text()); });
  return secret;
}

void LoginAccounts::admitDevice(uint32_t uin, const QByteArray& guid, const QByteArray& secret) {
  if (guid.size() != kAuthexKeySize) return;
  run(database_, "INSERT OR REPLACE INTO device VALUES (?, ?, ?)", uin, Blob{viewOf(guid)},
      Blob{viewOf(secret)});
}

QString LoginAccounts::plainPhone(const QString& phone) {
  if (phone.startsWith("86-")) return phone.mid(3);
  return phone.contains('-') ? "00" + QString(phone).remove('-') : phone;
}

/// At random: a user whom a copy that was put back does not know still has tickets, and must not
/// reach the account of the next one with them.
uint32_t LoginAccounts::freeNumber() {
  for (;;) {
    const auto uin =
        kFirstRegistered + static_cast<uint32_t>(base::random().below(kFirstRegistered));
    if (!find(uin) && !cloud_.hasUser(uin)) return uin;
  }
}

}  // namespace service
