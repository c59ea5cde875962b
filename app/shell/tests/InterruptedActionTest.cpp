// Actions on files that a change of user or a kill cuts short.

#include "app/shell/testing/RealAppTest.h"
#include "app/testing/CloudListing.h"
#include "platform/photos/PhotoLibrary.h"
#include "service/account/CloudCaller.h"

namespace {

using app::testing::cloudListing;
using app::testing::World;
using Steps = std::vector<ui::Target>;

const ui::Target kFilesTab = ui::picture("tab_ic_file");
const ui::Target kEdit = ui::picture("navbar_ic_check");
const ui::Target kMore = ui::picture("navbar_ic_more_cd");
const ui::Target kDelete = ui::picture("bottombar_ic_dele");

class InterruptedAction : public app::testing::RealAppTest {
 protected:
  InterruptedAction()
      : RealAppTest({}, [] {
          platform::photos::PhotoLibrary::shared()->setAuthorization(
              platform::photos::Authorization::denied);
        }) {}

  void inFilesTab(const Steps& steps) {
    driver.wait(5);
    if (driver.sees(kFilesTab)) driver.tap(kFilesTab);  // a restart shows the last tab
    for (const ui::Target& step : steps) {
      driver.wait(2);
      driver.tap(step);
    }
    driver.wait(1);
  }

  void neverAnswer(const char* command) {
    world.home.faults().add({.kind = service::AccessFault::Kind::never, .command = command});
  }
};

TEST_F(InterruptedAction, LeavesNothingForTheNextUser) {
  world.addFile("mine.txt", "text");
  world.addFile("theirs.txt", "text", {}, World::kOtherUser);
  neverAnswer("2509");
  const Steps cases[] = {
      {ui::picture("index_more")},
      {ui::picture("navbar_ic_add"), "图片"},
      {kEdit, "mine.txt", kMore, "移动"},
      {kEdit, "mine.txt", kMore, "重命名"},
      {kEdit, "mine.txt", kDelete},
      {kEdit, "mine.txt", kDelete, "删除1个文件"},  // its spinner takes all touches
  };
  for (const Steps& steps : cases) {
    SCOPED_TRACE(steps.back().value.toStdString());
    inFilesTab(steps);
    phone.signOut();
    phone.signIn(World::kOtherUser);
    inFilesTab({kEdit, "theirs.txt"});
    EXPECT_TRUE(driver.sees("选中1项"));
    EXPECT_FALSE(driver.sees(ui::containing("mine")));
    phone.signOut();
    phone.signIn(World::kUser);
  }
}

TEST_F(InterruptedAction, AfterAKillTheListShowsWhatTheCloudHas) {
  const std::string large = world.addFolder("Large");
  world.inCloud([&](service::CloudCaller& cloud) {
    for (int number = 1; number <= 103; ++number) {
      cloud.addFile(large, std::to_string(number) + ".txt", "text");
    }
  });
  neverAnswer("2509");
  inFilesTab({"Large", kEdit, "全选", kDelete, "删除103个文件"});
  phone.restart();
  inFilesTab({"Large"});
  driver.waitFor("3个文件");
  for (const QString& name : QString::fromStdString(cloudListing(world, large)).split(' ')) {
    EXPECT_TRUE(driver.sees(name));
  }
}

}  // namespace
