#include "service/common/ReportFolder.h"

#include <gtest/gtest.h>

#include "base/Files.h"
#include "base/testing/TempFolder.h"
#include "service/common/testing/SmallDisk.h"

namespace service {
namespace {

TEST(ReportFolder, LeavesTheLastOfTheDiskToOthers) {
  const base::testing::TempFolder place;
  ReportFolder folder(place / "reports");
  EXPECT_TRUE(folder.keep("first", "text"));
  EXPECT_TRUE(folder.write("log", 0, "text"));
  const SmallDisk disk(1 << 30);
  EXPECT_FALSE(folder.keep("second", "text"));
  EXPECT_FALSE(folder.write("log", 4, "text"));
}

TEST(ReportFolder, MakesRoomInItsOwnFolderAlone) {
  const base::testing::TempFolder place;
  ASSERT_TRUE(base::replaceFile(place / "photos/old.jpg", "photo"));
  std::filesystem::create_directory_symlink(place / "photos", place / "reports");
  ReportFolder folder(place / "reports", {.all = 100'000});
  for (const char* const name : {"first", "second", "third"})
    EXPECT_TRUE(folder.keep(name, "text"));
  EXPECT_EQ(base::readFile(place / "photos/old.jpg"), "photo");
  EXPECT_FALSE(std::filesystem::exists(place / "reports/first"));
}

}  // namespace
}  // namespace service
