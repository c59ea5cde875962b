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
  const std::filesystem::path log = folder.path() / "log";
};

TEST_F(DiskReserveTest, TakesTheSpaceThatAnEarlierOneDidNotGet) {
  ASSERT_TRUE(base::replaceFile(file, ""));
  const DiskReserve reserve(file, log);
  EXPECT_TRUE(isHeld());
}

TEST_F(DiskReserveTest, GoesToTheLogOfADatabaseAndIsThereAgainForTheNextFullDisk) {
  const base::testing::QuietLog quiet;
  { const DiskReserve before(file, log); }
  {
    const SmallDisk full(0);
    DiskReserve reserve(file, log);
    EXPECT_GT(std::filesystem::file_size(log), 0u) << "the database writes when it is opened";
    using enum DiskReserve::Use;
    for (const auto& [use, left] : {std::pair{change, 8u}, {throwAway, 2u}, {erase, 1u}}) {
      while (reserve.give(use)) reserve.fill();
      EXPECT_GE(std::filesystem::file_size(file), left << 20) << "for those that need it more";
    }
    while (reserve.give(start)) reserve.fill();
    EXPECT_FALSE(isHeld());
    EXPECT_GT(std::filesystem::file_size(log), 10u << 20);
  }
  EXPECT_TRUE(isHeld());
}

}  // namespace
}  // namespace service
