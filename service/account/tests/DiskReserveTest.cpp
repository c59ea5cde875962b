#include "service/account/DiskReserve.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "base/Files.h"
#include "base/testing/TempFolder.h"

namespace service {
namespace {

TEST(DiskReserve, TakesTheSpaceThatAnEarlierOneDidNotGet) {
  const base::testing::TempFolder folder;
  const std::filesystem::path file = folder.path() / "reserve";
  ASSERT_TRUE(base::replaceFile(file, ""));
  const DiskReserve reserve(file);
  struct stat facts {};
  ASSERT_EQ(::stat(file.c_str(), &facts), 0);
  EXPECT_GE(facts.st_blocks * 512, 16 << 20);
}

}  // namespace
}  // namespace service
