#include <atomic>
#include <future>
#include <set>
#include <thread>

#include "base/Database.h"
#include "base/testing/QuietLog.h"
#include "sdk/cloud/protocol/account.pb.h"
#include "sdk/cloud/protocol/activity.pb.h"
#include "sdk/cloud/protocol/clipboard.pb.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/Refusal.h"
#include "service/account/tests/CloudTest.h"

namespace service {
namespace {

using StoredContentsTest = CloudTest;

TEST_F(StoredContentsTest, AnUpdateReadsAndClearsUpWhatOlderVersionsHaveTaken) {
  const auto addPicture = [&](const std::string& pixels) {
    zelvar::NotePreUploadMsgReq announce;
    announce.add_pics()->set_pic_md5(base::md5(pixels));
    const std::string id = ada->ask<zelvar::NotePreUploadMsgRsp>(14007, announce).pics(0).pic_id();
    EXPECT_TRUE(cloud->addNotePicture(id, pixels, [] { return true; }));
    return "/note_pic/" + id + "/0";
  };
  std::string shown;
  std::string unshown;
  zelvar::NoteDeleteMsgReq remove;
  zelvar::DiskFileBatchQueryMsgReq songs;
  const auto sungBy = [](const char* singer) {
    zelvar::FileExtInfo media;
    media.mutable_music_info()->set_singer_name(singer);
    return media;
  };
  steps([&] {
    ada->addFile(ada->root(), "a.avif", "photo");
    const std::string song = ada->addFile(ada->root(), "a.mp3", "song", sungBy("ÖÜ½ÜÂ×"));
    songs.add_files()->set_file_id(song);
    shown = addPicture("shown");
    unshown = addPicture("unshown");
    zelvar::NoteAddMsgReq note;
    note.mutable_html_text()->set_html_content("<img src=\"http://x:1" + shown + "\">");
    remove.add_note_ids(ada->ask<zelvar::NoteAddMsgRsp>(14001, note).note_id());
    EXPECT_TRUE(cloud->download(unshown, ""));
    cloud.reset();
    base::Database(Cloud::databasePath(folder.path()))
        .execute(
            "UPDATE entry SET kind = 5 WHERE name = 'a.avif'; DROP TABLE shown_picture; "
            "INSERT INTO content_facts SELECT sha, media, x'' FROM entry WHERE name = 'a.mp3'; "
            "PRAGMA user_version = 1");
    start();
    cloud->setStore({.has = [](const std::string&, int64_t) { return true; },
                     .read =
                         [&](const Upload& content, std::string_view, Patience) {
                           if (content.name == "a.avif") return factsOfWidth(640);
                           return ContentFacts{sungBy("周杰伦").SerializeAsString(), {}};
                         }});
    cloud->checkContents();
  });
  machine.runFor(1min);
  steps([&] {
    EXPECT_FALSE(cloud->download(unshown, ""));
    EXPECT_TRUE(cloud->download(shown, ""));
    ada->ask<zelvar::NoteDeleteMsgRsp>(14002, remove);
    EXPECT_FALSE(cloud->download(shown, ""));
    EXPECT_EQ(pictureWidths(), std::vector{640u});
    const auto song = ada->ask<zelvar::DiskFileBatchQueryMsgRsp>(2206, songs).files(0);
    EXPECT_EQ(song.ext_info().music_info().singer_name(), "周杰伦");
    cloud->setStore({});
  });
}

TEST_F(StoredContentsTest, LostContentIsAskedForAgainAndContentThatNobodyHasIsFreed) {
  steps([this] {
    std::set<std::string> stored{base::sha1("both"), base::sha1("own"), base::sha1("sent")};
    cloud->setStore({[&](const std::string& sha, int64_t) { return stored.contains(sha); },
                     [&](const std::string& sha) { stored.erase(sha); }});
    const std::string place = ada->makeFolder(ada->root(), "folder");
    bob->addFile(bob->root(), "both", "both");
    for (const char* name : {"both", "own", "sent", "lost"}) ada->addFile(place, name, name);
    bob->ask<zelvar::DiskFileUploadMsgRsp>(2301, upload(bob->root(), "film", "sent"));

    const auto again = ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, upload(place, "lost", "lost"));
    EXPECT_FALSE(again.file_exist());
    EXPECT_TRUE(cloud->finishUpload(again.check_key()));
    EXPECT_EQ(namesIn(*ada, place), (Names{"both", "lost", "own", "sent"}));

    throwAway(*ada, ada->root(), place);
    EXPECT_EQ(stored.size(), 3u) << "it can still be restored";
    zelvar::DiskRecycleDirFileClearMsgReq clear;
    clear.add_dirs()->set_dirkey(place);
    ada->ask<zelvar::DiskRecycleDirFileClearMsgRsp>(2710, clear);
    EXPECT_EQ(stored, (std::set{base::sha1("both"), base::sha1("sent")})) << "bob sends one";
    cloud->setStore({});
  });
}

/// To read it takes longer than a phone waits for an answer.
TEST_F(StoredContentsTest, ADamagedLongFilmIsAskedForAgainSoonAfterItWasPromised) {
  const base::testing::QuietLog quiet;
  zelvar::DiskFileUploadMsgReq request;
  const auto isThere = [&] {
    return ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, request).file_exist();
  };
  steps([&] {
    cloud->setStore({.has = [](const std::string&, int64_t) { return true; },
                     .isWhole = [](const std::string&, int64_t) { return false; },
                     .takesLong = [](const std::string&, int64_t) { return true; }});
    request = upload(ada->root(), "wedding.mp4", "film");
    cloud->finishUpload(ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, request).check_key());
    EXPECT_TRUE(isThere());
  });
  machine.runFor(1s);
  steps([&] {
    EXPECT_FALSE(isThere());
    cloud->setStore({});
  });
}

/// The phone's cleaner deletes the originals of the digests that it is told.
TEST_F(StoredContentsTest, TellsTheDigestOfALongFilmOnceItHasReadItAndOfAnotherAfterOneReading) {
  int readings = 0;
  zelvar::DiskFileBatchQueryMsgReq request;
  const auto digests = [&] {
    std::set<std::string> found;
    const auto reply = ada->ask<zelvar::DiskFileBatchQueryMsgRsp>(2206, request);
    for (const auto& file : reply.files()) found.insert(file.sha());
    return found;
  };
  steps([&] {
    const std::string root = ada->root();
    request.add_files()->set_file_id(ada->addFile(root, "wedding.mp4", "long film"));
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg"})
      request.add_files()->set_file_id(ada->addFile(root, name, "photo"));
    const std::string film = base::sha1("long film");
    cloud->setStore({.has = [](const std::string&, int64_t) { return true; },
                     .isWhole = [&](const std::string&, int64_t) { return ++readings != 0; },
                     .takesLong = [&, film](const std::string& sha,
                                            int64_t) { return sha == film && readings < 2; }});
    EXPECT_EQ(digests(), (std::set<std::string>{"", base::sha1("photo")}));
    EXPECT_EQ(readings, 1);
  });
  machine.runFor(1s);
  steps([&] {
    EXPECT_EQ(digests(), (std::set{base::sha1("long film"), base::sha1("photo")}));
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

TEST(CloudOnASlowDisk, AnswersWhileThePictureOfANoteIsWritten) {
  const base::testing::TempFolder folder;
  Cloud cloud(folder.path());
  CloudCaller caller(cloud, 1);
  zelvar::NotePreUploadMsgReq announce;
  announce.add_pics();
  const std::string id = caller.ask<zelvar::NotePreUploadMsgRsp>(14007, announce).pics(0).pic_id();
  std::future<void> other;
  EXPECT_TRUE(cloud.addNotePicture(id, "pixels", [&] {
    other = std::async(std::launch::async, [&] { cloud.hasUser(1); });
    return other.wait_for(5s) == std::future_status::ready;
  }));
}

TEST_F(StoredContentsTest, TakesNoMoreThanTheDiskDoesAndSaysSo) {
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

TEST_F(StoredContentsTest, AnUploadGoesOnInTheRoomThatItsOwnBeginningHasLeft) {
  steps([this] {
    int64_t room = 1'000'000;
    cloud->setStore({.room = [&] { return room; }});
    const auto announce = [this](const char* name) {
      const auto request = upload(ada->root(), name, std::string(600'000, *name));
      return ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, request).check_key();
    };
    const std::string key = announce("film");
    room = 500'000;
    EXPECT_EQ(announce("film"), key);
    EXPECT_EQ(announce("other"), "");
    EXPECT_EQ(ada->code(), static_cast<int>(Code::noSpace));
    cloud->setStore({});
  });
}

TEST_F(StoredContentsTest, TextsLeaveAFullDiskTheRoomToDeleteThem) {
  steps([this] {
    zelvar::NoteAddMsgReq add;
    const std::string id = ada->ask<zelvar::NoteAddMsgRsp>(14001, add).note_id();
    cloud->setStore({.room = [] { return 400; }});
    const auto expectRefused = [&](const char* what) {
      EXPECT_EQ(ada->code(), static_cast<int>(Code::noSpace)) << what;
    };
    const std::string text(600, 'x');
    add.mutable_html_text()->set_html_content(text);
    ada->ask<zelvar::NoteAddMsgRsp>(14001, add);
    expectRefused("a note");
    zelvar::NoteModifyMsgReq modify;
    modify.set_note_id(id);
    *modify.mutable_html_text() = add.html_text();
    ada->ask<zelvar::NoteModifyMsgRsp>(14003, modify);
    expectRefused("a longer text for one");
    zelvar::ClipBoardUploadMsgReq clip;
    clip.mutable_msg()->set_description(text);
    ada->ask<zelvar::ClipBoardUploadMsgRsp>(13001, clip);
    expectRefused("a clip");
    zelvar::NotePreUploadMsgReq picture;
    picture.add_pics()->set_pic_size(600);
    ada->ask<zelvar::NotePreUploadMsgRsp>(14007, picture);
    expectRefused("a picture of a note");
    zelvar::ZelvarActFeedBackMsgReq feedback;
    feedback.set_text(text);
    ada->ask<zelvar::ZelvarActFeedBackMsgRsp>(17003, feedback);
    expectRefused("feedback");

    zelvar::NoteDeleteMsgReq remove;
    remove.add_note_ids(id);
    ada->ask<zelvar::NoteDeleteMsgRsp>(14002, remove);
    EXPECT_EQ(ada->code(), 0);
    cloud->setStore({});
  });
}

TEST_F(StoredContentsTest, ErasedTextsMakeRoomForOthersOnAFullDisk) {
  steps([this] {
    zelvar::NoteAddMsgReq add;
    add.mutable_html_text()->set_html_content(std::string(100'000, 'x'));
    zelvar::NoteDeleteMsgReq remove;
    remove.add_note_ids(ada->ask<zelvar::NoteAddMsgRsp>(14001, add).note_id());
    cloud->setStore({.room = [] { return 0; }});
    add.mutable_html_text()->set_html_content(std::string(50'000, 'y'));
    ada->ask<zelvar::NoteAddMsgRsp>(14001, add);
    EXPECT_EQ(ada->code(), static_cast<int>(Code::noSpace));
    ada->ask<zelvar::NoteDeleteMsgRsp>(14002, remove);
    ada->ask<zelvar::NoteAddMsgRsp>(14001, add);
    EXPECT_EQ(ada->code(), 0);
    ada->addFile(ada->root(), "small", std::string(1000, 'z'));
    EXPECT_EQ(ada->code(), 0);
    cloud->setStore({});
  });
}

TEST_F(StoredContentsTest, ThousandsOfContentsAreFreedWithoutHoldingUpOthers) {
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

}  // namespace
}  // namespace service
