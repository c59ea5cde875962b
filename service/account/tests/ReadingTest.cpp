#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>

#include "base/Executor.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/protocol/feed.pb.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/place.pb.h"
#include "service/account/AlbumCaller.h"
#include "service/account/Reader.h"

namespace service {
namespace {

using namespace std::chrono_literals;

/// A change that lasts until the test has asked for everything else.
TEST(Reading, GoesOnWhileSomebodyElseChangesMuch) {
  const base::testing::TempFolder folder;
  Cloud cloud(folder.path());
  CloudCaller ada(cloud, 1);
  const std::string trip = ada.makeFolder(ada.root(), "trip");
  ada.addFile(trip, "beach.jpg", "beach");
  AlbumCaller bob(cloud, 2);
  const std::string root = bob.root();
  const std::string photo = bob.addFile(root, "hill.jpg", "hill");
  const std::string album = bob.makeAlbum("family");
  bob.listAlbum(album);

  const base::Signal isChanging;
  const base::Signal mayEnd;
  const base::Signal hasEnded;
  cloud.setStore({.has = [&](const std::string& sha, int64_t) {
    if (sha == base::sha1("beach")) {
      isChanging.raise();
      mayEnd.wait(20s);
    }
    return true;
  }});
  base::globalExecutor()->post([&] {
    EXPECT_FALSE(ada.addFile(trip, "copy.jpg", "beach").empty());
    hasEnded.raise();
  });
  ASSERT_TRUE(isChanging.wait(20s));

  zelvar::DiskDirFileInfoListMsgReq list;
  list.set_dirkey(root);
  list.set_load_type(1);
  EXPECT_EQ(bob.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, list).files_size(), 1);
  zelvar::DiskFileBatchDownloadMsgReq download;
  download.add_files()->set_file_id(photo);
  const auto item = bob.ask<zelvar::DiskFileBatchDownloadMsgRsp>(2402, download).files(0);
  const std::string target = item.download_url().substr(item.download_url().find("/content/"));
  EXPECT_TRUE(cloud.download(target, item.cookie_name() + "=" + item.cookie_value()));
  EXPECT_EQ(bob.albums().dirs_size(), 1);
  EXPECT_EQ(bob.listAlbum(album).files_size(), 0);
  EXPECT_EQ(
      bob.ask<zelvar::PageGetRecentFeedListMsgRsp>(27001, zelvar::PageGetRecentFeedListMsgReq())
          .feeds_size(),
      1);
  bob.ask<zelvar::NoteInfoListGetMsgRsp>(14030, zelvar::NoteInfoListGetMsgReq());
  EXPECT_EQ(bob.code(), 0);
  zelvar::SearchMsgReq search;
  search.set_text("hill");
  search.set_page_size(10);
  EXPECT_EQ(bob.ask<zelvar::SearchMsgRsp>(243430, search).count(), 1u);
  EXPECT_FALSE(hasEnded.raised());

  mayEnd.raise();
  EXPECT_TRUE(hasEnded.wait(20s));
  list.set_dirkey(trip);
  EXPECT_EQ(ada.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, list).files_size(), 2);
}

TEST(Reading, WaitsForNobodyWhoNamesVeryMuch) {
  const base::testing::TempFolder folder;
  Cloud cloud(folder.path());
  CloudCaller ada(cloud, 1);
  zelvar::DiskFileBatchQueryMsgReq request;
  const std::string photo = ada.addFile(ada.root(), "beach.jpg", "beach");
  for (int count = 0; count < 5000; ++count) request.add_files()->set_file_id(photo);
  CloudCaller bob(cloud, 2);

  const base::Signal isAsking;
  const base::Signal mayEnd;
  const base::Signal hasEnded;
  cloud.setStore({.has = [&](const std::string&, int64_t) {
    isAsking.raise();
    return mayEnd.wait(20s);
  }});
  base::globalExecutor()->post([&] {
    EXPECT_EQ(ada.ask<zelvar::DiskFileBatchQueryMsgRsp>(2206, request).files_size(), 5000);
    hasEnded.raise();
  });
  ASSERT_TRUE(isAsking.wait(20s));
  EXPECT_FALSE(bob.root().empty());
  zelvar::NoteAddMsgReq note;
  note.mutable_html_text()->set_html_content(std::string(100'000, 'x'));
  for (int count = 0; count < 100; ++count) bob.ask<zelvar::NoteAddMsgRsp>(14001, note);
  EXPECT_FALSE(hasEnded.raised());
  mayEnd.raise();
  EXPECT_TRUE(hasEnded.wait(20s));
}

TEST(Reading, LetsTheLogBeginAnewAlsoWhileOthersAlwaysReadMuch) {
  const base::testing::TempFolder folder;
  Cloud cloud(folder.path());
  CloudCaller ada(cloud, 1);
  zelvar::DiskFileBatchQueryMsgReq request;
  const std::string photo = ada.addFile(ada.root(), "beach.jpg", "beach");
  for (int count = 0; count < 5000; ++count) request.add_files()->set_file_id(photo);

  const base::Signal mayEnd;
  std::atomic<int> reading = 4;
  for (int each = reading; each > 0; --each) {
    base::globalExecutor()->post([&, phone = CloudCaller(cloud, 1)]() mutable {
      while (!mayEnd.raised()) phone.ask<zelvar::DiskFileBatchQueryMsgRsp>(2206, request);
      --reading;
      base::wakeWaiters();
    });
  }
  zelvar::NoteAddMsgReq note;
  note.mutable_html_text()->set_html_content(std::string(100'000, 'x'));
  for (int count = 0; count < 1000; ++count) ada.ask<zelvar::NoteAddMsgRsp>(14001, note);
  mayEnd.raise();
  base::wait([&] { return reading == 0; });
  EXPECT_LT(std::filesystem::file_size(Cloud::databasePath(folder.path()) += "-wal"), 40'000'000u);
}

/// All changes wait meanwhile.
TEST(Reading, PausesForWhoeverWritesBeforeTheNextOneReads) {
  const base::testing::TempFolder folder;
  const Cloud cloud(folder.path());
  const std::atomic<uint64_t> revision = 0;
  Reader reader(Cloud::databasePath(folder.path()), revision);
  const base::Signal mayEnd;
  std::atomic<int> reads = 0;
  std::atomic<int> reading = 4;
  for (int each = reading; each > 0; --each) {
    base::globalExecutor()->post([&] {
      while (!mayEnd.raised()) {
        reader.read([&](Records&, uint64_t) { base::pause(1ms); });
        ++reads;
      }
      --reading;
      base::wakeWaiters();
    });
  }
  int fewest = 100;
  for (int tries = 0; tries < 30; ++tries) {
    const int before = reads;
    while (reads < before + 4) base::pause(1ms);
    const int first = reads;
    const auto paused = reader.pause(true);
    fewest = std::min(fewest, reads - first);
  }
  mayEnd.raise();
  base::wait([&] { return reading == 0; });
  EXPECT_LE(fewest, 1);
}

}  // namespace
}  // namespace service
