#include "service/home/SampleSharing.h"

#include <algorithm>
#include <span>

#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/picgroup.pb.h"
#include "service/account/AlbumCaller.h"

namespace service {
namespace {

using Pictures = std::span<const zelvar::FileItem>;

constexpr size_t kPicturesInSet = 6;
constexpr const char* kGroupName = "精选";

/// Spread over all that the user has.
std::vector<zelvar::FileItem> pickPictures(CloudCaller& caller, size_t count) {
  zelvar::LibInfoListGetMsgReq request;
  request.set_file_type(2);
  request.set_load_type(1);
  const auto reply = caller.ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
  std::vector<zelvar::FileItem> all(reply.files().begin(), reply.files().end());
  if (all.size() < count) return {};
  std::ranges::sort(all, {}, &zelvar::FileItem::file_name);
  std::vector<zelvar::FileItem> picked;
  for (size_t i = 0; i < count; ++i) picked.push_back(all[i * all.size() / count]);
  return picked;
}

void addGroup(CloudCaller& caller, Pictures pictures) {
  zelvar::LibCreatePicGroupMsgReq create;
  create.set_group_name(kGroupName);
  caller.ask<zelvar::LibCreatePicGroupMsgRsp>(26122, create);
  const auto known =
      caller.ask<zelvar::LibGetPicGroupMsgRsp>(26121, zelvar::LibGetPicGroupMsgReq());

  zelvar::DiskPicGroupIDMoveMsgReq move;
  for (const auto& group : known.groups()) {
    if (group.group_name() == kGroupName)
      move.set_dst_group_id(static_cast<uint64_t>(group.group_id()));
  }
  for (const zelvar::FileItem& picture : pictures) move.add_files()->set_file_id(picture.file_id());
  caller.ask<zelvar::DiskPicGroupIDMoveMsgRsp>(2624, move);
}

void praise(AlbumCaller& caller, const std::string& fileId) {
  zelvar::ShareDirFileLikeMsgReq like;
  like.set_file_id(fileId);
  like.set_like(true);
  caller.ask<zelvar::ShareDirFileLikeMsgRsp>(245226, like);

  zelvar::ShareDirFileMsgReq file;
  file.set_file_id(fileId);
  if (caller.ask<zelvar::ShareDirFileMsgRsp>(245223, file).comments_size() > 0) return;
  zelvar::ShareDirFileAddCommentMsgReq comment;
  comment.set_file_id(fileId);
  comment.set_content("这张真好看！");
  caller.ask<zelvar::ShareDirFileAddCommentMsgRsp>(245224, comment);
}

void addAlbum(AlbumCaller& owner, Pictures ownPictures, AlbumCaller& guest,
              Pictures guestPictures) {
  const auto known = owner.albums();
  const std::string album =
      known.dirs().empty() ? owner.makeAlbum("一起旅行") : known.dirs(0).dir().dirkey();
  owner.invite(album);
  guest.join(album);
  std::string lastId;
  for (const zelvar::FileItem& picture : ownPictures)
    lastId = owner.post(album, picture, "路上的风景");
  for (const zelvar::FileItem& picture : guestPictures) guest.post(album, picture, "我拍的几张");
  praise(guest, lastId);
}

}  // namespace

void addSampleSharing(Cloud& cloud, uint64_t user, uint64_t friendUser) {
  AlbumCaller owner(cloud, user);
  AlbumCaller guest(cloud, friendUser);
  const std::vector<zelvar::FileItem> picked = pickPictures(owner, 3 * kPicturesInSet);
  if (picked.empty()) return;
  const auto set = [&](size_t n) {
    return Pictures(picked).subspan(n * kPicturesInSet, kPicturesInSet);
  };
  addGroup(owner, set(0));
  addAlbum(owner, set(1), guest, set(2));
}

}  // namespace service
