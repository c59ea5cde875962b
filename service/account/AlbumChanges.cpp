#include "service/account/AlbumChanges.h"

#include <map>
#include <ranges>
#include <utility>

#include "base/Text.h"
#include "sdk/cloud/protocol/item.pb.h"
#include "service/account/Items.h"
#include "service/account/Values.h"

namespace service {
namespace {

/// Who has put it there.
uint64_t giverOf(const Album& album, const Entry& entry) {
  zelvar::DirExtInfo folder;
  if (entry.isFolder) folder.ParseFromString(entry.media);
  const uint64_t giver = entry.isFolder ? folder.owner_uin() : mediaOf(entry).uploader_uin();
  return giver != 0 ? giver : album.owner;
}

/// Takes out of a folder what others than its maker have put there. Each of them gets a folder of
/// that name, which lies in it, with their files in the same subfolders.
std::map<uint64_t, Entry> takeOutOthers(Account& account, const Album& album, const Entry& top) {
  struct Level {
    Entry folder;
    size_t above = 0;
  };
  std::vector<Level> levels{{top}};
  std::map<std::pair<uint64_t, size_t>, Entry> copies;
  const auto copyFor = [&](uint64_t giver, size_t level) -> const Entry& {
    std::vector<size_t> missing;  // no recursion: folders may lie deeper than the stack allows
    for (size_t each = level; !copies.contains({giver, each}); each = levels[each].above) {
      missing.push_back(each);
      if (each == 0) break;
    }
    for (const size_t each : missing | std::views::reverse) {
      const Entry& parent = each == 0 ? top : copies.at({giver, levels[each].above});
      const std::string name = account.tree.freeName(parent, levels[each].folder.name);
      copies.emplace(std::pair(giver, each), account.tree.makeFolder(parent, name));
    }
    return copies.at({giver, level});
  };
  const uint64_t maker = giverOf(album, top);
  for (size_t level = 0; level < levels.size(); ++level) {
    for (const Entry& entry : account.tree.children(levels[level].folder)) {
      const uint64_t giver = giverOf(album, entry);
      if (entry.isFolder) {
        levels.push_back({entry, level});
      } else if (giver != maker) {
        account.tree.move(entry, copyFor(giver, level), entry.name);
      }
    }
  }
  std::map<uint64_t, Entry> tops;
  for (const auto& [place, copy] : copies) {
    if (place.second == 0) tops.emplace(place.first, copy);
  }
  return tops;
}

void throwAway(Account& account, const Entry& entry, uint64_t giver) {
  account.tree.throwAway(entry);
  account.tree.handOver(entry, giver);
}

}  // namespace

std::string inviteToAlbum(Account& account, const std::string& dirkey) {
  const Album album = account.albums.folder(account.user, dirkey).album;
  const std::string key = base::toHex(account.albums.invite(album, account.user));
  return "zelvar://group_join?group_owner_uin=" + std::to_string(album.owner) +
         "&invite_nickname=" + base::percentEncode(nicknameOf(account, account.user)) +
         "&dir_key=" + key + "&dir_name=" + base::percentEncode(album.name) + "&group_key=" + key;
}

Entry makeAlbumFolder(Account& account, const Album& album, const Entry& parent,
                      const std::string& name) {
  const Entry folder = account.tree.makeFolder(parent, name);
  zelvar::DirExtInfo details;
  details.set_owner_uin(account.user);
  account.tree.setMedia(folder, details.SerializeAsString());
  account.albums.report(album, account.user, "新建了文件夹");
  return account.tree.folder(album.id, folder.key);
}

void renameInAlbum(Account& account, const AlbumEntry& found, const std::string& name) {
  Album album = found.album;
  if (found.entry.parent == 0) {
    album.name = name;
    account.albums.describe(album);
  } else {
    account.tree.rename(found.entry, name);
  }
  account.albums.report(album, account.user, "重命名了" + name);
}

void deleteInAlbum(Account& account, const Album& album, const std::vector<Entry>& entries) {
  if (entries.empty()) return;
  for (const Entry& each : entries) {
    // It may lie in one of the others, and have gone with that.
    const std::optional<Entry> entry = account.tree.find(album.id, each.key);
    if (!entry) continue;
    if (entry->isFolder) {
      for (const auto& [giver, part] : takeOutOthers(account, album, *entry)) {
        throwAway(account, part, giver);
      }
    }
    throwAway(account, *entry, giverOf(album, *entry));
  }
  account.albums.report(album, account.user, "删除了" + std::to_string(entries.size()) + "项");
}

void dissolveAlbum(Account& account, const Album& album) {
  deleteInAlbum(account, album, account.tree.children(account.tree.root(album.id)));
  account.albums.dissolve(album);
}

}  // namespace service
