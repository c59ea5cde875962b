#include <gtest/gtest.h>

#include "app/services/account/AccountStartup.h"
#include "app/services/account/ZVLoginManager.h"
#include "base/Process.h"
#include "base/RandomSource.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/testing/MainLoop.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "sdk/link/facade/NewQelSdkHelper.h"
#include "service/home/HomeCloud.h"
#include "service/login/LoginServer.h"

namespace journey {
namespace {

using namespace std::chrono_literals;
using platform::testing::runUntil;

constexpr uint32_t kFirstUser = 900'000;

void logIn(uint32_t user) {
  ZVLoginManager::sharedInstance()->loginWithAccount(QString::number(user), "a password");
}

/// The number in the record that the cloud sends, or the error's code.
int64_t userInTheCloud() {
  const auto answer = std::make_shared<std::atomic<int64_t>>();
  base::shared<ZelvarSDK>()->fetchUserInfo(
      [answer](const ZelvarUserPtr& user, ZelvarDataFrom from, const platform::Error& error) {
        if (error || from == ZelvarDataFrom::network) *answer = error ? error.code : user->uin();
      });
  runUntil([&] { return *answer != 0; }, 60s);
  return *answer;
}

// With real threads and sockets, in this process's own account.
TEST(SharedPhoneOverLoopback, TwoUsersTakeTurnsByPasswordWhateverIsCancelled) {
  // The link's log outlives the test.
  static const base::testing::TempFolder folder;
  std::at_quick_exit([] {
    std::error_code ignored;
    std::filesystem::remove_all(folder.path(), ignored);
  });
  platform::setRootFolder(QString::fromStdString(folder / "phone"));
  service::HomeCloud home(folder / "cloud");
  for (const uint32_t user : {kFirstUser, kFirstUser + 1}) {
    home.login().addAccount({.uin = user}, "a password");
  }
  platform::setDeployment(home.deployment());
  account::startCloudAccess();
  ZVLoginManager& login = *ZVLoginManager::sharedInstance();

  for (uint32_t round = 0; round < 10; ++round) {
    logIn(kFirstUser + (round + 1) % 2);
    runUntil([] { return false; }, base::Millis(base::random().below(60)));
    login.cancelLogin();

    const uint32_t user = kFirstUser + round % 2;
    logIn(user);
    ASSERT_TRUE(runUntil([&] { return login.loginState() != ZVLoginState::loggingIn; }, 60s));
    ASSERT_EQ(login.uid(), QString::number(user));
    EXPECT_EQ(userInTheCloud(), user);
    login.logoutWithTips();
  }
  EXPECT_EQ(login.loginState(), ZVLoginState::loggedOut);
  NewQelSdkHelper::sharedInstance()->reset(false);
  NewQelSdkHelper::sharedInstance()->flushLog();
}

}  // namespace
}  // namespace journey
