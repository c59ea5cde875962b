#include "service/account/tests/CloudTest.h"

#include "sdk/cloud/protocol/account.pb.h"
#include "sdk/cloud/protocol/activity.pb.h"
#include "sdk/cloud/protocol/albumfeed.pb.h"
#include "sdk/cloud/protocol/clipboard.pb.h"
#include "sdk/cloud/protocol/config.pb.h"
#include "sdk/cloud/protocol/feed.pb.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/statistics.pb.h"
#include "service/account/AlbumCaller.h"
#include "service/account/Refusal.h"

namespace service {
namespace {

TEST_F(CloudTest, APasswordIsCheckedAndLocksAfterTooManyTries) {
  const auto verify = [this](const std::string& password) {
    zelvar::PwdVerifyMsgReq request;
    request.set_pwd(password);
    ada->ask<zelvar::PwdVerifyMsgRsp>(11005, request);
    return ada->code();
  };
  steps([&] {
    zelvar::PwdAddMsgReq add;
    const std::pair<const char*, int> passwords[] = {{"first", 0}, {"first", 0}, {"other", 1908}};
    for (const auto& [password, code] : passwords) {
      add.set_pwd(password);
      EXPECT_EQ(ada->ask<zelvar::PwdAddMsgRsp>(11002, add).signature().empty(), code != 0);
      EXPECT_EQ(ada->code(), code);
    }
    zelvar::PwdModifyMsgReq change;
    change.set_old_pwd("first");
    change.set_new_pwd("right");
    for (const char* const event : {"changed", "the answer was lost"}) {
      ada->ask<zelvar::PwdModifyMsgRsp>(11004, change);
      EXPECT_EQ(ada->code(), 0) << event;
    }
    EXPECT_EQ(verify("right"), 0);
    for (int tries = 0; tries < 10; ++tries) EXPECT_EQ(verify("wrong"), 1913);
    EXPECT_EQ(verify("right"), 1914);
  });
  machine.runFor(11min);
  steps([&] {
    EXPECT_EQ(verify("right"), 0);
    for (int tries = 0; tries < 10; ++tries) EXPECT_EQ(verify("wrong"), 1913);
  });
  machine.setWallMs(machine.clock().wallMs() - 365 * 24 * 3'600'000LL);
  steps([&] { EXPECT_EQ(verify("right"), 1914); });
  machine.runFor(11min);
  steps([&] {
    EXPECT_EQ(verify("right"), 0);
    zelvar::PwdModifyMsgReq twoGuesses;
    twoGuesses.set_old_pwd("one");
    twoGuesses.set_new_pwd("another");
    for (int tries = 0; tries < 5; ++tries) {
      ada->ask<zelvar::PwdModifyMsgRsp>(11004, twoGuesses);
      EXPECT_EQ(ada->code(), 1913);
    }
    EXPECT_EQ(verify("right"), 1914);
  });
}

TEST_F(CloudTest, TheLogStaysShort) {
  steps([this] {
    for (int count = 0; count < 1000; ++count) ada->makeFolder(ada->root(), std::to_string(count));
    const std::string log = Cloud::databasePath(folder.path()).string() + "-wal";
    EXPECT_LT(std::filesystem::file_size(log), 8u << 20);
  });
}

TEST_F(CloudTest, ClipboardAndSettingsReachTheOtherDevices) {
  steps([this] {
    zelvar::ClipBoardUploadMsgReq clip;
    clip.mutable_msg()->add_items()->set_content("hello");
    const int64_t first = ada->ask<zelvar::ClipBoardUploadMsgRsp>(13001, clip).server_version();
    clip.mutable_msg()->mutable_items(0)->set_content("again");
    ada->ask<zelvar::ClipBoardUploadMsgRsp>(13001, clip);
    zelvar::ClipBoardDownloadMsgReq fetch;
    fetch.set_local_version(first);
    const auto news = ada->ask<zelvar::ClipBoardDownloadMsgRsp>(13002, fetch);
    ASSERT_EQ(news.msgs_size(), 1);
    EXPECT_EQ(news.msgs(0).items(0).content(), "again");
    EXPECT_EQ(bob->ask<zelvar::ClipBoardDownloadMsgRsp>(13002, zelvar::ClipBoardDownloadMsgReq())
                  .msgs_size(),
              0);

    zelvar::CloudConfigSetMsgReq set;
    set.add_items()->set_key("filter");
    set.mutable_items(0)->set_value("on");
    ada->ask<zelvar::CloudConfigSetMsgRsp>(207002, set);
    start();
    zelvar::CloudConfigGetMsgReq get;
    get.add_items()->set_key("filter");
    get.add_items()->set_key("missing");
    const auto values = ada->ask<zelvar::CloudConfigGetMsgRsp>(207001, get);
    ASSERT_EQ(values.items_size(), 1);
    EXPECT_EQ(values.items(0).value(), "on");
  });
}

/// Else one user could take all memory.
TEST_F(CloudTest, AFullDiskDropsStatisticsAndRefusesWhatAPersonHasWritten) {
  steps([this] {
    cloud->setStore({.room = [] { return int64_t{0}; }});
    zelvar::KzxProxyClientReq statistics;
    statistics.mutable_table39()->add_items()->set_web_referer(std::string(200'000, 'x'));
    ada->ask<zelvar::KzxProxyClientRsp>(15012, statistics);
    EXPECT_EQ(ada->code(), 0) << "phones would send them again and again";
    zelvar::ZelvarActFeedBackMsgReq feedback;
    feedback.set_text(std::string(200'000, 'x'));
    ada->ask<zelvar::ZelvarActFeedBackMsgRsp>(17003, feedback);
    EXPECT_EQ(ada->code(), static_cast<int>(Code::noSpace));
    cloud->setStore({});
  });
}

TEST_F(CloudTest, WhatUsersKeepComesInAnswersThatClientsAccept) {
  const std::string text(200'000, 'x');
  steps([&] {
    zelvar::ClipBoardUploadMsgReq clip;
    clip.mutable_msg()->set_description(text);
    for (int i = 0; i < 12; ++i) ada->ask<zelvar::ClipBoardUploadMsgRsp>(13001, clip);
    zelvar::ClipBoardDownloadMsgReq fetch;
    for (const int count : {5, 5, 2, 0}) {
      const auto news = ada->ask<zelvar::ClipBoardDownloadMsgRsp>(13002, fetch);
      EXPECT_EQ(news.msgs_size(), count);
      fetch.set_local_version(news.server_version());
    }

    zelvar::CloudConfigSetMsgReq set;
    set.add_items()->set_key("long");
    set.mutable_items(0)->set_value(text);
    ada->ask<zelvar::CloudConfigSetMsgRsp>(207002, set);
    zelvar::CloudConfigGetMsgReq get;
    for (int i = 0; i < 12; ++i) get.add_items()->set_key("long");
    ada->ask<zelvar::CloudConfigGetMsgRsp>(207001, get);
    EXPECT_EQ(ada->code(), static_cast<int>(Code::badRequest));
  });
}

TEST_F(CloudTest, WhatIsNewReachesDevicesThatKnewMoreThanTheBackupThatWasPutBack) {
  const base::testing::TempFolder backup;
  const auto copy = [&](const std::filesystem::path& from, const std::filesystem::path& to) {
    machine.runFor(10s);
    steps([&] {
      cloud.reset();
      std::filesystem::remove_all(to);
      std::filesystem::copy(from, to, std::filesystem::copy_options::recursive);
      start();
    });
  };
  const auto write = [this](const std::string& text) {
    zelvar::NoteAddMsgReq note;
    note.set_title(text);
    zelvar::ClipBoardUploadMsgReq clip;
    clip.mutable_msg()->add_items()->set_content(text);
    steps([&] {
      ada->ask<zelvar::NoteAddMsgRsp>(14001, note);
      ada->ask<zelvar::ClipBoardUploadMsgRsp>(13001, clip);
    });
  };
  zelvar::NoteInfoListGetMsgReq notes;
  notes.set_page_size(10);
  zelvar::ClipBoardDownloadMsgReq clips;
  const auto news = [&] {
    Names texts;
    steps([&] {
      const auto newNotes = ada->ask<zelvar::NoteInfoListGetMsgRsp>(14030, notes);
      const auto newClips = ada->ask<zelvar::ClipBoardDownloadMsgRsp>(13002, clips);
      notes.set_local_version(newNotes.server_version());
      clips.set_local_version(newClips.server_version());
      for (const auto& each : newNotes.notes()) texts.push_back(each.basic_info().title());
      for (const auto& each : newClips.msgs()) texts.push_back(each.items(0).content());
    });
    return texts;
  };
  std::string album;
  const auto post = [&](const std::string& name) {
    steps([&] { AlbumCaller(*cloud, 1).post(album, AlbumCaller::fileNamed(name), name); });
  };
  zelvar::ShareDirFeedListMsgReq posts;
  const auto countPosts = [&] {
    zelvar::ShareDirFeedListMsgRsp reply;
    steps([&] { reply = ada->ask<zelvar::ShareDirFeedListMsgRsp>(245240, posts); });
    posts.set_local_version(reply.server_version());
    return reply.feeds_size();
  };
  write("early");
  steps([&] { album = AlbumCaller(*cloud, 1).makeAlbum("trip"); });
  machine.runFor(1min);
  copy(folder.path(), backup / "copy");
  write("lost");
  write("lost too");
  EXPECT_EQ(news().size(), 6u);
  post("lost.jpg");
  EXPECT_EQ(countPosts(), 1);
  EXPECT_EQ(countPosts(), 0);
  zelvar::CheckFeedListHasUpdateMsgReq feed;
  steps([&] {
    const auto list =
        ada->ask<zelvar::PageGetRecentFeedListMsgRsp>(27001, zelvar::PageGetRecentFeedListMsgReq());
    feed.set_local_version(list.server_version());
  });
  copy(backup / "copy", folder.path());
  steps([&] {
    ada->addFile(ada->root(), "new.txt", "new");
    EXPECT_FALSE(ada->ask<zelvar::CheckFeedListHasUpdateMsgRsp>(27010, feed).nothing_new());
  });
  write("new");
  EXPECT_EQ(news(), Names{"new"}) << "a device first brings back the notes that were lost";
  EXPECT_EQ(news(), (Names{"early", "new"}));
  post("new.jpg");
  EXPECT_EQ(countPosts(), 1);
}

TEST_F(CloudTest, ListsOfAnAccountThatWasMadeAnewAreLoadedFromTheBeginning) {
  zelvar::LibInfoListGetMsgReq request;
  request.set_file_type(24);
  const auto list = [&](int loadType) {
    request.set_load_type(loadType);
    return ada->ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
  };
  zelvar::LibPicVideoInfoListGetMsgReq times;
  const auto listTimes = [&] {
    return ada->ask<zelvar::LibPicVideoInfoListGetMsgRsp>(26114, times);
  };
  steps([&] {
    ada->addFile(ada->root(), "old.jpg", "old");
    request.set_local_version(list(1).server_version());
    times.set_local_version(listTimes().server_version());
    cloud.reset();
  });
  std::filesystem::remove_all(folder.path());
  machine.runFor(1s);
  steps([&] {
    start();
    for (const char* const name : {"1.jpg", "2.jpg", "3.jpg"}) {
      ada->addFile(ada->root(), name, name);
    }
    list(0);
    EXPECT_EQ(ada->code(), static_cast<int>(Code::versionLost));
    request.clear_local_version();
    EXPECT_EQ(list(1).files_size(), 3);
    listTimes();
    EXPECT_EQ(ada->code(), static_cast<int>(Code::versionLost));
    times.clear_local_version();
    EXPECT_EQ(listTimes().items_size(), 3);
  });
}

}  // namespace
}  // namespace service
