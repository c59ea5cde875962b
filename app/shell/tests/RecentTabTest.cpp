// The Recent tab and the search among the other features.

#include "app/common/items/CloudItems.h"
#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shell/links/ZVSchemeManager.h"
#include "app/shell/testing/RealAppTest.h"
#include "base/Files.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/photos/PhotoLibrary.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "service/account/CloudCaller.h"

namespace {

class RecentTabTest : public app::testing::RealAppTest {
 protected:
  RecentTabTest()
      : RealAppTest({}, [] {
          platform::photos::PhotoLibrary::shared()->setAuthorization(
              platform::photos::Authorization::denied);
        }) {
    driver.wait(4);
  }

  void tap(const ui::Target& target) {
    driver.tap(target);
    driver.wait(3);
  }
  void goBack() {
    driver.drag({2, 300}, {340, 300});
    driver.wait(2);
  }
};

TEST_F(RecentTabTest, WhatTheUserUploadsAndMakesAppearsInTheFeed) {
  const std::filesystem::path file = phone.folder() / "plan.txt";
  ASSERT_TRUE(base::replaceFile(file, "text"));
  phone.run([&] {
    ZVUploadManager::sharedInstance()->uploadFile(QString::fromStdString(file.string()), "plan.txt",
                                                  rootZelvarDir()->dirkey(), true);
  });
  driver.waitFor("今天 上传了1个文件");

  phone.run([] { ZelvarNoteWrapper(nullptr).saveNoteWithTitle("Ideas", "text", {}); });
  driver.waitFor("今天 新建了1条笔记");

  tap(ui::picture("navbar_ic_add"));
  tap("文件夹");
  driver.erase(20);
  driver.type("Trip");
  tap("确定");
  EXPECT_TRUE(driver.sees("点击右上角加号添加文件"));  // the new folder, in the Files tab
  tap("最近");
  EXPECT_TRUE(driver.sees("今天 新建了1个文件夹"));
  EXPECT_TRUE(driver.sees("Trip"));
}

TEST_F(RecentTabTest, ANewNoteIsFoundAtOnceAndLeavesTheResultsWhenDeletedOnItsPage) {
  static desk::testing::WebRecorder* web = nullptr;
  phone.run([] {
    desk::testing::WebRecorder::install(web);
    ZelvarNoteWrapper(nullptr).saveNoteWithTitle("Ideas", "text", {});
  });
  driver.wait(5);
  tap("搜索");
  driver.type("ide");
  driver.waitFor("Ideas");
  tap("Ideas");
  driver.tap(QPointF(345, 645));
  driver.settle();
  tap("删除笔记");
  EXPECT_TRUE(driver.sees("ide"));
  EXPECT_FALSE(driver.sees("Ideas"));
}

TEST_F(RecentTabTest, TheSearchOpensFromListsAndByLinkAndWaitsBehindItsResults) {
  world.addFile("plan.txt", "text", world.addFolder("Trip"));
  phone.restart();
  driver.wait(4);
  const std::function<void()> ways[] = {
      [&] { tap("搜索"); },
      [&] { tap("文件"), tap("搜索"); },
      [&] {
        for (int link = 0; link < 2; ++link) {
          phone.run([] {
            ZVSchemeManager::sharedInstance()->openURL("zelvar://search", ZVTransitionType::push);
          });
          driver.wait(2);
        }
      },
  };
  for (const auto& openSearch : ways) {
    openSearch();
    driver.type("tri");
    driver.waitFor("Trip");
    tap("Trip");
    driver.waitFor("1个文件");
    goBack();
    EXPECT_TRUE(driver.sees("tri"));
    tap("取消");
    EXPECT_FALSE(driver.sees("取消"));
    EXPECT_TRUE(driver.sees(ui::picture("navbar_ic_add")));
  }
}

TEST_F(RecentTabTest, TheSearchFindsThePlacesOfThePhotosTab) {
  world.inCloud([](service::CloudCaller& cloud) {
    zelvar::FileExtInfo westLake;
    westLake.set_longitude(120.144);
    westLake.set_latitude(30.246);
    for (const std::string name : {"a.jpg", "b.jpg", "c.jpg", "d.jpg", "e.jpg"}) {
      cloud.addFile(cloud.root(), name, name, westLake);
    }
  });
  phone.restart();
  driver.wait(4);
  tap("照片");
  tap("最近");
  tap("搜索");
  driver.type("杭州");
  driver.wait(2);
  EXPECT_TRUE(driver.sees("位置包含\"杭州\"的照片"));
  tap("共5张 >");
  EXPECT_TRUE(driver.sees("杭州"));
  EXPECT_FALSE(driver.sees("取消"));
}

}  // namespace
