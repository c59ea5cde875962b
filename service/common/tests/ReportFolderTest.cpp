#include "service/common/ReportFolder.h"

#include <gtest/gtest.h>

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

}  // namespace
}  // namespace service
