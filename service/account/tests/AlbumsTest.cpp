#include <gmock/gmock.h>

#include <regex>
#include <set>

#include "base/Digest.h"
#include "base/Text.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/protocol/albumfeed.pb.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "sdk/cloud/protocol/transfer.pb.h"
#include "service/account/AlbumCaller.h"
#include "service/account/Refusal.h"

namespace service {
namespace {

using namespace zelvar;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

constexpr int kNoFolder = static_cast<int>(Code::noFolder);
constexpr int kNoFile = static_cast<int>(Code::noFile);
constexpr int kNotAllowed = static_cast<int>(Code::notAllowed);

/// Ada owns an album with one picture, Ben is a member, Eve is none.
class SharedAlbums : public ::testing::Test {
 protected:
  SharedAlbums() {
    ada.invite(album);
    ben.join(album);
  }

  std::string comment(AlbumCaller& caller, const std::string& repliesTo = {}) {
    ShareDirFileAddCommentMsgReq request;
    request.set_file_id(file);
    request.set_content("nice");
    request.mutable_reply()->set_comment_id(repliesTo);
    return caller.ask<ShareDirFileAddCommentMsgRsp>(245224, request).text();
  }

  static ShareDirMessageListMsgRsp messages(AlbumCaller& caller) {
    return caller.ask<ShareDirMessageListMsgRsp>(245250, ShareDirMessageListMsgReq());
  }
  static ShareDirFeedListMsgRsp feed(AlbumCaller& caller, int loadType = 0,
                                     const std::string& version = {}) {
    ShareDirFeedListMsgReq request;
    request.set_load_type(loadType);
    request.set_local_version(version);
    return caller.ask<ShareDirFeedListMsgRsp>(245240, request);
  }

  /// Takes everything out of the bin; then the paths of all that the user has.
  static std::set<std::string> restored(AlbumCaller& caller) {
    DiskRecycleListMsgReq request;
    request.set_count(100);
    const auto bin = caller.ask<DiskRecycleListMsgRsp>(2702, request);
    DiskRecycleDirFileBatchRestoreMsgReq restore;
    for (const auto& dir : bin.dirs()) restore.add_dirs()->set_dirkey(dir.dirkey());
    for (const auto& file : bin.files()) restore.add_files()->set_file_id(file.file_id());
    caller.ask<DiskRecycleDirFileBatchRestoreMsgRsp>(2708, restore);
    std::set<std::string> paths;
    addPaths(caller, caller.root(), "", paths);
    return paths;
  }
  static void addPaths(AlbumCaller& caller, const std::string& folder, const std::string& path,
                       std::set<std::string>& paths) {
    DiskDirFileInfoListMsgReq request;
    request.set_dirkey(folder);
    request.set_load_type(1);
    const auto inside = caller.ask<DiskDirFileInfoListMsgRsp>(2222, request);
    if (inside.dirs().empty() && inside.files().empty() && !path.empty()) paths.insert(path);
    for (const auto& file : inside.files()) paths.insert(path + file.file_name());
    for (const auto& dir : inside.dirs()) {
      addPaths(caller, dir.dirkey(), path + dir.dir_name() + "/", paths);
    }
  }

  const base::testing::TempFolder folder;
  Cloud cloud{folder.path()};
  AlbumCaller ada{cloud, 1};
  AlbumCaller ben{cloud, 2};
  AlbumCaller eve{cloud, 3};
  const std::string album = ada.makeAlbum("trip");
  const std::string file = ada.post(album, AlbumCaller::fileNamed("lake.jpg"), "first day");
};

TEST_F(SharedAlbums, LeavingAndDissolvingEndWellWhenTheirResponseWasLost) {
  ExtReqHead head;
  head.set_request_name("0A000000-0000-4000-8000-000000000001");
  const auto repeat = [&](const AlbumCaller& caller, uint32_t number, const auto& request) {
    const std::string bytes = packRequest(&head, number, request).value();
    for (int times = 0; times < 2; ++times) {
      EXPECT_EQ(cloud.answer(caller.user(), "x." + std::to_string(number), bytes).code, 0);
    }
  };
  ShareDirDirLeaveMsgReq leave;
  leave.set_dirkey(album);
  repeat(ben, 245204, leave);
  ShareDirDirDeleteMsgReq dissolve;
  dissolve.set_dirkey(album);
  repeat(ada, 245202, dissolve);
}

TEST_F(SharedAlbums, JoiningTakesAnInvitationAndARemovedMemberANewOne) {
  const std::string closed = ada.makeAlbum("closed");
  eve.join(closed);
  EXPECT_EQ(eve.code(), kNoFolder);
  eve.join(ada.root());
  EXPECT_EQ(eve.code(), kNoFolder);
  EXPECT_THAT(ben.invite(album), HasSubstr("&dir_key=" + base::toHex(album)));
  eve.join(album);
  EXPECT_EQ(ada.albums().dirs(1).user_count(), 3u);

  ben.leave(album, eve.user());
  EXPECT_EQ(ben.code(), kNotAllowed);
  ada.leave(album);
  EXPECT_EQ(ada.code(), kNotAllowed);
  ShareDirDirDeleteMsgReq dissolve;
  dissolve.set_dirkey(album);
  ben.ask<ShareDirDirDeleteMsgRsp>(245202, dissolve);
  EXPECT_EQ(ben.code(), kNotAllowed);
  ada.leave(album, eve.user());
  ben.invite(album);
  eve.join(album);
  EXPECT_EQ(eve.code(), kNoFolder);

  // An invitation that the owner makes for somebody else does not revive the keys that she kept.
  const std::string link = ada.invite(album);
  const std::string fresh = base::fromHex(link.substr(link.rfind('=') + 1)).value();
  eve.join(album);
  EXPECT_EQ(eve.code(), kNoFolder);
  eve.join(fresh);
  EXPECT_EQ(eve.code(), 0);
  ada.leave(album, eve.user());
  ada.invite(album);
  eve.join(fresh);
  EXPECT_EQ(eve.code(), kNoFolder);
}

TEST_F(SharedAlbums, AddressesThatARemovedMemberKeptOpenNothing) {
  using Address = std::pair<std::string, std::string>;  // target and cookie
  const auto addressesOf = [&](AlbumCaller& member) {
    const auto target = [](const std::string& url) { return url.substr(url.find('/', 8)); };
    ShareDirFileBatchDownloadMsgReq request;
    request.add_files()->set_file_id(file);
    const auto link = member.ask<ShareDirFileBatchDownloadMsgRsp>(245227, request).files(0);
    const std::string thumbnail = member.listAlbum(album).files(0).ext_info().thumb_url();
    return std::vector<Address>{
        {target(link.download_url()), link.cookie_name() + "=" + link.cookie_value()},
        {target(thumbnail) + "&size=64*64", ""}};
  };
  const auto opens = [&](const Address& at) { return bool(cloud.download(at.first, at.second)); };
  const std::vector<Address> kept = addressesOf(ben);
  const std::vector<Address> owners = addressesOf(ada);
  EXPECT_TRUE(std::ranges::all_of(kept, opens));

  ada.leave(album, ben.user());
  EXPECT_TRUE(std::ranges::none_of(kept, opens));
  EXPECT_TRUE(std::ranges::all_of(owners, opens));
  for (const char* forgery : {"$1.1.", ""}) {  // the owner's number, or none
    const auto forged = [&](const std::string& text) {
      return std::regex_replace(text, std::regex(R"((\d{19})\.2\.)"), forgery);
    };
    for (const Address& at : kept) {
      const Address changed{forged(at.first), forged(at.second)};
      EXPECT_NE(changed, at);
      EXPECT_FALSE(opens(changed));
    }
  }
}

TEST_F(SharedAlbums, FoldersMayLieInEachOtherHoweverDeep) {
  constexpr int kDepth = 10'000;
  const std::string top = ada.makeFolder(ada.root(), "top");
  std::string place = top;
  for (int depth = 1; depth < kDepth; ++depth) place = ada.makeFolder(place, "in");
  ada.addFile(place, "deep.jpg", "deep");

  ZelvarShareAddV2MsgReq share;
  share.add_dirs()->set_dirkey(top);
  const std::string link = ada.ask<ZelvarShareAddV2MsgRsp>(12100, share).share_link();
  ZelvarShareSaveDataMsgReq save;
  save.set_share_key(link.substr(link.rfind('/') + 1));
  save.set_dst_dirkey(eve.root());
  eve.ask<ZelvarShareSaveDataMsgRsp>(12005, save);
  EXPECT_EQ(eve.code(), 0);

  ShareDirDirFileCopyFromZelvarMsgReq copyIn;
  copyIn.set_dst_dirkey(album);
  copyIn.add_dirs()->set_dirkey(top);
  ada.ask<ShareDirDirFileCopyFromZelvarMsgRsp>(245230, copyIn);
  EXPECT_EQ(ada.code(), 0);

  DiskPicBackupReq photo;
  photo.set_file_name("IMG_1.jpg");
  photo.set_sha(base::sha1("deep"));
  photo.set_file_size(4);
  photo.set_auto_backup(true);
  const std::string path = ada.ask<DiskPicBackupRsp>(2803, photo).backup_path();
  EXPECT_TRUE(path.starts_with("Zelvar/top/in/") && path.size() > kDepth) << path.substr(0, 100);
}

TEST_F(SharedAlbums, OwnDisksAndAlbumsDoNotReachEachOther) {
  const std::string secret = ada.addFile(ada.root(), "secret.txt", "secret");
  ShareDirDirFileCopyFromZelvarMsgReq copyIn;
  copyIn.set_src_dirkey(ada.root());
  copyIn.set_dst_dirkey(album);
  copyIn.add_files()->set_file_id(secret);
  ben.ask<ShareDirDirFileCopyFromZelvarMsgRsp>(245230, copyIn);
  EXPECT_EQ(ben.code(), kNoFile);

  // Eve names an album of her own, and a file of another.
  ShareDirDirFileCopyToZelvarMsgReq copyOut;
  copyOut.set_src_dirkey(eve.makeAlbum("mine"));
  copyOut.set_dst_dirkey(eve.root());
  copyOut.add_files()->set_file_id(file);
  eve.ask<ShareDirDirFileCopyToZelvarMsgRsp>(245231, copyOut);
  EXPECT_EQ(eve.code(), kNoFile);

  ben.listAlbum(ada.root());
  EXPECT_EQ(ben.code(), kNoFolder);
  ada.makeFolder(album, "by the disk's command");
  EXPECT_NE(ada.code(), 0);
}

TEST_F(SharedAlbums, AnUploadOfAMemberWhoIsRemovedMeanwhileEndsInTheirOwnDisk) {
  const auto ticket = ben.announce(album, AlbumCaller::fileNamed("late.jpg"), "batch");
  EXPECT_EQ(cloud.upload(ticket.check_key())->user, ben.user());
  ada.leave(album, ben.user());
  EXPECT_TRUE(cloud.finishUpload(ticket.check_key()));
  EXPECT_EQ(ada.listAlbum(album).files_size(), 1);
  DiskDirFileInfoListMsgReq own;
  own.set_dirkey(ben.root());
  own.set_load_type(1);
  EXPECT_EQ(ben.ask<DiskDirFileInfoListMsgRsp>(2222, own).files(0).file_name(), "late.jpg");
}

TEST_F(SharedAlbums, NewsReachTheOtherMembersUntilTheyLook) {
  ada.listAlbum(album);
  ben.post(album, AlbumCaller::fileNamed("a.jpg"), "evening");
  ben.post(album, AlbumCaller::fileNamed("b.jpg"), "evening");
  const ShareDirDir seen = ada.albums().dirs(0);
  EXPECT_EQ(seen.red_dot(), 1u);
  EXPECT_EQ(seen.recent_op().description(), "Somebody上传了2个文件");
  EXPECT_EQ(seen.dir().cover_file().file_name(), "b.jpg");
  EXPECT_EQ(ben.albums().dirs(0).red_dot(), 0u);
  EXPECT_EQ(feed(ada).feeds(0).files_size(), 2);
  ada.listAlbum(album);
  EXPECT_EQ(ada.albums().dirs(0).red_dot(), 0u);

  ShareDirDirFileCopyFromZelvarMsgReq copyIn;
  copyIn.set_dst_dirkey(album);
  for (const char* const name : {"c.jpg", "d.jpg", "e.jpg"}) {
    copyIn.add_files()->set_file_id(ben.addFile(ben.root(), name, name));
  }
  ben.ask<ShareDirDirFileCopyFromZelvarMsgRsp>(245230, copyIn);
  EXPECT_EQ(ada.albums().dirs(0).red_dot(), 1u);
  EXPECT_EQ(ada.albums().dirs(0).recent_op().description(), "Somebody上传了3个文件");
}

TEST_F(SharedAlbums, AMemberWithoutANameIsKnownByTheNumber) {
  cloud.addUser(4, "");
  AlbumCaller nameless{cloud, 4};
  nameless.join(album);
  EXPECT_EQ(ada.albums().dirs(0).recent_op().description(), "4加入了共享目录");
}

TEST_F(SharedAlbums, AFileThatAnotherMemberHasPostedIsPostedOnceMore) {
  const FileItem lake = AlbumCaller::fileNamed("lake.jpg");
  ShareDirDirFileCopyFromZelvarMsgReq copy;
  copy.set_dst_dirkey(album);
  copy.add_files()->set_file_id(ben.addFile(ben.root(), "lake.jpg", "lake.jpg"));
  const auto add = [&](bool isUpload) {
    if (isUpload) {
      ben.post(album, lake, "mine");
    } else {
      ben.ask<ShareDirDirFileCopyFromZelvarMsgRsp>(245230, copy);
    }
  };
  for (const bool isUpload : {true, false}) {
    const int before = feed(ada).feeds_size();
    add(isUpload);
    add(isUpload);  // the first answer was lost
    EXPECT_EQ(feed(ada).feeds_size(), before + 1);
    const ShareDirFileListMsgRsp listed = ada.listAlbum(album);
    EXPECT_EQ(listed.files_size(), 2);
    ShareDirDirFileBatchDeleteMsgReq remove;
    remove.set_parent_dirkey(album);
    for (const auto& each : listed.files()) {
      if (each.ext_info().uploader_uin() == ben.user()) {
        remove.add_files()->set_file_id(each.file_id());
      }
    }
    ben.ask<ShareDirDirFileBatchDeleteMsgRsp>(245221, remove);
  }
}

TEST_F(SharedAlbums, APostThatIsAskedForNamesAllOfItsFiles) {
  constexpr int kFiles = 120;
  for (int i = 0; i < kFiles; ++i) {
    ben.post(album, AlbumCaller::fileNamed(std::to_string(i) + ".jpg"), "evening");
  }
  ShareDirFeedMsgReq request;
  request.set_feed_id(feed(ada).feeds(0).feed_id());
  EXPECT_EQ(ada.ask<ShareDirFeedMsgRsp>(245241, request).feed().files_size(), kFiles);
}

TEST_F(SharedAlbums, CommentsBelongToTheirAuthorsAndGoWithTheirFile) {
  const std::string question = comment(ben);
  const std::string reply = comment(ada, question);
  EXPECT_EQ(messages(ada).messages(0).comment().comment_id(), question);
  EXPECT_EQ(messages(ben).messages(0).comment().reply().user().uin(), ben.user());

  ShareDirFileDeleteCommentMsgReq remove;
  remove.set_file_id(file);
  remove.set_comment_id(reply);
  ben.ask<ShareDirFileDeleteCommentMsgRsp>(245225, remove);
  EXPECT_EQ(ben.code(), kNotAllowed);
  EXPECT_EQ(ben.listAlbum(album).files(0).ext_info().comment_count(), 2u);

  ShareDirDirFileBatchDeleteMsgReq batch;
  batch.set_parent_dirkey(album);
  batch.add_files()->set_file_id(file);
  ben.ask<ShareDirDirFileBatchDeleteMsgRsp>(245221, batch);
  EXPECT_EQ(messages(ben).messages_size(), 0);
  EXPECT_EQ(feed(ben).feeds_size(), 0);
  EXPECT_EQ(ben.albums().dirs(0).file_count(), 0u);
}

TEST_F(SharedAlbums, WhatIsDeletedGoesIntoTheBinOfWhoeverHasPutItThere) {
  const std::string day = ada.makeAlbum("day", album);
  const std::string evening = ada.makeAlbum("evening", day);
  ada.post(day, AlbumCaller::fileNamed("hut.jpg"));
  ben.post(evening, AlbumCaller::fileNamed("party.jpg"));
  ben.post(album, AlbumCaller::fileNamed("map.pdf"));
  LibPicVideoInfoListGetMsgReq backedUp;
  backedUp.set_local_version(
      ben.ask<LibPicVideoInfoListGetMsgRsp>(26114, backedUp).server_version());

  ShareDirDirFileBatchDeleteMsgReq remove;
  remove.set_parent_dirkey(album);
  remove.add_dirs()->set_dirkey(day);
  remove.add_files()->set_file_id(file);
  ben.ask<ShareDirDirFileBatchDeleteMsgRsp>(245221, remove);
  EXPECT_THAT(restored(ada), ElementsAre("day/evening/", "day/hut.jpg", "lake.jpg"));
  EXPECT_EQ(ben.ask<LibPicVideoInfoListGetMsgRsp>(26114, backedUp).items_size(), 0)
      << "a phone backs up no photo that it finds here";
  EXPECT_THAT(restored(ben), ElementsAre("day/evening/party.jpg"));

  ShareDirDirDeleteMsgReq dissolve;
  dissolve.set_dirkey(album);
  ada.ask<ShareDirDirDeleteMsgRsp>(245202, dissolve);
  EXPECT_THAT(restored(ben), ElementsAre("day/evening/party.jpg", "trip/map.pdf"));
  const auto user = ada.ask<DiskUserInfoGetMsgRsp>(2201, DiskUserInfoGetMsgReq());
  EXPECT_EQ(user.used_space(), std::string("hut.jpglake.jpg").size());
}

TEST_F(SharedAlbums, TheFeedIsPagedAndTellsWhenNothingIsNewer) {
  for (int i = 0; i < 25; ++i) ben.post(album, AlbumCaller::fileNamed(std::to_string(i)));
  const auto first = feed(ada);
  const auto second = feed(ada, 1, first.server_version());
  EXPECT_EQ(first.feeds(0).files(0).file_name(), "24");
  EXPECT_EQ(first.feeds_size() + second.feeds_size(), 26);
  EXPECT_TRUE(!first.list_flag() && second.list_flag());
  const auto quiet = feed(ada, 0, second.server_version());
  EXPECT_EQ(quiet.feeds_size(), 0);
  EXPECT_EQ(quiet.server_version(), second.server_version());
  comment(ben);
  EXPECT_EQ(feed(ada, 0, second.server_version()).feeds_size(), 20);
  EXPECT_EQ(feed(eve).feeds_size(), 0);
}

}  // namespace
}  // namespace service
