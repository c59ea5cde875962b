#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "base/Database.h"
#include "base/Process.h"
#include "sdk/cloud/files/xpCloudDirBiz.h"
#include "sdk/cloud/files/xpCloudFileBiz.h"
#include "sdk/cloud/net/testing/ScriptedPhone.h"
#include "sdk/cloud/protocol/directory.pb.h"

namespace cloud::testing {
namespace {

using ::testing::ElementsAre;
using zelvar::DirItem;
using zelvar::FileItem;
using FolderRequest = zelvar::DiskDirFileInfoListMsgReq;
using FolderResponse = zelvar::DiskDirFileInfoListMsgRsp;

constexpr const char* kListCommand = "zelvar.disk_get.2222";

class Listing : public ::testing::Test, public ScriptedPhone {
 protected:
  /// The service answers the pages in this order, whatever it is asked.
  struct Page {
    std::vector<std::string> files;
    std::string version;
    bool finished = false;
    std::vector<std::string> gone = {};
    int code = 0;
  };
  void serve(std::vector<Page> pages) {
    context->sent.clear();
    context->on<FolderRequest, FolderResponse>(
        2222, [pages, next = size_t{0}](const FolderRequest&, FolderResponse& response) mutable {
          const Page& page = pages[std::min(next++, pages.size() - 1)];
          for (const std::string& name : page.files) add(response, name, 0);
          for (const std::string& name : page.gone) add(response, name, 1);
          response.set_server_version(page.version);
          response.set_finish_flag(page.finished);
          return page.code;
        });
  }
  static void add(FolderResponse& response, const std::string& name, uint32_t status) {
    FileItem& file = *response.add_files();
    file.set_file_id(name);
    file.set_file_name(name);
    file.set_parent_dirkey("root");
    file.set_change_status(status);
  }

  /// What was asked: load type and version of each page.
  std::vector<std::string> asked() const {
    std::vector<std::string> all;
    for (const auto& sent : context->sent) {
      if (sent.command != kListCommand) continue;
      const auto request = ScriptedContext::bodyOf<FolderRequest>(sent, 2222);
      all.push_back(std::to_string(request.load_type()) + " " + request.local_version());
    }
    return all;
  }

  void list(
      std::vector<std::string>& heard, std::function<void()> then = [] {}) {
    base::shared<xpCloudDirBiz>()->fetchDirFileList(
        {"root"}, [&heard, then](const DirList& dirs, const FileList& files, bool finished,
                                 xpZelvarDataFrom source, int code) {
          EXPECT_EQ(dirs == nullptr, code != 0);
          static const char* const places[] = {"memory", "cache", "service"};
          std::string line = places[static_cast<int>(source)];
          if (files) {
            for (const auto& file : *files) line += " " + file->file_id();
          }
          if (code != 0) line += " error " + std::to_string(code);
          if (finished) line += " end";
          heard.push_back(line);
          then();
        });
  }
  std::vector<std::string> listed() {
    std::vector<std::string> heard;
    run([&] { list(heard); });
    return heard;
  }
};

TEST_F(Listing, ShowsWhatItKnowsAndAsksOnlyForTheRest) {
  serve({{{"a", "b"}, "v1"}, {{"c"}, "v2", true}});
  EXPECT_THAT(listed(), ElementsAre("memory", "cache", "service a b", "service a b c end"));
  EXPECT_THAT(asked(), ElementsAre("1 ", "1 v1"));

  // Again: from memory, with the news before the rest.
  serve({{{"d"}, "v3", true, {"b"}}, {{}, "v3", true}});
  EXPECT_THAT(listed(), ElementsAre("memory a b c", "service d a c", "service d a c end"));
  EXPECT_THAT(asked(), ElementsAre("0 v2", "1 v3"));

  // And after a restart: from the cache.
  restart();
  serve({{{}, "v3", true}});
  EXPECT_THAT(listed(), ElementsAre("memory", "cache a c d", "service a c d end"));
}

TEST_F(Listing, EndsAlsoWithAPageThatHasNoVersion) {
  serve({{{"a"}, "v1"}, {{"b"}, "", true}});
  EXPECT_THAT(listed(),
              ElementsAre("memory", "cache", "service a", "service a b", "service a b end"));
  serve({{{"a"}, "v1"}, {{}, "", true}, {{"a"}, "v1"}, {{}, "", true}});
  EXPECT_EQ(listed().back(), "service a end");
}

TEST_F(Listing, ShowsALongLoadEachTimeItHasDoubled) {
  std::vector<Page> pages;
  for (int i = 1; i <= 200; ++i) {
    const std::string name = std::to_string(i);
    pages.push_back({{name}, "v" + name, i == 200});
  }
  serve(pages);
  const std::vector<std::string> heard = listed();
  EXPECT_EQ(heard.size(), 2u + 8 + 1);  // with 1, 2, 4 ... 128, and with 200
  EXPECT_EQ(std::ranges::count(heard.back(), ' '), 200 + 1);
}

TEST_F(Listing, ShowsWhatHasComeBeforeAFailure) {
  serve({{{"a", "b"}, "v1"}, {{"c"}, "v2"}, {{}, "", false, {}, 1013}});
  EXPECT_THAT(listed(), ElementsAre("memory", "cache", "service a b", "service a b c",
                                    "service error 1013 end"));
}

TEST_F(Listing, LeavesATraceThatSupportCanFollow) {
  context->logging = true;
  serve({{{"a"}, "v1", true}});
  listed();
  context->logging = false;
  for (const char* line : {
           "xpCloudDirBiz::fetchDirFileList - dirkey:726F6F74,memory_dir_list_count:0,"
           "memory_file_list_count:0",
           "xpCloudDirBiz::fetchDirFileList - dirkey:726F6F74,database_dir_list_count:0,"
           "database_file_list_count:0",
           "xpCloudDirBiz::fetchDirFileList - dirkey:726F6F74,upward:0,finished:0,local_version:",
           "xpCloudDirNetService::sendRecv - dirkey:726F6F74,load_type:1,local_version:",
           "xpCloudDirNetService::sendRecv - add_file_id:a",
           "xpCloudDirBiz::fetchDirFileList - dirkey:726F6F74,next_upward:0,next_finished:1,"
           "server_version:v1",
       }) {
    EXPECT_THAT(context->log, ::testing::Contains(line));
  }
}

TEST_F(Listing, GoesOnWhereItWasCutOffUnlessItHasForgottenWhatWasNamed) {
  const std::vector<Page> cutOff = {{{"a"}, "v1"}, {{}, "", false, {}, 1013}};
  serve(cutOff);
  EXPECT_THAT(listed(), ElementsAre("memory", "cache", "service a", "service error 1013 end"));
  serve({{{}, "v1", true}, {{"b"}, "v2", true}});
  EXPECT_THAT(listed(), ElementsAre("memory a", "service a b", "service a b end"));
  EXPECT_THAT(asked(), ElementsAre("0 v1", "1 v1"));

  std::filesystem::remove_all(context->getCachePath());
  serve(cutOff);
  listed();
  restart();
  serve({{{"b"}, "v2", true}});
  EXPECT_THAT(listed(), ElementsAre("memory", "cache a", "service a b", "service b end"));
  EXPECT_THAT(asked(), ElementsAre("1 "));
  serve({{{}, "v2", true}});
  EXPECT_THAT(listed(), ElementsAre("memory b", "service b end"));
  EXPECT_THAT(asked(), ElementsAre("0 v2", "1 v2")) << "the cache has it, too";
}

TEST_F(Listing, ShowsWhatTheServiceSendsWhenNothingCanBeCached) {
  std::filesystem::remove_all(context->getCachePath());
  std::ofstream(context->getCachePath()) << "in the way";
  serve({{{"a"}, "v1", true}});
  EXPECT_THAT(listed(), ElementsAre("memory", "service a", "service a end"));
  EXPECT_THAT(listed(), ElementsAre("memory a", "service a", "service a end"));
}

TEST_F(Listing, SharesOneSyncAmongAllWhoAsk) {
  serve({{{"a"}, "v1"}, {{"b"}, "v2", true}});
  std::vector<std::string> first;
  std::vector<std::string> second;
  run([&] {
    list(first, [&] {
      if (first.size() == 3) list(second);  // from inside a callback
    });
  });
  EXPECT_THAT(first, ElementsAre("memory", "cache", "service a", "service a b", "service a b end"));
  EXPECT_THAT(second, ElementsAre("memory a", "service a b", "service a b end"));
  EXPECT_EQ(asked().size(), 2u);
}

TEST_F(Listing, GivesUpOnAServiceThatLeadsNowhere) {
  serve({{{"a"}, "v1", true}});
  listed();
  // Responses without their body: not finished, no entry, no version.
  context->on(2222, [](const auto&, int&) { return std::string(); });
  context->sent.clear();
  EXPECT_THAT(listed(), ElementsAre("memory a", "service error -5 end"));
  EXPECT_EQ(asked().size(), 3u);
  // The version is still there.
  serve({{{}, "v1", true}});
  EXPECT_THAT(listed(), ElementsAre("memory a", "service a end"));
  EXPECT_THAT(asked(), ElementsAre("0 v1", "1 v1"));
}

TEST_F(Listing, BeginsADamagedCacheAnew) {
  serve({{{"a"}, "v1", true}});
  listed();
  for (const auto& entry : std::filesystem::directory_iterator(context->getCachePath())) {
    std::ofstream(entry.path(), std::ios::binary) << std::string(9000, 'x');
  }
  restart();
  serve({{{"a"}, "v1", true}});
  EXPECT_THAT(listed(), ElementsAre("memory", "service a", "service a end"));
  EXPECT_THAT(asked(), ElementsAre("1 "));
  EXPECT_THAT(listed(), ElementsAre("memory a", "service a", "service a", "service a end"));
}

TEST_F(Listing, IsSilentAfterALogout) {
  serve({{{"a"}, "v1"}, {{"b"}, "v2", true}});
  std::vector<std::string> heard;
  run([&] {
    list(heard, [&] {
      if (heard.size() < 3) return;
      context->uin = 0;
      endLogin();
      base::shared<xpCloudDirBiz>()->reset();
      context->uin = 20'002;
    });
  });
  EXPECT_THAT(heard, ElementsAre("memory", "cache", "service a"));
  serve({{{}, "w1", true}});
  EXPECT_THAT(listed(), ElementsAre("memory", "cache", "service end"));
  EXPECT_THAT(asked(), ElementsAre("1 "));

  run([&] { context->uin = 0; });
  EXPECT_THAT(listed(), ElementsAre("memory", "cache error -2 end"));
}

/// A tree of directories, each with its sub-directories; the keys grow with the depth.
class Walking : public Listing {
 protected:
  void serveTree(std::map<std::string, std::vector<std::string>> tree,
                 std::map<std::string, int> failures = {}) {
    context->sent.clear();
    context->on<FolderRequest, FolderResponse>(
        2222, [=](const FolderRequest& request, FolderResponse& response) {
          const auto failure = failures.find(request.dirkey());
          if (failure != failures.end()) return failure->second;
          if (request.local_version().empty()) {
            for (const std::string& key : tree.at(request.dirkey())) {
              DirItem& dir = *response.add_dirs();
              dir.set_dirkey(key);
              dir.set_parent_dirkey(request.dirkey());
            }
          }
          response.set_server_version("v");
          response.set_finish_flag(true);
          return 0;
        });
  }

  size_t filesNamed(const std::string& keyword) {
    size_t found = 99;
    run([&] {
      base::shared<xpCloudFileBiz>()->searchFileFromDB(
          keyword, 9, [&](const FileList& files, int) { found = files->size(); });
    });
    return found;
  }

  std::vector<std::string> walked() {
    std::vector<std::string> heard;
    run([&] { walk(heard); });
    return heard;
  }
  void walk(std::vector<std::string>& heard) {
    base::shared<xpCloudDirBiz>()->fetchDirFileListRecursively(
        {"root"}, [&heard](const Dirkey& dirkey, const DirList& dirs, const FileList&,
                           bool finished, xpZelvarDataFrom, int code) {
          heard.push_back(dirkey.bytes + " " + (dirs ? std::to_string(dirs->size()) : "-") +
                          (code != 0 ? " refused" : "") + (finished ? " end" : ""));
        });
  }
};

TEST_F(Walking, VisitsEveryDirectoryOnceTheSmallestKeyFirst) {
  serveTree({{"root", {"b", "a"}}, {"a", {"c"}}, {"b", {}}, {"c", {}}});
  std::vector<std::string> heard;
  std::vector<std::string> refused;
  run([&] {
    walk(heard);
    walk(refused);
  });
  EXPECT_THAT(heard, ElementsAre("root 2", "a 1", "b 0", "c 0 end"));
  EXPECT_THAT(refused, ElementsAre("root - refused end"));

  // Nothing is due any more.
  restart();
  EXPECT_THAT(walked(), ElementsAre("root 2 end"));
}

TEST_F(Walking, ComesBackToADirectoryThatFailed) {
  const std::map<std::string, std::vector<std::string>> tree = {
      {"root", {"a", "b"}}, {"a", {"c"}}, {"b", {}}, {"c", {}}};
  serveTree(tree, {{"a", 1013}});
  EXPECT_THAT(walked(), ElementsAre("root 2", "b 0 end"));
  restart();
  serveTree(tree);
  EXPECT_THAT(walked(), ElementsAre("root 2", "a 1", "c 0 end"));
}

TEST_F(Walking, ComesBackToADirectoryThatCouldNotBeStored) {
  context->on<FolderRequest, FolderResponse>(2222, [](const FolderRequest& request,
                                                      FolderResponse& response) {
    if (request.local_version().empty()) {
      request.dirkey() == "root" ? response.add_dirs()->set_dirkey("a") : add(response, "a.txt", 0);
    }
    response.set_server_version("v");
    response.set_finish_flag(true);
    return 0;
  });
  const auto change = [this](const char* sql) {
    for (const auto& file : std::filesystem::directory_iterator(context->getCachePath())) {
      if (file.path().extension() == ".db") base::Database(file.path()).execute(sql);
    }
  };
  EXPECT_EQ(filesNamed("a"), 0u);  // makes the cache
  change(
      "CREATE TRIGGER full BEFORE INSERT ON table_file BEGIN SELECT RAISE(ABORT, 'no space'); END");
  walked();
  EXPECT_EQ(filesNamed("a"), 0u);
  change("DROP TRIGGER full");
  walked();
  EXPECT_EQ(filesNamed("a"), 1u);
}

TEST_F(Walking, VisitsWhatTheServiceNamesAsChanged) {
  serveTree({{"root", {"far"}}, {"far", {}}});
  walked();
  context->on<zelvar::DiskDirChangedTimeStampGetMsgReq, zelvar::DiskDirChangedTimeStampGetMsgRsp>(
      2223, [](const auto& request, auto& response) {
        if (request.local_version().empty()) response.add_dirs()->set_dirkey("far");
        response.set_server_version("7");
        return 0;
      });
  EXPECT_THAT(walked(), ElementsAre("root 1", "far 0 end"));
  EXPECT_THAT(walked(), ElementsAre("root 1 end"));
}

TEST_F(Walking, AsksAgainForADirectoryThatChangedWhileItWasListed) {
  bool hasChanged = false;
  context->on<FolderRequest, FolderResponse>(2222,
                                             [&](const FolderRequest&, FolderResponse& response) {
                                               if (hasChanged) add(response, "a.txt", 0);
                                               response.set_server_version(hasChanged ? "2" : "1");
                                               response.set_finish_flag(true);
                                               return 0;
                                             });
  context->on<zelvar::DiskDirChangedTimeStampGetMsgReq, zelvar::DiskDirChangedTimeStampGetMsgRsp>(
      2223, [](const auto&, auto& response) {
        response.add_dirs()->set_dirkey("root");
        return 0;
      });
  std::vector<std::string> heard;
  context->holding = true;
  run([&] { list(heard); });
  context->holding = false;
  hasChanged = true;
  run([&] { walk(heard); });
  run([&] { context->release(); });
  EXPECT_EQ(filesNamed("a"), 1u);
}

TEST_F(Walking, ForgetsTheFilesOfADirectoryThatAServicePutBackFromABackupLacks) {
  context->on<FolderRequest, FolderResponse>(
      2222, [](const FolderRequest& request, FolderResponse& response) {
        if (request.dirkey() == "root") {
          response.add_dirs()->set_dirkey("late");
        } else {
          add(response, "a.txt", 0);
        }
        response.set_server_version("9");
        response.set_finish_flag(true);
        return 0;
      });
  walked();
  context->on<FolderRequest, FolderResponse>(
      2222, [](const FolderRequest& request, FolderResponse& response) {
        if (request.dirkey() != "root") return 1019;
        response.set_server_version("4");
        response.set_finish_flag(true);
        return request.local_version() == "9" ? kVersionLost : 0;
      });
  EXPECT_THAT(walked(), ElementsAre("root 0", "late 0 end"));
  EXPECT_EQ(filesNamed("a"), 0u);
}

TEST_F(Walking, ForgetsTheFilesOfADeletedFolderWhoseParentWasNeverListed) {
  for (const bool isDeletedHere : {true, false}) {
    // Opened by a link.
    serve({{{"a.txt"}, "1", true}});
    listed();
    EXPECT_EQ(filesNamed("a"), 1u);
    context->on<FolderRequest, FolderResponse>(
        2222, [](const FolderRequest& request, FolderResponse& response) {
          response.set_finish_flag(true);
          return request.dirkey() == "root" ? 1019 : 0;
        });
    run([&] {
      auto folder = std::make_shared<DirItem>();
      folder->set_dirkey("root");
      folder->set_parent_dirkey("top");
      const auto tree = base::shared<xpCloudDirBiz>();
      const auto walk = [=](int) { tree->fetchDirFileListRecursively({"top"}, [](auto&&...) {}); };
      if (!isDeletedHere) return walk(0);
      tree->deleteDirFile(makeList<DirItem>({folder}), makeList<FileItem>(), walk);
    });
    EXPECT_EQ(filesNamed("a"), 0u) << isDeletedHere;
  }
}

TEST_F(Walking, LeavesAListingThatIsOnTheScreenAlone) {
  serveTree({{"root", {"a"}}, {"a", {}}});
  std::vector<std::string> heard;
  std::vector<std::string> walkHeard;
  run([&] {
    list(heard);
    walk(walkHeard);
  });
  EXPECT_THAT(heard, ElementsAre("memory", "cache", "service", "service end"));
  EXPECT_THAT(walkHeard, ElementsAre("root 1", "a 0 end"));
  int held = -1;
  run([&] {
    base::shared<xpCloudDirBiz>()->fetchDirFileList(
        {"root"}, [&](const DirList& dirs, const FileList&, bool, xpZelvarDataFrom source, int) {
          if (source == xpZelvarDataFrom::memory) held = static_cast<int>(dirs->size());
        });
  });
  EXPECT_EQ(held, 1);
}

// Deleting, moving, renaming and starring, as the lists in memory and in the cache show them.

class Changing : public Listing {
 protected:
  Changing() {
    context->on<FolderRequest, FolderResponse>(
        2222, [](const FolderRequest& request, FolderResponse& response) {
          if (request.local_version().empty() && request.dirkey() == "root") {
            for (const char* name : {"a.jpg", "b.jpg"}) add(response, name, 0);
          }
          response.set_server_version("v");
          response.set_finish_flag(true);
          return 0;
        });
    listed();
    run([&] { base::shared<xpCloudDirBiz>()->fetchDirFileList({"other"}, [](auto&&...) {}); });
  }

  static FilePtr file(const std::string& id) {
    auto file = std::make_shared<FileItem>();
    file->set_file_id(id);
    file->set_file_name(id);
    file->set_parent_dirkey("root");
    return file;
  }

  /// Ids and names of the files in memory, then of those in the cache.
  std::vector<std::string> filesOf(const std::string& dirkey) {
    std::vector<std::string> lines(2);
    const auto show = [](const FileList& files, std::string& line) {
      for (const auto& file : *files) {
        line += file->file_id() + "=" + file->file_name() + (file->star_flag() ? "* " : " ");
      }
    };
    run([&] {
      base::shared<xpCloudDirBiz>()->fetchDirFileList(
          {dirkey}, [&](const DirList&, const FileList& files, bool, xpZelvarDataFrom source, int) {
            if (source == xpZelvarDataFrom::memory) show(files, lines[0]);
          });
      base::shared<xpCloudFileDBService>()->fetchCloudDirFileList(
          currentLogin(), {dirkey},
          [&](const Entries& entries, int) { show(entries.files, lines[1]); });
    });
    return lines;
  }

  int result = -99;
  std::function<void(int)> done = [this](int code) { result = code; };
};

TEST_F(Changing, DeletesAndMovesInMemoryAndCache) {
  run([&] {
    base::shared<xpCloudDirBiz>()->deleteDirFile(makeList<DirItem>(),
                                                 makeList<FileItem>({file("a.jpg")}), done);
  });
  EXPECT_EQ(result, 0);
  EXPECT_THAT(filesOf("root"), ElementsAre("b.jpg=b.jpg ", "b.jpg=b.jpg "));
  run([&] {
    base::shared<xpCloudDirBiz>()->moveDirFile(makeList<DirItem>(),
                                               makeList<FileItem>({file("b.jpg"), file("a.jpg")}),
                                               {"root"}, {"other"}, done);
  });
  EXPECT_THAT(filesOf("root"), ElementsAre("", ""));
  EXPECT_THAT(filesOf("other"), ElementsAre("b.jpg=b.jpg ", "b.jpg=b.jpg "));
}

TEST_F(Changing, KeepsAMovedFileWhenAnOlderResponseComesLate) {
  // A new file is moved while the folder that it came into is still being asked about.
  bool moved = false;
  context->on<FolderRequest, FolderResponse>(
      2222, [&](const FolderRequest& request, FolderResponse& response) {
        if (request.dirkey() == "root") {
          if (request.local_version() != "after move") add(response, "new.jpg", moved ? 1 : 0);
          response.set_server_version(moved ? "after move" : "before move");
        } else {
          if (moved && request.local_version() != "after move") add(response, "new.jpg", 0);
          response.set_server_version(moved ? "after move" : "v");
        }
        response.set_finish_flag(true);
        return 0;
      });
  const auto tree = [] { return base::shared<xpCloudDirBiz>(); };
  context->revision = 1;
  context->holding = true;
  run([&] { tree()->fetchDirFileList({"root"}, [](auto&&...) {}); });
  context->holding = false;
  context->revision = 2;
  moved = true;
  run([&] {
    tree()->moveDirFile(makeList<DirItem>(), makeList<FileItem>({file("new.jpg")}), {"root"},
                        {"other"}, done);
  });
  filesOf("other");  // brings the news
  EXPECT_THAT(filesOf("other"), ElementsAre("new.jpg=new.jpg ", "new.jpg=new.jpg "));
  run([&] { context->release(); });
  for (int i = 0; i < 2; ++i) {
    filesOf("root");
    EXPECT_THAT(filesOf("other"), ElementsAre("new.jpg=new.jpg ", "new.jpg=new.jpg "));
  }
}

TEST_F(Changing, ShowsAFileOnceThatHadBeenMovedBefore) {
  context->on<FolderRequest, FolderResponse>(
      2222, [](const FolderRequest& request, FolderResponse& response) {
        if (request.dirkey() == "other" && request.local_version() != "moved") {
          add(response, "a.jpg", 0);
          response.mutable_files(0)->set_file_name("renamed.jpg");
        }
        response.set_server_version("moved");
        response.set_finish_flag(true);
        return 0;
      });
  filesOf("other");  // brings the news, while the old folder still holds the file
  run([&] {
    base::shared<xpCloudDirBiz>()->moveDirFile(
        makeList<DirItem>(), makeList<FileItem>({file("a.jpg")}), {"root"}, {"other"}, done);
  });
  EXPECT_EQ(result, 0);
  EXPECT_THAT(filesOf("other"), ElementsAre("a.jpg=renamed.jpg ", "a.jpg=renamed.jpg "));
}

TEST_F(Changing, DropsAFileThatLeftItsNewFolderBeforeThatWasFirstListed) {
  // The first page shows the folder after another device has taken the file away again.
  for (const std::string folder : {"page comes first", "page comes last"}) {
    SCOPED_TRACE(folder);
    const auto tree = [] { return base::shared<xpCloudDirBiz>(); };
    const std::string id = folder == "page comes first" ? "a.jpg" : "b.jpg";
    context->holding = true;
    run([&] {
      ++context->revision;
      tree()->moveDirFile(makeList<DirItem>(), makeList<FileItem>({file(id)}), {"root"}, {folder},
                          done);
      ++context->revision;
      tree()->fetchDirFileList({folder}, [](auto&&...) {});
    });
    ASSERT_EQ(context->held.size(), 2u);
    if (folder == "page comes first") std::ranges::reverse(context->held);
    context->holding = false;
    run([&] { context->release(); });
    filesOf(folder);
    EXPECT_THAT(filesOf(folder), ElementsAre("", ""));
  }
}

TEST_F(Changing, RenamesAndStarsInTheCacheAlone) {
  auto renamed = std::make_shared<FileItem>();
  renamed->set_file_name("a.doc");
  // As an old screen shows it: renamed and moved since.
  auto starred = std::make_shared<FileItem>(*file("b.jpg"));
  starred->set_file_name("old.jpg");
  starred->set_parent_dirkey("old");
  int documents = 0;
  run([&] {
    base::shared<xpCloudDirBiz>()->modifyFile(file("a.jpg"), renamed, done);
    base::shared<xpCloudDirBiz>()->starFile(makeList<FileItem>({starred, file("unknown")}), true,
                                            done);
  });
  EXPECT_THAT(filesOf("root"),
              ElementsAre("a.jpg=a.jpg b.jpg=b.jpg ", "a.jpg=a.doc b.jpg=b.jpg* "));
  run([&] {
    base::shared<xpCloudFileDBService>()->fetchCloudFileList(
        currentLogin(), 1, 0, xpDBServicePageSize,
        [&](const FileList& files, auto&&...) { documents = static_cast<int>(files->size()); });
  });
  EXPECT_EQ(documents, 1) << "the category follows the name";
}

TEST_F(Changing, ShowsTheStarsThatAnotherDeviceGivesAndTakes) {
  for (const bool star : {true, false}) {
    context->on<FolderRequest, FolderResponse>(
        2222, [star](const FolderRequest&, FolderResponse& response) {
          add(response, "b.jpg", 0);
          response.mutable_files(0)->set_star_flag(star);
          response.set_server_version("v");
          response.set_finish_flag(true);
          return 0;
        });
    filesOf("root");  // brings the news
    const std::string files = star ? "a.jpg=a.jpg b.jpg=b.jpg* " : "a.jpg=a.jpg b.jpg=b.jpg ";
    EXPECT_THAT(filesOf("root"), ElementsAre(files, files));
  }
}

TEST_F(Changing, LeavesEverythingAfterARefusal) {
  for (const uint32_t number : {2509, 2618, 2605}) {
    context->on(number, [](const auto&, int& code) {
      code = 1020;
      return std::string();
    });
  }
  run([&] {
    const auto tree = base::shared<xpCloudDirBiz>();
    const FileList files = makeList<FileItem>({file("a.jpg")});
    tree->deleteDirFile(makeList<DirItem>(), files, done);
    tree->moveDirFile(makeList<DirItem>(), files, {"root"}, {"other"}, done);
    tree->modifyFile(file("a.jpg"), file("new"), done);
  });
  EXPECT_EQ(result, 1020);
  EXPECT_THAT(filesOf("root"), ElementsAre("a.jpg=a.jpg b.jpg=b.jpg ", "a.jpg=a.jpg b.jpg=b.jpg "));
}

TEST_F(Listing, ALoadAfterTheCacheWasRemovedReplacesWhatMemoryHolds) {
  serve({{{"gone", "kept"}, "v1", true}});
  listed();
  std::filesystem::remove_all(context->getCachePath());
  serve({{{"kept"}, "v2", true}});
  EXPECT_EQ(listed().back(), "service kept end");
}

}  // namespace
}  // namespace cloud::testing
