#include "service/account/RecentFeed.h"

#include "base/Clock.h"
#include "service/account/KeptDatabase.h"
#include "service/account/Sql.h"

namespace service {
namespace {

constexpr int64_t kJoinedWithinMs = 10 * 60 * 1000;
constexpr int kMostRecords = 500;

constexpr const char* kRecentFeedTables = R"(
  CREATE TABLE IF NOT EXISTS feed_clock (user INTEGER PRIMARY KEY, change INTEGER NOT NULL);
  CREATE TABLE IF NOT EXISTS feed (
    id INTEGER PRIMARY KEY AUTOINCREMENT, user INTEGER NOT NULL, activity INTEGER NOT NULL,
    subject INTEGER NOT NULL, change INTEGER NOT NULL, created INTEGER NOT NULL,
    modified INTEGER NOT NULL);
  CREATE INDEX IF NOT EXISTS feed_user ON feed (user);
  CREATE TABLE IF NOT EXISTS feed_item (
    id INTEGER PRIMARY KEY AUTOINCREMENT, feed INTEGER NOT NULL, user INTEGER NOT NULL,
    kind INTEGER NOT NULL, key BLOB NOT NULL,
    shown INTEGER NOT NULL DEFAULT 1,  -- as long as it exists
    UNIQUE (feed, key));
  CREATE INDEX IF NOT EXISTS feed_item_shown ON feed_item (feed) WHERE shown;
  CREATE INDEX IF NOT EXISTS feed_item_kind ON feed_item (feed, kind) WHERE shown;
  CREATE INDEX IF NOT EXISTS feed_item_key ON feed_item (key);
  DROP INDEX IF EXISTS feed_item_order;
  DROP VIEW IF EXISTS feed_shown;
  CREATE TRIGGER IF NOT EXISTS feed_removed AFTER DELETE ON feed
    BEGIN DELETE FROM feed_item WHERE feed = old.id; END;
  CREATE TRIGGER IF NOT EXISTS feed_entry_binned AFTER UPDATE OF bin ON entry
    WHEN (OLD.bin = 0) <> (NEW.bin = 0)
    BEGIN UPDATE feed_item SET shown = NEW.bin = 0 WHERE key = NEW.key; END;
  CREATE TRIGGER IF NOT EXISTS feed_note_kept AFTER INSERT ON note
    BEGIN UPDATE feed_item SET shown = NEW.deleted = 0
      WHERE key = CAST(NEW.id AS BLOB) AND kind = 2 AND user = NEW.user
      AND shown <> (NEW.deleted = 0); END;
)";
/// Kind 2 is a note.
constexpr const char* kHideWhatIsGone = R"(
  UPDATE feed_item AS i SET shown = 0 WHERE NOT CASE kind
    WHEN 2 THEN EXISTS (
      SELECT 1 FROM note WHERE user = i.user AND id = CAST(i.key AS TEXT) AND deleted = 0)
    ELSE EXISTS (SELECT 1 FROM entry WHERE key = i.key AND bin = 0) END;
)";

}  // namespace

RecentFeed::RecentFeed(base::Database& database, Tree& tree) : database_(database), tree_(tree) {
  database_.transaction([this] {
    if (addColumn(database_, "feed_item", "shown", "INTEGER NOT NULL DEFAULT 1"))
      database_.execute(kHideWhatIsGone);
  });
  database_.execute(kRecentFeedTables);
}

/// Only what has one subject shares an entry. Clients show one that begins with a photo or video as
/// tiles without names, so other files have a subject of their own.
void RecentFeed::add(Activity activity, const Entry& entry) {
  const int64_t place = activity == Activity::uploaded ? entry.parent : 0;
  const bool isMedia = entry.kind == FileKind::picture || entry.kind == FileKind::film;
  add(entry.user, activity, isMedia ? ~place : place,
      {entry.isFolder ? Kind::folder : Kind::file, entry.key});
}

void RecentFeed::addNote(uint64_t user, Activity activity, const std::string& noteId) {
  add(user, activity, 0, {Kind::note, noteId});
}

void RecentFeed::add(uint64_t user, Activity activity, int64_t subject, const Item& item) {
  noteChange(user);
  const int64_t change = lastChange(user);
  const int64_t now = base::clock().wallMs();
  int64_t id =
      number(database_,
             "UPDATE feed SET change = ?, modified = ? WHERE activity = ? AND subject = ? "
             "AND modified > ? AND id = (SELECT max(id) FROM feed WHERE user = ?) "
             "RETURNING id",
             change, now, static_cast<int>(activity), subject, now - kJoinedWithinMs, user);
  if (id == 0) {
    id = number(database_, "INSERT INTO feed VALUES (NULL, ?, ?, ?, ?, ?, ?) RETURNING id", user,
                static_cast<int>(activity), subject, change, now, now);
    run(database_,
        "DELETE FROM feed WHERE user = ?1 AND id <= (SELECT id FROM feed WHERE user = ?1 "
        "ORDER BY id DESC LIMIT 1 OFFSET ?2)",
        user, kMostRecords);
  }
  run(database_, "INSERT OR REPLACE INTO feed_item (feed, user, kind, key) VALUES (?, ?, ?, ?)", id,
      user, static_cast<int>(item.kind), Blob{item.key});
}

void RecentFeed::remove(uint64_t user, int64_t id) {
  run(database_, "DELETE FROM feed WHERE user = ? AND id = ?", user, id);
  noteChange(user);
}

void RecentFeed::removeItem(uint64_t user, int64_t id, const std::string& key) {
  run(database_, "DELETE FROM feed_item WHERE user = ? AND feed = ? AND key = ?", user, id,
      Blob{key});
  noteChange(user);
}

int64_t RecentFeed::lastChange(uint64_t user) const {
  // Twice, since earlier versions have added another number of about this size.
  return 2 * tree_.lastChange(user) +
         number(database_, "SELECT change FROM feed_clock WHERE user = ?", user);
}

bool RecentFeed::hasNewsSince(uint64_t user, int64_t change) const {
  return number(database_, "SELECT 1 FROM feed WHERE user = ? AND change > ?", user, change) != 0;
}

std::vector<RecentFeed::Record> RecentFeed::records(uint64_t user, ListVersion& version,
                                                    size_t pageSize) const {
  SQLite::Statement& ids =
      query(database_,
            "SELECT id FROM feed f WHERE user = ? AND id < ? AND "
            "EXISTS (SELECT 1 FROM feed_item WHERE feed = f.id AND shown) ORDER BY id DESC LIMIT ?",
            user, version.place, pageSize + 1);
  std::vector<Record> page;
  for (const int64_t id : version.advance(ids, pageSize)) {
    eachRow(query(database_, "SELECT activity, created, modified FROM feed WHERE id = ?", id),
            [&](Row row) {
              page.push_back({id, static_cast<Activity>(row.number()), row.number(), row.number()});
            });
  }
  return page;
}

std::vector<RecentFeed::Item> RecentFeed::items(uint64_t user, int64_t id, ListVersion& version,
                                                size_t pageSize) const {
  SQLite::Statement& ids =
      query(database_,
            "SELECT id FROM feed_item WHERE feed = ? AND shown AND user = ? AND id < ? "
            "ORDER BY id DESC LIMIT ?",
            id, user, version.place, pageSize + 1);
  std::vector<Item> page;
  for (const int64_t item : version.advance(ids, pageSize)) {
    eachRow(query(database_, "SELECT kind, key FROM feed_item WHERE id = ?", item), [&](Row row) {
      page.push_back({static_cast<Kind>(row.number()), row.text()});
    });
  }
  return page;
}

std::map<RecentFeed::Kind, uint32_t> RecentFeed::counts(int64_t id) const {
  std::map<Kind, uint32_t> counts;
  eachRow(query(database_,
                "SELECT kind, count(*) FROM feed_item WHERE feed = ? AND shown GROUP BY kind", id),
          [&](Row row) {
            const auto kind = static_cast<Kind>(row.number());
            counts[kind] = static_cast<uint32_t>(row.number());
          });
  return counts;
}

void RecentFeed::noteChange(uint64_t user) {
  run(database_,
      "INSERT INTO feed_clock VALUES (?, 1) ON CONFLICT DO UPDATE SET change = change + 1", user);
}

}  // namespace service
