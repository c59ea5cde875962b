#include <gmock/gmock.h>

#include "base/Text.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/protocol/albumfeed.pb.h"
#include "service/account/AlbumCaller.h"
#include "service/account/Refusal.h"

namespace service {
namespace {

using namespace zelvar;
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

  const base::testing::TempFolder folder;
  Cloud cloud{folder.path()};
  AlbumCaller ada{cloud, 1};
  AlbumCaller ben{cloud, 2};
  AlbumCaller eve{cloud, 3};
  const std::string album = ada.makeAlbum("trip");
  const std::string file = ada.post(album, AlbumCaller::fileNamed("lake.jpg"), "first day");
};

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
  ada.leave(album, eve.user());
  ben.invite(album);
  eve.join(album);
  EXPECT_EQ(eve.code(), kNoFolder);
  ada.invite(album);
  eve.join(album);
  EXPECT_EQ(eve.code(), 0);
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
