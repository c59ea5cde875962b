#include "base/Database.h"
#include "base/Text.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/picgroup.pb.h"
#include "sdk/cloud/protocol/share.pb.h"
#include "service/account/Refusal.h"
#include "service/account/tests/CloudTest.h"

namespace service {
namespace {

using SharesTest = CloudTest;

TEST_F(SharesTest, SharesOpenForOthersAndNothingElseDoes) {
  steps([this] {
    const std::string root = ada->root();
    const std::string trip = ada->makeFolder(root, "trip");
    const std::string photo = ada->addFile(trip, "photo.jpg", "photo");
    const std::string secret = ada->addFile(root, "secret.txt", "secret");
    zelvar::ZelvarShareAddV2MsgReq share;
    share.add_dirs()->set_dirkey(trip);
    const std::string link = ada->ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, share).share_link();
    const std::string key = link.substr(link.rfind('/') + 1);

    zelvar::ZelvarShareSaveDataMsgReq save;
    save.set_share_key(key);
    save.set_dst_dirkey(bob->root());
    bob->ask<zelvar::ZelvarShareSaveDataMsgRsp>(12005, save);
    EXPECT_EQ(namesIn(*bob, bob->root()), Names{"trip/"});

    zelvar::ZelvarSharePartDownloadMsgReq download;
    download.set_share_key(key);
    download.add_files()->set_file_id(photo);
    const std::string url =
        bob->ask<zelvar::ZelvarSharePartDownloadMsgRsp>(12023, download).download_url();
    const auto content = cloud->download(url.substr(url.find('/', 8)), "");
    ASSERT_TRUE(content);
    EXPECT_EQ(content->sha, base::sha1("photo"));
    download.mutable_files(0)->set_file_id(secret);
    bob->ask<zelvar::ZelvarSharePartDownloadMsgRsp>(12023, download);
    EXPECT_EQ(bob->code(), 1020);
  });
}

TEST_F(SharesTest, ARepeatedRequestLeavesNoSecondLinkThatNobodyKnows) {
  steps([this] {
    zelvar::ExtReqHead head;
    head.set_request_name("0A000000-0000-4000-8000-000000000001");
    zelvar::ZelvarShareAddV2MsgReq share;
    share.add_dirs()->set_dirkey(ada->makeFolder(ada->root(), "trip"));
    for (int times = 0; times < 2; ++times) {
      const std::string request = zelvar::packRequest(&head, 12100, share).value();
      EXPECT_EQ(cloud->answer(1, "zelvar.share.12100", request).code, 0);
    }
    EXPECT_EQ(cloud->sharedLinks(1).size(), 1u);
  });
}

TEST_F(SharesTest, AnAddressOpensAsLongAsTheLinkHoldsItsFile) {
  std::string trip;
  std::string photo;
  std::string link;
  const auto addresses = [&] {
    std::vector<std::string> all;
    const auto view = cloud->sharedView(link.substr(link.rfind('/') + 1), base::toHex(trip));
    for (const auto& item : view.value().items) {
      all.push_back(item.url);
      all.push_back(item.pictureUrl);
    }
    return all;
  };
  const auto opens = [&](const std::string& url) {
    return cloud->download(url.substr(url.find('/', 8)), "").has_value();
  };
  std::vector<std::string> page;
  steps([&] {
    trip = ada->makeFolder(ada->root(), "trip");
    photo = ada->addFile(trip, "photo.jpg", "photo");
    ada->addFile(ada->root(), "copy.jpg", "photo");
    ada->addFile(trip, "lake.jpg", "lake");
    zelvar::ZelvarShareAddV2MsgReq share;
    share.add_dirs()->set_dirkey(trip);
    link = ada->ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, share).share_link();
    page = addresses();
  });
  machine.runFor(3 * 24h);
  steps([&] {
    ASSERT_EQ(page.size(), 4u);
    EXPECT_TRUE(std::ranges::all_of(page, opens)) << "the page is still open";
    throwAway(*ada, trip, "", photo);
    EXPECT_EQ(std::ranges::count_if(page, opens), 2);
    EXPECT_TRUE(std::ranges::all_of(addresses(), opens));
  });
}

TEST_F(SharesTest, SavingAShareTakesSpaceButNotTheSendersGroup) {
  steps([this] {
    const auto makeGroup = [](CloudCaller& caller, const char* name) {
      zelvar::LibCreatePicGroupMsgReq request;
      request.set_group_name(name);
      return caller.ask<zelvar::LibCreatePicGroupMsgRsp>(26122, request).group_id();
    };
    // Large enough for one copy, and never uploaded.
    auto scan = upload(ada->root(), "scan.png", "scan");
    scan.set_file_size(3ULL << 39);
    const auto expected = ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, scan);
    ASSERT_TRUE(cloud->finishUpload(expected.check_key()));
    zelvar::DiskPicGroupIDMoveMsgReq move;
    move.set_dst_group_id(static_cast<uint64_t>(makeGroup(*ada, "work")));
    move.add_files()->set_file_id(expected.file_id());
    ada->ask<zelvar::DiskPicGroupIDMoveMsgRsp>(2624, move);
    EXPECT_EQ(makeGroup(*bob, "family"), static_cast<int>(move.dst_group_id()));

    zelvar::ZelvarShareAddV2MsgReq share;
    share.add_files()->set_file_id(expected.file_id());
    const std::string link = ada->ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, share).share_link();
    zelvar::ZelvarShareSaveDataMsgReq save;
    save.set_share_key(link.substr(link.rfind('/') + 1));
    save.set_dst_dirkey(bob->root());
    bob->ask<zelvar::ZelvarShareSaveDataMsgRsp>(12005, save);
    EXPECT_EQ(bob->code(), 0);
    const auto groups =
        bob->ask<zelvar::LibGetPicGroupMsgRsp>(26121, zelvar::LibGetPicGroupMsgReq());
    EXPECT_EQ(groups.groups(0).photo_count(), 1);
    EXPECT_EQ(groups.groups(1).photo_count(), 0);

    save.set_dst_dirkey(bob->makeFolder(bob->root(), "more"));
    bob->ask<zelvar::ZelvarShareSaveDataMsgRsp>(12005, save);
    EXPECT_EQ(bob->code(), 1053);
    EXPECT_EQ(namesIn(*bob, save.dst_dirkey()), Names());
  });
}

TEST_F(SharesTest, ACopyForWhichOthersWouldWaitIsRefusedWhole) {
  steps([this] {
    const std::string trip = ada->makeFolder(ada->root(), "trip");
    ada->makeFolder(trip, "day");
    base::Database(folder / "accounts.db").execute(R"(
      WITH RECURSIVE n(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM n WHERE n < 250000)
      INSERT INTO entry SELECT NULL, user, folder, randomblob(16), parent, n, size, sha, md5,
        created, modified, kind, starred, media, change, bin, binned, listed, kept_until
        FROM entry, n WHERE name = 'day'
    )");
    zelvar::ZelvarShareAddV2MsgReq share;
    share.add_dirs()->set_dirkey(trip);
    const std::string link = ada->ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, share).share_link();
    zelvar::ZelvarShareSaveDataMsgReq save;
    save.set_share_key(link.substr(link.rfind('/') + 1));
    save.set_dst_dirkey(bob->root());
    bob->ask<zelvar::ZelvarShareSaveDataMsgRsp>(12005, save);
    EXPECT_EQ(bob->code(), static_cast<int>(Code::tooMany));
    EXPECT_EQ(namesIn(*bob, bob->root()), Names());
  });
}

/// The answer to the first request may have been lost.
TEST_F(SharesTest, WhatIsSavedFromALinkAgainIsCopiedOnlyWhenItHasChanged) {
  steps([this] {
    const std::string trip = ada->makeFolder(ada->root(), "trip");
    const std::string day = ada->makeFolder(trip, "day");
    ada->addFile(day, "photo.jpg", "photo");
    zelvar::NoteAddMsgReq plan;
    plan.set_title("plan");
    plan.mutable_html_text()->set_html_content("pack the tent");
    zelvar::ZelvarShareAddV2MsgReq share;
    const std::string note = ada->ask<zelvar::NoteAddMsgRsp>(14001, plan).note_id();
    for (int i = 0; i < 2; ++i) {  // named twice, they are there once
      share.add_dirs()->set_dirkey(trip);
      share.add_note_ids(note);
    }
    const std::string link = ada->ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, share).share_link();
    zelvar::ZelvarShareSaveDataMsgReq save;
    save.set_share_key(link.substr(link.rfind('/') + 1));
    save.set_dst_dirkey(bob->root());
    const auto saved = [&] {
      bob->ask<zelvar::ZelvarShareSaveDataMsgRsp>(12005, save);
      EXPECT_EQ(bob->code(), 0);
      return namesIn(*bob, bob->root());
    };
    const auto countNotes = [&] {
      zelvar::NoteInfoListGetMsgReq request;
      request.set_page_size(500);
      for (int count = 0;;) {
        const auto page = bob->ask<zelvar::NoteInfoListGetMsgRsp>(14030, request);
        count += page.notes_size();
        if (page.finish_flag() != 0) return count;
        request.set_local_version(page.server_version());
      }
    };
    constexpr int kOwnNotes = 600;
    for (int i = 0; i < kOwnNotes; ++i) {
      bob->ask<zelvar::NoteAddMsgRsp>(14001, zelvar::NoteAddMsgReq());
    }
    bob->makeFolder(bob->root(), "trip");
    EXPECT_EQ(saved(), (Names{"trip(1)/", "trip/"}));
    EXPECT_EQ(saved(), (Names{"trip(1)/", "trip/"}));
    ada->addFile(day, "film.mp4", "film");
    EXPECT_EQ(saved(), (Names{"trip(1)/", "trip(2)/", "trip/"}));
    EXPECT_EQ(countNotes(), kOwnNotes + 1);
  });
}

TEST_F(SharesTest, ANoteThatComesBackWithALaterTextIsNotSharedAnyMore) {
  steps([this] {
    zelvar::NoteAddMsgReq plan;
    plan.set_note_id("0A000000-0000-4000-8000-000000000001");
    zelvar::ZelvarShareAddV2MsgReq share;
    share.add_note_ids(ada->ask<zelvar::NoteAddMsgRsp>(14001, plan).note_id());
    const std::string link = ada->ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, share).share_link();
    const std::string key = link.substr(link.rfind('/') + 1);
    EXPECT_TRUE(cloud->sharedView(key, ""));
    zelvar::NoteDeleteMsgReq remove;
    remove.add_note_ids(plan.note_id());
    ada->ask<zelvar::NoteDeleteMsgRsp>(14002, remove);
    ada->ask<zelvar::NoteAddMsgRsp>(14001, plan);
    EXPECT_FALSE(cloud->sharedView(key, ""));
  });
}

}  // namespace
}  // namespace service
