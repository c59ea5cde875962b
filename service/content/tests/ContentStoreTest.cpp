#include "service/content/ContentStore.h"

#include <fcntl.h>
#include <gtest/gtest.h>

#include <cerrno>
#include <cstdio>

#include "base/Digest.h"
#include "base/RandomSource.h"
#include "base/testing/QuietLog.h"
#include "base/testing/ResourceLimit.h"
#include "base/testing/TempFolder.h"

namespace {

bool refusesNewNames = false;

}  // namespace

/// In place of the system's.
extern "C" [[gnu::visibility("default")]] int rename(const char* from, const char* to) noexcept {
  if (refusesNewNames) {
    errno = EIO;
    return -1;
  }
  return ::renameat(AT_FDCWD, from, AT_FDCWD, to);
}

namespace service {
namespace {

TEST(ContentStore, BringsSmallContentsBackAfterAPowerCut) {
  const base::testing::TempFolder folder;
  // More than the journal holds, so that it has begun anew.
  std::vector<std::string> contents;
  for (int i = 0; i < 70; ++i) contents.push_back(base::random().bytes(500'000 + i));
  {
    ContentStore store(folder.path());
    for (const std::string& each : contents) ASSERT_TRUE(store.add(base::sha1(each), each));
    store.remove(base::sha1(contents[69]));
    // What the system has not brought to the disk yet.
    std::filesystem::resize_file(store.path(base::sha1(contents[67])), 0);
    std::filesystem::remove(store.path(base::sha1(contents[68])));
  }
  const ContentStore store(folder.path());
  for (const std::string& each : contents) {
    const auto kept = base::readFile(store.path(base::sha1(each)));
    EXPECT_TRUE(&each == &contents[69] ? !kept : kept == each);
  }
}

TEST(ContentStore, ForgetsWhatIsRemovedBeforeAnythingIsAdded) {
  const base::testing::TempFolder folder;
  const std::string sha1 = base::sha1("content");
  ASSERT_TRUE(ContentStore(folder.path()).add(sha1, "content"));
  ContentStore(folder.path()).remove(sha1);
  EXPECT_FALSE(ContentStore(folder.path()).size(sha1));
}

TEST(ContentStore, BringsBackWhatWasAddedBehindARemovalThatBeganARestart) {
  const base::testing::TempFolder folder;
  ASSERT_TRUE(ContentStore(folder.path()).add(base::sha1("old"), "old"));
  {
    ContentStore store(folder.path());
    store.remove(base::sha1("old"));
    ASSERT_TRUE(store.add(base::sha1("new"), "new"));
    std::filesystem::remove(store.path(base::sha1("new")));  // as a power cut may leave it
  }
  const ContentStore store(folder.path());
  EXPECT_TRUE(store.size(base::sha1("new")));
  EXPECT_FALSE(store.size(base::sha1("old")));
}

TEST(ContentStore, KeepsTheJournalWhileTheDiskHasNoRoomToRestore) {
  const base::testing::TempFolder folder;
  const std::vector<std::string> contents{std::string(1000, 'b'), std::string(1000, 'a')};
  {
    ContentStore store(folder.path());
    for (const std::string& each : contents) {
      ASSERT_TRUE(store.add(base::sha1(each), each));
      std::filesystem::remove(store.path(base::sha1(each)));
    }
  }
  {
    std::optional<base::testing::ResourceLimit> fullDisk(std::in_place, RLIMIT_FSIZE, 500);
    ContentStore store(folder.path());
    fullDisk.reset();
    // It must not meet whatever file has been opened since.
    const auto other = base::File::open(folder.path() / "other", base::FileMode::readWrite);
    store.remove(base::sha1(contents[1]));
    EXPECT_EQ(other->size(), 0);
  }
  const ContentStore store(folder.path());
  EXPECT_EQ(base::readFile(store.path(base::sha1(contents[0]))), contents[0]);
  EXPECT_FALSE(store.size(base::sha1(contents[1])));
}

TEST(ContentStore, RestoresTheOthersWhenOneCannotBeRestored) {
  const base::testing::TempFolder folder;
  const std::vector<std::string> contents{"a", "b", "c", "d"};
  {
    ContentStore store(folder.path());
    for (const std::string& each : contents) {
      ASSERT_TRUE(store.add(base::sha1(each), each));
      std::filesystem::remove(store.path(base::sha1(each)));
    }
    // The first by its digest.
    std::filesystem::create_directory(store.path(base::sha1("d")));
  }
  const base::testing::QuietLog quiet;
  const ContentStore store(folder.path());
  for (const char* each : {"a", "b", "c"})
    EXPECT_EQ(base::readFile(store.path(base::sha1(each))), each);
}

TEST(ContentStore, ADamagedContentStaysDamagedUntilAnotherHasItsPlace) {
  const base::testing::TempFolder folder;
  ContentStore store(folder.path());
  const std::string sha1 = base::sha1("content");
  const auto isWhole = [&] { return store.hasWholeFile(sha1, 7); };
  ASSERT_TRUE(store.add(sha1, "content"));
  {
    const base::testing::ResourceLimit noMoreFiles(RLIMIT_NOFILE, 0);
    EXPECT_TRUE(isWhole()) << "nobody can tell just now";
  }
  ASSERT_TRUE(base::replaceFile(store.path(sha1), "damaged"));
  EXPECT_FALSE(isWhole());

  const auto arrived = base::File::open(store.arrivingPath("upload"), base::FileMode::readWrite);
  ASSERT_TRUE(arrived->write("content"));
  refusesNewNames = true;
  EXPECT_FALSE(store.acceptArrived("upload", *arrived, sha1));
  refusesNewNames = false;
  EXPECT_TRUE(store.acceptArrived("upload", *arrived, sha1));
  EXPECT_TRUE(isWhole());
}

TEST(ContentStore, ALargeContentIsReadOnceUntilItChanges) {
  const base::testing::TempFolder folder;
  ContentStore store(folder.path());
  constexpr int64_t kSize = (256 << 20) + 1;
  const std::string sha1 = base::sha1(std::string(kSize, '\0'));
  std::filesystem::create_directories(store.path(sha1).parent_path());
  const auto file = base::File::open(store.path(sha1), base::FileMode::readWrite);
  ASSERT_TRUE(file && file->truncate(kSize));
  EXPECT_TRUE(store.hasWholeFile(sha1, kSize));
  store.stopReading();
  EXPECT_TRUE(store.hasWholeFile(sha1, kSize));
  ASSERT_TRUE(file->writeAt(0, "x"));
  EXPECT_THROW(store.hasWholeFile(sha1, kSize), std::runtime_error);
}

TEST(ContentStore, AFileForAPreviewBringsNoErasedContentBack) {
  const base::testing::TempFolder folder;
  const std::string sha1 = base::sha1("content");
  ContentStore* erasedFrom = nullptr;
  // Somebody erases it as soon as it has been read.
  ContentStore store(folder.path(), [&](const std::string&) -> std::optional<std::string> {
    if (!erasedFrom) return std::nullopt;
    std::exchange(erasedFrom, nullptr)->remove(sha1);
    return "content";
  });
  erasedFrom = &store;
  store.withFile(sha1);
  EXPECT_FALSE(store.size(sha1));
}

}  // namespace
}  // namespace service
