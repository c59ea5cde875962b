#include <cstdlib>
#include <set>

#include "base/testing/QuietLog.h"
#include "sdk/cloud/protocol/account.pb.h"
#include "sdk/cloud/protocol/config.pb.h"
#include "service/account/Refusal.h"
#include "service/account/tests/CloudTest.h"

namespace service {
namespace {

using UploadsTest = CloudTest;

TEST_F(UploadsTest, AFileAppearsWhenItsContentIsThereAndOnlyOnce) {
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

    // The response was lost.
    EXPECT_EQ(ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, request).file_id(), asked.file_id());
    start();
    EXPECT_FALSE(cloud->finishUpload(asked.check_key())) << "the client has to announce it again";
    const auto again = ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, request);
    EXPECT_TRUE(cloud->finishUpload(again.check_key()));
    EXPECT_TRUE(cloud->finishUpload(again.check_key()));
    EXPECT_FALSE(cloud->finishUpload("unknown"));
    EXPECT_EQ(namesIn(*ada, root), Names{"film.mp4"});

    const auto last = ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, request);
    EXPECT_TRUE(last.file_exist());
    EXPECT_EQ(last.file_id(), again.file_id());
    // Another content under the same name is kept beside it.
    ada->addFile(root, "film.mp4", "other");
    EXPECT_EQ(namesIn(*ada, root), (Names{"film(1).mp4", "film.mp4"}));
  });
}

TEST_F(UploadsTest, AnUploadThatGoesOnAfterWeeksIsNotForgotten) {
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

TEST_F(UploadsTest, OneThatIsDoneTakesMemoryOnlyUntilItsClientHasHeardOfIt) {
  steps([this] {
    const std::string root = ada->root();
    const auto first = upload(root, "first.jpg", "first");
    const std::string key = ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, first).check_key();
    EXPECT_TRUE(cloud->finishUpload(key));
    const std::string trip = ada->makeFolder(root, "trip");
    for (int count = 0; count < 1000; ++count) {
      ada->addFile(trip, std::to_string(count), std::to_string(count));
    }
    EXPECT_TRUE(cloud->finishUpload(key));
    ada->addFile(trip, "last.jpg", "last");
    EXPECT_FALSE(cloud->finishUpload(key));
    EXPECT_TRUE(ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, first).file_exist());
  });
}

TEST_F(UploadsTest, AnUploadWhoseFactsCannotBeReadIsKeptAndReadAtALaterStart) {
  const base::testing::QuietLog quiet;
  bool hasMemory = false;
  steps([&] {
    cloud->setStore({.has = [](const std::string&, int64_t) { return true; },
                     .read =
                         [&](const Upload&, std::string_view, Patience) {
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

TEST_F(UploadsTest, AnUploadThatFoundAllReadersBusyIsReadSoonAfter) {
  steps([&] {
    cloud->setStore({.read = [](const Upload&, std::string_view, Patience patience) {
      return patience == Patience::full ? std::optional(factsOfWidth(640)) : std::nullopt;
    }});
    const auto expected =
        ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, upload(ada->root(), "scan.tif", "scan"));
    EXPECT_TRUE(cloud->finishUpload(expected.check_key()));
    EXPECT_EQ(pictureWidths(), std::vector{0u});
  });
  machine.runFor(1s);
  steps([&] {
    EXPECT_EQ(pictureWidths(), std::vector{640u});
    cloud->setStore({});
  });
}

TEST_F(UploadsTest, DetailsThatWouldFillEachListAreNotKept) {
  steps([&] {
    zelvar::FileExtInfo details;
    details.mutable_music_info()->set_singer_name(std::string(1 << 20, 'a'));
    auto song = upload(ada->root(), "song.mp3", "song");
    *song.mutable_ext_info() = details;
    ada->ask<zelvar::DiskFileUploadMsgRsp>(2301, song);
    EXPECT_EQ(ada->code(), static_cast<int>(Code::badRequest));

    cloud->setStore({.read = [&](const Upload&, std::string_view, Patience) {
      return std::optional(ContentFacts{details.SerializeAsString(), {}});
    }});
    ada->addFile(ada->root(), "song.mp3", "song");
    zelvar::DiskDirFileInfoListMsgReq list;
    list.set_dirkey(ada->root());
    list.set_load_type(1);
    const auto files = ada->ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, list);
    ASSERT_EQ(files.files_size(), 1) << "the song itself is";
    EXPECT_LT(files.ByteSizeLong(), 1000u);
    cloud->setStore({});
  });
}

TEST_F(UploadsTest, AnUploadIntoAFolderThatIsGoneEndsInTheRoot) {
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

TEST_F(UploadsTest, APhotoThatTwoPhonesBackUpIsThereOnce) {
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

/// Each phone makes other bytes of it.
TEST_F(UploadsTest, AVideoThatTwoPhonesCompressIsThereOnce) {
  const auto backUp = [this](const std::string& original, const std::string& content) {
    zelvar::DiskPicBackupReq request;
    request.set_file_name("clip.mp4");
    request.set_sha(base::sha1(content));
    request.set_file_size(content.size());
    request.set_auto_backup(true);
    if (content != original) request.mutable_ext_info()->set_orig_sha(base::sha1(original));
    request.mutable_ext_info()->set_orig_size(original.size());
    const auto reply = ada->ask<zelvar::DiskPicBackupRsp>(2803, request);
    if (!reply.file_exist()) cloud->finishUpload(reply.check_key());
    return reply.file_id();
  };
  steps([&] {
    const std::string compressed = backUp("lake", "lake of red");
    EXPECT_EQ(backUp("lake", "lake of blue"), compressed);
    EXPECT_NE(backUp("hill", "hill of red"), compressed);
    const std::string original = backUp("lake", "lake");
    EXPECT_NE(original, compressed) << "the better one was refused";
    EXPECT_EQ(backUp("lake", "lake of green"), original);
    // One whose content the disk has lost counts for nothing.
    cloud->setStore({.has = [](const std::string& sha, int64_t) {
      return sha != base::sha1("lake") && sha != base::sha1("lake of red");
    }});
    EXPECT_NE(backUp("lake", "lake of blue"), original);
    cloud->setStore({});
  });
}

TEST_F(UploadsTest, ADigestAloneGivesNobodyAnotherUsersFile) {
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

TEST_F(UploadsTest, AnEditedDocumentTakesTheSpaceOfItsNewContent) {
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

TEST_F(UploadsTest, AnEditedDocumentHasItsContentAndTakesNoOther) {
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

TEST_F(UploadsTest, ANewDayOfUploadsBeginsAtMidnightHere) {
  const char* const zone = std::getenv("TZ");
  const std::string before = zone ? zone : "";
  ::setenv("TZ", "CST-8", 1);
  ::tzset();
  machine.setWallMs(1767999600000);  // seven in the morning
  const auto uploadedToday = [this] {
    zelvar::DiskUserConfigGetMsgReq request;
    request.set_get_day_flow_info(true);
    int64_t bytes = -1;
    steps([&] {
      bytes = ada->ask<zelvar::DiskUserConfigGetMsgRsp>(2225, request)
                  .day_flow_info()
                  .uploaded_flow_today();
    });
    return bytes;
  };
  steps([this] { ada->addFile(ada->root(), "a.txt", "12345"); });
  machine.runFor(16h);
  EXPECT_EQ(uploadedToday(), 5);
  machine.runFor(2h);
  EXPECT_EQ(uploadedToday(), 0);
  zone ? ::setenv("TZ", before.c_str(), 1) : ::unsetenv("TZ");
  ::tzset();
}

TEST_F(UploadsTest, DownloadsNeedTheirCookieAndEndAfterADay) {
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

}  // namespace
}  // namespace service
