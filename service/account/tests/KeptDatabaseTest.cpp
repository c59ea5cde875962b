#include "service/account/KeptDatabase.h"

#include <gmock/gmock.h>
#include <sqlite3.h>

#include "base/Files.h"
#include "base/Log.h"
#include "base/testing/QuietLog.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "service/account/CloudCaller.h"
#include "service/common/testing/SmallDisk.h"

namespace service {
namespace {

TEST(KeptDatabase, AnUnusableOneIsNamedWithWhatHelps) {
  const base::testing::TempFolder folder;
  const std::filesystem::path file = Cloud::databasePath(folder.path());
  const auto problem = [&]() -> std::string {
    try {
      Cloud cloud(folder.path());
      return "";
    } catch (const std::exception& error) {
      return error.what();
    }
  };
  EXPECT_EQ(problem(), "");
  base::Database(file).execute("PRAGMA user_version = 99");
  EXPECT_THAT(problem(), ::testing::AllOf(::testing::HasSubstr(file.string()),
                                          ::testing::HasSubstr("newer version")));
  ASSERT_TRUE(base::replaceFile(file, std::string(100'000, 'x')));
  EXPECT_THAT(problem(), ::testing::AllOf(::testing::HasSubstr(file.string()),
                                          ::testing::HasSubstr("from a copy")));
}

TEST(KeptDatabase, WhatIsWholeCanBeReadBesideADamagedTable) {
  const base::testing::TempFolder folder;
  const std::filesystem::path file = Cloud::databasePath(folder.path());
  const auto countFolders = [&] {
    Cloud cloud(folder.path());
    CloudCaller caller(cloud, 1);
    zelvar::DiskDirFileInfoListMsgReq request;
    request.set_dirkey(caller.root());
    request.set_load_type(1);
    return caller.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request).dirs_size();
  };
  std::string log;
  base::setLogHook([&](const base::LogLine& line) { log += line.text; });
  EXPECT_EQ(countFolders(), 0);
  const std::string earlier = base::readFile(file).value();
  constexpr int kFolders = 100;
  {
    Cloud cloud(folder.path());
    CloudCaller caller(cloud, 1);
    for (int i = 0; i < kFolders; ++i) caller.makeFolder(caller.root(), std::to_string(i));
  }
  EXPECT_EQ(countFolders(), kFolders);
  EXPECT_EQ(log, "");
  const std::string whole = base::readFile(file).value();
  const std::string noise(whole.size(), 'x');
  struct Case {
    std::string index;
    const std::string& page;
    std::string table;
  };
  // A copy that is made while the cloud runs has pages of different times.
  for (const auto& [index, from, table] : {Case{"clip_user", noise, "clip"},
                                           {"note_change", noise, "note"},
                                           {"entry_change", earlier, "entry"},
                                           {"the first page", earlier, "entry"}}) {
    ASSERT_TRUE(base::replaceFile(file, whole));
    const int page = base::Database(file).handle().execAndGet(
        "SELECT ifnull(max(rootpage), 1) FROM sqlite_schema WHERE name = '" + index + "'");
    const size_t at = static_cast<size_t>(page - 1) * 4096;
    ASSERT_TRUE(base::replaceFile(file, std::string(whole).replace(at, 4096, from, at, 4096)));
    EXPECT_EQ(countFolders(), kFolders) << index;
    // No index brings back what was moved to another page meanwhile.
    EXPECT_THAT(log, ::testing::HasSubstr(file.string() + " is damaged in: " + table +
                                          ". Put the whole folder back from a copy."));
  }
  base::setLogHook({});
}

/// An index that has lost rows tells that nobody needs their contents.
TEST(KeptDatabase, NoContentIsFreedByADamagedOne) {
  const base::testing::QuietLog quiet;
  for (const uint64_t room : {uint64_t{0}, uint64_t{1} << 40}) {
    const base::testing::TempFolder folder;
    const std::filesystem::path file = Cloud::databasePath(folder.path());
    const auto addFile = [&](const char* name) {
      Cloud cloud(folder.path());
      CloudCaller caller(cloud, 1);
      return caller.addFile(caller.root(), name, "photo");
    };
    const std::string first = addFile("first.jpg");
    const std::string earlier = base::readFile(file).value();
    addFile("second.jpg");
    const int page = base::Database(file).handle().execAndGet(
        "SELECT rootpage FROM sqlite_schema WHERE name = 'entry_sha'");
    const size_t at = static_cast<size_t>(page - 1) * 4096;
    std::string damaged = base::readFile(file).value();
    ASSERT_TRUE(base::replaceFile(file, damaged.replace(at, 4096, earlier, at, 4096)));

    const SmallDisk disk(room);
    Cloud cloud(folder.path());
    int removed = 0;
    cloud.setStore({.remove = [&](const std::string&) { ++removed; }});
    CloudCaller caller(cloud, 1);
    zelvar::DiskDirFileBatchDeleteExMsgReq remove;
    remove.add_files()->set_file_id(first);
    remove.mutable_files(0)->set_parent_dirkey(caller.root());
    caller.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, remove);
    zelvar::DiskRecycleDirFileClearMsgReq clear;
    clear.add_files()->set_file_id(first);
    caller.ask<zelvar::DiskRecycleDirFileClearMsgRsp>(2710, clear);
    EXPECT_EQ(caller.code(), 0);
    EXPECT_EQ(removed, 0);
  }
}

TEST(KeptDatabase, GivesTheDiskWhatErasedFilesHaveLeft) {
  const base::testing::TempFolder folder;
  const auto size = [&] { return std::filesystem::file_size(Cloud::databasePath(folder.path())); };
  {
    Cloud cloud(folder.path());
    cloud.setStore({.remove = [](const std::string&) {}});
    CloudCaller caller(cloud, 1);
    const std::string place = caller.makeFolder(caller.root(), "folder");
    zelvar::DiskFileUploadMsgReq request;
    request.set_parent_dirkey(place);
    for (char each = 'A'; each <= 'z'; ++each) {
      const std::string bytes(500'000, each);
      request.set_file_name(std::string(1, each));
      request.set_sha(base::sha1(bytes));
      request.set_file_size(bytes.size());
      cloud.finishUpload(caller.ask<zelvar::DiskFileUploadMsgRsp>(2301, request).check_key(),
                         bytes);
    }
    zelvar::DiskDirFileBatchDeleteExMsgReq remove;
    remove.add_dirs()->set_dirkey(place);
    remove.mutable_dirs(0)->set_parent_dirkey(caller.root());
    caller.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, remove);
    zelvar::DiskRecycleDirFileClearMsgReq clear;
    clear.add_dirs()->set_dirkey(place);
    caller.ask<zelvar::DiskRecycleDirFileClearMsgRsp>(2710, clear);
    while (cloud.smallContent(base::sha1(std::string(500'000, 'z')))) {
      caller.root();  // contents go little by little
    }
  }
  EXPECT_GT(size(), 20u << 20);
  Cloud{folder.path()};
  EXPECT_LT(size(), 1u << 20);
}

TEST(KeptDatabase, ShrinksOnTheDiskAndNotInMemory) {
  const base::testing::TempFolder folder;
  const std::filesystem::path file = folder.path() / "kept.db";
  base::Database database(file);
  database.execute("CREATE TABLE kept (bytes BLOB); CREATE TABLE erased (bytes BLOB)");
  for (int i = 0; i < 20; ++i) {
    database.execute("INSERT INTO kept VALUES (randomblob(1000000))");
    database.execute("INSERT INTO erased VALUES (randomblob(1500000))");
  }
  database.execute("DROP TABLE erased; PRAGMA wal_checkpoint(TRUNCATE)");
  ASSERT_GT(std::filesystem::file_size(file), 45u << 20);
  sqlite3_memory_highwater(1);
  shrink(database);
  EXPECT_LT(std::filesystem::file_size(file), 25u << 20);
  EXPECT_LT(sqlite3_memory_highwater(0), 12 << 20);
}

}  // namespace
}  // namespace service
