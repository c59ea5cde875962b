#include <gtest/gtest.h>

#include "base/testing/Seeds.h"
#include "base/testing/TempFolder.h"
#include "service/account/CloudCaller.h"
#include "service/content/testing/LossyDisk.h"
#include "service/login/LoginAccounts.h"

namespace service {
namespace {

TEST(LoginAccounts, OutliveAPowerCut) {
  base::testing::forSeeds(5, [](uint64_t seed) {
    LossyDisk disk(static_cast<uint32_t>(seed));
    const base::testing::TempFolder before;
    const base::testing::TempFolder after;
    const auto open = [](const base::testing::TempFolder& folder, Cloud& cloud) {
      return LoginAccounts(folder / "accounts.sqlite", cloud, base::Durable::machine);
    };
    Cloud cloud(before.path(), {}, base::Durable::machine);
    LoginAccounts accounts = open(before, cloud);
    const uint32_t number = accounts.add({.name = "ada"}, "password");
    disk.cutPower(before.path(), after.path());
    Cloud left(after.path(), {}, base::Durable::machine);
    EXPECT_TRUE(open(after, left).findNamed("ada"));
    EXPECT_TRUE(left.hasUser(number));
  });
}

TEST(LoginAccounts, ChangeOnAFullDisk) {
  const base::testing::TempFolder folder;
  Cloud cloud(folder.path());
  const uint32_t ada =
      LoginAccounts(folder / "login.sqlite", cloud).add({.name = "ada"}, "password");
  LoginAccounts accounts(folder / "login.sqlite", cloud);
  std::set<uintmax_t> lengths;
  for (int i = 0; i < 20; ++i) {
    lengths.insert(std::filesystem::file_size(folder / "login.sqlite-wal"));
    accounts.resetPassword(ada, "another");
  }
  EXPECT_EQ(lengths.size(), 1u) << "each change needs more room";
}

TEST(LoginAccounts, NobodyGetsTheNumberOfAUserWhomACopyThatWasPutBackHasLost) {
  std::set<uint32_t> numbers;
  for (int copy = 0; copy < 3; ++copy) {
    const base::testing::TempFolder folder;
    Cloud cloud(folder.path());
    numbers.insert(LoginAccounts(folder / "accounts.sqlite", cloud).add({.name = "bob"}, "secret"));
  }
  EXPECT_EQ(numbers.size(), 3u);
}

TEST(LoginAccounts, WhoHasToldNoNameIsKnownByThePhoneNumber) {
  const base::testing::TempFolder folder;
  Cloud cloud(folder.path());
  LoginAccounts accounts(folder / "login.sqlite", cloud);
  const uint32_t ada = accounts.add({.phone = "86-13812345678"}, "password");
  const auto user = CloudCaller(cloud, ada)
                        .ask<zelvar::DiskUserInfoGetMsgRsp>(2201, zelvar::DiskUserInfoGetMsgReq());
  EXPECT_EQ(user.nickname(), "138****5678");
}

}  // namespace
}  // namespace service
