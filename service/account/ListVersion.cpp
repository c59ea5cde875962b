#include "service/account/ListVersion.h"

#include "base/Text.h"
#include "service/account/Sql.h"

namespace service {

std::optional<ListVersion> ListVersion::parse(std::string_view text) {
  const std::vector<std::string_view> parts = base::split(text, ':');
  if (parts.size() < 2) return std::nullopt;
  const auto change = base::toNumber<int64_t>(parts[0]);
  const auto place = base::toNumber<int64_t>(parts[1]);
  if (!change || !place) return std::nullopt;
  return ListVersion{*change, *place};
}

std::string ListVersion::text() const {
  return std::to_string(change) + ":" + std::to_string(place);
}

std::optional<ListVersion> ListVersion::startOfPage(bool refresh, std::string_view text,
                                                    int64_t lastChange) {
  const std::optional<ListVersion> known = parse(text);
  if (known && !refresh) return known;
  if (known && known->change == lastChange) return std::nullopt;
  return ListVersion{.change = lastChange};
}

ListVersion ListVersion::ofChanges(std::string_view text, int64_t lastChange) {
  const int64_t known = base::toNumber<int64_t>(text).value_or(0);
  return parse(text).value_or(known != 0 ? ListVersion{known, known} : ListVersion{lastChange, 0});
}

std::vector<int64_t> ListVersion::advance(SQLite::Statement& places, size_t pageSize) {
  std::vector<int64_t> page = numbers(places);
  const bool hasMore = page.size() > pageSize;
  if (hasMore) page.resize(pageSize);
  place = hasMore ? page.back() : 0;
  return page;
}

}  // namespace service
