#include "service/account/AlbumFeed.h"

#include <algorithm>

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Text.h"
#include "service/account/Sql.h"

namespace service {
namespace {

using Type = AlbumMessage::Type;

constexpr size_t kLongestText = 4096;

constexpr const char* kFeedTables = R"(
  CREATE TABLE IF NOT EXISTS album_post (
    id BLOB PRIMARY KEY, album INTEGER NOT NULL, author INTEGER NOT NULL,
    time INTEGER UNIQUE,  -- null until its first file is there
    description TEXT NOT NULL);
  CREATE INDEX IF NOT EXISTS album_post_album ON album_post (album, time);
  CREATE TABLE IF NOT EXISTS album_file (
    key BLOB PRIMARY KEY, album INTEGER NOT NULL, author INTEGER NOT NULL, post BLOB NOT NULL);
  CREATE INDEX IF NOT EXISTS album_file_author ON album_file (album, author);
  CREATE INDEX IF NOT EXISTS album_file_post ON album_file (post);
  CREATE TABLE IF NOT EXISTS album_comment (
    id INTEGER PRIMARY KEY AUTOINCREMENT, author INTEGER NOT NULL, time INTEGER NOT NULL,
    text TEXT NOT NULL, replies_to INTEGER NOT NULL, replied_user INTEGER NOT NULL,
    subject BLOB NOT NULL);
  CREATE INDEX IF NOT EXISTS album_comment_subject ON album_comment (subject);
  CREATE TABLE IF NOT EXISTS album_like (
    subject BLOB NOT NULL, user INTEGER NOT NULL, UNIQUE (subject, user));
  CREATE TABLE IF NOT EXISTS album_message (
    time INTEGER PRIMARY KEY, type INTEGER NOT NULL, album INTEGER NOT NULL,
    actor INTEGER NOT NULL, subject BLOB NOT NULL, comment INTEGER NOT NULL,
    recipient INTEGER NOT NULL);
  CREATE INDEX IF NOT EXISTS album_message_recipient ON album_message (recipient);
  CREATE INDEX IF NOT EXISTS album_message_subject ON album_message (subject);
  -- What belongs to files that are gone. Albums have their ids from 2^62 on.
  CREATE TRIGGER IF NOT EXISTS album_entry_erased AFTER DELETE ON entry WHEN OLD.user >= 1 << 62
    BEGIN DELETE FROM album_file WHERE key = OLD.key; END;
  CREATE TRIGGER IF NOT EXISTS album_entry_taken AFTER UPDATE OF user ON entry
    WHEN OLD.user >= 1 << 62
    BEGIN DELETE FROM album_file WHERE key = OLD.key; END;
  CREATE TRIGGER IF NOT EXISTS album_file_erased AFTER DELETE ON album_file BEGIN
    DELETE FROM album_comment WHERE subject = OLD.key;
    DELETE FROM album_like WHERE subject = OLD.key;
    DELETE FROM album_message WHERE subject = OLD.key;
    DELETE FROM album_post WHERE id = OLD.post AND time > 0
      AND NOT EXISTS (SELECT 1 FROM album_file WHERE post = OLD.post); END;
  CREATE TRIGGER IF NOT EXISTS album_post_erased AFTER DELETE ON album_post BEGIN
    DELETE FROM album_comment WHERE subject = OLD.id;
    DELETE FROM album_like WHERE subject = OLD.id;
    DELETE FROM album_message WHERE subject = OLD.id; END;
)";

constexpr std::string_view kOwnAlbums = "album IN (SELECT album FROM album_member WHERE user = ?1)";

template <class... Values>
std::optional<Post> selectPost(base::Database& database, const std::string& condition,
                               const Values&... values) {
  std::optional<Post> post;
  eachRow(query(database,
                "SELECT id, album, author, time, description FROM album_post WHERE time > 0 AND " +
                    condition,
                values...),
          [&](Row row) {
            post = {row.text(), row.user(), row.user(), row.number(), row.text()};
          });
  return post;
}

}  // namespace

AlbumFeed::AlbumFeed(base::Database& database, Albums& albums)
    : database_(database), albums_(albums) {
  database_.execute(kFeedTables);
}

// Posts.

std::string AlbumFeed::preparePost(const Album& album, uint64_t author, const std::string& batch,
                                   const std::string& description) {
  if (description.size() > kLongestText) throw Refusal{Code::badRequest};
  const std::string id = base::toHex(
      base::sha1(std::to_string(album.id) + ":" + std::to_string(author) + ":" + batch));
  run(database_, "INSERT OR IGNORE INTO album_post VALUES (?, ?, ?, NULL, ?)", Blob{id}, album.id,
      author, description);
  return id;
}

void AlbumFeed::addFile(const Album& album, uint64_t author, const std::string& postId,
                        const Entry& file) {
  if (!post(postId)) {
    // The prepared row is gone when all earlier files of the batch were deleted.
    run(database_,
        "INSERT INTO album_post VALUES (?1, ?2, ?3, ?4, '') ON CONFLICT DO UPDATE SET time = ?4",
        Blob{postId}, album.id, author, nextTime("album_post"));
    for (const Member& member : albums_.members(album)) {
      tell(member.user,
           {.type = Type::posted, .album = album.id, .actor = author, .subject = postId});
    }
  }
  run(database_, "INSERT INTO album_file VALUES (?, ?, ?, ?)", Blob{file.key}, album.id, author,
      Blob{postId});
}

void AlbumFeed::reportFiles(const Album& album, uint64_t author, const std::string& postId) {
  const int64_t count =
      number(database_, "SELECT count(*) FROM album_file WHERE post = ?", Blob{postId});
  if (count > 0) albums_.report(album, author, "上传了" + std::to_string(count) + "个文件");
}

std::optional<Post> AlbumFeed::post(const std::string& id) const {
  return selectPost(database_, "id = ?", Blob{id});
}

std::optional<Post> AlbumFeed::lastPost(const Album& album) const {
  return selectPost(database_, "album = ? ORDER BY time DESC LIMIT 1", album.id);
}

std::vector<std::string> AlbumFeed::filesOf(const Post& post, int limit) const {
  std::vector<std::string> ids;
  eachRow(query(database_,
                "SELECT key FROM album_file f WHERE post = ? AND "
                "EXISTS (SELECT 1 FROM entry WHERE key = f.key AND bin = 0) ORDER BY rowid LIMIT ?",
                Blob{post.id}, limit),
          [&](Row row) { ids.push_back(row.text()); });
  return ids;
}

int64_t AlbumFeed::fileCount(const Album& album, uint64_t author) const {
  if (author == 0) {
    return number(database_, "SELECT count(*) FROM album_file WHERE album = ?", album.id);
  }
  return number(database_, "SELECT count(*) FROM album_file WHERE album = ? AND author = ?",
                album.id, author);
}

std::vector<Post> AlbumFeed::posts(uint64_t user, ListVersion& version, size_t pageSize) const {
  SQLite::Statement& times = query(database_,
                                   "SELECT time FROM album_post WHERE " + std::string(kOwnAlbums) +
                                       " AND time < ?2 ORDER BY time DESC LIMIT ?3",
                                   user, version.place, pageSize + 1);
  std::vector<Post> page;
  for (const int64_t time : version.advance(times, pageSize)) {
    page.push_back(selectPost(database_, "time = ?", time).value());
  }
  return page;
}

// Comments and likes.

int64_t AlbumFeed::comment(const Subject& subject, uint64_t author, const std::string& text,
                           int64_t repliesTo) {
  if (text.empty() || text.size() > kLongestText || !base::isUtf8(text)) {
    throw Refusal{Code::badRequest};
  }
  // Who is answered follows from the comment, whatever the request claims.
  const auto replied = static_cast<uint64_t>(
      number(database_, "SELECT author FROM album_comment WHERE id = ? AND subject = ?", repliesTo,
             Blob{subject.key}));
  const int64_t id = number(
      database_, "INSERT INTO album_comment VALUES (NULL, ?, ?, ?, ?, ?, ?) RETURNING id", author,
      base::clock().wallMs(), text, replied ? repliesTo : 0, replied, Blob{subject.key});
  const AlbumMessage message{0, Type::comment, subject.album.id, author, subject.key, id};
  tell(subject.author, message);
  if (replied != 0 && replied != subject.author) tell(replied, message);
  albums_.noteChange(subject.album);
  return id;
}

void AlbumFeed::removeComment(const Subject& subject, uint64_t user, int64_t id) {
  const auto author = static_cast<uint64_t>(
      number(database_, "DELETE FROM album_comment WHERE id = ? AND subject = ? RETURNING author",
             id, Blob{subject.key}));
  if (author == 0) return;
  if (user != author && user != subject.album.owner) throw Refusal{Code::notAllowed};
  run(database_, "DELETE FROM album_message WHERE subject = ? AND comment = ?", Blob{subject.key},
      id);
  albums_.noteChange(subject.album);
}

void AlbumFeed::like(const Subject& subject, uint64_t user, bool on) {
  const char* const sql = on ? "INSERT OR IGNORE INTO album_like VALUES (?, ?)"
                             : "DELETE FROM album_like WHERE subject = ? AND user = ?";
  if (run(database_, sql, Blob{subject.key}, user) == 0) return;
  if (on) tell(subject.author, {0, Type::like, subject.album.id, user, subject.key});
  albums_.noteChange(subject.album);
}

std::vector<Comment> AlbumFeed::comments(const std::string& subject) const {
  std::vector<Comment> all;
  eachRow(
      query(database_, "SELECT * FROM album_comment WHERE subject = ? ORDER BY id", Blob{subject}),
      [&](Row row) {
        all.push_back(
            {row.number(), row.user(), row.number(), row.text(), row.number(), row.user()});
      });
  return all;
}

std::vector<uint64_t> AlbumFeed::likes(const std::string& subject) const {
  std::vector<uint64_t> users;
  eachRow(query(database_, "SELECT user FROM album_like WHERE subject = ? ORDER BY rowid",
                Blob{subject}),
          [&](Row row) { users.push_back(row.user()); });
  return users;
}

// Messages.

void AlbumFeed::tellOfJoin(const Album& album, uint64_t member) {
  tell(album.owner, {.type = Type::joined, .album = album.id, .actor = member});
}

std::vector<AlbumMessage> AlbumFeed::messages(uint64_t user, ListVersion& version,
                                              size_t pageSize) const {
  SQLite::Statement& times =
      query(database_,
            "SELECT time FROM album_message WHERE recipient = ?1 AND " + std::string(kOwnAlbums) +
                " AND time < ?2 ORDER BY time DESC LIMIT ?3",
            user, version.place, pageSize + 1);
  std::vector<AlbumMessage> page;
  for (const int64_t time : version.advance(times, pageSize)) {
    eachRow(query(database_, "SELECT * FROM album_message WHERE time = ?", time), [&](Row row) {
      page.push_back({row.number(), static_cast<Type>(row.number()), row.user(), row.user(),
                      row.text(), row.number()});
    });
  }
  return page;
}

void AlbumFeed::tell(uint64_t recipient, const AlbumMessage& message) {
  if (recipient == message.actor) return;
  run(database_, "INSERT INTO album_message VALUES (?, ?, ?, ?, ?, ?, ?)",
      nextTime("album_message"), static_cast<int>(message.type), message.album, message.actor,
      Blob{message.subject}, message.comment, recipient);
}

/// Clients sort by time, so the times keep the order of events even when the clock is set back.
int64_t AlbumFeed::nextTime(const std::string& table) {
  return std::max(base::clock().wallMs() * 1000,
                  number(database_, "SELECT ifnull(max(time), 0) + 1 FROM " + table));
}

}  // namespace service
