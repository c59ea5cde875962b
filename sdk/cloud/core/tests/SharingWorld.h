#pragma once

#include <gtest/gtest.h>

#include <array>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/RandomSource.h"
#include "base/Text.h"
#include "sdk/cloud/protocol/feed.pb.h"
#include "service/account/AlbumCaller.h"

namespace cloud::testing {

template <class Values>
const auto& anyOf(const Values& values) {
  return *(values.begin() + static_cast<long>(base::random().below(std::size(values))));
}

/// The service with users 1 and 2, and the test's own record of who may see what. Every name and
/// text is "<space>-<number>": the space is a user's own or an album, the number grows with time.
class SharingWorld {
  const std::filesystem::path folder_;
  uint16_t port_ = 1000;  // of as many digits as the next
  std::optional<service::Cloud> running_;

 public:
  struct Album {
    uint64_t owner = 0;
    size_t space = 0;
    std::vector<std::string> folders;  // the root first
    std::vector<std::string> files;

    const std::string& root() const { return folders.front(); }
  };

  explicit SharingWorld(std::filesystem::path folder) : folder_(std::move(folder)) {
    for (const uint64_t user : {1, 2}) {
      limits_[user][user] = kUnlimited;
      makeAlbum(user);
    }
  }

  service::AlbumCaller as(uint64_t user) { return {cloud, user}; }
  std::string newName(size_t space) { return std::to_string(space) + "-" + std::to_string(++now_); }

  /// Fails the test for what was made in a space while, or since, the user has been out of it.
  void expectVisible(uint64_t user, const std::string& name) const {
    const auto parts = base::split(name, '-');
    ASSERT_EQ(parts.size(), 2u) << name;
    const int limit = limits_.at(user).at(base::toNumber<size_t>(parts[0]).value());
    EXPECT_LE(base::toNumber<int>(parts[1]).value(), limit) << "user " << user << " sees " << name;
  }

  /// Something that a user does on a device that is no part of the test.
  void work() {
    const uint64_t user = 1 + base::random().below(2);
    Album& album = albums[base::random().below(albums.size())];
    service::AlbumCaller caller = as(user);
    switch (base::random().below(12)) {
      case 0:
        return makeAlbum(user);
      case 1:
      case 2:
        return admit(album);
      case 3:
        return expel(album);
      case 4:
        return remember(album.folders,
                        caller.makeAlbum(newName(album.space), anyOf(album.folders)));
      case 5:
      case 6:
        caller.addFile(caller.makeFolder(caller.root(), newName(user)), newName(user), "content");
        return;
      case 7:
        return addNotes(user, base::random().below(10) == 0 ? 55 : 1);
      default:
        return post(album, user, base::random().below(6) == 0 ? 12 : 1);
    }
  }

  /// The cloud ends, and comes back on another port.
  void moveCloud() {
    running_.reset();
    running_.emplace(folder_, service::ContentAddress{.downloadPort = ++port_});
  }

  service::Cloud& cloud = running_.emplace(folder_, service::ContentAddress{.downloadPort = port_});
  std::vector<Album> albums;

 private:
  static constexpr int kUnlimited = std::numeric_limits<int>::max();
  static constexpr size_t kFirstAlbum = 3;
  static constexpr size_t kMostAlbums = 4;

  static void remember(std::vector<std::string>& keys, const std::string& key) {
    if (!key.empty()) keys.push_back(key);
  }

  void makeAlbum(uint64_t owner) {
    if (albums.size() == kMostAlbums) return;
    const size_t space = kFirstAlbum + albums.size();
    limits_[owner][space] = kUnlimited;
    albums.push_back({owner, space, {as(owner).makeAlbum(newName(space))}, {}});
  }

  void admit(const Album& album) {
    // Only the key of a new link lets a removed guest back in.
    const std::string link = as(album.owner).invite(album.root());
    as(3 - album.owner).join(base::fromHex(link.substr(link.rfind('=') + 1)).value());
    limits_[3 - album.owner][album.space] = kUnlimited;
  }

  /// The guest may have left from a phone; only a member can be barred.
  void expel(const Album& album) {
    const uint64_t guest = 3 - album.owner;
    if (limits_[guest][album.space] != kUnlimited) return;
    as(guest).join(album.root());
    as(album.owner).leave(album.root(), guest);
    limits_[guest][album.space] = now_;
  }

  void addNotes(uint64_t user, int count) {
    for (int i = 0; i < count; ++i) {
      zelvar::NoteAddMsgReq request;
      request.set_title(newName(user));
      as(user).ask<zelvar::NoteAddMsgRsp>(14001, request);
    }
  }

  void post(Album& album, uint64_t user, int count) {
    for (int i = 0; i < count; ++i) {
      const std::string name = newName(album.space);
      remember(album.files,
               as(user).post(anyOf(album.folders), service::AlbumCaller::fileNamed(name), name));
    }
  }

  int now_ = 0;
  /// By user and space: the last number that the user may see.
  std::array<std::array<int, kFirstAlbum + kMostAlbums>, 3> limits_{};
};

}  // namespace cloud::testing
