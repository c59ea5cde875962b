#include "app/common/NotificationNames.h"
#include "app/common/items/CloudItems.h"
#include "app/features/preview/downloadButtonCustomView.h"
#include "app/services/tasks/TaskStartup.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/records/ZVDownloadTaskInfo.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/testing/AppTest.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "service/access/AccessServer.h"

namespace {

class DownloadButton : public app::testing::AppTest {
 protected:
  DownloadButton() : AppTest({.services = tasks::services, .launched = {}}) {
    world.addFile("film.mov", std::string(300'000, 'x'));
    file = std::get<0>(phone.await<ZelvarFilePtr>([](auto done) {
      base::shared<ZelvarSDK>()->fetchDirFileList(rootZelvarDir()->dirkey(),
                                                  [done](auto, ZelvarFileList files, auto...) {
                                                    if (!files.empty()) done(files.front());
                                                  });
    }));
    auto& viewer = phone.show<ZVPreviewBaseViewController>();
    phone.run([&] {
      viewer.setPreviewItem(file);
      const auto button = std::make_shared<downloadButtonCustomView>(QRectF(100, 100, 31, 24));
      button->setTintColor({79, 178, 252});
      button->setCurrentVC(&viewer);
      button->setAction([this] {
        ++actions;
        ZVDownloadManager::sharedInstance()->startTask(std::make_shared<ZVDownloadTaskInfo>(file));
      });
      viewer.view()->add(button);
    });
    driver.wait(1);
  }

  void announce(const ZelvarFilePtr& of, ZVTaskStatus status) {
    phone.run([&] {
      const ZVTaskInfoPtr task = std::make_shared<ZVDownloadTaskInfo>(of);
      task->onlySetStatus(status);
      platform::NotificationCenter::shared()->post(kCloudTaskStatusChangedNotification, task);
    });
    driver.settle();
  }

  ZelvarFilePtr file;
  int actions = 0;
};

TEST_F(DownloadButton, FollowsADownloadFromStartOverPauseToSuccess) {
  world.home.faults().add(
      {.kind = service::AccessFault::Kind::late, .value = 10'000, .command = "2402"});
  driver.tap(ui::picture("bottombar_ic_download"));
  driver.waitFor(ui::picture("navbar_ic_pause"));
  driver.wait(1);
  phone.screenshot("download-button");
  driver.tap(ui::picture("navbar_ic_pause"));
  driver.waitFor(ui::picture("navbar_ic_play"));
  EXPECT_EQ(actions, 1) << "a tap on a running download pauses it";
  driver.tap(ui::picture("navbar_ic_play"));
  driver.waitFor(ui::picture("ic_download_bule_success"), 60);
}

TEST_F(DownloadButton, ShowsOnlyTheFailureOfItsOwnFile) {
  const auto other = std::make_shared<ZelvarFile>();
  other->setFid("other");
  announce(other, ZVTaskStatus::failed);
  EXPECT_TRUE(driver.sees(ui::picture("bottombar_ic_download")));
  announce(file, ZVTaskStatus::failed);
  EXPECT_TRUE(driver.sees(ui::picture("ic_download_bule_failed")));
}

}  // namespace
