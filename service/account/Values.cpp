#include "service/account/Values.h"

#include "base/RandomSource.h"
#include "base/Text.h"
#include "service/account/Sql.h"

namespace service {
namespace {

constexpr const char* kLoginSeal = "login.seal";

std::optional<std::string> valueOf(const View& account, uint64_t user, const std::string& name) {
  SQLite::Statement& row =
      query(account.database, "SELECT value FROM value WHERE user = ? AND name = ?", user, name);
  std::optional<std::string> found;
  if (row.executeStep()) found = row.getColumn(0).getString();
  row.reset();
  return found;
}

}  // namespace

std::optional<std::string> value(const View& account, const std::string& name) {
  return valueOf(account, account.user, name);
}

void setValue(Account& account, const std::string& name, const std::string& value) {
  run(account.database, "INSERT OR REPLACE INTO value VALUES (?, ?, ?)", account.user, name,
      Blob{value});
}

void removeValue(Account& account, const std::string& name) {
  run(account.database, "DELETE FROM value WHERE user = ? AND name = ?", account.user, name);
}

int64_t numberValue(const View& account, const std::string& name) {
  return base::toNumber<int64_t>(value(account, name).value_or("")).value_or(0);
}

std::string loginSealOf(const View& account, uint64_t user) {
  return valueOf(account, user, kLoginSeal).value_or("");
}

void renewLoginSeal(Account& account) {
  constexpr size_t kSize = 16;
  setValue(account, kLoginSeal, base::random().bytes(kSize));
}

std::string nicknameOf(const View& account, uint64_t user) {
  const std::string name = valueOf(account, user, "nickname").value_or("");
  return name.empty() && user != 0 ? std::to_string(user) : name;
}

}  // namespace service
