#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "base/Database.h"
#include "service/account/ListVersion.h"
#include "service/account/Tree.h"

namespace service {

/// What each user did lately. Steps of one kind that follow each other closely form one entry. An
/// entry shows its items as they are now, and is left out once none of them exists any more.
/// Belongs to the thread that has the database.
class RecentFeed {
 public:
  enum class Activity { uploaded, madeFolder, wroteNote, changedNote, viewed, played, downloaded };
  enum class Kind { folder, file, note };

  struct Item {
    Kind kind;
    std::string key;
  };
  struct Record {
    int64_t id = 0;
    Activity activity = Activity::uploaded;
    int64_t created = 0;
    int64_t modified = 0;
  };

  RecentFeed(base::Database& database, Tree& tree);

  void add(Activity activity, const Entry& entry);
  void addNote(uint64_t user, Activity activity, const std::string& noteId);
  /// An entry that is missing, or another user's, is ignored.
  void remove(uint64_t user, int64_t id);
  void removeItem(uint64_t user, int64_t id, const std::string& key);

  /// Grows with everything that may change what the user's feed shows.
  int64_t lastChange(uint64_t user) const;
  bool hasNewsSince(uint64_t user, int64_t change) const;

  /// The next page, the newest first; the version moves behind it.
  std::vector<Record> records(uint64_t user, ListVersion& version, size_t pageSize) const;
  std::vector<Item> items(uint64_t user, int64_t id, ListVersion& version, size_t pageSize) const;
  /// How many items of each kind the entry has.
  std::map<Kind, uint32_t> counts(int64_t id) const;

 private:
  /// Steps join an entry only when their subjects are the same.
  void add(uint64_t user, Activity activity, int64_t subject, const Item& item);
  void noteChange(uint64_t user);

  base::Database& database_;
  Tree& tree_;
};

}  // namespace service
