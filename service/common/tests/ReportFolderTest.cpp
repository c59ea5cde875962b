#include "service/common/ReportFolder.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include "base/testing/TempFolder.h"

static uint64_t available = 0;

/// In place of the system's.
extern "C" [[gnu::visibility("default")]] int statvfs(const char* path,
                                                      struct statvfs* facts) noexcept {
  const int folder = ::open(path, O_PATH);
  const int result = ::fstatvfs(folder, facts);
  ::close(folder);
  facts->f_bavail = available / facts->f_frsize;
  return result;
}

namespace service {
namespace {

TEST(ReportFolder, LeavesTheLastOfTheDiskToOthers) {
  const base::testing::TempFolder place;
  ReportFolder folder(place / "reports");
  available = 2ULL << 30;
  EXPECT_TRUE(folder.keep("first", "text"));
  EXPECT_TRUE(folder.write("log", 0, "text"));
  available = 1ULL << 30;
  EXPECT_FALSE(folder.keep("second", "text"));
  EXPECT_FALSE(folder.write("log", 4, "text"));
}

}  // namespace
}  // namespace service
