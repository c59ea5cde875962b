#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "base/Process.h"
#include "sdk/cloud/cache/xpCloudFileDBService.h"
#include "sdk/cloud/net/testing/ScriptedPhone.h"

namespace cloud::testing {
namespace {

using ::testing::ElementsAre;
using zelvar::DirItem;
using zelvar::FileItem;

class FileCache : public ::testing::Test, public ScriptedPhone {
 protected:
  static xpCloudFileDBService& cache() { return *base::shared<xpCloudFileDBService>(); }

  static std::shared_ptr<FileItem> file(const std::string& id, const std::string& name,
                                        int64_t modified = 0) {
    auto file = std::make_shared<FileItem>();
    file->set_file_id(id);
    file->set_file_name(name);
    file->set_parent_dirkey("root");
    file->set_modify_time(modified);
    return file;
  }
  static void storeCategory(int category, std::vector<FilePtr> files) {
    const CategoryPage page{.version = "",
                            .finishFlag = 1,
                            .added = makeList<FileItem>(std::move(files)),
                            .removed = makeList<FileItem>()};
    cache().updateCloudFileList(currentLogin(), category, page, "", false);
  }
  static void storeListing(std::vector<FilePtr> files, std::vector<DirPtr> dirs = {}) {
    DirPage page{.finished = true};
    page.filesAdded = makeList<FileItem>(std::move(files));
    page.dirsAdded = makeList<DirItem>(std::move(dirs));
    cache().updateCloudDirFileList(currentLogin(), {"root"}, page, "");
  }

  /// The names of the files that a read brings.
  std::vector<std::string> names(
      const std::function<void(xpCloudFileDBService::FilesBlock)>& read) {
    std::vector<std::string> found;
    run([&] {
      read([&](const FileList& files, int code) {
        for (const auto& file : *files) found.push_back(file->file_name());
        if (code != 0) found.push_back("code " + std::to_string(code));
      });
    });
    return found;
  }
  std::vector<std::string> category(int number) {
    return names([=](const auto& block) {
      cache().fetchCloudFileList(currentLogin(), number, 0, xpDBServicePageSize,
                                 [=](const FileList& files, const FileList&, bool, bool,
                                     xpZelvarDataFrom, int code) { block(files, code); });
    });
  }
  std::vector<std::string> search(const std::string& keyword, uint32_t limit = 10) {
    return names(
        [&](const auto& block) { cache().searchFile(currentLogin(), keyword, limit, block); });
  }
};

TEST_F(FileCache, KeepsWhatAListingDoesNotTell) {
  const auto full = file("a", "a.jpg");
  full->set_star_flag(1);
  zelvar::FileExtInfo& details = *full->mutable_ext_info();
  details.set_latitude(41.5);
  details.set_event_id("place");
  details.set_orig_size(7);
  details.set_pic_group_id(3);
  details.mutable_music_info()->set_singer_name("singer");
  run([&] {
    storeCategory(2, {full});
    storeListing({file("a", "renamed.jpg", 5)});
  });
  FilePtr read;
  run([&] {
    cache().fetchCloudFileList(currentLogin(), {"a"}, {"root"},
                               [&](const FileList& files, int) { read = files->at(0); });
  });
  auto expected = *full;
  expected.set_file_name("renamed.jpg");
  expected.set_modify_time(5);
  expected.set_file_type(2);
  EXPECT_EQ(read->SerializeAsString(), expected.SerializeAsString());

  // A category tells everything: what it leaves out is gone.
  run([&] { storeCategory(2, {file("a", "a.jpg")}); });
  run([&] {
    cache().fetchCloudFileList(currentLogin(), {}, {"root"},
                               [&](const FileList& files, int) { read = files->at(0); });
  });
  EXPECT_FALSE(read->has_star_flag());
  EXPECT_FALSE(read->has_ext_info());
}

TEST_F(FileCache, OrdersACategoryAndFindsByName) {
  run([&] {
    storeListing({file("1", "old.jpg", 10), file("2", "film.mp4", 30), file("3", "new.jpg", 40),
                  file("4", "text.doc", 20), file("5", "50%.jpg", 5)});
  });
  EXPECT_THAT(category(24), ElementsAre("new.jpg", "film.mp4", "old.jpg", "50%.jpg"));
  EXPECT_THAT(category(1), ElementsAre("text.doc"));
  EXPECT_THAT(search("m"), ElementsAre("film.mp4"));
  EXPECT_THAT(search("'; DROP TABLE table_file; --"), ElementsAre());
  EXPECT_THAT(search(""), ElementsAre());
  EXPECT_EQ(search(".jpg", 2).size(), 2u);
}

// The app waits for a folder that it opens, on its main thread.
TEST_F(FileCache, OpensAFolderWhileASearchReadsAllThatItFinds) {
  constexpr size_t kCount = 150;  // more than one batch
  std::vector<FilePtr> files;
  for (size_t i = 0; i < kCount; ++i) files.push_back(file(std::to_string(i), "picture.jpg"));
  run([&] { storeListing(files); });

  bool hasOvertaken = false;
  // Either may be the first to run.
  for (int round = 0; round < 30; ++round) {
    bool isOpen = false;
    size_t found = 0;
    run([&] {
      cache().searchFile(currentLogin(), "e", UINT32_MAX, [&](const FileList& all, int) {
        found = all->size();
        hasOvertaken = hasOvertaken || isOpen;
      });
      cache().fetchCloudDir(currentLogin(), {"root"}, [&](const DirPtr&, int) { isOpen = true; });
    });
    EXPECT_EQ(found, kCount);
  }
  EXPECT_TRUE(hasOvertaken);
}

TEST_F(FileCache, GivesEachUserAFileOfTheirOwn) {
  run([&] {
    storeListing({file("a", "mine.doc")});
    // Signed out before the worker gets to it: still the property of the first user.
    context->uin = 10'002;
  });
  EXPECT_THAT(category(1), ElementsAre());
  run([&] { context->uin = 10'001; });
  EXPECT_THAT(category(1), ElementsAre("mine.doc"));
  run([&] { context->uin = 0; });
  EXPECT_THAT(category(1), ElementsAre("code -2"));
}

TEST_F(FileCache, GoesOnWhenTheAppEmptiesItsFolder) {
  run([&] { storeListing({file("a", "a.doc")}); });
  for (const auto& entry : std::filesystem::directory_iterator(context->getCachePath())) {
    std::filesystem::remove(entry.path());
  }
  EXPECT_THAT(category(1), ElementsAre());
  run([&] { storeListing({file("b", "b.doc")}); });
  EXPECT_THAT(category(1), ElementsAre("b.doc"));
}

TEST_F(FileCache, StoresNoVersionBehindAGap) {
  const auto version = [&] {
    std::string found;
    run([&] {
      cache().fetchCloudDirVersion(currentLogin(), {"root"},
                                   [&](const ListState& state, int) { found = state.version; });
    });
    return found;
  };
  const auto store = [&](const std::string& since, const std::string& next) {
    run([&] {
      cache().updateCloudDirFileList(currentLogin(), {"root"}, {.version = next}, since);
    });
  };
  store("", "1");
  store("2", "3");  // the page from 1 to 2 was never written
  EXPECT_EQ(version(), "1");
  store("1", "2");
  EXPECT_EQ(version(), "2");
}

TEST_F(FileCache, ForgetsADirectoryWithItsEntries) {
  const auto dir = [](const std::string& key, const std::string& parent) {
    auto dir = std::make_shared<DirItem>();
    dir->set_dirkey(key);
    dir->set_dir_name(key);
    dir->set_parent_dirkey(parent);
    return dir;
  };
  const auto inside = file("x", "x.doc");
  inside->set_parent_dirkey("top");
  run([&] {
    storeListing({inside, file("y", "y.doc")}, {dir("top", "root"), dir("deep", "top")});
    cache().forgetCloudDir(currentLogin(), {"top"});
  });
  EXPECT_THAT(category(1), ElementsAre("y.doc"));
  size_t dirs = 9;
  run([&] {
    cache().searchDir(currentLogin(), "p", 10,
                      [&](const DirList& found, int) { dirs = found->size(); });
  });
  EXPECT_EQ(dirs, 0u);
}

TEST_F(FileCache, AMissingFolderDoesNotTakeTheFilesOfItsSubFoldersAlong) {
  auto moved = std::make_shared<DirItem>();
  moved->set_dirkey("moved");
  moved->set_parent_dirkey("root");
  const auto photo = file("2", "kept.jpg");
  photo->set_parent_dirkey("moved");
  DirkeySet due;
  run([&] {
    storeListing({file("1", "gone.jpg")}, {moved});
    storeCategory(2, {photo});
    cache().deleteCloudDirkeyList(currentLogin(), {"moved"}, "");
    cache().forgetCloudDir(currentLogin(), {"root"});
    cache().fetchCloudDirkeyList(currentLogin(), [&](DirkeySet found, int) { due = found; });
  });
  EXPECT_EQ(category(2), std::vector<std::string>{"kept.jpg"});
  EXPECT_TRUE(due.contains({"moved"}));
}

TEST_F(FileCache, AFolderWithCachedFilesIsDueUntilItsParentNamesIt) {
  const auto due = [this] {
    DirkeySet found;
    run([&] {
      cache().deleteCloudDirkeyList(currentLogin(), {"root"}, "");  // has been visited
      cache().fetchCloudDirkeyList(currentLogin(), [&](DirkeySet all, int) { found = all; });
    });
    return found;
  };
  run([] { storeCategory(1, {file("1", "a.doc")}); });
  EXPECT_THAT(due(), ElementsAre(Dirkey{"root"}));
  run([] {
    auto folder = std::make_shared<DirItem>();
    folder->set_dirkey("root");
    folder->set_parent_dirkey("top");
    DirPage page{.version = "1", .finished = true};
    page.dirsAdded = makeList<DirItem>({folder});
    cache().updateCloudDirFileList(currentLogin(), {"top"}, page, "");
  });
  EXPECT_THAT(due(), ElementsAre(Dirkey{"top"}));
}

}  // namespace
}  // namespace cloud::testing
