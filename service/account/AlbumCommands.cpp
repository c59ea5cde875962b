// Shared albums as a whole, and their members.

#include "service/account/AlbumChanges.h"
#include "service/account/AlbumItems.h"

namespace service {
namespace {

constexpr int kRedDotQuery = 1;

void createAlbum(Account& account, const zelvar::ShareDirDirCreateMsgReq& request,
                 zelvar::ShareDirDirCreateMsgRsp& reply) {
  if (!request.has_parent_dirkey()) {
    const Album album =
        account.albums.create(account.user, request.dir_name(), request.description());
    return fillAlbum(account, album, *reply.mutable_dir());
  }
  const auto [album, parent] = account.albums.folder(account.user, request.parent_dirkey());
  fillFolder(account, album, makeAlbumFolder(account, album, parent, request.dir_name()),
             *reply.mutable_dir());
}

void modifyAlbum(Account& account, const zelvar::ShareDirDirModifyMsgReq& request,
                 zelvar::ShareDirDirModifyMsgRsp&) {
  AlbumEntry found = account.albums.folder(account.user, request.dirkey());
  if (request.has_description()) {
    found.album.description = request.description();
    account.albums.describe(found.album);
  }
  if (request.has_dir_name()) renameInAlbum(account, found, request.dir_name());
}

void removeAlbum(Account& account, const zelvar::ShareDirDirDeleteMsgReq& request,
                 zelvar::ShareDirDirDeleteMsgRsp&) {
  const auto [album, folder] = account.albums.folder(account.user, request.dirkey());
  if (folder.parent != 0) return deleteInAlbum(account, album, {folder});
  if (account.user != album.owner) throw Refusal{Code::notAllowed};
  dissolveAlbum(account, album);
}

void joinAlbum(Account& account, const zelvar::ShareDirDirJoinMsgReq& request,
               zelvar::ShareDirDirJoinMsgRsp&) {
  if (const std::optional<Album> album = account.albums.join(account.user, request.dirkey())) {
    account.albumFeed.tellOfJoin(*album, account.user);
  }
}

void leaveAlbum(Account& account, const zelvar::ShareDirDirLeaveMsgReq& request,
                zelvar::ShareDirDirLeaveMsgRsp&) {
  const Album album = account.albums.folder(account.user, request.dirkey()).album;
  const uint64_t member = request.uin() != 0 ? request.uin() : account.user;
  const bool isRemoved = member != account.user;
  // The owner cannot leave, only dissolve the album.
  if (member == album.owner || (isRemoved && account.user != album.owner)) {
    throw Refusal{Code::notAllowed};
  }
  account.albums.leave(album, member, isRemoved);
}

/// Always the whole list: a client's version also moves without the list.
void listAlbums(const View& account, const zelvar::ShareDirDirListMsgReq& request,
                zelvar::ShareDirDirListMsgRsp& reply) {
  for (const Album& album : account.albums.of(account.user)) {
    zelvar::ShareDirDir item;
    fillAlbum(account, album, item);
    if (request.query_type() != kRedDotQuery || item.red_dot() != 0) {
      *reply.add_dirs() = std::move(item);
    }
  }
  reply.set_server_version(std::to_string(account.albums.lastChange(account.user)));
}

void showAlbum(const View& account, const zelvar::ShareDirDirMsgReq& request,
               zelvar::ShareDirDirMsgRsp& reply) {
  const auto [album, folder] = account.albums.folder(account.user, request.dirkey());
  if (folder.parent != 0) throw Refusal{Code::noFolder};
  fillAlbum(account, album, *reply.mutable_dir());
}

}  // namespace

std::vector<Command> albumCommands() {
  return {once(command(245200, &createAlbum)),
          command(245201, &modifyAlbum),
          once(withReserve(DiskReserve::Use::erase, command(245202, &removeAlbum))),
          command(245203, &joinAlbum),
          once(command(245204, &leaveAlbum)),
          command(245205, &listAlbums),
          command(245206, &showAlbum)};
}

}  // namespace service
