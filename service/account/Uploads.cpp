#include "service/account/Uploads.h"

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/RandomSource.h"
#include "sdk/cloud/protocol/item.pb.h"
#include "service/account/Sql.h"

namespace service {
namespace {

constexpr int64_t kForgottenAfterMs = 30LL * 24 * 3600 * 1000;
/// While so many uploads are forgotten, everybody waits.
constexpr int kForgottenAtOnce = 1000;
/// Their clients may ask once more, since the response can be lost. After that they find the file.
constexpr int kMostDone = 1000;

constexpr const char* kUploadTables = R"(
  -- Earlier versions kept it on the disk.
  DROP TABLE IF EXISTS main.upload;
  -- Done is 1 where a file exists that has lost its content, and 2 when the content has come.
  CREATE TEMP TABLE upload (
    key BLOB PRIMARY KEY, user INTEGER NOT NULL, folder BLOB NOT NULL, id BLOB NOT NULL,
    name TEXT NOT NULL, sha BLOB NOT NULL, md5 BLOB NOT NULL, size INTEGER NOT NULL,
    media BLOB NOT NULL, asked INTEGER NOT NULL, done INTEGER NOT NULL);
  CREATE INDEX upload_file ON upload (folder, name, sha);
  CREATE INDEX upload_asked ON upload (asked);
  CREATE INDEX upload_sha ON upload (sha);
)";

}  // namespace

Uploads::Uploads(base::Database& database, Tree& tree, Albums& albums, StoredContents& contents,
                 Arrived arrived)
    : database_(database),
      tree_(tree),
      albums_(albums),
      contents_(contents),
      arrived_(std::move(arrived)) {
  database_.execute(kUploadTables);
}

/// A digest alone gives no right to content that only other users have.
bool Uploads::owns(uint64_t user, const std::string& sha, int64_t size) const {
  // Clients cannot send a file without content.
  if (size == 0) return sha == base::sha1("");
  return number(database_,
                "SELECT EXISTS (SELECT 1 FROM entry WHERE sha = ? AND user = ? AND size = ?)",
                Blob{sha}, user, size) != 0;
}

Entry Uploads::add(uint64_t sender, const Entry& folder, Entry file) {
  file.name = tree_.freeName(folder, file.name);
  file.media = media(file);
  const Entry added = tree_.addFile(folder, std::move(file));
  arrived_(sender, added);
  return added;
}

Uploads::Expected Uploads::expect(uint64_t sender, const Entry& folder, const Entry& file) {
  if (file.media.size() > kLongestDetails) throw Refusal{Code::badRequest};
  const std::optional<Entry> existing = tree_.same(sender, folder, file);
  const bool isKnown = existing || owns(sender, file.sha, file.size);
  if (!isKnown || !contents_.has(file)) return announce(sender, folder, file, existing);
  return {existing ? existing->key : add(sender, folder, file).key, {}};
}

/// A file that exists has lost its content: the upload brings that back and adds no file.
Uploads::Expected Uploads::announce(uint64_t sender, const Entry& folder, const Entry& file,
                                    const std::optional<Entry>& existing) {
  const int64_t now = base::clock().wallMs();
  // Asked for again, it counts as new: it must not be forgotten while its blocks arrive.
  SQLite::Statement& asked = query(
      database_,
      "UPDATE upload SET asked = ? WHERE folder = ? AND name = ? AND sha = ? AND size = ? "
      "AND user = ? AND done = 0 AND NOT ? RETURNING id, key",
      now, Blob{folder.key}, file.name, Blob{file.sha}, file.size, sender, existing.has_value());
  if (asked.executeStep()) {
    Expected before{asked.getColumn(0).getString(), asked.getColumn(1).getString()};
    asked.reset();
    return before;
  }
  contents_.expectRoom(file.size);  // one that goes on has taken some of it
  forgetOldest(now - kForgottenAfterMs);
  Expected expected{existing ? existing->key : base::random().uuid(), base::random().bytes(20)};
  run(database_, "INSERT INTO upload VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
      Blob{expected.checkKey}, sender, Blob{folder.key}, Blob{expected.fileId}, file.name,
      Blob{file.sha}, Blob{file.md5}, file.size, Blob{file.media}, now, existing.has_value());
  return expected;
}

void Uploads::forgetOldest(int64_t asked) {
  eachRow(query(database_,
                "DELETE FROM upload WHERE rowid IN (SELECT rowid FROM upload WHERE asked < ? "
                "LIMIT ?) RETURNING sha, done",
                asked, kForgottenAtOnce),
          [this](Row row) {
            const std::string sha = row.text();
            if (row.number() == 0) contents_.release(sha);
          });
}

std::vector<Entry> Uploads::underWay(uint64_t user, const std::string& sha, uint64_t size) const {
  std::vector<Entry> files;
  eachRow(query(database_,
                "SELECT folder, name FROM upload WHERE sha = ? AND user = ? AND size = ? AND NOT "
                "done ORDER BY rowid",
                Blob{sha}, user, size),
          [&](Row row) {
            Entry& file = files.emplace_back(Entry{.size = static_cast<int64_t>(size), .sha = sha});
            file.parentKey = row.text();
            file.name = row.text();
          });
  return files;
}

std::optional<Upload> Uploads::find(const std::string& checkKey) const {
  SQLite::Statement& row =
      query(database_, "SELECT user, sha, size, name FROM upload WHERE key = ?", Blob{checkKey});
  std::optional<Upload> upload;
  if (row.executeStep()) {
    upload = Upload{.user = static_cast<uint64_t>(row.getColumn(0).getInt64()),
                    .sha = row.getColumn(1).getString(),
                    .size = row.getColumn(2).getInt64(),
                    .name = row.getColumn(3).getString()};
  }
  row.reset();
  // What the disk has damaged has to come whole.
  if (upload) {
    upload->isOwned =
        owns(upload->user, upload->sha, upload->size) && !contents_.isLost(upload->sha);
  }
  return upload;
}

bool Uploads::finish(const std::string& checkKey, std::string_view smallContent,
                     const std::optional<ContentFacts>& facts) {
  SQLite::Statement& row =
      query(database_,
            "SELECT user, folder, id, name, sha, md5, size, media, done FROM upload WHERE key = ?",
            Blob{checkKey});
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
  // Also for a file that exists: it may have lost its content.
  contents_.add(file.sha, smallContent);
  contents_.keep(file.sha, facts);
  if (done) {
    // The file may have been erased since; then nobody needs what has just come.
    contents_.release(file.sha);
    return true;
  }
  run(database_, "UPDATE upload SET done = 2 WHERE key = ?", Blob{checkKey});
  run(database_,
      "DELETE FROM upload WHERE rowid < (SELECT max(rowid) FROM upload) - ? AND done = 2",
      kMostDone);
  // The folder may have been thrown away meanwhile, or the sender may have left its album; the file
  // must not get lost with it.
  std::optional<Entry> asked = tree_.find(user, folderKey);
  if (!asked) asked = albums_.findFolder(user, folderKey);
  add(user, asked && !asked->bin ? *asked : tree_.root(user), std::move(file));
  return true;
}

std::string Uploads::media(const Entry& file) const {
  zelvar::FileExtInfo told;
  if (!told.ParseFromString(contents_.facts(file.sha).media) || told.ByteSizeLong() == 0)
    return file.media;
  zelvar::FileExtInfo media;
  media.ParseFromString(file.media);
  // Clients say 0 for what they don't know.
  if (media.taken_time() == 0) media.set_taken_time(told.taken_time());
  if (media.duration() == 0) media.set_duration(told.duration());
  if (media.longitude() == 0 && media.latitude() == 0) {
    media.set_longitude(told.longitude());
    media.set_latitude(told.latitude());
  }
  if (media.width() == 0) {
    media.set_width(told.width());
    media.set_height(told.height());
  }
  if (told.has_music_info()) *media.mutable_music_info() = told.music_info();
  return media.SerializeAsString();
}

}  // namespace service
