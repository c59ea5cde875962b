#include "service/account/StoredContents.h"

#include <algorithm>
#include <limits>

#include "base/Digest.h"
#include "base/Log.h"
#include "base/Text.h"
#include "service/account/Albums.h"
#include "service/account/Refusal.h"
#include "service/account/Sql.h"

namespace service {
namespace {

constexpr const char* kContentTables = R"(
  CREATE INDEX IF NOT EXISTS entry_sha ON entry (sha, user);
  CREATE TABLE IF NOT EXISTS small_content (sha BLOB PRIMARY KEY, bytes BLOB NOT NULL);
  CREATE TABLE IF NOT EXISTS content_facts (
    sha BLOB PRIMARY KEY, media BLOB NOT NULL, shot BLOB NOT NULL) WITHOUT ROWID;
  -- Contents of erased files, until it is known whether somebody else still has them.
  CREATE TABLE IF NOT EXISTS released (sha BLOB PRIMARY KEY) WITHOUT ROWID;
  CREATE TRIGGER IF NOT EXISTS entry_erased AFTER DELETE ON entry WHEN OLD.size > 0
    BEGIN INSERT OR IGNORE INTO released VALUES (OLD.sha); END;
  CREATE TABLE IF NOT EXISTS lost (sha BLOB PRIMARY KEY) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS unread (sha BLOB PRIMARY KEY) WITHOUT ROWID;
)";

/// An archive that is being unpacked has put contents into the store that no file names yet.
constexpr const char* kCanFree =
    "SELECT EXISTS (SELECT 1 FROM released) AND NOT EXISTS (SELECT 1 FROM unpacking WHERE state = "
    "0)";
/// The next released contents, and whether they are still needed.
constexpr const char* kNextReleased = R"(
  SELECT sha, EXISTS (SELECT 1 FROM entry WHERE sha = r.sha)
    OR EXISTS (SELECT 1 FROM outside WHERE sha = r.sha)
    OR EXISTS (SELECT 1 FROM note_picture WHERE sha = r.sha)
    OR EXISTS (SELECT 1 FROM upload WHERE sha = r.sha AND done = 0)
  FROM released r LIMIT ?
)";
/// While so many contents are freed, everybody waits.
constexpr size_t kFreedAtOnce = 25;
constexpr size_t kLookedForAtOnce = 500;

}  // namespace

StoredContents::StoredContents(base::Database& database, Tree& tree)
    : database_(database), tree_(tree) {
  database_.execute(kContentTables);
}

bool StoredContents::has(const Entry& file) {
  if (isLost(file.sha)) return false;
  if (isStored(file)) return true;
  noteLost(file.sha);
  return false;
}

bool StoredContents::isStored(const Entry& file) const {
  return !store_.has || store_.has(file.sha, file.size) ||
         number(database_, "SELECT count(*) FROM small_content WHERE sha = ?", Blob{file.sha}) > 0;
}

std::optional<std::string> StoredContents::small(const std::string& sha) const {
  std::optional<std::string> bytes;
  eachRow(query(database_, "SELECT bytes FROM small_content WHERE sha = ?", Blob{sha}),
          [&](Row row) { bytes = row.text(); });
  return bytes;
}

bool StoredContents::takesLongToRead(const Entry& file) const {
  return store_.takesLong && store_.takesLong(file.sha, file.size);
}

int64_t StoredContents::room() const {
  return store_.room ? store_.room() : std::numeric_limits<int64_t>::max();
}

void StoredContents::expectRoom(int64_t size) const {
  if (size <= room()) return;
  // What is small goes into the database, where erased rows leave room that the disk has not.
  const int64_t erased =
      number(database_, "PRAGMA freelist_count") * number(database_, "PRAGMA page_size");
  if (size > std::min(erased, Cloud::kLargestSmallContent)) throw Refusal{Code::noSpace};
}

void StoredContents::add(const std::string& sha, std::string_view small) {
  if (!small.empty()) {
    run(database_, "INSERT OR REPLACE INTO small_content VALUES (?, ?)", Blob{sha}, Blob{small});
  }
  noteFound(sha);
}

void StoredContents::keep(const std::string& sha, const std::optional<ContentFacts>& facts) {
  if (!facts) {
    run(database_, "INSERT OR IGNORE INTO unread VALUES (?)", Blob{sha});
    return;
  }
  run(database_, "DELETE FROM unread WHERE sha = ?", Blob{sha});
  if (facts->media.empty() && facts->shot.empty()) return;
  run(database_, "INSERT OR REPLACE INTO content_facts VALUES (?, ?, ?)", Blob{sha},
      Blob{facts->media}, Blob{facts->shot});
}

ContentFacts StoredContents::facts(const std::string& sha) const {
  ContentFacts facts;
  eachRow(query(database_, "SELECT media, shot FROM content_facts WHERE sha = ?", Blob{sha}),
          [&](Row row) {
            facts.media = row.text();
            facts.shot = row.text();
          });
  return facts;
}

void StoredContents::noteUnread() {
  run(database_,
      "INSERT OR IGNORE INTO unread SELECT sha FROM entry WHERE size > 0 AND (kind = ? OR "
      "kind IN (?, ?) AND sha NOT IN (SELECT sha FROM content_facts))",
      static_cast<int>(FileKind::audio), static_cast<int>(FileKind::picture),
      static_cast<int>(FileKind::film));
}

std::string StoredContents::nextUnread(const std::string& sha) const {
  std::string next;
  eachRow(query(database_, "SELECT sha FROM unread WHERE sha > ? ORDER BY sha LIMIT 1", Blob{sha}),
          [&](Row row) { next = row.text(); });
  return next;
}

// Freeing.

void StoredContents::release(const std::string& sha) {
  // No client could bring the empty one again.
  if (sha == base::sha1("")) return;
  run(database_, "INSERT OR IGNORE INTO released VALUES (?)", Blob{sha});
}

bool StoredContents::freeReleased() {
  try {
    if (!store_.remove || number(database_, kCanFree) == 0) return false;
    std::vector<std::string> looked;
    database_.transaction([&] {
      eachRow(query(database_, kNextReleased, kFreedAtOnce), [&](Row row) {
        const std::string& sha = looked.emplace_back(row.text());
        if (row.number() != 0) return;
        for (const std::string table : {"small_content", "content_facts", "lost", "unread"}) {
          run(database_, "DELETE FROM " + table + " WHERE sha = ?", Blob{sha});
        }
        store_.remove(sha);
      });
      for (const std::string& sha : looked) {
        run(database_, "DELETE FROM released WHERE sha = ?", Blob{sha});
      }
    });
    return looked.size() == kFreedAtOnce;
  } catch (const std::exception& error) {
    base::logError("cloud", std::string("contents cannot be freed just now: ") + error.what());
    return false;
  }
}

// What the disk has lost.

void StoredContents::noteLost(const std::string& sha) {
  if (run(database_, "INSERT OR IGNORE INTO lost VALUES (?)", Blob{sha}) == 0) return;
  base::logError("cloud", "a content is lost or damaged: " + base::toHex(sha));
  // Phones load all lists anew, and backups send again what is not in them, even if it was deleted
  // for good. So only for what leaves a list: the user's own photos and films, see isListed().
  for (const int64_t user : numbers(query(
           database_, "SELECT DISTINCT user FROM entry WHERE sha = ? AND kind IN (?, ?)", Blob{sha},
           static_cast<int>(FileKind::picture), static_cast<int>(FileKind::film)))) {
    if (!Albums::isAlbum(static_cast<uint64_t>(user))) {
      tree_.forgetChanges(static_cast<uint64_t>(user));
    }
  }
}

bool StoredContents::isLost(const std::string& sha) const {
  return number(database_, "SELECT count(*) FROM lost WHERE sha = ?", Blob{sha}) > 0;
}

void StoredContents::noteFound(const std::string& sha) {
  if (run(database_, "DELETE FROM lost WHERE sha = ?", Blob{sha}) == 0) return;
  // Clients have left these files out and hear of them as of new ones.
  for (const Entry& file : tree_.filesWith(sha)) tree_.setMedia(file, file.media);
}

std::vector<Entry> StoredContents::between(const std::string& from, const std::string& to) const {
  std::vector<Entry> contents;
  eachRow(query(database_,
                "SELECT DISTINCT sha, size FROM entry WHERE sha >= ? AND sha < ? AND size > 0",
                Blob{from}, Blob{to}),
          [&](Row row) {
            Entry& content = contents.emplace_back();
            content.sha = row.text();
            content.size = row.number();
          });
  return contents;
}

std::vector<StoredContents::Noted> StoredContents::notedBehind(int64_t id) const {
  std::vector<Noted> files;
  eachRow(query(database_,
                "SELECT id, sha, size, sha IN (SELECT sha FROM lost) FROM entry "
                "WHERE id > ? AND size > 0 ORDER BY id LIMIT ?",
                id, kLookedForAtOnce),
          [&](Row row) {
            auto& [file, isLost] = files.emplace_back();
            file.id = row.number();
            file.sha = row.text();
            file.size = row.number();
            isLost = row.number() != 0;
          });
  return files;
}

}  // namespace service
