#include "service/account/Uploads.h"

#include "base/Clock.h"
#include "base/RandomSource.h"
#include "service/account/Sql.h"

namespace service {
namespace {

constexpr int64_t kForgottenAfterMs = 30LL * 24 * 3600 * 1000;

constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS content (sha BLOB PRIMARY KEY, size INTEGER NOT NULL) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS upload (
    key BLOB PRIMARY KEY, user INTEGER NOT NULL, folder BLOB NOT NULL, id BLOB NOT NULL,
    name TEXT NOT NULL, sha BLOB NOT NULL, md5 BLOB NOT NULL, size INTEGER NOT NULL,
    media BLOB NOT NULL, asked INTEGER NOT NULL, done INTEGER NOT NULL);
  CREATE INDEX IF NOT EXISTS upload_file ON upload (folder, name, sha);
  CREATE INDEX IF NOT EXISTS upload_asked ON upload (asked);
)";

}  // namespace

Uploads::Uploads(base::Database& database, Tree& tree, Albums& albums, Arrived arrived)
    : database_(database), tree_(tree), albums_(albums), arrived_(std::move(arrived)) {
  database_.execute(kTables);
}

bool Uploads::hasContent(std::string_view sha, int64_t size) {
  return number(database_, "SELECT count(*) FROM content WHERE sha = ? AND size = ?", Bytes{sha},
                size) > 0;
}

std::optional<Entry> Uploads::sameFile(const Entry& folder, const Entry& file) {
  for (int count = 0;; ++count) {
    const auto found = tree_.child(folder, numberedName(file.name, count));
    if (!found) return std::nullopt;
    if (!found->isFolder && found->sha == file.sha && found->size == file.size) return found;
  }
}

Entry Uploads::add(uint64_t sender, const Entry& folder, Entry file) {
  file.name = tree_.freeName(folder, file.name);
  const Entry added = tree_.addFile(folder, std::move(file));
  arrived_(sender, added);
  return added;
}

Uploads::Expected Uploads::expect(uint64_t sender, const Entry& folder, const Entry& file) {
  if (const auto found = sameFile(folder, file)) return {found->key, {}};
  if (hasContent(file.sha, file.size)) return {add(sender, folder, file).key, {}};
  const int64_t now = base::clock().wallMs();
  // Asked for again, it counts as new: it must not be forgotten while its blocks arrive.
  SQLite::Statement& asked =
      query(database_,
            "UPDATE upload SET asked = ? WHERE folder = ? AND name = ? AND sha = ? AND done = 0 "
            "AND user = ? RETURNING id, key",
            now, Bytes{folder.key}, file.name, Bytes{file.sha}, sender);
  if (asked.executeStep()) {
    Expected before{asked.getColumn(0).getString(), asked.getColumn(1).getString()};
    asked.reset();
    return before;
  }
  run(database_, "DELETE FROM upload WHERE asked < ?", now - kForgottenAfterMs);
  Expected expected{base::random().uuid(), base::random().bytes(20)};
  run(database_, "INSERT INTO upload VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, 0)",
      Bytes{expected.checkKey}, sender, Bytes{folder.key}, Bytes{expected.fileId}, file.name,
      Bytes{file.sha}, Bytes{file.md5}, file.size, Bytes{file.media}, now);
  return expected;
}

std::optional<Upload> Uploads::find(const std::string& checkKey) const {
  SQLite::Statement& row =
      query(database_, "SELECT user, sha, size FROM upload WHERE key = ?", Bytes{checkKey});
  std::optional<Upload> upload;
  if (row.executeStep()) {
    upload = Upload{static_cast<uint64_t>(row.getColumn(0).getInt64()),
                    row.getColumn(1).getString(), row.getColumn(2).getInt64()};
  }
  row.reset();
  return upload;
}

bool Uploads::finish(const std::string& checkKey) {
  SQLite::Statement& row =
      query(database_,
            "SELECT user, folder, id, name, sha, md5, size, media, done FROM upload WHERE key = ?",
            Bytes{checkKey});
  if (!row.executeStep()) return false;
  const auto user = static_cast<uint64_t>(row.getColumn(0).getInt64());
  const std::string folderKey = row.getColumn(1).getString();
  Entry file{.key = row.getColumn(2).getString(),
             .name = row.getColumn(3).getString(),
             .size = row.getColumn(6).getInt64(),
             .sha = row.getColumn(4).getString(),
             .md5 = row.getColumn(5).getString(),
             .media = row.getColumn(7).getString()};
  const bool done = row.getColumn(8).getInt() != 0;
  row.reset();
  if (done) return true;
  run(database_, "UPDATE upload SET done = 1 WHERE key = ?", Bytes{checkKey});
  addContent(file.sha, file.size);
  // The folder may have been thrown away meanwhile, or the sender may have left its album; the file
  // must not get lost with it.
  std::optional<Entry> asked = tree_.find(user, folderKey);
  if (!asked) asked = albums_.findFolder(user, folderKey);
  add(user, asked && !asked->bin ? *asked : tree_.root(user), std::move(file));
  return true;
}

void Uploads::addContent(std::string_view sha, int64_t size) {
  run(database_, "INSERT OR IGNORE INTO content VALUES (?, ?)", Bytes{sha}, size);
}

}  // namespace service
