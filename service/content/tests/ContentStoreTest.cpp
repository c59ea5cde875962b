#include "service/content/ContentStore.h"

#include <fcntl.h>
#include <gtest/gtest.h>

#include <cerrno>
#include <cstdio>

#include "base/Digest.h"
#include "base/Simulation.h"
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

TEST(ContentStore, BringsBackWhatOnlyTheJournalOfAnEarlierVersionHas) {
  const auto record = [](const std::string& bytes, int64_t size) {
    const std::string head = "a round " + base::sha1(bytes);
    return head + std::string(reinterpret_cast<const char*>(&size), sizeof size);
  };
  const base::testing::TempFolder folder;
  const std::string journal = record("kept", 4) + "kept" + record("gone", 4) + "gone" +
                              record("gone", -1) + record("cut off", 7) + "cut";
  ASSERT_TRUE(base::replaceFile(folder / "journal", journal));
  const ContentStore store(folder.path());
  EXPECT_EQ(base::readFile(store.path(base::sha1("kept"))), "kept");
  EXPECT_FALSE(store.size(base::sha1("gone")));
  EXPECT_FALSE(store.size(base::sha1("cut off")));
  EXPECT_FALSE(std::filesystem::exists(folder / "journal"));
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

TEST(ContentStore, ALargeContentIsReadOnceADayUntilItChanges) {
  const base::testing::TempFolder folder;
  ContentStore store(folder.path());
  constexpr int64_t kSize = (256 << 20) + 1;
  const std::string sha1 = base::sha1(std::string(kSize, '\0'));
  std::filesystem::create_directories(store.path(sha1).parent_path());
  const auto file = base::File::open(store.path(sha1), base::FileMode::readWrite);
  ASSERT_TRUE(file && file->truncate(kSize));
  base::Simulation machine(1);
  const auto program = machine.start("cloud");
  const auto isRead = [&] { return !store.takesLongToRead(sha1, kSize); };
  machine.call(program, [&] {
    EXPECT_FALSE(isRead());
    EXPECT_TRUE(store.hasWholeFile(sha1, kSize));
    EXPECT_TRUE(isRead());
  });
  machine.runFor(std::chrono::hours(24));
  machine.call(program, [&] {
    EXPECT_FALSE(isRead()) << "the disk may have damaged it since";
    EXPECT_TRUE(store.hasWholeFile(sha1, kSize));
    store.stopReading();
    EXPECT_TRUE(store.hasWholeFile(sha1, kSize));
    ASSERT_TRUE(file->writeAt(0, "x"));
    EXPECT_THROW(store.hasWholeFile(sha1, kSize), std::runtime_error);
  });
}

/// It takes the disk a second to free a long film.
TEST(ContentStore, AnErasedContentIsFreedBesideWhoeverErasesIt) {
  const base::testing::TempFolder folder;
  ContentStore store(folder.path());
  const std::string sha1 = base::sha1("content");
  ASSERT_TRUE(store.add(sha1, "content"));
  const auto isOpen = [&] {
    const std::string erased = store.path(sha1).string() + " (deleted)";
    for (const auto& each : std::filesystem::directory_iterator("/proc/self/fd")) {
      std::error_code closed;
      if (std::filesystem::read_symlink(each, closed) == erased) return true;
    }
    return false;
  };
  base::Simulation machine(1);
  machine.call(machine.start("cloud"), [&] {
    store.remove(sha1);
    EXPECT_FALSE(store.size(sha1));
    EXPECT_TRUE(isOpen());
  });
  machine.runFor(std::chrono::seconds(1));
  EXPECT_FALSE(isOpen());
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
