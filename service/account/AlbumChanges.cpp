#include "service/account/AlbumChanges.h"

#include <set>

#include "base/Clock.h"
#include "base/Text.h"
#include "sdk/cloud/protocol/item.pb.h"
#include "service/account/BinTime.h"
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
  std::set<uint64_t> givers;
  for (const Entry& each : entries) {
    // It may lie in one of the others, and have gone with that.
    const std::optional<Entry> entry = account.tree.find(album.id, each.key);
    if (!entry) continue;
    account.tree.throwAway(*entry);
    account.tree.handOver(
        *entry, [&](const Entry& part) { return *givers.insert(giverOf(album, part)).first; });
  }
  for (const uint64_t giver : givers) {
    Account other = account;
    other.user = giver;
    passBinTime(other, base::clock().wallMs());
  }
  account.albums.report(album, account.user, "删除了" + std::to_string(entries.size()) + "项");
}

void dissolveAlbum(Account& account, const Album& album) {
  deleteInAlbum(account, album, {account.tree.gather(account.tree.root(album.id), album.name)});
  account.albums.dissolve(album);
}

}  // namespace service
