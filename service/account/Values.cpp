#include "service/account/Values.h"

#include "base/Text.h"
#include "service/account/Sql.h"

namespace service {

std::optional<std::string> value(const View& account, const std::string& name) {
  SQLite::Statement& row = query(
      account.database, "SELECT value FROM value WHERE user = ? AND name = ?", account.user, name);
  std::optional<std::string> found;
  if (row.executeStep()) found = row.getColumn(0).getString();
  row.reset();
  return found;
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

std::string nicknameOf(const View& account, uint64_t user) {
  View other = account;
  other.user = user;
  const std::string name = value(other, "nickname").value_or("");
  return name.empty() && user != 0 ? std::to_string(user) : name;
}

}  // namespace service
