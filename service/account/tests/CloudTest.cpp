#include "service/account/Cloud.h"

#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <set>
#include <thread>

#include "base/Database.h"
#include "base/Simulation.h"
#include "base/testing/QuietLog.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/protocol/account.pb.h"
#include "sdk/cloud/protocol/albumfeed.pb.h"
#include "sdk/cloud/protocol/archive.pb.h"
#include "sdk/cloud/protocol/clipboard.pb.h"
#include "sdk/cloud/protocol/config.pb.h"
#include "sdk/cloud/protocol/copy.pb.h"
#include "sdk/cloud/protocol/feed.pb.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/picgroup.pb.h"
#include "sdk/cloud/protocol/place.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "sdk/cloud/protocol/share.pb.h"
#include "service/account/AlbumCaller.h"
#include "service/account/Archives.h"
#include "service/account/FileKind.h"
#include "service/account/Refusal.h"

namespace service {
namespace {

using namespace std::chrono_literals;

/// A cloud with two users in a machine whose clock the tests move.
class CloudTest : public ::testing::Test {
 protected:
  void SetUp() override {
    program = machine.start("cloud");
    machine.call(program, [this] { start(); });
  }
  void TearDown() override {
    machine.call(program, [this] { cloud.reset(); });
  }

  void start() {
    cloud.reset();
    cloud = std::make_unique<Cloud>(folder.path());
    ada.emplace(*cloud, 1);
    bob.emplace(*cloud, 2);
  }

  /// Runs the test's steps as code of the program.
  void steps(const base::Block& work) { machine.call(program, work); }

  static std::vector<std::string> namesIn(CloudCaller& caller, const std::string& folder) {
    zelvar::DiskDirFileInfoListMsgReq request;
    request.set_dirkey(folder);
    request.set_load_type(1);
    const auto reply = caller.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request);
    std::vector<std::string> names;
    for (const auto& dir : reply.dirs()) names.push_back(dir.dir_name() + "/");
    for (const auto& file : reply.files()) names.push_back(file.file_name());
    std::ranges::sort(names);
    return names;
  }

  static int throwAway(CloudCaller& caller, const std::string& parent, const std::string& folderKey,
                       const std::string& fileId = "") {
    zelvar::DiskDirFileBatchDeleteExMsgReq request;
    if (!folderKey.empty()) {
      request.add_dirs()->set_dirkey(folderKey);
      request.mutable_dirs(0)->set_parent_dirkey(parent);
    }
    if (!fileId.empty()) {
      request.add_files()->set_file_id(fileId);
      request.mutable_files(0)->set_parent_dirkey(parent);
    }
    caller.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
    return caller.code();
  }

  static zelvar::DiskFileUploadMsgReq upload(const std::string& parent, const std::string& name,
                                             const std::string& content) {
    zelvar::DiskFileUploadMsgReq request;
    request.set_parent_dirkey(parent);
    request.set_file_name(name);
    request.set_sha(base::sha1(content));
    request.set_file_size(content.size());
    return request;
  }

  zelvar::DiskRecycleListMsgRsp bin() {
    zelvar::DiskRecycleListMsgReq request;
    request.set_count(10);
    return ada->ask<zelvar::DiskRecycleListMsgRsp>(2702, request);
  }

  static ContentFacts factsOfWidth(unsigned width) {
    zelvar::FileExtInfo media;
    media.set_width(width);
    return {media.SerializeAsString(), {}};
  }

  std::vector<unsigned> pictureWidths() {
    zelvar::LibInfoListGetMsgReq request;
    request.set_file_type(static_cast<int>(FileKind::picture));
    request.set_load_type(1);
    std::vector<unsigned> widths;
    const auto pictures = ada->ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
    for (const auto& each : pictures.files()) widths.push_back(each.ext_info().width());
    return widths;
  }

  /// With a look into the bin now and then.
  void liveForWeeks(int weeks) {
    for (; weeks > 0; --weeks) {
      machine.runFor(7 * 24h);
      steps([this] { bin(); });
    }
  }

  using Names = std::vector<std::string>;

  base::testing::TempFolder folder;
  base::Simulation machine{1};
  base::Simulation::Program program;
  std::unique_ptr<Cloud> cloud;
  std::optional<CloudCaller> ada;
  std::optional<CloudCaller> bob;
};

TEST_F(CloudTest, AFileAppearsWhenItsContentIsThereAndOnlyOnce) {
  steps([this] {
    const std::string root = ada->root();
    const auto request = upload(root, "film.mp4", "moving");
    const auto asked = ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, request);
    EXPECT_FALSE(asked.file_exist());
    EXPECT_EQ(namesIn(*ada, root), Names());
    const auto expected = cloud->upload(asked.check_key());
    ASSERT_TRUE(expected);
    EXPECT_EQ(expected->sha, request.sha());
    EXPECT_EQ(expected->user, 1u);

    // The client forgets, the service restarts: both go on with the same file.
    start();
    const auto again = ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, request);
    EXPECT_EQ(again.file_id(), asked.file_id());
    EXPECT_TRUE(cloud->finishUpload(again.check_key()));
    EXPECT_TRUE(cloud->finishUpload(again.check_key()));
    EXPECT_FALSE(cloud->finishUpload("unknown"));
    EXPECT_EQ(namesIn(*ada, root), Names{"film.mp4"});

    const auto last = ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, request);
    EXPECT_TRUE(last.file_exist());
    EXPECT_EQ(last.file_id(), asked.file_id());
    // Another content under the same name is kept beside it.
    ada->addFile(root, "film.mp4", "other");
    EXPECT_EQ(namesIn(*ada, root), (Names{"film(1).mp4", "film.mp4"}));
  });
}

TEST_F(CloudTest, AnUploadThatGoesOnAfterWeeksIsNotForgotten) {
  const auto ask = [this](const std::string& name) {
    return ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, upload(ada->root(), name, name))
        .check_key();
  };
  steps([&] { ask("film.mp4"); });
  machine.runFor(29 * 24h);
  std::string again;
  steps([&] { again = ask("film.mp4"); });
  machine.runFor(2 * 24h);
  steps([&] {
    ask("another.mp4");
    EXPECT_TRUE(cloud->finishUpload(again));
    EXPECT_EQ(namesIn(*ada, ada->root()), Names{"film.mp4"});
  });
}

TEST_F(CloudTest, AnUploadWhoseFactsCannotBeReadIsKeptAndReadAtALaterStart) {
  const base::testing::QuietLog quiet;
  bool hasMemory = false;
  steps([&] {
    cloud->setStore({.has = [](const std::string&, int64_t) { return true; },
                     .read =
                         [&](const Upload&, std::string_view) {
                           if (!hasMemory) throw std::bad_alloc();
                           return factsOfWidth(640);
                         }});
    const auto expected =
        ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, upload(ada->root(), "scan.tif", "scan"));
    EXPECT_TRUE(cloud->finishUpload(expected.check_key()));
    EXPECT_EQ(namesIn(*ada, ada->root()), Names{"scan.tif"});
  });
  for (const unsigned width : {0u, 640u}) {
    hasMemory = width > 0;
    steps([this] { cloud->checkContents(); });
    machine.runFor(1min);
    steps([&] { EXPECT_EQ(pictureWidths(), std::vector{width}); });
  }
  steps([this] { cloud->setStore({}); });
}

TEST_F(CloudTest, AnUploadIntoAFolderThatIsGoneEndsInTheRoot) {
  steps([this] {
    const std::string root = ada->root();
    const std::string trip = ada->makeFolder(root, "trip");
    const auto asked =
        ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, upload(trip, "photo.jpg", "late"));
    EXPECT_EQ(throwAway(*ada, root, trip), 0);
    EXPECT_TRUE(cloud->finishUpload(asked.check_key()));
    EXPECT_EQ(namesIn(*ada, root), Names{"photo.jpg"});
  });
}

TEST_F(CloudTest, RefusesWhatCannotBe) {
  steps([this] {
    const std::string root = ada->root();
    const std::string outer = ada->makeFolder(root, "outer");
    const std::string inner = ada->makeFolder(outer, "inner");
    const std::string file = ada->addFile(root, "a.txt", "a");
    const auto move = [&](const std::string& what, const std::string& from, const std::string& to) {
      zelvar::DiskDirFileBatchMoveMsgReq request;
      request.add_dirs()->set_dirkey(what);
      request.set_src_dirkey(from);
      request.set_dst_dirkey(to);
      ada->ask<zelvar::DiskDirFileBatchMoveMsgRsp>(2618, request);
      return ada->code();
    };
    const auto make = [](CloudCaller& caller, const std::string& parent, const std::string& name) {
      caller.makeFolder(parent, name);
      return caller.code();
    };
    const auto announce = [&](zelvar::DiskFileUploadMsgReq request, uint64_t size) {
      request.set_file_size(size);
      ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, request);
      return ada->code();
    };
    const struct {
      const char* what;
      int code;
      int expected;
    } cases[] = {
        {"a name twice", make(*ada, root, "outer"), 1051},
        {"a name with a slash", make(*ada, root, "a/b"), 1088},
        {"no name", make(*ada, root, ""), 1088},
        {"a folder in nothing", make(*ada, "nowhere", "x"), 1026},
        {"a folder in a file", make(*ada, file, "x"), 1026},
        {"a folder of somebody else", make(*bob, root, "x"), 1026},
        {"a folder into itself", move(outer, root, inner), 1057},
        {"a folder that is elsewhere", move(inner, root, outer) + move(inner, root, root), 1019},
        {"throwing away the root", throwAway(*ada, "", root), 190013},
        {"throwing away what is unknown", throwAway(*ada, root, "", "unknown"), 1020},
        {"more than there is room for", announce(upload(root, "b", "b"), 1ull << 60), 1053},
        {"an unknown command", cloud->answer(1, "zelvar.disk_get.9", "").code, 190013},
        {"a damaged request", cloud->answer(1, "zelvar.disk_get.2222", "\xff\xff").code, 190013},
        {"an unknown user", cloud->answer(3, "zelvar.disk_get.2201", "").code, 190013},
    };
    for (const auto& each : cases) EXPECT_EQ(each.code, each.expected) << each.what;
    EXPECT_EQ(namesIn(*ada, root), (Names{"a.txt", "outer/"}));
  });
}

TEST_F(CloudTest, APhotoThatTwoPhonesBackUpIsThereOnce) {
  const auto ask = [this](const std::string& name, const std::string& phone, bool isAutomatic,
                          const std::string& content) {
    zelvar::DiskPicBackupReq request;
    request.set_file_name(name);
    request.set_sha(base::sha1(content));
    request.set_file_size(content.size());
    request.set_device_name(phone);
    request.set_auto_backup(isAutomatic);
    return ada->ask<zelvar::DiskPicBackupRsp>(2803, request);
  };
  const auto backUp = [&](const std::string& name, const std::string& phone, bool isAutomatic) {
    const auto reply = ask(name, phone, isAutomatic, "lake");
    if (!reply.file_exist()) cloud->finishUpload(reply.check_key());
    return std::pair(reply.file_id(), reply.backup_path());
  };
  steps([&] {
    const auto first = backUp("IMG_1.jpg", "red", true);
    EXPECT_EQ(first.second, "Zelvar/照片备份/red");
    EXPECT_EQ(backUp("saved.jpg", "blue", true), first);
    // The user asks for this one.
    EXPECT_EQ(backUp("saved.jpg", "blue", false).second, "Zelvar/照片备份/blue");

    // Both ask before either has sent it. What is sent into other folders is no backup.
    const std::string trip = ada->makeFolder(ada->root(), "trip");
    ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, upload(trip, "hill.jpg", "hill"));
    const auto red = ask("IMG_2.jpg", "red", true, "hill");
    const auto blue = ask("hill.jpg", "blue", true, "hill");
    EXPECT_EQ(red.backup_path(), "Zelvar/照片备份/red");
    EXPECT_EQ(blue.backup_path(), "Zelvar/照片备份/red");
    for (const auto& reply : {blue, red}) {
      EXPECT_FALSE(reply.file_exist());
      EXPECT_TRUE(cloud->finishUpload(reply.check_key()));
      EXPECT_EQ(ask("hill.jpg", "blue", true, "hill").file_id(), blue.file_id());
    }
    EXPECT_EQ(red.file_id(), blue.file_id());
  });
}

TEST_F(CloudTest, ARequestLikeOneOfYesterdayIsNoRepetition) {
  // Each start of a client numbers its requests from one again.
  const auto makeTrip = [this] {
    zelvar::DiskDirCreateMsgReq request;
    request.set_parent_dirkey(ada->root());
    request.set_dir_name("trip");
    const Answer answer = cloud->answer(ada->user(), "1 7 zelvar.disk_dir.2614",
                                        *zelvar::packRequest(nullptr, 2614, request));
    zelvar::DiskDirCreateMsgRsp reply;
    EXPECT_TRUE(zelvar::unpackResponse(answer.body, 2614, reply));
    return reply.dirkey();
  };
  steps([&] {
    const std::string trip = makeTrip();
    EXPECT_EQ(makeTrip(), trip);
    throwAway(*ada, ada->root(), trip);
  });
  machine.runFor(24h);
  steps([&] {
    makeTrip();
    EXPECT_EQ(namesIn(*ada, ada->root()), Names{"trip/"});
  });
}

TEST_F(CloudTest, ABatchIsDoneWholeOrNotAtAll) {
  steps([this] {
    const std::string root = ada->root();
    const std::string file = ada->addFile(root, "a.txt", "a");
    zelvar::DiskDirFileBatchDeleteExMsgReq request;
    for (const std::string& id : {file, std::string("unknown")}) {
      request.add_files()->set_file_id(id);
      request.mutable_files(request.files_size() - 1)->set_parent_dirkey(root);
    }
    ada->ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
    EXPECT_EQ(ada->code(), 1020);
    EXPECT_EQ(namesIn(*ada, root), Names{"a.txt"});
  });
}

TEST_F(CloudTest, TheBinGivesBackWholeFoldersAndForgetsThemAfterAMonth) {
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

TEST_F(CloudTest, WhatTheBinGivesBackLiesInTheRoot) {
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

TEST_F(CloudTest, TheBinKeepsWhatWasThrownAwayWhileTheClockWasBehind) {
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

TEST_F(CloudTest, AFolderThatChangesWhileItIsLoadedArrivesWhole) {
  steps([&] {
    const std::string root = ada->root();
    const std::string oldest = ada->addFile(root, "a.txt", "a");
    const std::string middle = ada->addFile(root, "b.txt", "b");
    const std::string newest = ada->addFile(root, "c.txt", "c");
    zelvar::DiskDirFileInfoListMsgReq request;
    request.set_dirkey(root);
    request.set_load_type(1);
    request.set_page_size(2);
    std::set<std::string> loaded;
    const auto loadPage = [&] {
      const auto page = ada->ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request);
      for (const auto& file : page.files()) {
        loaded.insert(file.file_id());
        if (file.change_status() == 1) loaded.erase(file.file_id());
      }
      request.set_local_version(page.server_version());
      return page.finish_flag();
    };
    EXPECT_FALSE(loadPage());
    zelvar::DiskFileRenameMsgReq rename;
    rename.set_file_id(oldest);
    rename.set_new_file_name("renamed.txt");
    ada->ask<zelvar::DiskFileRenameMsgRsp>(2605, rename);
    EXPECT_EQ(throwAway(*ada, root, "", newest), 0);
    while (!loadPage()) {
    }
    EXPECT_EQ(loaded, (std::set{oldest, middle}));
  });
}

TEST_F(CloudTest, PagesOfTheBinSkipNothingWhileMuchIsOverdue) {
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

TEST_F(CloudTest, APasswordIsCheckedAndLocksAfterTooManyTries) {
  const auto verify = [this](const std::string& password) {
    zelvar::PwdVerifyMsgReq request;
    request.set_pwd(password);
    ada->ask<zelvar::PwdVerifyMsgRsp>(11005, request);
    return ada->code();
  };
  steps([&] {
    zelvar::PwdAddMsgReq request;
    request.set_pwd("right");
    EXPECT_FALSE(ada->ask<zelvar::PwdAddMsgRsp>(11002, request).signature().empty());
    ada->ask<zelvar::PwdAddMsgRsp>(11002, request);
    EXPECT_EQ(ada->code(), 1908);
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
  steps([&] { EXPECT_EQ(verify("right"), 0); });
}

TEST_F(CloudTest, SharesOpenForOthersAndNothingElseDoes) {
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

TEST_F(CloudTest, WhatThePhoneBacksUpStandsAmongPhotosAndFilms) {
  const std::pair<const char*, FileKind> cases[] = {
      {"a.HEIC", FileKind::picture}, {"a.avif", FileKind::picture}, {"a.dng", FileKind::picture},
      {"a.MTS", FileKind::film},     {"a.3g2", FileKind::film},     {"a.csv", FileKind::document},
      {"a.mp3", FileKind::audio},    {"avif", FileKind::other},
  };
  for (const auto& [name, kind] : cases) EXPECT_EQ(fileKind(name), kind) << name;
}

TEST_F(CloudTest, ACategoryTellsTheNewNameOfAFolder) {
  steps([this] {
    const std::string trip = ada->makeFolder(ada->root(), "trip");
    ada->addFile(trip, "a.jpg", "a");
    ada->addFile(trip, "b.jpg", "b");
    zelvar::LibInfoListGetMsgReq request;
    request.set_file_type(static_cast<int>(FileKind::picture));
    request.set_load_type(1);
    const auto before = ada->ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
    zelvar::DiskDirAttrModifyMsgReq rename;
    rename.set_dirkey(trip);
    rename.set_new_dir_name("voyage");
    ada->ask<zelvar::DiskDirAttrModifyMsgRsp>(2615, rename);
    request.set_load_type(0);
    request.set_local_version(before.server_version());
    const auto changes = ada->ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
    ASSERT_EQ(changes.files_size(), 2);
    for (const auto& file : changes.files()) EXPECT_EQ(file.parent_dir_name(), "voyage");
  });
}

TEST_F(CloudTest, AnUpdateReadsAndClearsUpWhatOlderVersionsHaveTaken) {
  std::string picture;
  steps([&] {
    ada->addFile(ada->root(), "a.avif", "photo");
    zelvar::NotePreUploadMsgReq announce;
    announce.add_pics()->set_pic_md5(base::md5("pixels"));
    picture = ada->ask<zelvar::NotePreUploadMsgRsp>(14007, announce).pics(0).pic_url();
    const std::string id = picture.substr(0, picture.rfind('/'));
    EXPECT_TRUE(cloud->addNotePicture(id.substr(id.rfind('/') + 1), "pixels", [] { return true; }));
    picture = picture.substr(picture.find("/note_pic/"));
    EXPECT_TRUE(cloud->download(picture, ""));
    cloud.reset();
    base::Database(Cloud::databasePath(folder.path()))
        .execute("UPDATE entry SET kind = 5 WHERE name = 'a.avif'; PRAGMA user_version = 1");
    start();
    cloud->setStore({.has = [](const std::string&, int64_t) { return true; },
                     .read =
                         [](const Upload& content, std::string_view) {
                           return factsOfWidth(content.name == "a.avif" ? 640 : 0);
                         }});
    cloud->checkContents();
  });
  machine.runFor(1min);
  steps([&] {
    EXPECT_FALSE(cloud->download(picture, "")) << "no note shows it";
    EXPECT_EQ(pictureWidths(), std::vector{640u});
    cloud->setStore({});
  });
}

TEST_F(CloudTest, TheJournalStaysShortAlsoWhenNothingHasToLast) {
  steps([this] {
    for (int count = 0; count < 1000; ++count) {
      const std::string name = std::to_string(count) + ".jpg";
      ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, upload(ada->root(), name, name));
    }
    const std::string journal = Cloud::databasePath(folder.path()).string() + "-wal";
    EXPECT_LT(std::filesystem::file_size(journal), 8u << 20);
  });
}

TEST_F(CloudTest, SavingAShareTakesSpaceButNotTheSendersGroup) {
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

/// The answer to the first request may have been lost.
TEST_F(CloudTest, WhatIsSavedFromALinkAgainIsCopiedOnlyWhenItHasChanged) {
  steps([this] {
    const std::string trip = ada->makeFolder(ada->root(), "trip");
    const std::string day = ada->makeFolder(trip, "day");
    ada->addFile(day, "photo.jpg", "photo");
    zelvar::NoteAddMsgReq plan;
    plan.set_title("plan");
    plan.mutable_html_text()->set_html_content("pack the tent");
    zelvar::ZelvarShareAddV2MsgReq share;
    share.add_dirs()->set_dirkey(trip);
    share.add_note_ids(ada->ask<zelvar::NoteAddMsgRsp>(14001, plan).note_id());
    const std::string link = ada->ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, share).share_link();
    zelvar::ZelvarShareSaveDataMsgReq save;
    save.set_share_key(link.substr(link.rfind('/') + 1));
    save.set_dst_dirkey(bob->root());
    const auto saved = [&] {
      bob->ask<zelvar::ZelvarShareSaveDataMsgRsp>(12005, save);
      EXPECT_EQ(bob->code(), 0);
      return namesIn(*bob, bob->root());
    };
    const auto notes = [&] {
      return bob->ask<zelvar::NoteInfoListGetMsgRsp>(14030, zelvar::NoteInfoListGetMsgReq())
          .notes_size();
    };
    bob->makeFolder(bob->root(), "trip");
    EXPECT_EQ(saved(), (Names{"trip(1)/", "trip/"}));
    EXPECT_EQ(saved(), (Names{"trip(1)/", "trip/"}));
    ada->addFile(day, "film.mp4", "film");
    EXPECT_EQ(saved(), (Names{"trip(1)/", "trip(2)/", "trip/"}));
    EXPECT_EQ(notes(), 1);
  });
}

TEST_F(CloudTest, AnEditedDocumentTakesTheSpaceOfItsNewContent) {
  const auto used = [this] {
    return ada->ask<zelvar::DiskUserInfoGetMsgRsp>(2201, zelvar::DiskUserInfoGetMsgReq())
        .used_space();
  };
  steps([&] {
    const std::string id = ada->addFile(ada->root(), "plan.docx", "four");
    EXPECT_TRUE(cloud->replaceContent(1, id, base::sha1("longer"), 1000));
    EXPECT_EQ(used(), 1000u);
    EXPECT_FALSE(cloud->replaceContent(1, id, base::sha1("all"), 1LL << 50));
    start();
    EXPECT_EQ(used(), 1000u);
    throwAway(*ada, ada->root(), "", id);
    zelvar::DiskRecycleDirFileClearMsgReq clear;
    clear.add_files()->set_file_id(id);
    ada->ask<zelvar::DiskRecycleDirFileClearMsgRsp>(2710, clear);
    EXPECT_EQ(used(), 0u);
  });
}

TEST_F(CloudTest, AnEditedDocumentHasItsContentAndTakesNoOther) {
  steps([this] {
    const base::testing::QuietLog quiet;
    const std::string text = base::sha1("text");
    std::set<std::string> stored{base::sha1(""), text};
    cloud->setStore({.has = [&](const std::string& sha, int64_t) { return stored.contains(sha); },
                     .remove = [&](const std::string& sha) { stored.erase(sha); }});
    const std::string id = ada->addFile(ada->root(), "plan.csv", "");
    EXPECT_TRUE(cloud->replaceContent(1, id, text, 4));
    EXPECT_FALSE(cloud->replaceContent(1, id, base::sha1("freed meanwhile"), 15));
    EXPECT_EQ(stored.size(), 2u) << "the empty content is needed for the next empty file";

    stored.erase(text);
    cloud->noteMissing({.sha = text});
    stored.insert(text);
    EXPECT_TRUE(cloud->replaceContent(1, id, text, 4)) << "what the disk had lost has come again";
    cloud->setStore({});
  });
}

TEST_F(CloudTest, DownloadsNeedTheirCookieAndEndAfterADay) {
  std::string target;
  std::string cookie;
  steps([&] {
    zelvar::DiskFileBatchDownloadMsgReq request;
    request.add_files()->set_file_id(ada->addFile(ada->root(), "夏天 1.jpg", "photo"));
    const auto item = ada->ask<zelvar::DiskFileBatchDownloadMsgRsp>(2402, request).files(0);
    target = item.download_url().substr(item.download_url().find('/', 8));
    cookie = "a=b; " + item.cookie_name() + "=" + item.cookie_value();
    const auto content = cloud->download(target, cookie);
    ASSERT_TRUE(content);
    EXPECT_EQ(content->name, "夏天 1.jpg");
    EXPECT_FALSE(cloud->download(target, ""));
    EXPECT_FALSE(cloud->download(target, item.cookie_name() + "=1" + item.cookie_value()));
    // The ticket of one content opens no other.
    std::string other = target;
    other[10] = other[10] == '0' ? '1' : '0';
    EXPECT_FALSE(cloud->download(other, cookie));
  });
  machine.runFor(25h);
  steps([&] { EXPECT_FALSE(cloud->download(target, cookie)); });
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

TEST_F(CloudTest, ArchivesAreUnpackedAlsoWhenTheCloudEndsBetween) {
  const Cloud::Unpack unpack = [](const std::string& sha) -> Unpacked {
    if (sha != base::sha1("archive")) return {10408, {}};
    return {0, {{"day/", "", 0}, {"day/a.jpg", base::sha1("a"), 1}, {"b.txt", base::sha1("b"), 1}}};
  };
  std::string root;
  std::string to;
  zelvar::DiskFileDecompressMsgReq request;
  const auto state = [&] {
    zelvar::DiskFileDecompressQueryMsgReq question;
    question.set_file_id(request.file_id());
    return ada->ask<zelvar::DiskFileDecompressQueryMsgRsp>(2224, question).state();
  };
  steps([&] {
    root = ada->root();
    to = ada->makeFolder(root, "unpacked");
    request.set_file_id(ada->addFile(root, "archive.zip", "archive"));
    request.set_dst_dirkey(to);
    ada->ask<zelvar::DiskFileDecompressMsgRsp>(2626, request);
    EXPECT_EQ(ada->code(), 1013) << "nobody can unpack yet";
    cloud->setUnpack(unpack);
    ada->ask<zelvar::DiskFileDecompressMsgRsp>(2626, request);
    EXPECT_EQ(state(), 1u);
    start();
    EXPECT_EQ(namesIn(*ada, to), Names());
    cloud->setUnpack([](const std::string&) { return Unpacked{Archives::kInterrupted, {}}; });
  });
  machine.runFor(1s);
  steps([&] {
    EXPECT_EQ(state(), 1u);
    start();
    cloud->setUnpack(unpack);
  });
  machine.runFor(1s);
  steps([&] {
    EXPECT_EQ(state(), 2u);
    EXPECT_EQ(namesIn(*ada, to), (Names{"b.txt", "day/"}));
    request.set_file_id(ada->addFile(root, "locked.zip", "locked"));
    ada->ask<zelvar::DiskFileDecompressMsgRsp>(2626, request);
  });
  machine.runFor(1s);
  steps([&] {
    state();
    EXPECT_EQ(ada->code(), 10408);
  });
}

TEST_F(CloudTest, AnArchiveThatDoesNotFitIsNotUnpacked) {
  zelvar::DiskFileDecompressMsgReq request;
  steps([&] {
    cloud->setUnpack([](const std::string& sha) {
      return Unpacked{0, {{"a", sha, 1LL << 40}, {"b", sha, 1LL << 40}}};
    });
    request.set_file_id(ada->addFile(ada->root(), "archive.zip", "archive"));
    request.set_dst_dirkey(ada->root());
    ada->ask<zelvar::DiskFileDecompressMsgRsp>(2626, request);
  });
  machine.runFor(1s);
  steps([&] {
    zelvar::DiskFileDecompressQueryMsgReq question;
    question.set_file_id(request.file_id());
    ada->ask<zelvar::DiskFileDecompressQueryMsgRsp>(2224, question);
    EXPECT_EQ(ada->code(), 1053);
    EXPECT_EQ(namesIn(*ada, request.dst_dirkey()).size(), 1u);
  });
}

TEST_F(CloudTest, ListsAreLoadedAnewWhenTheirAddressesHaveChanged) {
  steps([this] {
    ada->addFile(ada->root(), "lake.jpg", "lake");
    zelvar::LibInfoListGetMsgReq request;
    request.set_file_type(static_cast<int>(FileKind::picture));
    request.set_load_type(1);
    request.set_local_version(
        ada->ask<zelvar::LibInfoListGetMsgRsp>(26113, request).server_version());
    request.set_load_type(2);
    const auto isKnownOnPort = [&](uint16_t port) {
      cloud.reset();
      cloud = std::make_unique<Cloud>(folder.path(), ContentAddress{.downloadPort = port});
      ada.emplace(*cloud, 1);
      const auto news = ada->ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
      return !news.server_version().empty();
    };
    EXPECT_TRUE(isKnownOnPort(ContentAddress().downloadPort));
    EXPECT_FALSE(isKnownOnPort(4711));
  });
}

TEST_F(CloudTest, NotesChangeOnEveryDevice) {
  steps([this] {
    std::string version;
    // What a second device learns: titles, and "-" for what is gone.
    const auto news = [&] {
      zelvar::NoteInfoListGetMsgReq request;
      request.set_local_version(version);
      request.set_page_size(1);
      Names titles;
      for (bool finished = false; !finished;) {
        const auto page = ada->ask<zelvar::NoteInfoListGetMsgRsp>(14030, request);
        for (const auto& note : page.notes()) {
          titles.push_back(note.basic_info().deleted() ? "-" : note.basic_info().title());
        }
        finished = page.finish_flag();
        version = page.server_version();
        request.set_local_version(version);
      }
      return titles;
    };
    zelvar::NoteAddMsgReq add;
    add.set_title("one");
    add.mutable_html_text()->set_html_content("<p>text</p>");
    const std::string one = ada->ask<zelvar::NoteAddMsgRsp>(14001, add).note_id();
    add.set_title("two");
    const std::string two = ada->ask<zelvar::NoteAddMsgRsp>(14001, add).note_id();
    EXPECT_EQ(news(), (Names{"one", "two"}));

    zelvar::NoteModifyMsgReq modify;
    modify.set_note_id(one);
    modify.set_title("changed");
    ada->ask<zelvar::NoteModifyMsgRsp>(14003, modify);
    zelvar::NoteDeleteMsgReq remove;
    remove.add_note_ids(two);
    ada->ask<zelvar::NoteDeleteMsgRsp>(14002, remove);
    EXPECT_EQ(news(), (Names{"changed", "-"}));
    EXPECT_EQ(news(), Names());

    // A device that has not heard of the change: neither text may go.
    modify.set_title("late");
    modify.set_modify_time(1);
    ada->ask<zelvar::NoteModifyMsgRsp>(14003, modify);
    EXPECT_EQ(news(), (Names{"changed", "late"}));
    modify.set_modify_time(ada->ask<zelvar::NoteModifyMsgRsp>(14003, modify).version());
    EXPECT_EQ(news(), Names{"late"}) << "repeated, as its answer was lost";
    modify.set_title("later");
    ada->ask<zelvar::NoteModifyMsgRsp>(14003, modify);
    EXPECT_EQ(news(), Names{"later"});

    zelvar::NoteStarMsgReq star;
    star.set_note_id(one);
    star.set_star(1);
    ada->ask<zelvar::NoteStarMsgRsp>(14009, star);
    const auto starred =
        ada->ask<zelvar::NoteStarListGetMsgRsp>(14040, zelvar::NoteStarListGetMsgReq());
    ASSERT_EQ(starred.notes_size(), 1);
    EXPECT_EQ(starred.notes(0).html_text().html_content(), "<p>text</p>") << "it was not changed";
    zelvar::NoteDetailMsgReq detail;
    detail.set_note_id(two);
    ada->ask<zelvar::NoteDetailMsgRsp>(14005, detail);
    EXPECT_EQ(ada->code(), 213004);
  });
}

TEST_F(CloudTest, APictureGoesSomeWeeksAfterTheLastNoteThatShowedIt) {
  std::set<std::string> stored;
  std::string id;
  const auto isServed = [&] { return cloud->download("/note_pic/" + id + "/0", "").has_value(); };
  const auto noteWith = [&](const std::string& picture) {
    zelvar::NoteAddMsgReq add;
    add.mutable_html_text()->set_html_content("<img src=\"http://x:1/note_pic/" + picture +
                                              "/0\">");
    return add;
  };
  const auto remove = [](CloudCaller& caller, const std::string& note) {
    zelvar::NoteDeleteMsgReq request;
    request.add_note_ids(note);
    caller.ask<zelvar::NoteDeleteMsgRsp>(14002, request);
  };
  std::string copied;
  steps([&] {
    cloud->setStore({.remove = [&](const std::string& sha) { stored.erase(sha); }});
    zelvar::NotePreUploadMsgReq announce;
    announce.add_pics()->set_pic_md5(base::md5("pixels"));
    id = ada->ask<zelvar::NotePreUploadMsgRsp>(14007, announce).pics(0).pic_id();
    EXPECT_TRUE(cloud->addNotePicture(id, "pixels",
                                      [&] { return stored.insert(base::sha1("pixels")).second; }));
    EXPECT_TRUE(isServed()) << "its note is still to come";
    const std::string note = ada->ask<zelvar::NoteAddMsgRsp>(14001, noteWith(id)).note_id();
    copied = bob->ask<zelvar::NoteAddMsgRsp>(14001, noteWith(id)).note_id();
    remove(*ada, note);
    EXPECT_TRUE(isServed()) << "a friend has saved the note";

    zelvar::NoteModifyMsgReq modify;
    modify.set_note_id(copied);
    modify.mutable_html_text()->set_html_content("without");
    bob->ask<zelvar::NoteModifyMsgRsp>(14003, modify);
    EXPECT_FALSE(isServed());
  });
  machine.runFor(20 * 24h);
  steps([&] {
    const std::string late = ada->ask<zelvar::NoteAddMsgRsp>(14001, noteWith(id)).note_id();
    EXPECT_TRUE(isServed()) << "another device has not heard of the change";
    remove(*ada, late);
  });
  machine.runFor(31 * 24h);
  steps([&] {
    remove(*bob, copied);
    EXPECT_EQ(stored.size(), 0u);
    cloud->setStore({});
  });
}

TEST_F(CloudTest, APictureThatTheDiskHasLostIsSentAgain) {
  steps([this] {
    const base::testing::QuietLog quiet;
    bool isStored = false;
    cloud->setStore({.has = [&](const std::string&, int64_t) { return isStored; }});
    zelvar::NotePreUploadMsgReq announce;
    announce.add_pics()->set_pic_md5(base::md5("pixels"));
    const auto expected = [&] {
      return ada->ask<zelvar::NotePreUploadMsgRsp>(14007, announce).pics(0);
    };
    for (const char* when : {"new", "lost"}) {
      SCOPED_TRACE(when);
      EXPECT_EQ(expected().fast_flag(), 0);
      EXPECT_TRUE(
          cloud->addNotePicture(expected().pic_id(), "pixels", [&] { return isStored = true; }));
      EXPECT_EQ(expected().fast_flag(), 1);
      isStored = false;
    }
    cloud->setStore({});
  });
}

TEST_F(CloudTest, ListsOfLongNotesFitIntoPackets) {
  steps([this] {
    constexpr size_t kLargestPacket = 1 << 20;
    constexpr int kNotes = 6;
    zelvar::NoteAddMsgReq add;
    add.mutable_html_text()->set_html_content(std::string(300'000, 'x'));
    for (int i = 0; i < kNotes; ++i) {
      zelvar::NoteStarMsgReq star;
      star.set_note_id(ada->ask<zelvar::NoteAddMsgRsp>(14001, add).note_id());
      star.set_star(1);
      ada->ask<zelvar::NoteStarMsgRsp>(14009, star);
    }
    zelvar::NoteInfoListGetMsgReq request;
    request.set_page_size(50);
    int listed = 0;
    for (bool finished = false; !finished;) {
      const auto page = ada->ask<zelvar::NoteInfoListGetMsgRsp>(14030, request);
      EXPECT_LT(page.ByteSizeLong(), kLargestPacket);
      ASSERT_GT(page.notes_size(), 0);
      listed += page.notes_size();
      finished = page.finish_flag();
      request.set_local_version(page.server_version());
    }
    EXPECT_EQ(listed, kNotes);
    const auto starred =
        ada->ask<zelvar::NoteStarListGetMsgRsp>(14040, zelvar::NoteStarListGetMsgReq());
    EXPECT_LT(starred.ByteSizeLong(), kLargestPacket);
    EXPECT_EQ(starred.notes_size(), kNotes);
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
  EXPECT_EQ(news(), (Names{"new", "new"}));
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
  steps([&] {
    ada->addFile(ada->root(), "old.jpg", "old");
    request.set_local_version(list(1).server_version());
    cloud.reset();
  });
  std::filesystem::remove_all(folder.path());
  machine.runFor(1s);
  steps([&] {
    start();
    for (const char* const name : {"1.jpg", "2.jpg", "3.jpg"}) {
      ada->addFile(ada->root(), name, name);
    }
    const auto news = list(0);
    EXPECT_TRUE(news.finish_flag());
    EXPECT_EQ(news.server_version(), "");
    request.set_local_version(news.server_version());
    EXPECT_EQ(list(1).files_size(), 3);
  });
}

TEST_F(CloudTest, StarredFilesComeAllAtOnce) {
  steps([this] {
    zelvar::DiskFileStarSetMsgReq star;
    star.set_star(true);
    for (const char* name : {"a.txt", "b.txt"}) {
      star.add_files()->set_file_id(ada->addFile(ada->root(), name, name));
    }
    ada->ask<zelvar::DiskFileStarSetMsgRsp>(2625, star);
    zelvar::LibInfoListGetMsgReq request;
    request.set_file_type(101);
    request.set_page_size(1);
    EXPECT_EQ(ada->ask<zelvar::LibInfoListGetMsgRsp>(26113, request).files_size(), 2);
  });
}

TEST_F(CloudTest, PicturesAreFoundByPlace) {
  steps([this] {
    zelvar::FileExtInfo media;
    media.set_longitude(2.3);
    media.set_latitude(48.9);
    media.set_taken_time(1'750'000'000'000);
    const std::string id = ada->addFile(ada->root(), "tower.jpg", "tower", media);
    zelvar::SearchMsgReq search;
    search.set_text("巴黎");
    search.set_page_size(40);
    EXPECT_EQ(ada->ask<zelvar::SearchMsgRsp>(243430, search).pictures_size(), 1);

    zelvar::LibBatchModEventIDMsgReq place;
    place.set_event_id("p10");
    place.add_files()->set_file_id(id);
    ada->ask<zelvar::LibBatchModEventIDMsgRsp>(26500, place);
    EXPECT_EQ(ada->ask<zelvar::SearchMsgRsp>(243430, search).pictures_size(), 0);
    zelvar::FileDetailPictureMsgReq details;
    details.add_files()->set_file_id(id);
    const auto detail = ada->ask<zelvar::FileDetailPictureMsgRsp>(245810, details).details(0);
    EXPECT_EQ(detail.take_poi(), "大本钟");
    EXPECT_EQ(detail.take_time(), "2025-06-15 23:06:40");
  });
}

TEST_F(CloudTest, ADigestAloneGivesNobodyAnotherUsersFile) {
  steps([this] {
    ada->addFile(ada->root(), "secret.txt", "secret");
    const auto exists = [](CloudCaller& caller, uint64_t size) {
      auto request = upload(caller.root(), "copy.txt", "secret");
      request.set_file_size(size);
      return caller.ask<zelvar::DiskFileUploadMsgRsp>(2301, request).file_exist();
    };
    EXPECT_FALSE(exists(*bob, 6));
    EXPECT_FALSE(exists(*ada, 1));
    EXPECT_TRUE(exists(*ada, 6));
    EXPECT_EQ(namesIn(*bob, bob->root()), Names());
  });
}

TEST_F(CloudTest, NobodyReplacesWhatAnotherUserKeepsInOtherAreas) {
  steps([this] {
    const auto copyOut = [](CloudCaller& caller, const std::string& content) {
      zelvar::DiskFileCopyToOtherBidMsgReq request;
      request.set_file_id(caller.addFile(caller.root(), content, content));
      request.set_dst_appid(5);
      request.set_dst_uin(1);
      request.set_dst_key("letter");
      caller.ask<zelvar::DiskFileCopyToOtherBidMsgRsp>(2611, request);
      return caller.code();
    };
    EXPECT_EQ(copyOut(*ada, "old"), 0);
    EXPECT_EQ(copyOut(*ada, "mine"), 0);
    EXPECT_EQ(copyOut(*bob, "other"), static_cast<int>(Code::notAllowed));
    zelvar::DiskFileCopyFromOtherBidMsgReq request;
    request.set_src_bid(5);
    request.set_src_key("letter");
    request.set_dst_dirkey(ada->makeFolder(ada->root(), "back"));
    ada->ask<zelvar::DiskFileCopyFromOtherBidMsgRsp>(2609, request);
    EXPECT_EQ(namesIn(*ada, request.dst_dirkey()), Names{"mine"});
  });
}

TEST_F(CloudTest, LostContentIsAskedForAgainAndContentThatNobodyHasIsFreed) {
  steps([this] {
    std::set<std::string> stored{base::sha1("both"), base::sha1("own")};
    cloud->setStore({[&](const std::string& sha, int64_t) { return stored.contains(sha); },
                     [&](const std::string& sha) { stored.erase(sha); }});
    const std::string place = ada->makeFolder(ada->root(), "folder");
    bob->addFile(bob->root(), "both", "both");
    for (const char* name : {"both", "own", "lost"}) ada->addFile(place, name, name);

    const auto again = ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, upload(place, "lost", "lost"));
    EXPECT_FALSE(again.file_exist());
    EXPECT_TRUE(cloud->finishUpload(again.check_key()));
    EXPECT_EQ(namesIn(*ada, place), (Names{"both", "lost", "own"}));

    throwAway(*ada, ada->root(), place);
    EXPECT_EQ(stored.size(), 2u) << "it can still be restored";
    zelvar::DiskRecycleDirFileClearMsgReq clear;
    clear.add_dirs()->set_dirkey(place);
    ada->ask<zelvar::DiskRecycleDirFileClearMsgRsp>(2710, clear);
    EXPECT_EQ(stored, std::set{base::sha1("both")});
    cloud->setStore({});
  });
}

/// To read it takes longer than a phone waits for an answer.
TEST_F(CloudTest, ADamagedLongFilmIsAskedForAgainSoonAfterItWasPromised) {
  const base::testing::QuietLog quiet;
  zelvar::DiskFileUploadMsgReq request;
  const auto isThere = [&] {
    return ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, request).file_exist();
  };
  steps([&] {
    cloud->setStore({.has = [](const std::string&, int64_t) { return true; },
                     .isWhole = [](const std::string&, int64_t) { return false; }});
    request = upload(ada->root(), "wedding.mp4", "film");
    request.set_file_size(1 << 30);
    cloud->finishUpload(ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, request).check_key());
    EXPECT_TRUE(isThere());
  });
  machine.runFor(1s);
  steps([&] {
    EXPECT_FALSE(isThere());
    cloud->setStore({});
  });
}

TEST(CloudOnASlowDisk, AnswersWhileItReadsWhatWasPutBack) {
  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  std::atomic<bool> isStored = false;
  std::future<void> other;
  std::promise<std::future_status> answered;
  Cloud cloud(folder.path());
  CloudCaller caller(cloud, 1);
  const auto isThere = [&] {
    zelvar::DiskFileUploadMsgReq request;
    request.set_parent_dirkey(caller.root());
    request.set_file_name("film");
    request.set_sha(base::sha1("film"));
    request.set_file_size(4);
    return caller.ask<zelvar::DiskFileUploadMsgRsp>(2301, request).file_exist();
  };
  caller.addFile(caller.root(), "film", "film");
  cloud.setStore({.has = [&](const std::string&, int64_t) { return isStored.load(); },
                  .isWhole =
                      [&](const std::string&, int64_t) {
                        if (other.valid()) return true;
                        other = std::async(std::launch::async, [&] { cloud.hasUser(1); });
                        answered.set_value(other.wait_for(5s));
                        return true;
                      }});
  EXPECT_FALSE(isThere());
  isStored = true;
  cloud.checkContents();
  EXPECT_EQ(answered.get_future().get(), std::future_status::ready);
  const auto end = std::chrono::steady_clock::now() + 10s;
  while (!isThere() && std::chrono::steady_clock::now() < end) std::this_thread::sleep_for(10ms);
  EXPECT_TRUE(isThere());
}

TEST_F(CloudTest, TakesNoMoreThanTheDiskDoesAndSaysSo) {
  steps([this] {
    int64_t room = 1000;
    cloud->setStore({.room = [&] { return room; }});
    ada->addFile(ada->root(), "first", std::string(600, 'x'));
    room = 400;
    ada->addFile(ada->root(), "second", std::string(600, 'y'));
    EXPECT_EQ(ada->code(), static_cast<int>(Code::noSpace));
    const auto info =
        ada->ask<zelvar::DiskUserInfoGetMsgRsp>(2201, zelvar::DiskUserInfoGetMsgReq());
    EXPECT_EQ(info.used_space(), 600u);
    EXPECT_EQ(info.total_space(), 1000u);
    ada->addFile(ada->root(), "copy", std::string(600, 'x'));
    EXPECT_EQ(ada->code(), 0) << "the disk has its content";
    cloud->setStore({});
  });
}

TEST_F(CloudTest, ThousandsOfContentsAreFreedWithoutHoldingUpOthers) {
  std::set<std::string> stored;
  steps([&] {
    cloud->setStore({[](const std::string&, int64_t) { return true; },
                     [&](const std::string& sha) { stored.erase(sha); }});
    const std::string place = ada->makeFolder(ada->root(), "folder");
    for (int i = 0; i < 1000; ++i) {
      ada->addFile(place, std::to_string(i), std::to_string(i));
      stored.insert(base::sha1(std::to_string(i)));
    }
    throwAway(*ada, ada->root(), place);
    zelvar::DiskRecycleDirFileClearMsgReq clear;
    clear.add_dirs()->set_dirkey(place);
    ada->ask<zelvar::DiskRecycleDirFileClearMsgRsp>(2710, clear);
    EXPECT_GT(stored.size(), 500u) << "the next request waits for this one";
  });
  machine.runFor(10s);
  EXPECT_EQ(stored.size(), 0u);
  steps([this] { cloud->setStore({}); });
}

TEST_F(CloudTest, ATakenNameOfFullLengthIsShortenedAtACharacter) {
  steps([this] {
    std::string stem;
    for (int i = 0; i < 83; ++i) stem += "字";
    ada->addFile(ada->root(), stem + "字.md", "one");
    ada->addFile(ada->root(), stem + "字.md", "two");
    EXPECT_EQ(namesIn(*ada, ada->root()), (Names{stem + "(1).md", stem + "字.md"}));
  });
}

TEST_F(CloudTest, AnUnpackingThatFailsEndsWithACodeAndLeavesNoContent) {
  std::set<std::string> contents{base::sha1("archive")};
  const auto store = [&] {
    contents.insert(base::sha1("a"));
    return UnpackedFile{"a", base::sha1("a"), 1};
  };
  const std::pair<Cloud::Unpack, int> cases[] = {
      {[](const std::string&) -> Unpacked { throw std::runtime_error("damaged"); }, 1013},
      {[&](const std::string&) {
         return Unpacked{0, {store(), {"\xff", base::sha1("b"), 1}}};
       },
       1088},
      {[&](const std::string&) {
         return Unpacked{1013, {store()}};
       },
       1013}};
  for (const auto& [unpack, code] : cases) {
    zelvar::DiskFileDecompressQueryMsgReq query;
    steps([&] {
      cloud->setStore({[](const std::string&, int64_t) { return true; },
                       [&](const std::string& sha) { contents.erase(sha); }});
      cloud->setUnpack(unpack);
      zelvar::DiskFileDecompressMsgReq request;
      request.set_file_id(ada->addFile(ada->root(), "a.zip", "archive"));
      request.set_dst_dirkey(ada->root());
      ada->ask<zelvar::DiskFileDecompressMsgRsp>(2626, request);
      query.set_file_id(request.file_id());
    });
    machine.runFor(1s);
    steps([&] {
      ada->ask<zelvar::DiskFileDecompressQueryMsgRsp>(2224, query);
      EXPECT_EQ(ada->code(), code);
      EXPECT_EQ(contents, std::set{base::sha1("archive")});
    });
  }
  steps([&] { cloud->setStore({}); });
}

}  // namespace
}  // namespace service
