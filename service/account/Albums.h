#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/Database.h"
#include "service/account/Tree.h"

namespace service {

/// A folder tree that several users share.
struct Album {
  /// Also the user under whom the Tree keeps its folders and files.
  uint64_t id = 0;
  uint64_t owner = 0;
  std::string name;
  std::string description;

  // The last thing that happened in it.
  uint64_t lastActor = 0;
  int64_t lastTime = 0;
  std::string lastAction;
};

struct Member {
  uint64_t user = 0;
  uint64_t invitedBy = 0;
  int64_t joined = 0;
  bool hasUnseenNews = false;
};

/// A folder or a file, with the album that it lies in.
struct AlbumEntry {
  Album album;
  Entry entry;
};

/// The shared albums and who belongs to them. Every look-up names the user who asks: for anybody
/// but a member an album does not exist. Belongs to the thread that has the database; refusals are
/// thrown.
class Albums {
 public:
  Albums(base::Database& database, Tree& tree);

  /// Whether the user under whom the Tree keeps an entry stands for an album.
  static bool isAlbum(uint64_t treeUser);
  std::optional<Album> find(uint64_t user, uint64_t id) const;
  /// Whether the user finds a file with this content in the album.
  bool holds(uint64_t user, uint64_t id, const std::string& sha) const;
  /// The user's albums, the newest first.
  std::vector<Album> of(uint64_t user) const;
  AlbumEntry folder(uint64_t user, std::string_view key) const;
  AlbumEntry file(uint64_t user, std::string_view id) const;
  /// The folder as it is, if it is one of an album that the user belongs to.
  std::optional<Entry> findFolder(uint64_t user, std::string_view key) const;
  /// The owner first, then in the order of joining.
  std::vector<Member> members(const Album& album) const;

  Album create(uint64_t owner, const std::string& name, const std::string& description);
  /// Stores its name and description.
  void describe(const Album& album);
  void dissolve(const Album& album);

  /// From now on whoever has the key of the album's root may join. A removed member knows that key
  /// too: they come back only with one that the owner has made since. Gives the key to hand out.
  std::string invite(const Album& album, uint64_t inviter);
  /// nullopt when the user is a member already.
  std::optional<Album> join(uint64_t user, std::string_view key);
  void leave(const Album& album, uint64_t member, bool removed);

  /// Shows the action as the album's last one, and as news to the other members.
  void report(const Album& album, uint64_t actor, const std::string& action);
  /// The members of albums that have changed since the last call, also those who have left.
  std::set<uint64_t> takeChanged() { return std::exchange(changed_, {}); }
  void markSeen(const Album& album, uint64_t member);
  /// Something has changed that the members' feeds or messages may show.
  void noteChange(const Album& album);
  /// Grows with every change in one of the user's albums.
  int64_t lastChange(uint64_t user) const;

 private:
  std::optional<AlbumEntry> locate(uint64_t user, std::string_view key) const;
  void addMember(uint64_t album, uint64_t user, uint64_t inviter);

  base::Database& database_;
  Tree& tree_;
  std::set<uint64_t> changed_;
};

}  // namespace service
