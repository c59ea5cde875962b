#include <gtest/gtest.h>

#include "app/features/photos/cleaner/ZVPhotoCleanerViewController.h"
#include "app/features/photos/cleaner/ZVPhotoFilterViewController.h"
#include "app/services/backup/testing/BackupPhone.h"
#include "app/shared/pager/testing/PicturePage.h"
#include "base/Files.h"
#include "base/testing/QuietLog.h"
#include "base/testing/TempFolder.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/ui/pages/NavigationController.h"
#include "samples/Photo.h"

using namespace app::testing;
using Kind = BackupPhone::Kind;
using Names = BackupPhone::Names;

namespace {

class Cleaner : public ::testing::Test {
 protected:
  /// As a link does, over another page.
  template <class Page>
  void open() {
    ui::ViewController& below = phone.show<ui::ViewController>();
    phone.run(
        [&] { below.navigationController()->push(Page::viewControllerWithUserInfos({}), true); });
    driver.settle();
  }
  /// Six a day, the last ones today; all are backed up afterwards.
  void backUpSamples(int count) {
    const int64_t now = world.machine.clock().wallSeconds();
    for (int number = 0; number < count; ++number) {
      const samples::Photo photo{.number = number, .size = {400, 300}};
      backup.addFile(photo.fileName(), photo.jpeg(), now - number / 6 * 86'400 - number);
    }
    backup.switchBackupOn();
    backup.settle();
    backup.switchBackupOn(0);
  }
  /// The originals that still lie in the camera roll. The others must lie whole in the trash.
  Names onPhone() {
    Names names;
    for (const auto& [name, content] : backup.originals()) {
      const bool isThere = std::filesystem::exists(backup.pathOf(name));
      if (isThere) names.insert(name);
      EXPECT_TRUE(base::readFile(backup.pathOf(isThere ? name : ".trash/" + name)) == content);
    }
    return names;
  }

  const base::testing::QuietLog quiet;
  World world;
  BackupPhone backup{world};
  Phone& phone = backup.phone;
  const ui::Driver& driver = phone.driver();
};

TEST_F(Cleaner, DeletesTheBackedUpPicturesAndNothingElse) {
  const std::string video = backup.add(Kind::video);
  backUpSamples(12);
  const std::string notBackedUp = backup.add();
  backup.settle();
  open<ZVPhotoCleanerViewController>();
  driver.waitFor("(12)");
  EXPECT_TRUE(driver.sees("取消全选"));
  EXPECT_TRUE(driver.sees(ui::containing("清理选中照片可以为您节省")));
  phone.screenshot("cleaner");

  driver.tap("清理");
  driver.waitFor("不允许");
  driver.tap("不允许");
  driver.wait(1);
  EXPECT_EQ(onPhone().size(), 14U);

  driver.tap("清理");
  driver.waitFor("删除");
  driver.tap("删除");
  driver.waitFor("正在清理...");
  driver.waitFor("清理完成");
  size_t bytes = 0;
  for (const auto& [name, content] : backup.originals()) {
    if (name != video && name != notBackedUp) bytes += content.size();
  }
  EXPECT_TRUE(driver.sees(QString("%1KB").arg(bytes / 1024)));
  phone.screenshot("cleaner-done");
  EXPECT_EQ(onPhone(), (Names{video, notBackedUp}));

  driver.tap("完成");
  driver.waitFor("没有新备份的照片");
  EXPECT_TRUE(driver.sees("清理已备份照片"));
  phone.screenshot("cleaner-empty");
}

TEST_F(Cleaner, WhatTheUserUnchecksStays) {
  backUpSamples(8);
  phone.run(PicturePage::install);
  open<ZVPhotoCleanerViewController>();
  driver.waitFor("(8)");
  driver.tap(ui::picture("checkbox_on"));  // the first day
  driver.waitFor("(2)");
  EXPECT_TRUE(driver.sees("全选"));
  driver.tap(ui::picture("checkbox_off").nth(1));  // its first photo
  driver.waitFor("(3)");
  phone.screenshot("cleaner-some");

  driver.tap(driver.frameOf(ui::picture("checkbox_on")).center() + QPointF(-50, 60));
  driver.waitFor(ui::picture("upload_check_l_on"));
  driver.settle();
  driver.tap(ui::picture("upload_check_l_on"));
  driver.tap(QPointF(20, 42));
  driver.waitFor("(2)");
  driver.settle();

  driver.tap("清理");
  driver.waitFor("删除");
  driver.tap("删除");
  driver.waitFor("清理完成");
  Names kept;
  for (int number = 0; number < 6; ++number) kept.insert(samples::Photo{number}.fileName());
  EXPECT_EQ(onPhone(), kept);
}

TEST_F(Cleaner, DeletesOnlyWhatTheCloudHoldsAtThatMoment) {
  const int64_t now = world.machine.clock().wallSeconds();
  backup.addFile("safe #%41.jpg", std::string(3'000'000, 's'), now);
  backup.addFile("deleted.jpg", "in the cloud at first", now - 1);
  backup.addFile("edited.jpg", "before", now - 2);
  backUpSamples(0);
  backup.addFile("edited.jpg", "edited", now - 2);  // not offered: its change is noticed
  open<ZVPhotoCleanerViewController>();
  driver.waitFor("(2)");
  backup.settle();
  backup.deleteInCloud("deleted.jpg");
  phone.run([] { platform::photos::PhotoLibrary::shared()->conditions.set({.consent = true}); });

  world.setOnline(false);
  driver.tap("清理");
  driver.waitFor("无法核对云端照片，请检查网络后重试");
  EXPECT_EQ(onPhone().size(), 3U);
  world.setOnline(true);
  backup.settle();

  driver.tap("清理");
  driver.waitFor(ui::containing("张照片不在云端"));
  EXPECT_EQ(onPhone().size(), 3U);
  backup.settle();
  driver.tap("清理");
  driver.waitFor("清理完成");
  EXPECT_EQ(onPhone(), (Names{"deleted.jpg", "edited.jpg"}));

  // What the cleaner has found out reaches the backup.
  phone.restart();
  backup.switchBackupOn();
  backup.settle();
  EXPECT_EQ(backup.inCloud(), Names{"edited.jpg"});
  EXPECT_EQ(backup.cloudFiles().size(), 3U);
}

TEST_F(Cleaner, KeepsWhatTheCloudHasLostSinceItWasRestoredFromABackup) {
  const base::testing::TempFolder safe;
  backUpSamples(2);
  world.home.copyCloud(world.home.folder(), safe / "cloud");
  const std::string late = backup.add();
  backUpSamples(0);
  ASSERT_EQ(backup.cloudNames().size(), 3U);
  phone.run([] { platform::photos::PhotoLibrary::shared()->conditions.set({.consent = true}); });
  open<ZVPhotoCleanerViewController>();
  driver.waitFor("(3)");

  world.home.copyCloud(safe / "cloud", world.home.folder());
  backup.settle();
  driver.tap("清理");
  driver.waitFor("有1张照片不在云端，已取消选择");
  driver.waitFor("(2)");
  driver.tap("清理");
  driver.waitFor("清理完成");
  EXPECT_EQ(onPhone(), Names{late});
}

TEST_F(Cleaner, SaysWhenPhotosCannotBeMoved) {
  backUpSamples(2);
  ASSERT_TRUE(base::replaceFile(backup.pathOf(".trash"), "no folder", base::Durable::process));
  open<ZVPhotoCleanerViewController>();
  driver.waitFor("(2)");
  driver.tap("清理");
  driver.waitFor("删除");
  driver.tap("删除");
  driver.waitFor("有2个项目无法删除");
  EXPECT_EQ(onPhone().size(), 2U);
}

TEST_F(Cleaner, AsksForAccessInsteadOfLoading) {
  using platform::photos::Authorization;
  const auto setAccess = [this](Authorization access) {
    phone.run([=] { platform::photos::PhotoLibrary::shared()->setAuthorization(access); });
  };
  backUpSamples(3);
  setAccess(Authorization::denied);
  open<ZVPhotoCleanerViewController>();
  EXPECT_TRUE(driver.sees("需要您开启照片访问权限"));
  EXPECT_FALSE(driver.sees("加载中.."));
  EXPECT_TRUE(driver.sees("清理已备份照片"));
  phone.screenshot("cleaner-no-access");
  setAccess(Authorization::authorized);
  driver.waitFor("(3)");
}

TEST_F(Cleaner, FilteredPhotosAreUploadedByHandOrDeleted) {
  const Names screenshots{backup.add(Kind::screenshot), backup.add(Kind::screenshot)};
  backup.add(Kind::lowQuality);
  backup.add();
  backup.settle();
  open<ZVPhotoFilterViewController>();
  EXPECT_FALSE(driver.sees("上传"));
  driver.tap("全选");
  driver.waitFor("(2)");
  phone.screenshot("filter");

  driver.tap("低质量图");
  driver.settle();
  EXPECT_FALSE(driver.sees("上传"));
  driver.tap(ui::picture("checkbox_off"));
  driver.settle();
  driver.tap("删除本地");
  driver.waitFor("删除");
  driver.tap("删除");
  driver.waitFor("删除成功");
  driver.waitFor("无");
  EXPECT_EQ(onPhone().size(), 3U);

  backup.setCellular(true);
  driver.wait(3);
  driver.tap("截图");
  driver.settle();
  driver.tap("上传");
  driver.waitFor("继续");
  driver.tap("继续");
  backup.settle();
  EXPECT_EQ(backup.cloudNames(), screenshots);
  EXPECT_FALSE(driver.sees("照片过滤"));

  open<ZVPhotoFilterViewController>();
  EXPECT_TRUE(driver.sees("没有被过滤的照片"));
  EXPECT_FALSE(driver.isEnabled("全选"));
  phone.screenshot("filter-empty");
}

TEST(CleanerSizes, AreWrittenWithAtMostOneDecimal) {
  const std::pair<int64_t, const char*> cases[] = {
      {0, "0MB"},           {500, "500B"},        {1536, "1.5KB"},
      {150 << 10, "150KB"}, {50 << 20, "50.0MB"}, {int64_t{5} << 29, "2.5GB"}};
  for (const auto& [bytes, text] : cases) {
    EXPECT_EQ(ZVPhotoCleanerStorage::convertFileSize(bytes).text, text);
  }
}

}  // namespace
