#include "app/files/tests/FilesTabTest.h"

#include "app/routes/Folder.h"
#include "app/routes/Routes.h"
#include "app/testing/CloudListing.h"

namespace {

using app::testing::cloudListing;

TEST_F(FilesTabTest, BrowsesFoldersAndShowsAnotherPhonesChangeAfterAPull) {
  const std::string trip = world.addFolder("Trip");
  addFiles({"plan.txt", "budget.xlsx"}, trip);
  open();
  phone.screenshot("files-root");
  tap("Trip");
  EXPECT_EQ(shown(), "budget.xlsx plan.txt");
  addFiles({"late.pdf"}, trip);
  pull();
  EXPECT_EQ(shown(), "late.pdf budget.xlsx plan.txt");
  phone.screenshot("files-folder");
}

TEST_F(FilesTabTest, ARefusedDeleteLeavesTheListAsTheCloudHasIt) {
  const std::string trip = world.addFolder("Trip");
  addFiles({"a.txt", "b.txt"}, trip);
  open();
  tap("Trip");
  for (const bool isRefused : {true, false}) {
    if (isRefused) refuseOnce("2509");
    select({"a.txt"});
    tap(kDelete);
    tap("删除1个文件");
    EXPECT_EQ(cloudListing(world, trip), isRefused ? "a.txt b.txt" : "b.txt");
    EXPECT_EQ(shown(), isRefused ? "b.txt a.txt" : "b.txt");
  }
}

TEST_F(FilesTabTest, EachCategoryListsItsKindFromAllFolders) {
  addFiles({"plan.docx", "song.mp3", "clip.mp4"}, world.addFolder("Trip"));
  open("文档");
  EXPECT_EQ(shown(), "plan.docx");
  for (const char* category : {"图片", "视频", "笔记", "音乐"}) {
    tap(category);
    phone.screenshot(QString("files-") + category);
    EXPECT_FALSE(driver.sees("plan.docx")) << category;
  }
  EXPECT_TRUE(driver.sees(ui::containing("song")));
}

TEST_F(FilesTabTest, AJumpFromAnotherTabStacksTheFolderOnItsAncestors) {
  const std::string day = world.addFolder("Day", world.addFolder("Trip"));
  addFiles({"plan.txt"}, day);
  open();
  tap("Trip");
  back();
  phone.run([&] {
    tabs->setSelectedIndex(0);
    routes::open(*tabs->selectedPage(),
                 route::Folder{.dirkey = QByteArray::fromStdString(day), .inFilesTab = true});
  });
  rest();
  EXPECT_EQ(shown(), "plan.txt");
  back();
  EXPECT_TRUE(driver.sees("Trip"));
  EXPECT_TRUE(driver.sees("Day"));
}

}  // namespace
