#include "service/account/RepeatedRequests.h"

#include "base/Clock.h"
#include "base/Digest.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "service/account/Sql.h"

namespace service {
namespace {

/// Connections give up after a minute. Much longer would be wrong: each start of a client numbers
/// its requests from one again.
constexpr int64_t kNumberedMs = 90 * 1000;
/// A person may try again on another day.
constexpr int64_t kNamedMs = 7LL * 24 * 3600 * 1000;

}  // namespace

bool isName(std::string_view text) {
  constexpr size_t kUuidLength = 36;
  return text.size() == kUuidLength &&
         text.find_first_not_of("0123456789ABCDEF-") == std::string_view::npos;
}

std::optional<RepeatedRequest> RepeatedRequest::of(const std::string& command, uint32_t number,
                                                   const std::string& request) {
  const std::string name = zelvar::headOfRequest(request).request_name();
  if (isName(name)) {
    const std::string body = zelvar::bodyOfRequest(request, number);
    return RepeatedRequest(name + std::to_string(number) + ':' + body, kNamedMs);
  }
  if (command.starts_with("zelvar.")) return std::nullopt;
  return RepeatedRequest(command + request, kNumberedMs);
}

RepeatedRequest::RepeatedRequest(const std::string& identity, int64_t rememberedMs)
    : id_(base::sha1(identity)), rememberedMs_(rememberedMs) {}

std::optional<std::string> RepeatedRequest::earlierAnswer(const View& account) const {
  std::optional<std::string> answer;
  eachRow(query(account.database,
                "SELECT answer FROM answered WHERE user = ? AND request = ? AND abs(time - ?) <= ?",
                account.user, Blob{id_}, base::clock().wallMs(), rememberedMs_),
          [&](Row row) { answer = row.text(); });
  return answer;
}

void RepeatedRequest::keepAnswer(Account& account, const std::string& answer) const {
  const int64_t now = base::clock().wallMs();
  run(account.database, "DELETE FROM answered WHERE abs(time - ?) > ?", now, kNamedMs);
  run(account.database, "INSERT OR REPLACE INTO answered VALUES (?, ?, ?, ?)", account.user,
      Blob{id_}, now, Blob{answer});
}

}  // namespace service
