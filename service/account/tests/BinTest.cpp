#include "sdk/cloud/protocol/account.pb.h"
#include "service/account/AlbumCaller.h"
#include "service/account/tests/CloudTest.h"

namespace service {
namespace {

using BinTest = CloudTest;

TEST_F(BinTest, TheBinGivesBackWholeFoldersAndForgetsThemAfterAMonth) {
  std::string root;
  std::string trip;
  steps([&] {
    root = ada->root();
    trip = ada->makeFolder(root, "trip");
    ada->addFile(trip, "photo.jpg", "photo");
    EXPECT_EQ(throwAway(*ada, root, trip), 0);
    // The answer was lost: asking again is no mistake.
    EXPECT_EQ(throwAway(*ada, root, trip), 0);
    ASSERT_EQ(bin().dirs_size(), 1);
    EXPECT_EQ(bin().dirs(0).time_left() - bin().dirs(0).delete_time(), 30ull * 24 * 3600 * 1000);

    ada->makeFolder(root, "trip");
    zelvar::DiskRecycleDirFileBatchRestoreMsgReq request;
    request.add_dirs()->set_dirkey(trip);
    EXPECT_EQ(
        ada->ask<zelvar::DiskRecycleDirFileBatchRestoreMsgRsp>(2708, request).dirs(0).ret_code(),
        0);
    EXPECT_EQ(namesIn(*ada, root), (Names{"trip(1)/", "trip/"}));
    EXPECT_EQ(namesIn(*ada, trip), Names{"photo.jpg"});
    EXPECT_EQ(throwAway(*ada, root, trip), 0);
  });
  const int64_t now = machine.clock().wallMs();
  machine.setWallMs(now + 100 * 24 * 3'600'000LL);  // a clock that is wrong for a while
  steps([&] { EXPECT_EQ(bin().dirs_size(), 1); });
  machine.setWallMs(now);
  steps([&] { EXPECT_EQ(bin().dirs_size(), 1); });

  liveForWeeks(4);
  steps([&] { EXPECT_EQ(bin().dirs_size(), 1); });
  liveForWeeks(1);
  steps([&] { EXPECT_EQ(bin().dirs_size(), 0); });
  machine.runFor(24h);
  steps([&] {
    EXPECT_EQ(bin().dirs_size(), 0);
    const auto info =
        ada->ask<zelvar::DiskUserInfoGetMsgRsp>(2201, zelvar::DiskUserInfoGetMsgReq());
    EXPECT_EQ(info.used_space(), 0u);
  });
}

TEST_F(BinTest, ShowsWhenSomethingWasThrownAwayHoweverLongNobodyLooked) {
  uint64_t thrownAway = 0;
  steps([&] {
    const std::string file = ada->addFile(ada->root(), "a.txt", "a");
    EXPECT_EQ(throwAway(*ada, ada->root(), "", file), 0);
    thrownAway = bin().files(0).delete_time();
  });
  machine.runFor(20 * 24h);
  steps([&] {
    const auto file = bin().files(0);
    EXPECT_EQ(file.delete_time(), thrownAway);
    EXPECT_GT(file.time_left(), thrownAway + 30ull * 24 * 3600 * 1000) << "nobody could see it";
  });
}

TEST_F(BinTest, WhatTheBinGivesBackLiesInTheRoot) {
  steps([&] {
    const std::string root = ada->root();
    const std::string trip = ada->makeFolder(root, "trip");
    const std::string photo = ada->addFile(trip, "photo.jpg", "photo");
    ASSERT_EQ(throwAway(*ada, trip, "", photo), 0);

    zelvar::DiskRecycleDirFileBatchRestoreMsgReq request;
    request.add_files()->set_file_id(photo);
    ada->ask<zelvar::DiskRecycleDirFileBatchRestoreMsgRsp>(2708, request);
    EXPECT_EQ(namesIn(*ada, root), (Names{"photo.jpg", "trip/"}));
    EXPECT_EQ(namesIn(*ada, trip), Names{});
  });
}

TEST_F(BinTest, ListsTellOfWhatIsBackAndNotOfItsRemoval) {
  steps([&] {
    const std::string root = ada->root();
    const std::string trip = ada->makeFolder(root, "trip");
    ada->addFile(trip, "lake.jpg", "lake");
    const std::string photo = ada->addFile(trip, "photo.jpg", "photo");
    zelvar::DiskDirFileInfoListMsgReq folders;
    folders.set_dirkey(root);
    zelvar::LibInfoListGetMsgReq photos;
    photos.set_file_type(static_cast<int>(FileKind::picture));
    const auto news = [&] {
      const auto inRoot = ada->ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, folders);
      const auto ofAll = ada->ask<zelvar::LibInfoListGetMsgRsp>(26113, photos);
      folders.set_local_version(inRoot.server_version());
      photos.set_local_version(ofAll.server_version());
      Names names;
      for (const auto& each : inRoot.dirs())
        names.push_back(each.change_status() ? "no folder" : each.dir_name());
      for (const auto& each : ofAll.files())
        names.push_back(each.change_status() ? "no photo" : each.file_name());
      return names;
    };
    const auto restore = [&] {
      zelvar::DiskRecycleDirFileBatchRestoreMsgReq request;
      request.add_dirs()->set_dirkey(trip);
      ada->ask<zelvar::DiskRecycleDirFileBatchRestoreMsgRsp>(2708, request);
    };
    news();
    throwAway(*ada, trip, "", photo);
    EXPECT_EQ(news(), Names{"no photo"});
    throwAway(*ada, root, trip);
    EXPECT_EQ(news(), (Names{"no folder", "no photo"})) << "one had gone before";
    restore();
    EXPECT_EQ(news(), (Names{"trip", "lake.jpg"}));
    throwAway(*ada, root, trip);
    restore();
    EXPECT_EQ(news(), (Names{"trip", "lake.jpg"}));
  });
}

TEST_F(BinTest, TheBinKeepsWhatWasThrownAwayWhileTheClockWasBehind) {
  steps([this] { bin(); });
  const int64_t now = machine.clock().wallMs();
  machine.setWallMs(now - 60 * 24 * 3'600'000LL);
  steps([this] {
    const std::string file = ada->addFile(ada->root(), "a.txt", "a");
    EXPECT_EQ(throwAway(*ada, ada->root(), "", file), 0);
  });
  machine.setWallMs(now);
  liveForWeeks(3);
  steps([this] { EXPECT_EQ(bin().files_size(), 1); });
}

TEST_F(BinTest, TheBinAlsoKeepsWhatAnotherMemberHasThrownAwayMeanwhile) {
  zelvar::ShareDirDirDeleteMsgReq dissolve;
  steps([&] {
    AlbumCaller owner(*cloud, 2);
    const std::string album = owner.makeAlbum("trip");
    owner.invite(album);
    AlbumCaller guest(*cloud, 1);
    guest.join(album);
    guest.post(album, AlbumCaller::fileNamed("lake.jpg"));
    dissolve.set_dirkey(album);
    bin();
  });
  const int64_t now = machine.clock().wallMs();
  machine.setWallMs(now - 60 * 24 * 3'600'000LL);
  steps([&] { bob->ask<zelvar::ShareDirDirDeleteMsgRsp>(245202, dissolve); });
  machine.setWallMs(now);
  liveForWeeks(3);
  steps([this] { EXPECT_EQ(bin().dirs_size(), 1); });
}

TEST_F(BinTest, PagesOfTheBinSkipNothingWhileMuchIsOverdue) {
  const auto throwFilesAway = [&](const std::string& name, int count) {
    for (int i = 0; i < count; ++i) {
      const std::string file = ada->addFile(ada->root(), name + std::to_string(i), name);
      EXPECT_EQ(throwAway(*ada, ada->root(), "", file), 0);
    }
  };
  const auto namesInBin = [&](bool oldestFirst) {
    Names names;
    zelvar::DiskRecycleListMsgReq request;
    request.set_count(2);
    request.set_reverse_order(oldestFirst);
    for (bool isLast = false; !isLast; request.set_start(request.start() + 2)) {
      const auto page = ada->ask<zelvar::DiskRecycleListMsgRsp>(2702, request);
      for (const auto& file : page.files()) names.push_back(file.file_name());
      isLast = page.finish_flag() || ada->code() != 0;
    }
    return names;
  };
  for (const bool oldestFirst : {true, false}) {
    steps([&] { throwFilesAway("old", 250); });
    liveForWeeks(5);
    machine.runFor(7 * 24h);
    steps([&] {
      throwFilesAway("new", 5);
      Names expected{"new0", "new1", "new2", "new3", "new4"};
      if (!oldestFirst) std::ranges::reverse(expected);
      EXPECT_EQ(namesInBin(oldestFirst), expected);
    });
    liveForWeeks(6);
  }
}

}  // namespace
}  // namespace service
