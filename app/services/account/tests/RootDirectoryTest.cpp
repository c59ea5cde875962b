#include "app/common/items/CloudItems.h"
#include "app/services/account/ZVUserManager.h"
#include "app/testing/AppTest.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

namespace app::testing {
namespace {

struct RootDirectory : AppTest {
  /// The first entry of a folder once it is synced.
  ZelvarItemPtr firstIn(const ZelvarDir& dir) {
    return std::get<0>(phone.await<ZelvarItemPtr>([&](auto done) {
      base::shared<ZelvarSDK>()->fetchDirFileList(
          dir.dirkey(), [done](auto dirs, auto files, bool finished, auto...) {
            if (finished) done(dirs.isEmpty() ? ZelvarItemPtr(files.value(0)) : dirs.first());
          });
    }));
  }
  ZelvarDirPtr root() {
    phone.await<platform::Error>(
        [](auto done) { ZVUserManager::sharedInstance()->refreshUserInfoWithCompletion(done); });
    return phone.get(rootZelvarDir);
  }
};

TEST_F(RootDirectory, LeadsToTheFilesOfWhoeverIsSignedIn) {
  world.addFile("plan.txt", "text", world.addFolder("Trip"));
  const auto trip = std::dynamic_pointer_cast<ZelvarDir>(firstIn(*root()));
  ASSERT_TRUE(trip);
  const auto plan = std::dynamic_pointer_cast<ZelvarFile>(firstIn(*trip));
  ASSERT_TRUE(plan);
  EXPECT_EQ(phone.get([&] { return fullPath(*plan); }), "Zelvar/Trip");

  phone.signOut();
  phone.signIn(World::kOtherUser);
  EXPECT_FALSE(firstIn(*root()));
  EXPECT_TRUE(phone.get([&] { return fullPath(*plan); }).isNull());
}

}  // namespace
}  // namespace app::testing
