#include "service/account/Tree.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <utility>
#include <variant>

#include "base/Clock.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "service/account/Items.h"
#include "service/account/KeptDatabase.h"
#include "service/account/ListVersion.h"
#include "service/account/Sql.h"

namespace service {
namespace {
constexpr size_t kLongestExtension = 200;
/// At once: others wait for some seconds meanwhile.
constexpr int64_t kMostCopied = 250'000;
/// Whoever has more copies nothing.
constexpr int64_t kMostEntries = 1'000'000;
/// Of the keys of files that come together. What follows is random enough to be found nowhere else.
constexpr size_t kAlike = 13;

constexpr const char* kTreeTables = R"(
  CREATE TABLE IF NOT EXISTS tree (
    user INTEGER PRIMARY KEY, root INTEGER NOT NULL, change INTEGER NOT NULL,
    used INTEGER NOT NULL);
  CREATE TABLE IF NOT EXISTS entry (
    id INTEGER PRIMARY KEY AUTOINCREMENT, user INTEGER NOT NULL, folder INTEGER NOT NULL,
    key BLOB NOT NULL, parent INTEGER NOT NULL, name TEXT NOT NULL, size INTEGER NOT NULL,
    sha BLOB NOT NULL, md5 BLOB NOT NULL, created INTEGER NOT NULL, modified INTEGER NOT NULL,
    kind INTEGER NOT NULL, starred INTEGER NOT NULL, media BLOB NOT NULL, change INTEGER NOT NULL,
    bin INTEGER NOT NULL, binned INTEGER NOT NULL,
    listed INTEGER NOT NULL,  -- the last change in the list of a folder
    kept_until INTEGER NOT NULL DEFAULT 0);  -- in the bin
  CREATE UNIQUE INDEX IF NOT EXISTS entry_key ON entry (key);
  CREATE UNIQUE INDEX IF NOT EXISTS entry_name ON entry (parent, name) WHERE bin = 0;
  CREATE INDEX IF NOT EXISTS entry_change ON entry (parent, change) WHERE bin = 0;
  CREATE INDEX IF NOT EXISTS entry_kind ON entry (user, kind, change) WHERE bin = 0;
  CREATE INDEX IF NOT EXISTS entry_listed ON entry (user, listed) WHERE bin = 0 AND listed > 0;
  CREATE INDEX IF NOT EXISTS entry_starred ON entry (user, starred) WHERE bin = 0 AND starred > 0;
  CREATE INDEX IF NOT EXISTS entry_in_bin ON entry (bin, folder) WHERE bin > 0;
  DROP INDEX IF EXISTS entry_bin;
  CREATE INDEX IF NOT EXISTS entry_kind_binned ON entry (user, kind, change) WHERE bin > 0;
  CREATE INDEX IF NOT EXISTS entry_created ON entry (user, created, size);
  CREATE INDEX IF NOT EXISTS entry_binned ON entry (user, binned) WHERE bin = id;
  CREATE INDEX IF NOT EXISTS entry_kept ON entry (user, kept_until) WHERE bin = id;
  -- Of files that were made smaller on the way: the digests of what they were made from.
  CREATE TABLE IF NOT EXISTS original (
    entry INTEGER PRIMARY KEY, user INTEGER NOT NULL, sha BLOB NOT NULL);
  CREATE INDEX IF NOT EXISTS original_sha ON original (user, sha);
  CREATE TRIGGER IF NOT EXISTS original_erased AFTER DELETE ON entry
    BEGIN DELETE FROM original WHERE entry = OLD.id; END;
  -- Pictures that are in another group than the default one.
  CREATE TABLE IF NOT EXISTS grouped (
    entry INTEGER PRIMARY KEY, user INTEGER NOT NULL, pic_group INTEGER NOT NULL);
  CREATE INDEX IF NOT EXISTS grouped_in ON grouped (user, pic_group);
  CREATE TRIGGER IF NOT EXISTS grouped_erased AFTER DELETE ON entry
    BEGIN DELETE FROM grouped WHERE entry = OLD.id; END;
  -- What left a list: that of a folder under its id, that of a category under its negative number.
  CREATE TABLE IF NOT EXISTS gone (
    user INTEGER NOT NULL, list INTEGER NOT NULL, key BLOB NOT NULL, folder INTEGER NOT NULL,
    change INTEGER NOT NULL, PRIMARY KEY (user, list, key)) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS gone_change ON gone (user, list, change);
  -- The numbers between these two were given to no change.
  CREATE TABLE IF NOT EXISTS skipped (
    user INTEGER NOT NULL, last INTEGER NOT NULL, next INTEGER NOT NULL,
    PRIMARY KEY (user, last)) WITHOUT ROWID;
)";

Entry readEntry(SQLite::Statement& row) {
  int column = 0;
  const auto number = [&] { return row.getColumn(column++).getInt64(); };
  const auto text = [&] { return row.getColumn(column++).getString(); };
  Entry entry;
  entry.id = number();
  entry.user = static_cast<uint64_t>(number());
  entry.isFolder = number() != 0;
  entry.key = text();
  entry.parent = number();
  entry.name = text();
  entry.size = number();
  entry.sha = text();
  entry.md5 = text();
  entry.created = number();
  entry.modified = number();
  entry.kind = static_cast<FileKind>(number());
  entry.starred = number();
  entry.media = text();
  entry.change = number();
  entry.bin = number();
  entry.binned = number();
  entry.keptUntil = number();
  entry.parentKey = text();
  entry.parentName = text();
  return entry;
}

/// All entries for which the condition holds; the values stand in it as ?1, ?2 and so on.
template <class... Values>
std::vector<Entry> select(base::Database& database, const std::string& condition,
                          const Values&... values) {
  static const std::string columns =
      "SELECT e.id, e.user, e.folder, e.key, e.parent, e.name, e.size, e.sha, e.md5, e.created, "
      "e.modified, e.kind, e.starred, e.media, e.change, e.bin, e.binned, e.kept_until, "
      "p.key, "
      "CASE WHEN p.parent = 0 THEN '' ELSE p.name END "
      "FROM entry e LEFT JOIN entry p ON p.id = e.parent WHERE ";
  std::vector<Entry> entries;
  SQLite::Statement& rows = query(database, columns + condition, values...);
  while (rows.executeStep()) entries.push_back(readEntry(rows));
  rows.reset();
  return entries;
}

template <class... Values>
std::optional<Entry> selectOne(base::Database& database, const std::string& condition,
                               const Values&... values) {
  std::vector<Entry> found = select(database, condition, values...);
  if (found.empty()) return std::nullopt;
  return std::move(found.front());
}

std::string newKey(bool folder) {
  return folder ? base::random().bytes(16) : base::random().uuid();
}

int64_t categoryList(FileKind kind) {
  return -static_cast<int64_t>(kind);
}

}  // namespace

void checkName(const std::string& name) {
  const bool fits = !name.empty() && name.size() <= kLongestName && name != "." && name != ".." &&
                    base::isUtf8(name) &&
                    name.find_first_of(std::string_view("/\0", 2)) == std::string::npos;
  if (!fits) throw Refusal{Code::badName};
}

std::string numberedName(const std::string& name, int number) {
  if (number == 0) return name;
  const std::string mark = "(" + std::to_string(number) + ")";
  const size_t dot = name.rfind('.');
  const bool hasExtension =
      dot != std::string::npos && dot > 0 && name.size() - dot <= kLongestExtension;
  const std::string end = mark + (hasExtension ? name.substr(dot) : "");
  size_t stem = std::min(hasExtension ? dot : name.size(), kLongestName - end.size());
  while (stem > 0 && (name[stem] & 0xC0) == 0x80) --stem;  // not inside a UTF-8 character
  return name.substr(0, stem) + end;
}

Tree::Tree(base::Database& database) : database_(database) {
  database_.transaction([this] {
    if (!addColumn(database_, "entry", "kept_until", "INTEGER NOT NULL DEFAULT 0")) return;
    run(database_, "UPDATE entry SET kept_until = binned + ? WHERE bin = id", kKeptInBinMs);
  });
  database_.execute(kTreeTables);
}

void Tree::skipChanges() {
  const int64_t now = base::clock().wallMs() * 1000;
  // The clock may have been set back. Earlier versions have counted the changes of notes by
  // themselves, ahead of these by one for each.
  constexpr uint64_t kLeast = 1'000'000;
  const auto more = static_cast<int64_t>(kLeast + base::random().below(kLeast));
  run(database_, "INSERT INTO skipped SELECT user, change, max(change, ?) + ? FROM tree", now,
      more);
  run(database_, "UPDATE tree SET change = max(change, ?) + ?", now, more);
}

bool Tree::hasUser(uint64_t user) const {
  return number(database_, "SELECT count(*) FROM tree WHERE user = ?", user) > 0;
}

bool Tree::addUser(uint64_t user) {
  if (hasUser(user)) return false;
  // Phones may know changes of an account that had this number before.
  const int64_t change = base::clock().wallMs() * 1000;
  run(database_, "INSERT INTO skipped VALUES (?, 0, ?)", user, change);
  run(database_, "INSERT INTO tree VALUES (?, 0, ?, 0)", user, change);
  // Nobody sees the name of a root; it only has to be its own.
  const Entry root = insert({.user = user, .isFolder = true, .name = std::to_string(user)});
  run(database_, "UPDATE tree SET root = ? WHERE user = ?", root.id, user);
  return true;
}

void Tree::removeUser(uint64_t user) {
  for (const std::string table : {"entry", "gone", "skipped", "tree"}) {
    run(database_, "DELETE FROM " + table + " WHERE user = ?", user);
  }
}

Entry Tree::root(uint64_t user) const {
  const auto root = selectOne(database_, "e.id = (SELECT root FROM tree WHERE user = ?)", user);
  if (!root) throw Refusal{Code::badRequest};
  return *root;
}

int64_t Tree::usedSpace(uint64_t user) const {
  return number(database_, "SELECT used FROM tree WHERE user = ?", user);
}

int64_t Tree::addedSince(uint64_t user, int64_t time) const {
  return number(database_, "SELECT ifnull(sum(size), 0) FROM entry WHERE user = ? AND created >= ?",
                user, time);
}

std::optional<Entry> Tree::find(uint64_t user, std::string_view key) const {
  return selectOne(database_, "e.key = ? AND e.user = ?", Blob{key}, user);
}

std::optional<Entry> Tree::findById(uint64_t user, int64_t id) const {
  return selectOne(database_, "e.id = ? AND e.user = ?", id, user);
}

std::optional<Entry> Tree::findMedia(uint64_t user, std::string_view sha, uint64_t size) const {
  return selectOne(
      database_, "e.sha = ? AND e.user = ? AND e.size = ? AND e.bin = 0 AND e.kind IN (?, ?)",
      Blob{sha}, user, size, static_cast<int>(FileKind::picture), static_cast<int>(FileKind::film));
}

std::optional<Entry> Tree::findCompressed(uint64_t user, std::string_view originalSha) const {
  return selectOne(database_,
                   "e.id IN (SELECT entry FROM original WHERE user = ? AND sha = ?) AND e.bin = 0 "
                   "AND e.kind = ?",
                   user, Blob{originalSha}, static_cast<int>(FileKind::film));
}

std::vector<Entry> Tree::filesWith(std::string_view sha) const {
  return select(database_, "e.sha = ? AND e.bin = 0 AND e.folder = 0", Blob{sha});
}

uint64_t Tree::ownerOf(std::string_view key) const {
  return static_cast<uint64_t>(
      number(database_, "SELECT user FROM entry WHERE key = ?", Blob{key}));
}

Entry Tree::folder(uint64_t user, std::string_view key) const {
  const auto found = find(user, key);
  if (!found || !found->isFolder || found->bin) throw Refusal{Code::noFolder};
  return *found;
}

Entry Tree::file(uint64_t user, std::string_view id) const {
  const auto found = find(user, id);
  if (!found || found->isFolder || found->bin) throw Refusal{Code::noFile};
  return *found;
}

std::optional<Entry> Tree::child(const Entry& folder, const std::string& name) const {
  return selectOne(database_, "e.parent = ? AND e.name = ? AND e.bin = 0", folder.id, name);
}

std::vector<Entry> Tree::children(const Entry& folder) const {
  return select(database_, "e.parent = ? AND e.bin = 0 ORDER BY e.change", folder.id);
}

std::vector<Entry> Tree::childrenByName(const Entry& folder, int start, int count) const {
  return select(database_,
                "e.parent = ? AND e.bin = 0 ORDER BY e.folder DESC, e.name LIMIT ? OFFSET ?",
                folder.id, count, start);
}

std::vector<int64_t> Tree::childIds(int64_t folder) const {
  return numbers(query(
      database_, "SELECT id FROM entry WHERE parent = ? AND bin = 0 ORDER BY change", folder));
}

int64_t Tree::sizeWithAll(const Entry& entry) const {
  return number(database_,
                "WITH RECURSIVE below(id, size) AS (SELECT ?1, ?2 UNION ALL SELECT e.id, e.size "
                "FROM below JOIN entry e ON e.parent = below.id AND e.bin = 0) "
                "SELECT sum(size) FROM below",
                entry.id, entry.size);
}

void Tree::eachFile(uint64_t user, FileKind kind,
                    const std::function<void(const FileFacts&)>& use) const {
  eachRow(query(database_,
                "SELECT id, key, name, media FROM entry WHERE user = ? AND kind = ? AND bin = 0 "
                "ORDER BY change DESC",
                user, static_cast<int>(kind)),
          [&](Row row) {
            use({row.number(), row.text(), row.text(), row.text()});
          });
}

// Lists that clients keep.

Page Tree::listFolder(const Entry& folder, bool first, std::string_view version, int limit) const {
  const List list{folder.user, "e.parent = ?2", folder.id, folder.id};
  return page({list}, first, version, limit);
}

Page Tree::listFiles(uint64_t user, const std::vector<FileKind>& kinds, bool first,
                     std::string_view version, int limit) const {
  std::vector<List> lists;
  for (const FileKind kind : kinds) {
    lists.push_back(
        {user, "e.user = ?1 AND e.kind = ?2", static_cast<int64_t>(kind), categoryList(kind)});
  }
  return page(lists, first, version, limit);
}

Page Tree::page(const std::vector<List>& lists, bool first, std::string_view version,
                int limit) const {
  const uint64_t user = lists.front().user;
  const ListVersion from =
      ListVersion::parse(version).value_or(ListVersion{.change = lastChange(user)});
  if (!knowsChange(user, from.change)) throw Refusal{Code::versionLost};
  const auto most = static_cast<size_t>(std::clamp(limit, 1, 1000));
  return first ? olderEntries(lists, from.change, from.place, most)
               : changes(lists, from.change, from.place, most);
}

Page Tree::olderEntries(const std::vector<List>& lists, int64_t change, int64_t place,
                        size_t limit) const {
  Page page;
  for (const List& list : lists) {
    std::vector<Entry> found =
        select(database_,
               list.condition +
                   std::string(" AND e.bin = 0 AND e.change < ?3 ORDER BY e.change DESC LIMIT ?4"),
               list.user, list.value, place, limit + 1);
    if (page.entries.empty()) page.entries.swap(found);
    const auto before = std::ssize(page.entries);
    std::ranges::move(found, std::back_inserter(page.entries));
    std::ranges::inplace_merge(page.entries, page.entries.begin() + before, std::greater(),
                               &Entry::change);
  }
  if (page.entries.size() > limit) {
    page.entries.resize(limit);
    page.version = ListVersion{change, page.entries.back().change}.text();
    return page;
  }
  // What has changed since the first page has moved up past the pages that came later.
  Page news = changes(lists, change, 0, limit);
  std::ranges::move(news.entries, std::back_inserter(page.entries));
  news.entries = std::move(page.entries);
  return news;
}

struct Tree::Change {
  int64_t number;
  std::variant<Entry, Page::Gone> what;
};

/// The first ones after that change: what is new in the list, and then what has left it and not
/// come back.
std::vector<Tree::Change> Tree::changesOf(const List& list, int64_t since, size_t most) const {
  std::vector<Change> found;
  const std::string isNew =
      list.condition + std::string(" AND e.bin = 0 AND e.change > ?3 ORDER BY e.change LIMIT ?4");
  for (Entry& entry : select(database_, isNew, list.user, list.value, since, most)) {
    found.push_back({entry.change, std::move(entry)});
  }
  const std::string isGone =
      "SELECT change, folder, key FROM gone WHERE user = ?1 AND list = ?5 AND change > ?3 AND "
      "NOT EXISTS (SELECT 1 FROM entry e WHERE e.key = gone.key AND e.bin = 0 AND " +
      std::string(list.condition) + ") ORDER BY change LIMIT ?4";
  eachRow(query(database_, isGone, list.user, list.value, since, most, list.removals),
          [&](Row row) {
            const int64_t number = row.number();
            const bool isFolder = row.number() != 0;
            found.push_back({number, Page::Gone{isFolder, row.text()}});
          });
  return found;
}

Page Tree::changes(const std::vector<List>& lists, int64_t change, int64_t place,
                   size_t limit) const {
  std::vector<Change> found;
  for (const List& list : lists) {
    std::ranges::move(changesOf(list, change, limit + 1), std::back_inserter(found));
  }
  std::ranges::sort(found, {}, &Change::number);
  Page page;
  page.finished = found.size() <= limit;
  if (!page.finished) found.resize(limit);
  const int64_t reached = page.finished ? lastChange(lists.front().user) : found.back().number;
  for (Change& each : found) {
    if (Entry* const entry = std::get_if<Entry>(&each.what)) {
      page.entries.push_back(std::move(*entry));
    } else if (auto& gone = std::get<Page::Gone>(each.what); !isIn(lists, gone.key)) {
      page.gone.push_back(std::move(gone));
    }
  }
  page.version = ListVersion{reached, place}.text();
  return page;
}

/// Whoever has only gone from one of several lists to another is still there.
bool Tree::isIn(const std::vector<List>& lists, const std::string& key) const {
  if (lists.size() < 2) return false;
  const auto entry = find(lists.front().user, key);
  return entry && !entry->bin && std::ranges::any_of(lists, [&](const List& list) {
           return list.removals == categoryList(entry->kind);
         });
}

std::vector<Entry> Tree::filesSince(uint64_t user, FileKind kind, int64_t change, int limit) const {
  return select(database_,
                "e.user = ? AND e.kind = ? AND e.bin = 0 AND e.change > ? "
                "ORDER BY e.change LIMIT ?",
                user, static_cast<int>(kind), change, limit);
}

std::vector<Entry> Tree::binnedSince(uint64_t user, FileKind kind, int64_t change,
                                     int limit) const {
  return select(database_,
                "e.user = ? AND e.kind = ? AND e.bin > 0 AND e.change > ? "
                "ORDER BY e.change LIMIT ?",
                user, static_cast<int>(kind), change, limit);
}

std::vector<Entry> Tree::starredFiles(uint64_t user, int64_t starred, int64_t id, int limit) const {
  return select(database_,
                "e.user = ? AND e.bin = 0 AND e.starred > 0 AND (e.starred, e.id) < (?, ?) "
                "ORDER BY e.starred DESC, e.id DESC LIMIT ?",
                user, starred, id, limit);
}

std::vector<std::string> Tree::foldersSince(uint64_t user, int64_t change) const {
  std::vector<std::string> keys;
  SQLite::Statement& rows = query(database_,
                                  "SELECT key FROM entry WHERE user = ? AND bin = 0 AND "
                                  "listed > 0 AND listed > ?",
                                  user, change);
  while (rows.executeStep()) keys.push_back(rows.getColumn(0).getString());
  rows.reset();
  return keys;
}

int64_t Tree::lastChange(uint64_t user) const {
  return number(database_, "SELECT change FROM tree WHERE user = ?", user);
}

bool Tree::knowsChange(uint64_t user, int64_t change) const {
  const int64_t next = number(
      database_, "SELECT next FROM skipped WHERE user = ? AND last < ? ORDER BY last DESC LIMIT 1",
      user, change);
  return next <= change && change <= lastChange(user);
}

void Tree::forgetChanges(uint64_t user) {
  run(database_, "DELETE FROM skipped WHERE user = ?", user);
  run(database_, "INSERT INTO skipped VALUES (?, 0, ?)", user, nextChange(user));
}

// Working.

/// Inserts a folder, or files that all lie in one.
void Tree::insert(std::vector<Entry>& entries) {
  if (entries.empty()) return;
  const uint64_t user = entries.front().user;
  const int64_t now = base::clock().wallMs();
  int64_t change = lastChange(user);
  int64_t size = 0;
  for (Entry& entry : entries) {
    if (entry.key.empty()) {
      entry.key = newKey(entry.isFolder);
      // Keys that begin alike lie together in the index: most of it is neither read nor written.
      if (!entry.isFolder) entry.key.replace(0, kAlike, entries.front().key, 0, kAlike);
    }
    if (!entry.created) entry.created = now;
    if (!entry.modified) entry.modified = entry.created;
    entry.change = ++change;
    if (entry.media.size() > kLongestDetails) entry.media.clear();
    run(database_,
        "INSERT INTO entry (user, folder, key, parent, name, size, sha, md5, created, modified, "
        "kind, starred, media, change, bin, binned, listed) "
        "VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, 0, 0, 0)",
        user, entry.isFolder, Blob{entry.key}, entry.parent, entry.name, entry.size,
        Blob{entry.sha}, Blob{entry.md5}, entry.created, entry.modified,
        static_cast<int>(entry.kind), entry.starred, Blob{entry.media}, entry.change);
    entry.id = database_.handle().getLastInsertRowid();
    noteDetails(entry.id, user, entry.media);
    size += entry.size;
  }
  run(database_, "UPDATE tree SET change = ?, used = used + ? WHERE user = ?", change, size, user);
  touch(entries.front().parent, change);
}

Entry Tree::insert(Entry entry) {
  std::vector<Entry> one{std::move(entry)};
  insert(one);
  return std::move(one.front());
}

Entry Tree::makeFolder(const Entry& parent, const std::string& name) {
  checkName(name);
  if (child(parent, name)) throw Refusal{Code::nameTaken};
  return insert({.user = parent.user, .isFolder = true, .parent = parent.id, .name = name});
}

void Tree::addFiles(const Entry& parent, std::vector<Entry>& files) {
  for (Entry& file : files) {
    checkName(file.name);
    file.user = parent.user;
    file.isFolder = false;
    file.parent = parent.id;
    file.kind = fileKind(file.name);
  }
  insert(files);
}

Entry Tree::addFile(const Entry& parent, Entry file) {
  std::vector<Entry> one{std::move(file)};
  addFiles(parent, one);
  return std::move(one.front());
}

void Tree::rename(const Entry& entry, const std::string& name) {
  checkName(name);
  if (name == entry.name) return;
  if (entry.parent == 0) throw Refusal{Code::badRequest};
  if (number(database_, "SELECT count(*) FROM entry WHERE parent = ? AND name = ? AND bin = 0",
             entry.parent, name) > 0) {
    throw Refusal{Code::nameTaken};
  }
  if (!entry.isFolder) setKind(entry, fileKind(name));
  const int64_t change = nextChange(entry.user);
  run(database_, "UPDATE entry SET name = ?, modified = ?, change = ? WHERE id = ?", name,
      base::clock().wallMs(), change, entry.id);
  touch(entry.parent, change);
  if (entry.isFolder) listFilesAnew(entry);
}

/// Everywhere else the files of a folder are listed with its name.
void Tree::listFilesAnew(const Entry& folder) {
  const int64_t change = lastChange(folder.user);
  const int files = run(database_,
                        "UPDATE entry SET change = ?2 + place FROM "
                        "(SELECT id AS one, row_number() OVER (ORDER BY change) AS place "
                        "FROM entry WHERE parent = ?1 AND folder = 0 AND bin = 0) WHERE id = one",
                        folder.id, change);
  setLastChange(folder.user, change + files);
}

void Tree::setKind(const Entry& entry, FileKind kind) {
  if (kind == entry.kind) return;
  noteGone(entry, categoryList(entry.kind), nextChange(entry.user));
  run(database_, "UPDATE entry SET kind = ?, change = ? WHERE id = ?", static_cast<int>(kind),
      nextChange(entry.user), entry.id);
}

void Tree::renewKinds() {
  std::vector<int64_t> outdated;
  eachRow(query(database_, "SELECT id, kind, name FROM entry WHERE folder = 0"), [&](Row row) {
    const int64_t id = row.number();
    const auto kind = static_cast<FileKind>(row.number());
    if (kind != fileKind(row.text())) outdated.push_back(id);
  });
  for (const int64_t id : outdated) {
    const Entry file = *selectOne(database_, "e.id = ?", id);
    setKind(file, fileKind(file.name));
  }
}

/// Notes the details by which files are looked up.
void Tree::noteDetails(int64_t id, uint64_t user, const std::string& media) {
  zelvar::FileExtInfo details;
  details.ParseFromString(media);
  if (details.has_orig_sha()) {
    run(database_, "INSERT OR REPLACE INTO original VALUES (?, ?, ?)", id, user,
        Blob{details.orig_sha()});
  }
  if (groupOf(details) != kDefaultGroup) {
    run(database_, "INSERT OR REPLACE INTO grouped VALUES (?, ?, ?)", id, user, groupOf(details));
  } else {
    run(database_, "DELETE FROM grouped WHERE entry = ?", id);
  }
}

void Tree::noteAllDetails() {
  eachRow(query(database_, "SELECT id, user, media FROM entry WHERE kind IN (?, ?)",
                static_cast<int>(FileKind::picture), static_cast<int>(FileKind::film)),
          [&](Row row) {
            const int64_t id = row.number();
            const uint64_t user = row.user();
            noteDetails(id, user, row.text());
          });
}

void Tree::move(const Entry& entry, const Entry& to, const std::string& name) {
  if (entry.parent == to.id) return;
  if (entry.parent == 0) throw Refusal{Code::badRequest};
  if (isInside(to, entry.id)) throw Refusal{Code::intoItself};
  checkName(name);
  if (child(to, name)) throw Refusal{Code::nameTaken};
  const int64_t change = nextChange(entry.user);
  noteGone(entry, entry.parent, change);
  run(database_, "UPDATE entry SET parent = ?, name = ?, change = ? WHERE id = ?", to.id, name,
      change, entry.id);
  touch(entry.parent, change);
  touch(to.id, change);
  if (entry.isFolder && name != entry.name) listFilesAnew(entry);
}

void Tree::star(const Entry& file, bool on) {
  if (on == (file.starred > 0)) return;
  const int64_t change = nextChange(file.user);
  run(database_, "UPDATE entry SET starred = ?, change = ? WHERE id = ?",
      on ? base::clock().wallMs() : 0, change, file.id);
  touch(file.parent, change);
}

void Tree::setMedia(const Entry& file, const std::string& media) {
  if (media.size() > kLongestDetails) return;
  const int64_t change = nextChange(file.user);
  run(database_, "UPDATE entry SET media = ?, change = ? WHERE id = ?", Blob{media}, change,
      file.id);
  noteDetails(file.id, file.user, media);
  touch(file.parent, change);
}

void Tree::setContent(const Entry& file, const std::string& sha, int64_t size) {
  const int64_t change = nextChange(file.user);
  run(database_,
      "UPDATE entry SET sha = ?, md5 = x'', size = ?, modified = ?, change = ? WHERE id = ?",
      Blob{sha}, size, base::clock().wallMs(), change, file.id);
  run(database_, "UPDATE tree SET used = used + ? WHERE user = ?", size - file.size, file.user);
  touch(file.parent, change);
}

std::optional<Entry> Tree::same(uint64_t sender, const Entry& folder, const Entry& entry) const {
  for (int count = 0;; ++count) {
    std::optional<Entry> found = child(folder, numberedName(entry.name, count));
    if (!found || haveSameContent(entry, *found, sender)) return found;
  }
}

bool Tree::haveSameContent(const Entry& one, const Entry& other, uint64_t sender) const {
  const auto areEqual = [&](const Entry& first, const Entry& second) {
    if (first.isFolder != second.isFolder || first.sha != second.sha || first.size != second.size) {
      return false;
    }
    return first.isFolder || second.user == sender || mediaOf(second).uploader_uin() == sender;
  };
  if (!areEqual(one, other)) return false;
  std::vector<std::pair<int64_t, int64_t>> folders;
  if (one.isFolder) folders.emplace_back(one.id, other.id);
  while (!folders.empty()) {
    const auto [first, second] = folders.back();
    folders.pop_back();
    const std::vector<int64_t> ids = childIds(first);
    if (ids.size() != childIds(second).size()) return false;
    for (const int64_t id : ids) {
      const std::optional<Entry> entry = selectOne(database_, "e.id = ? AND e.bin = 0", id);
      const auto twin = entry ? child({.id = second}, entry->name) : std::nullopt;
      if (!twin || !areEqual(*entry, *twin)) return false;
      if (entry->isFolder) folders.emplace_back(entry->id, twin->id);
    }
  }
  return true;
}

void Tree::copy(std::vector<Entry> entries, const Entry& to, int64_t room) {
  for (const Entry& entry : entries) {
    if (isInside(to, entry.id)) throw Refusal{Code::badRequest};
  }
  const auto change = [](Entry& copy, const Entry& parent) {
    copy.user = parent.user;
    copy.key.clear();
    copy.parent = parent.id;
    copy.starred = 0;
    copy.created = 0;
    copy.media = withoutPlace(mediaOf(copy)).SerializeAsString();
  };
  const Copier copier{.folder =
                          [&](Entry folder, const Entry& parent) {
                            change(folder, parent);
                            return insert(std::move(folder));
                          },
                      .files =
                          [&](std::vector<Entry> files, const Entry& parent) {
                            for (Entry& file : files) change(file, parent);
                            insert(files);
                          }};
  copyEach(to.user, std::move(entries), to, room, copier);
}

void Tree::copyEach(uint64_t sender, std::vector<Entry> entries, const Entry& to, int64_t room,
                    const Copier& copier) {
  std::erase_if(entries, [&](const Entry& entry) { return same(sender, to, entry).has_value(); });
  for (const Entry& entry : entries) {
    // Nearly always there is room for all that the owner has, which is known.
    if (usedSpace(entry.user) > room) room -= sizeWithAll(entry);
  }
  if (room < 0) throw Refusal{Code::noSpace};
  if (entries.empty()) return;
  // Two folders that are copied into one another, again and again, grow without end.
  int64_t left = std::min(
      kMostCopied,
      kMostEntries - number(database_, "SELECT count(*) FROM entry WHERE user = ?", to.user));
  // No recursion: folders may lie deeper in each other than the stack allows.
  std::vector<std::pair<Entry, Entry>> folders;  // each with its copy
  const auto copyAll = [&](std::vector<Entry> all, const Entry& parent) {
    left -= std::ssize(all);
    if (left < 0) throw Refusal{Code::tooMany};
    std::erase_if(all, [&](const Entry& each) {
      if (each.isFolder) folders.emplace_back(each, copier.folder(each, parent));
      return each.isFolder;
    });
    copier.files(std::move(all), parent);
  };
  for (Entry& entry : entries) {
    entry.name = freeName(to, entry.name);
    copyAll({entry}, to);
  }
  while (!folders.empty()) {
    const auto [folder, copy] = std::move(folders.back());
    folders.pop_back();
    copyAll(children(folder), copy);
  }
}

std::string Tree::freeName(const Entry& folder, const std::string& name) const {
  for (int count = 0;; ++count) {
    std::string candidate = numberedName(name, count);
    if (!child(folder, candidate)) return candidate;
  }
}

Entry Tree::gather(const Entry& root, const std::string& name) {
  const Entry all = makeFolder(root, freeName(root, name));
  run(database_,
      "UPDATE entry SET parent = iif(parent = ?2, ?1, parent), bin = ?1 "
      "WHERE user = ?3 AND bin = 0 AND id NOT IN (?1, ?2)",
      all.id, root.id, root.user);
  return all;
}

// The recycle bin.

void Tree::throwAway(const Entry& entry) {
  if (entry.parent == 0) throw Refusal{Code::badRequest};
  const int64_t change = nextChange(entry.user);
  noteGone(entry, entry.parent, change);
  touch(entry.parent, change);
  run(database_, "UPDATE entry SET binned = ?1, kept_until = ?1 + ?2 WHERE id = ?3",
      base::clock().wallMs(), kKeptInBinMs, entry.id);
  run(database_,
      "WITH RECURSIVE below(id, folder) AS (SELECT ?1, ?2 UNION ALL SELECT e.id, e.folder "
      "FROM below JOIN entry e ON below.folder AND e.parent = below.id AND e.bin = 0) "
      "UPDATE entry SET bin = ?1 WHERE id IN (SELECT id FROM below)",
      entry.id, entry.isFolder);
  const int files = run(database_,
                        "INSERT OR REPLACE INTO gone SELECT user, -kind, key, 0, "
                        "?1 + row_number() OVER () FROM entry "
                        "WHERE bin = ?2 AND bin > 0 AND folder = 0",
                        change, entry.id);
  setLastChange(entry.user, change + files);
}

void Tree::restore(const Entry& entry) {
  const Entry to = root(entry.user);
  run(database_, "UPDATE entry SET parent = ?, name = ?, binned = 0 WHERE id = ?", to.id,
      freeName(to, entry.name), entry.id);
  const int64_t change = nextChange(entry.user);
  touch(to.id, change);
  const int entries = run(database_,
                          "UPDATE entry SET bin = 0, change = ?2 + place, "
                          "listed = min(listed, 1) * (?2 + place) FROM "
                          "(SELECT id AS back, row_number() OVER (ORDER BY id) AS place "
                          "FROM entry WHERE bin = ?1 AND bin > 0) WHERE id = back",
                          entry.id, change);
  setLastChange(entry.user, change + entries);
}

void Tree::erase(const Entry& entry) {
  run(database_,
      "UPDATE tree SET used = used - "
      "(SELECT ifnull(sum(size), 0) FROM entry WHERE bin = ? AND bin > 0) WHERE user = ?",
      entry.id, entry.user);
  run(database_, "DELETE FROM entry WHERE bin = ? AND bin > 0", entry.id);
}

void Tree::handOver(const Entry& entry, const std::function<uint64_t(const Entry&)>& ownerOf) {
  const std::vector<Entry> all = select(database_, "e.bin = ? AND e.bin > 0", entry.id);
  std::map<int64_t, const Entry*> folders;
  for (const Entry& each : all) {
    if (each.isFolder) folders.emplace(each.id, &each);
  }
  std::map<std::pair<uint64_t, int64_t>, Entry> copies;  // by their owner and the folder
  const auto copyFor = [&](uint64_t user, int64_t folder) {
    // No recursion: folders may lie deeper than the stack allows.
    std::vector<const Entry*> missing;
    for (int64_t id = folder; !copies.contains({user, id}); id = missing.back()->parent) {
      missing.push_back(folders.at(id));
      if (id == entry.id) break;
    }
    for (const Entry* const each : missing | std::views::reverse) {
      const Entry parent = each->id == entry.id ? root(user) : copies.at({user, each->parent});
      copies.emplace(std::pair(user, each->id), makeFolder(parent, freeName(parent, each->name)));
    }
    return copies.at({user, folder}).id;
  };
  const uint64_t keeper = ownerOf(entry);
  std::map<uint64_t, int64_t> sizes;
  for (const Entry& each : all) {
    const uint64_t user = each.isFolder ? keeper : ownerOf(each);
    const int64_t parent = each.id == entry.id ? root(user).id
                           : user == keeper    ? each.parent
                                               : copyFor(user, each.parent);
    const std::string media =
        each.isFolder ? std::string() : withoutPlace(mediaOf(each)).SerializeAsString();
    const int64_t bin = user == keeper ? entry.id : copies.at({user, entry.id}).id;
    // Without a number of change: phones take what their user has thrown away for backed up. With
    // OR FAIL SQLite does not copy each page to undo this statement alone.
    run(database_,
        "UPDATE OR FAIL entry SET user = ?, parent = ?, bin = ?, media = ?, change = 0 "
        "WHERE id = ?",
        user, parent, bin, Blob{media}, each.id);
    sizes[user] += each.size;
    sizes[entry.user] -= each.size;
  }
  for (const auto& [place, copy] : copies) {
    if (place.second == entry.id) throwAway(copy);
  }
  run(database_,
      "UPDATE original SET user = entry.user FROM entry "
      "WHERE original.user = ?1 AND entry.id = original.entry AND entry.user <> ?1",
      entry.user);
  for (const auto& [user, size] : sizes) {
    run(database_, "UPDATE tree SET used = used + ? WHERE user = ?", size, user);
  }
}

std::vector<Entry> Tree::bin(uint64_t user, int64_t now, int start, int count,
                             bool oldestFirst) const {
  const std::string order = oldestFirst ? "e.binned, e.id" : "e.binned DESC, e.id DESC";
  return select(
      database_,
      "e.user = ? AND e.bin = e.id AND e.kept_until > ? ORDER BY " + order + " LIMIT ? OFFSET ?",
      user, now, count, start);
}

int64_t Tree::binCount(uint64_t user, int64_t now, int64_t until) const {
  return number(database_,
                "SELECT count(*) FROM entry WHERE user = ? AND bin = id AND kept_until > ? AND "
                "kept_until <= ?",
                user, now, until);
}

std::optional<Entry> Tree::overdue(uint64_t user, int64_t time) const {
  return selectOne(database_,
                   "e.user = ? AND e.bin = e.id AND e.kept_until <= ? "
                   "ORDER BY e.kept_until LIMIT 1",
                   user, time);
}

void Tree::keepBinLonger(uint64_t user, int64_t ms, int64_t now) {
  run(database_, "UPDATE entry SET kept_until = min(kept_until + ?, ?) WHERE user = ? AND bin = id",
      ms, now + kKeptInBinMs, user);
}

// Below.

int64_t Tree::nextChange(uint64_t user) {
  return number(database_, "UPDATE tree SET change = change + 1 WHERE user = ? RETURNING change",
                user);
}

/// For many entries that were numbered at once.
void Tree::setLastChange(uint64_t user, int64_t change) {
  run(database_, "UPDATE tree SET change = ? WHERE user = ?", change, user);
}

void Tree::touch(int64_t folder, int64_t change) {
  run(database_, "UPDATE entry SET listed = ? WHERE id = ?", change, folder);
}

void Tree::noteGone(const Entry& entry, int64_t list, int64_t change) {
  run(database_, "INSERT OR REPLACE INTO gone VALUES (?, ?, ?, ?, ?)", entry.user, list,
      Blob{entry.key}, entry.isFolder, change);
}

bool Tree::isInside(const Entry& entry, int64_t id) const {
  return number(database_,
                "WITH RECURSIVE above(id) AS (SELECT ?1 UNION ALL SELECT entry.parent FROM entry, "
                "above WHERE entry.id = above.id) SELECT count(*) FROM above WHERE id = ?2",
                entry.id, id) > 0;
}

}  // namespace service
