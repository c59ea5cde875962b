#include "service/account/Albums.h"

#include "base/Clock.h"
#include "base/RandomSource.h"
#include "service/account/Sql.h"

namespace service {
namespace {

/// Ids of albums are drawn from [kFirstId, 2 * kFirstId), far above the numbers of users.
constexpr uint64_t kFirstId = uint64_t{1} << 62;
constexpr size_t kPassBytes = 20;
constexpr size_t kLongestDescription = 4096;

constexpr const char* kAlbumTables = R"(
  CREATE TABLE IF NOT EXISTS album (
    id INTEGER PRIMARY KEY, owner INTEGER NOT NULL, name TEXT NOT NULL, description TEXT NOT NULL,
    last_actor INTEGER NOT NULL, last_time INTEGER NOT NULL, last_action TEXT NOT NULL,
    inviter INTEGER NOT NULL);  -- 0 until somebody has made an invitation
  CREATE TABLE IF NOT EXISTS album_member (
    album INTEGER NOT NULL, user INTEGER NOT NULL, inviter INTEGER NOT NULL,
    joined INTEGER NOT NULL, unseen INTEGER NOT NULL, UNIQUE (album, user));
  CREATE INDEX IF NOT EXISTS album_member_user ON album_member (user);
  CREATE TABLE IF NOT EXISTS album_barred (
    album INTEGER NOT NULL, user INTEGER NOT NULL, PRIMARY KEY (album, user)) WITHOUT ROWID;
  -- The keys of the owner's invitations since the last removal.
  CREATE TABLE IF NOT EXISTS album_pass (key BLOB PRIMARY KEY, album INTEGER NOT NULL) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS album_clock (user INTEGER PRIMARY KEY, change INTEGER NOT NULL);
)";

constexpr std::string_view kSelect =
    "SELECT id, owner, name, description, last_actor, last_time, last_action "
    "FROM album_member m JOIN album ON id = m.album WHERE m.user = ? ";

Album readAlbum(Row row) {
  return {row.user(), row.user(), row.text(), row.text(), row.user(), row.number(), row.text()};
}

}  // namespace

Albums::Albums(base::Database& database, Tree& tree) : database_(database), tree_(tree) {
  database_.execute(kAlbumTables);
}

bool Albums::isAlbum(uint64_t treeUser) {
  return treeUser >= kFirstId;
}

std::optional<Album> Albums::find(uint64_t user, uint64_t id) const {
  std::optional<Album> album;
  eachRow(query(database_, std::string(kSelect) + "AND id = ?", user, id),
          [&](Row row) { album = readAlbum(row); });
  return album;
}

std::vector<Album> Albums::of(uint64_t user) const {
  std::vector<Album> albums;
  eachRow(query(database_, std::string(kSelect) + "ORDER BY m.rowid DESC", user),
          [&](Row row) { albums.push_back(readAlbum(row)); });
  return albums;
}

bool Albums::holds(uint64_t user, uint64_t id, const std::string& sha) const {
  return find(user, id) &&
         number(database_,
                "SELECT EXISTS (SELECT 1 FROM entry WHERE sha = ? AND user = ? AND bin = 0)",
                Blob{sha}, id) != 0;
}

std::optional<AlbumEntry> Albums::locate(uint64_t user, std::string_view key) const {
  const std::optional<Album> album = find(user, tree_.ownerOf(key));
  if (!album) return std::nullopt;
  return AlbumEntry{*album, tree_.find(album->id, key).value()};
}

AlbumEntry Albums::folder(uint64_t user, std::string_view key) const {
  const std::optional<AlbumEntry> found = locate(user, key);
  if (!found || !found->entry.isFolder) throw Refusal{Code::noFolder};
  return *found;
}

AlbumEntry Albums::file(uint64_t user, std::string_view id) const {
  const std::optional<AlbumEntry> found = locate(user, id);
  if (!found || found->entry.isFolder) throw Refusal{Code::noFile};
  return *found;
}

std::optional<Entry> Albums::findFolder(uint64_t user, std::string_view key) const {
  const std::optional<AlbumEntry> found = locate(user, key);
  return found && found->entry.isFolder ? std::optional(found->entry) : std::nullopt;
}

std::vector<Member> Albums::members(const Album& album) const {
  std::vector<Member> members;
  eachRow(query(database_,
                "SELECT user, inviter, joined, unseen FROM album_member WHERE album = ? "
                "ORDER BY rowid",
                album.id),
          [&](Row row) {
            members.push_back({row.user(), row.user(), row.number(), row.number() != 0});
          });
  return members;
}

Album Albums::create(uint64_t owner, const std::string& name, const std::string& description) {
  Album album{.owner = owner, .name = name, .description = description};
  do {
    album.id = kFirstId + base::random().below(kFirstId);
  } while (!tree_.addUser(album.id));
  run(database_, "INSERT INTO album VALUES (?, ?, '', '', 0, 0, '', 0)", album.id, owner);
  addMember(album.id, owner, 0);
  describe(album);
  report(album, owner, "创建了共享目录");
  return *find(owner, album.id);
}

void Albums::describe(const Album& album) {
  checkName(album.name);
  if (album.description.size() > kLongestDescription) throw Refusal{Code::badRequest};
  run(database_, "UPDATE album SET name = ?, description = ? WHERE id = ?", album.name,
      album.description, album.id);
  noteChange(album);
}

void Albums::dissolve(const Album& album) {
  noteChange(album);
  tree_.removeUser(album.id);
  run(database_, "DELETE FROM album_member WHERE album = ?", album.id);
  run(database_, "DELETE FROM album_barred WHERE album = ?", album.id);
  run(database_, "DELETE FROM album_pass WHERE album = ?", album.id);
  run(database_, "DELETE FROM album WHERE id = ?", album.id);
}

std::string Albums::invite(const Album& album, uint64_t inviter) {
  run(database_, "UPDATE album SET inviter = ? WHERE id = ?", inviter, album.id);
  const bool hasBarred =
      number(database_, "SELECT EXISTS (SELECT 1 FROM album_barred WHERE album = ?)", album.id) !=
      0;
  if (!hasBarred || inviter != album.owner) return tree_.root(album.id).key;
  const std::string pass = base::random().bytes(kPassBytes);
  run(database_, "INSERT INTO album_pass VALUES (?, ?)", Blob{pass}, album.id);
  return pass;
}

std::optional<Album> Albums::join(uint64_t user, std::string_view key) {
  const auto passFor = static_cast<uint64_t>(
      number(database_, "SELECT album FROM album_pass WHERE key = ?", Blob{key}));
  const uint64_t id = passFor != 0 ? passFor : tree_.ownerOf(key);
  if (find(user, id)) return std::nullopt;
  run(database_, "DELETE FROM album_barred WHERE album = ? AND user = ?", passFor, user);
  const auto inviter = static_cast<uint64_t>(
      number(database_,
             "SELECT inviter FROM album a WHERE id = ? AND "
             "NOT EXISTS (SELECT 1 FROM album_barred WHERE album = a.id AND user = ?)",
             id, user));
  if (inviter == 0 || (passFor == 0 && tree_.root(id).key != key)) throw Refusal{Code::noFolder};
  addMember(id, user, inviter);
  const std::optional<Album> album = find(user, id);
  report(*album, user, "加入了共享目录");
  return album;
}

void Albums::leave(const Album& album, uint64_t member, bool removed) {
  noteChange(album);
  const bool wasMember =
      run(database_, "DELETE FROM album_member WHERE album = ? AND user = ?", album.id, member) > 0;
  if (removed && wasMember) {
    run(database_, "INSERT INTO album_barred VALUES (?, ?)", album.id, member);
    run(database_, "DELETE FROM album_pass WHERE album = ?", album.id);
  }
}

void Albums::report(const Album& album, uint64_t actor, const std::string& action) {
  run(database_, "UPDATE album SET last_actor = ?, last_time = ?, last_action = ? WHERE id = ?",
      actor, base::clock().wallMs(), action, album.id);
  run(database_, "UPDATE album_member SET unseen = 1 WHERE album = ? AND user <> ? AND NOT unseen",
      album.id, actor);
  noteChange(album);
}

void Albums::markSeen(const Album& album, uint64_t member) {
  const bool isUnseen =
      number(database_, "SELECT unseen FROM album_member WHERE album = ? AND user = ?", album.id,
             member) != 0;
  if (!isUnseen) return;
  run(database_, "UPDATE album_member SET unseen = 0 WHERE album = ? AND user = ?", album.id,
      member);
}

void Albums::noteChange(const Album& album) {
  // The time in microseconds, which is ahead of any count: an older copy of the database may have
  // been put back, and phones know the numbers that were lost with it.
  run(database_,
      "INSERT INTO album_clock SELECT user, ?2 FROM album_member WHERE album = ?1 "
      "ON CONFLICT DO UPDATE SET change = max(change + 1, ?2)",
      album.id, base::clock().wallMs() * 1000);
  for (const Member& member : members(album)) changed_.insert(member.user);
}

int64_t Albums::lastChange(uint64_t user) const {
  return number(database_, "SELECT change FROM album_clock WHERE user = ?", user);
}

void Albums::addMember(uint64_t album, uint64_t user, uint64_t inviter) {
  run(database_, "INSERT INTO album_member VALUES (?, ?, ?, ?, 0)", album, user, inviter,
      base::clock().wallMs());
}

}  // namespace service
