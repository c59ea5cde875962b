#include "app/common/items/CloudItems.h"
#include "app/features/settings/bin/ZVRecyclebinViewController.h"
#include "app/features/settings/tests/MeTabTest.h"
#include "app/testing/CloudListing.h"
#include "samples/Photo.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarFile.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "sdk/cloud/protocol/recycle.pb.h"

namespace {

using namespace std::chrono_literals;
using app::testing::cloudListing;
using std::chrono::days;
using Manager = ZVRecycleBinManager;

const ui::Target kEdit = ui::picture("navbar_ic_check");
const ui::Target kRowMenu = ui::picture("index_more");

class RecycleBin : public MeTabTest {
 protected:
  /// "0.txt" is deleted first.
  void fill(int count) {
    for (int i = 0; i < count; ++i) {
      throwAway(world.addFile(std::to_string(i) + ".txt", std::to_string(i)));
      skip(1s);
    }
  }
  ZVRecyclebinViewController& page() {
    return static_cast<ZVRecyclebinViewController&>(*stack->topPage());
  }
  QStringList listed() {
    return phone.get([&] {
      QStringList names;
      for (const ListItem& item : page().itemArray()) names << item.as<ZelvarItem>()->name();
      return names;
    });
  }
  static QStringList namesDown(int from, int to) {
    QStringList names;
    for (int i = from; i >= to; --i) names << QString("%1.txt").arg(i);
    return names;
  }
  void loadMore() {
    phone.run([&] { page().beginLoadData(false); });
    rest();
  }
  void restoreTop(int count) {
    tap(kEdit);
    for (const QString& name : listed().mid(0, count)) driver.tap(name);
    tap("还原");
    driver.tap(QString("还原%1个文件到根目录").arg(count));
  }

  /// Through the manager; the items are "d0", "d1" ... and "f0", "f1" ...
  void restore(int dirCount, int fileCount, std::vector<Manager::BatchResult>& results) {
    phone.run([&] {
      ZelvarDirList dirs(dirCount);
      ZelvarFileList files(fileCount);
      for (int i = 0; i < dirCount; ++i) {
        (dirs[i] = std::make_shared<ZelvarDir>())->setDirkey('d' + QByteArray::number(i));
      }
      for (int i = 0; i < fileCount; ++i) {
        (files[i] = std::make_shared<ZelvarFile>())->setFid('f' + QString::number(i));
      }
      Manager::dirFileBatchRestoreWithDirs(dirs, files,
                                           [&](const auto& result) { results.push_back(result); });
    });
  }
  void answerRestoreWith(const std::vector<int>& fileCodes) {
    zelvar::DiskRecycleDirFileBatchRestoreMsgRsp reply;
    for (const int code : fileCodes) {
      const std::string id = 'f' + std::to_string(reply.files_size());
      auto& file = *reply.add_files();
      file.set_file_id(id);
      file.set_ret_code(code);
    }
    faults().add({.kind = Fault::Kind::replaced,
                  .command = "2708",
                  .body = zelvar::packResponse(2708, reply)});
  }
};

TEST(RecycleBinRows, TellTheTimeLeftAndWarnInTheLastWeek) {
  const struct {
    base::Millis left;
    const char* text;
    bool isUrgent;
  } cases[] = {
      {days(10), "10天后自动删除", false},   {days(7), "7天后自动删除", false},
      {days(7) - 1h, "7天后自动删除", true}, {36h, "2天后自动删除", true},
      {24h, "24小时后自动删除", true},       {30min, "1小时后自动删除", true},
      {-days(3), "1小时后自动删除", true},
  };
  constexpr int64_t kNow = 1'700'000'000'000;
  for (const auto& each : cases) {
    const auto detail = ZVRecycleBinCollectionViewCell::detailFor(
        BinOrder::expiryTime, kNow + each.left.count(), 0, kNow);
    EXPECT_EQ(detail.text.toStdString(), each.text);
    EXPECT_EQ(detail.isUrgent, each.isUrgent) << each.left.count();
  }
}

TEST_F(RecycleBin, BatchesKeepWithinTheSmallerLimitAndCompleteOnce) {
  const struct {
    uint64_t dirLimit, fileLimit;
    int dirs, files;
    size_t requests;
  } cases[] = {{100, 50, 0, 250, 5}, {0, 0, 3, 120, 3}, {5, 10, 7, 7, 4}, {5, 5, 0, 0, 0}};
  rest();
  for (const auto& each : cases) {
    phone.run([&] {
      currentLoginUser()->setMaxBatchDirRestoreNumber(each.dirLimit);
      currentLoginUser()->setMaxBatchFileRestoreNumber(each.fileLimit);
    });
    const size_t before = faults().count("2708");
    std::vector<Manager::BatchResult> results;
    restore(each.dirs, each.files, results);
    rest();
    EXPECT_EQ(faults().count("2708") - before, each.requests);
    ASSERT_EQ(results.size(), each.requests > 0 ? 1u : 0u);
    if (results.empty()) continue;
    // The service knows none of them, and what is gone counts as done.
    EXPECT_FALSE(results[0].error);
    EXPECT_EQ(results[0].dirkeys.size(), each.dirs);
    EXPECT_EQ(results[0].fileIds.size(), each.files);
  }
}

TEST_F(RecycleBin, AMixedBatchReportsItsRealFailure) {
  std::vector<Manager::BatchResult> results;
  answerRestoreWith({1019, 0, 1019, 1053, 1020, 1019});
  restore(0, 6, results);
  rest();
  faults().add({.kind = Fault::Kind::empty, .command = "2708"});
  restore(0, 1, results);
  rest();

  ASSERT_EQ(results.size(), 2u);
  EXPECT_EQ(results[0].error.code, 1053);
  EXPECT_THAT(results[0].fileIds, testing::UnorderedElementsAre("f1", "f4"));
  EXPECT_TRUE(results[1].error) << "a missing answer is no success";
}

TEST_F(RecycleBin, BatchesThatOverlapKeepTheirOwnItems) {
  std::vector<Manager::BatchResult> results;
  faults().add({.kind = Fault::Kind::late, .value = 3000, .command = "2708"});
  restore(0, 150, results);
  driver.wait(1);
  restore(2, 0, results);
  rest();
  ASSERT_EQ(results.size(), 2u);
  EXPECT_EQ(results[0].dirkeys.size() + results[0].fileIds.size(), 2);
  EXPECT_EQ(results[1].dirkeys.size() + results[1].fileIds.size(), 150);
}

TEST_F(RecycleBin, PagesInAndRefillsAfterARestoreWithoutGapsOrRepeats) {
  fill(230);
  open({"回收站"});
  EXPECT_EQ(listed(), namesDown(229, 130));

  restoreTop(3);
  driver.waitFor("已经还原到根目录下");
  rest();
  EXPECT_EQ(cloudListing(world), "227.txt 228.txt 229.txt");
  EXPECT_EQ(listed(), namesDown(226, 127));

  for (int drag = 0; drag < 60 && !driver.sees("227个文件"); ++drag) {
    driver.drag({180, 600}, {180, 100}, 0.1);
    driver.wait(1);
  }
  EXPECT_EQ(listed(), namesDown(226, 0));

  rest();  // a tap would only stop the scrolling
  tap(kRowMenu.nth(2));
  phone.screenshot("bin-menu");
  tap("还原");
  tap("还原1个文件到根目录");
  EXPECT_EQ(listed().size(), 226);
}

TEST_F(RecycleBin, StaysAsLongAsItIsWhenItIsLoadedAgain) {
  constexpr int kMoreThanAPage = 1150;  // of the service's largest
  fill(kMoreThanAPage);
  open({"回收站"});
  loadMore();
  loadMore();
  EXPECT_EQ(listed().size(), 300) << "a hundred each time";
  while (listed().size() < kMoreThanAPage) loadMore();
  phone.run([&] { page().beginLoadData(true); });
  rest();
  EXPECT_EQ(listed(), namesDown(kMoreThanAPage - 1, 0));
}

TEST_F(RecycleBin, ARefusedListIsAskedForOnceMoreAndThenEachMinute) {
  world.refuse("2702", 77777, 1000);
  open({"回收站"});
  const size_t before = faults().count("2702");
  driver.wait(300);
  EXPECT_LE(faults().count("2702"), before + 6);
}

TEST_F(RecycleBin, ARefusalLeavesALongListWhereItIs) {
  fill(130);
  open({"回收站"});
  loadMore();
  ASSERT_EQ(listed(), namesDown(129, 0));
  world.refuse("2708");
  restoreTop(1);
  driver.waitFor(ui::containing("还原失败(77777)"));
  rest();
  EXPECT_EQ(listed(), namesDown(129, 0));
}

TEST_F(RecycleBin, SelectAllTakesWhatHasNotBeenLoadedYet) {
  fill(230);
  open({"回收站"});
  tap(kEdit);
  tap("全选");
  tap("还原");
  phone.screenshot("bin-restore-all");
  driver.tap("还原230个文件到根目录");
  driver.waitFor("回收站为空");
}

TEST_F(RecycleBin, APageThatOvertakesTheAnswerToARestoreLeavesNoGap) {
  fill(230);
  open({"回收站"});
  faults().add({.kind = Fault::Kind::late, .value = 8000, .command = "2708"});
  restoreTop(3);
  rest();
  loadMore();
  rest();
  loadMore();
  loadMore();
  EXPECT_EQ(listed(), namesDown(226, 0));
}

TEST_F(RecycleBin, RemembersItsOrderAndDropsTheAnswerForAnEarlierOne) {
  fill(3);
  for (int looks = 0; looks < 5; ++looks) {
    skip(days(5));
    open();
  }
  throwAway(world.addFile("3.txt", "3"));
  open();
  EXPECT_TRUE(driver.sees("3个文件即将过期"));

  faults().add({.kind = Fault::Kind::late, .value = 10'000, .command = "2702"});
  tap("回收站");
  EXPECT_FALSE(driver.sees("回收站为空"));
  tap("回收站");
  phone.screenshot("bin-order");
  tap("按过期时间排序");
  rest();
  EXPECT_EQ(shownFiles(), "0.txt 1.txt 2.txt 3.txt");
  EXPECT_TRUE(driver.sees("5天后自动删除"));
  phone.screenshot("bin-expiry");

  open({"回收站"});
  EXPECT_EQ(shownFiles(), "0.txt 1.txt 2.txt 3.txt");
}

TEST_F(RecycleBin, TellsTheDaysLeftAlsoByAPhoneWhoseClockIsWrong) {
  throwAway(world.addFile("plan.txt", "a"));
  open({"回收站", "回收站", "按过期时间排序"});
  ASSERT_TRUE(driver.sees("30天后自动删除"));
  skip(days(365));
  phone.run([&] { page().collectionView()->reload(); });
  rest();
  EXPECT_TRUE(driver.sees("30天后自动删除"));
}

TEST_F(RecycleBin, DeletesForGoodOnlyAfterTheConfirmation) {
  throwAway(world.addFile("beach.jpg", samples::trips(1, 1).front().jpeg()));
  throwAway(world.addFile("plan.txt", "a"), world.addFolder("old"));
  open({"回收站"});
  phone.screenshot("bin");
  tap("beach.jpg");
  EXPECT_TRUE(driver.sees("3个文件和文件夹")) << "there is no preview";

  tap(kEdit);
  EXPECT_FALSE(driver.isEnabled("永久删除"));
  tap("全选");
  phone.screenshot("bin-edit");
  tap("永久删除");
  phone.screenshot("bin-confirm");
  tap("取消");
  EXPECT_EQ(faults().count("2710"), 0u);

  tap("永久删除");
  tap("永久删除3个文件和文件夹");
  EXPECT_TRUE(driver.sees("回收站为空"));
  EXPECT_FALSE(driver.isEnabled(kEdit));
  EXPECT_EQ(cloudListing(world), "");
  phone.screenshot("bin-empty");
}

TEST_F(RecycleBin, DoesNotCallRestoredWhatAnotherDeviceHasErased) {
  const std::string fileId = world.addFile("a.txt", "a");
  throwAway(fileId);
  open({"回收站"});
  world.inCloud([&](service::CloudCaller& cloud) {
    zelvar::DiskRecycleDirFileClearMsgReq request;
    request.add_files()->set_file_id(fileId);
    cloud.ask<zelvar::DiskRecycleDirFileClearMsgRsp>(2710, request);
  });
  restoreTop(1);
  driver.waitFor("1个项目已不在回收站中");
  rest();
  EXPECT_TRUE(driver.sees("回收站为空"));
}

TEST_F(RecycleBin, TellsOfFailuresAndKeepsItsRows) {
  fill(2);
  world.refuse("2702");
  open();
  driver.tap("回收站");
  driver.waitFor("读取列表失败(77777)");
  rest();
  EXPECT_FALSE(driver.sees("回收站为空"));
  EXPECT_TRUE(driver.sees("下拉重新加载"));
  driver.drag({180, 260}, {180, 560}, 0.6);
  rest();
  EXPECT_FALSE(driver.sees("下拉重新加载"));

  world.refuse("2708");
  restoreTop(1);
  driver.waitFor(ui::containing("还原失败(77777)"));
  rest();
  EXPECT_EQ(shownFiles(), "1.txt 0.txt");
}

}  // namespace
