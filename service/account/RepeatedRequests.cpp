#include "service/account/RepeatedRequests.h"

#include "base/Clock.h"
#include "service/account/Sql.h"

namespace service {
namespace {

/// Clients give up after a minute. Much longer would be wrong: each start of a client numbers its
/// requests from one again.
constexpr int64_t kRememberedMs = 90 * 1000;

}  // namespace

bool isName(std::string_view text) {
  constexpr size_t kUuidLength = 36;
  return text.size() == kUuidLength &&
         text.find_first_not_of("0123456789ABCDEF-") == std::string_view::npos;
}

std::optional<std::string> earlierAnswer(const Account& account, const std::string& requestId) {
  std::optional<std::string> answer;
  eachRow(query(account.database,
                "SELECT answer FROM answered WHERE user = ? AND request = ? AND abs(time - ?) <= ?",
                account.user, Blob{requestId}, base::clock().wallMs(), kRememberedMs),
          [&](Row row) { answer = row.text(); });
  return answer;
}

void keepAnswer(const Account& account, const std::string& requestId, const std::string& answer) {
  const int64_t now = base::clock().wallMs();
  run(account.database, "DELETE FROM answered WHERE abs(time - ?) > ?", now, kRememberedMs);
  run(account.database, "INSERT OR REPLACE INTO answered VALUES (?, ?, ?, ?)", account.user,
      Blob{requestId}, now, Blob{answer});
}

}  // namespace service
