#include "service/account/RepeatedRequests.h"

#include "base/Clock.h"
#include "base/Digest.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "service/account/Sql.h"

namespace service {
namespace {

/// A person may try again on another day.
constexpr int64_t kRememberedMs = 7LL * 24 * 3600 * 1000;

}  // namespace

bool isName(std::string_view text) {
  constexpr size_t kUuidLength = 36;
  return text.size() == kUuidLength &&
         text.find_first_not_of("0123456789ABCDEF-") == std::string_view::npos;
}

std::optional<RepeatedRequest> RepeatedRequest::of(uint32_t command, const std::string& request) {
  const std::string name = zelvar::headOfRequest(request).request_name();
  if (!isName(name)) return std::nullopt;
  const std::string body = zelvar::bodyOfRequest(request, command);
  return RepeatedRequest(base::sha1(name + std::to_string(command) + ':' + body));
}

std::optional<std::string> RepeatedRequest::earlierAnswer(const View& account) const {
  std::optional<std::string> answer;
  eachRow(query(account.database,
                "SELECT answer FROM answered WHERE user = ? AND request = ? AND abs(time - ?) <= ?",
                account.user, Blob{id_}, base::clock().wallMs(), kRememberedMs),
          [&](Row row) { answer = row.text(); });
  return answer;
}

void RepeatedRequest::keepAnswer(Account& account, const std::string& answer) const {
  const int64_t now = base::clock().wallMs();
  run(account.database, "DELETE FROM answered WHERE abs(time - ?) > ?", now, kRememberedMs);
  run(account.database, "INSERT OR REPLACE INTO answered VALUES (?, ?, ?, ?)", account.user,
      Blob{id_}, now, Blob{answer});
}

}  // namespace service
