#pragma once

#include <SQLiteCpp/SQLiteCpp.h>

#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace service {

/// What a client knows of a list that it loads from the newest entry downward, as the text
/// "change:place": the newest change that it has seen, and how far down it came (0 at the end).
/// More may follow behind another colon.
struct ListVersion {
  static constexpr int64_t kTop = std::numeric_limits<int64_t>::max();

  int64_t change = 0;
  int64_t place = kTop;

  static std::optional<ListVersion> parse(std::string_view text);
  std::string text() const;
  bool isFinished() const { return place == 0; }

  /// Where the requested page begins. nullopt for a refresh of a client that is up to date.
  static std::optional<ListVersion> startOfPage(bool refresh, std::string_view text,
                                                int64_t lastChange);
  /// The same for a list that a client loads upward, change by change: it has all up to the place.
  /// These may count as forgotten, so only the change tells whether it may go on. The text is one
  /// number when both are the same.
  static ListVersion ofChanges(std::string_view text, int64_t lastChange);
  /// Reads a page from a statement that selects places below this one, in descending order and one
  /// more than the page holds, and moves behind the page.
  std::vector<int64_t> advance(SQLite::Statement& places, size_t pageSize);
};

}  // namespace service
