#include "service/account/DiskReserve.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "base/Files.h"
#include "base/testing/QuietLog.h"
#include "base/testing/TempFolder.h"
#include "service/common/testing/SmallDisk.h"

namespace service {
namespace {

class DiskReserveTest : public ::testing::Test {
 protected:
  bool isHeld() const {
    struct stat facts {};
    return ::stat(file.c_str(), &facts) == 0 && facts.st_blocks * 512 >= 16 << 20;
  }

  const base::testing::TempFolder folder;
  const std::filesystem::path file = folder.path() / "reserve";
};

TEST_F(DiskReserveTest, TakesTheSpaceThatAnEarlierOneDidNotGet) {
  ASSERT_TRUE(base::replaceFile(file, ""));
  const DiskReserve reserve(file);
  EXPECT_TRUE(isHeld());
}

TEST_F(DiskReserveTest, GoesToTheLogOfADatabaseAndIsThereAgainForTheNextFullDisk) {
  const base::testing::QuietLog quiet;
  const std::filesystem::path log = folder.path() / "log";
  {
    DiskReserve reserve(file);
    const SmallDisk full(0);
    while (reserve.giveTo(log)) reserve.fill();
    EXPECT_FALSE(isHeld());
    EXPECT_GT(std::filesystem::file_size(log), 10u << 20);
  }
  EXPECT_TRUE(isHeld());
}

}  // namespace
}  // namespace service
