#include <QFile>

#include "app/common/items/CloudItems.h"
#include "app/routes/FolderChooser.h"
#include "app/routes/Link.h"
#include "app/routes/Routes.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/backup/engine/ZVAlbumBackupManager.h"
#include "app/services/backup/filter/ZVPhotoFilterManager.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/tasks/TaskStartup.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/transfers/ZVClientParamERRCodeTip.h"
#include "app/shared/transfers/ZVTaskBarButtonItemManager.h"
#include "app/testing/AppTest.h"
#include "app/testing/CloudListing.h"
#include "base/testing/QuietLog.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/NetworkFacts.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/testing/CameraRoll.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "service/account/CloudCaller.h"

namespace {

using platform::photos::PhotoLibrary;
using ui::containing;
using ui::picture;

ZVServiceManager::Services services() {
  auto all = tasks::services();
  all.insert(all.end(),
             {ZVPhotoFilterManager::sharedInstance(), ZVAlbumBackupManager::sharedInstance(),
              ZVClientParamERRCodeTip::sharedInstance()});
  return all;
}

void launch() {
  TZImageConfig::config();
  tasks::startTransfers();
  PhotoLibrary::shared()->setAuthorization(platform::photos::Authorization::authorized);
}

struct Home final : ui::ViewController {
  void viewDidLoad() override {
    navigationItem()->setRightItem(ZVTaskBarButtonItemManager::instance()->taskBarButtonItem());
  }
};

class TransferList : public app::testing::AppTest {
 protected:
  TransferList() : AppTest({.services = services, .launched = launch}) {
    home = &phone.show<Home>();
    driver.wait(3);
  }

  void upload(const QString& name, int bytes = 100, bool force = true) {
    phone.run([&] {
      const QString path = platform::documentsFolder() + '/' + name;
      ASSERT_TRUE(platform::files::replace(path, name.toUtf8() + QByteArray(bytes, 'x')));
      ZVUploadManager::sharedInstance()->uploadFile(
          path, name, ZVUserManager::sharedInstance()->user()->mainkey(), force);
    });
    driver.wait(0.01);
  }

  void openList() {
    driver.wait(1);
    const auto running = picture("navbar_ic_upload_uploading");
    driver.tap(driver.sees(running) ? running : picture("navbar_ic_upload_default"));
    driver.waitFor("任务列表");
  }

  void swipe(const QString& text) {
    const QPointF row(300, driver.frameOf(text).center().y());
    driver.drag(row, row - QPointF(200, 0));
    driver.settle();
  }

  /// Null for a photo of the phone.
  ZelvarFilePtr previewedFile() {
    const auto& pages = home->navigationController()->pages();
    auto& pager = dynamic_cast<ZVContainerViewController&>(*pages.back());
    auto& list = dynamic_cast<ZVContainerDataSource&>(*pages.at(pages.size() - 2));
    return list.previewItemAtIndexPath(pager, {0, pager.currentPreviewItemIndex()})
        .as<ZelvarFile>();
  }

  const base::testing::QuietLog quiet;
  Home* home = nullptr;
};

TEST_F(TransferList, PausesContinuesRemovesAndClears) {
  world.setOnline(false);
  for (const char* name : {"预算.xlsx", "合同.pdf", "一个名字非常非常非常非常非常非常长的文件.txt"})
    upload(name);
  driver.waitFor("3");
  phone.screenshot("button");
  openList();
  driver.waitFor("进行中(3)");
  driver.tap("暂停");
  driver.waitFor("继续");
  driver.wait(3);
  swipe("合同.pdf");
  phone.screenshot("paused");
  driver.tap("删除任务");
  driver.waitFor("进行中(2)");
  EXPECT_FALSE(driver.sees("合同.pdf"));

  world.setOnline(true);
  driver.wait(1);
  driver.tap("预算.xlsx");
  driver.waitFor("已完成(1)", 60);
  EXPECT_TRUE(driver.sees("进行中(1)"));
  phone.screenshot("mixed");
  driver.tap("继续");
  driver.waitFor("已完成(2)");
  driver.tap("清空");
  driver.tap("取消");
  driver.tap("清空");
  driver.tap("确定");
  driver.wait(3);
  phone.screenshot("empty");
  EXPECT_EQ(driver.texts(), (QStringList{"任务列表", "没有传输任务"}));
}

TEST_F(TransferList, ARunningTaskShowsItsRingAndATapPausesIt) {
  world.home.faults().add({service::AccessFault::Kind::late, 8000, 1, "2301"});
  openList();
  upload("电影.mp4", 100'000);
  driver.waitFor(picture("ic_pause"));
  driver.wait(2);
  phone.screenshot("running");
  driver.tap(picture("ic_pause"));
  driver.waitFor("继续");
}

TEST_F(TransferList, ATaskThatWaitsForItsTurnDoesNotBlameTheNetwork) {
  world.setOnline(false);
  upload("a.txt");
  upload("b.txt");
  openList();
  driver.waitFor("等待网络中");
  world.home.faults().add({service::AccessFault::Kind::late, 8000, 1, "2301"});
  world.setOnline(true);
  driver.waitFor(picture("ic_pause"));
  EXPECT_TRUE(driver.sees("等待中..."));
  EXPECT_FALSE(driver.sees("等待网络中"));
}

TEST_F(TransferList, ContinuingAllAsksForTheCellularNetworkOnce) {
  phone.run([] {
    auto facts = platform::NetworkFacts::current();
    facts.status = platform::NetworkFacts::cellular;
    platform::NetworkFacts::set(facts);
  });
  upload("a.txt", 100, false);
  phone.run([] {
    const auto file = std::make_shared<ZelvarFile>();
    file->setFid("gone");
    file->setName("b.txt");
    ZVDownloadManager::sharedInstance()->startTask(std::make_shared<ZVDownloadTaskInfo>(file));
  });
  openList();
  driver.waitFor("非WiFi网络下暂停传输");
  driver.tap("暂停");
  driver.wait(3);
  driver.tap("继续");
  driver.waitFor(containing("会产生流量费用"));
  phone.screenshot("cellular");
  driver.tap("继续");
  driver.waitFor("已完成(1)");
  EXPECT_FALSE(driver.sees(containing("会产生流量费用")));
  EXPECT_FALSE(driver.sees("非WiFi网络下暂停传输"));
}

TEST_F(TransferList, AnUploadedFileHasTheNameThatTheCloudGaveIt) {
  world.addFile("a.txt", "another text");
  upload("a.txt");
  openList();
  driver.waitFor("已完成(1)");
  driver.waitFor("a(1).txt");
  driver.settle();
  driver.tap("a(1).txt");
  driver.settle();
  EXPECT_EQ(phone.get([&] { return previewedFile()->name(); }), "a(1).txt");
}

TEST_F(TransferList, AnUploadWhoseFolderWentMeanwhileIsSaidToBeInTheRoot) {
  const auto trip = QByteArray::fromStdString(world.addFolder("Trip"));
  phone.await<platform::Error>([](auto done) {
    const std::string root = rootZelvarDir()->dirkey().toStdString();
    base::shared<ZelvarSDK>()->refresh({.folders = {root}}, done);
  });
  world.home.faults().add(
      {.kind = service::AccessFault::Kind::late, .value = 5'000, .command = "2301"});
  phone.run([&] {
    const QString path = platform::documentsFolder() + "/a.txt";
    ASSERT_TRUE(platform::files::replace(path, "text"));
    ZVUploadManager::sharedInstance()->uploadFile(path, "a.txt", trip, true);
  });
  driver.wait(2);
  world.inCloud([&](service::CloudCaller& other) {
    zelvar::DiskDirFileBatchDeleteExMsgReq request;
    request.add_dirs()->set_dirkey(trip.toStdString());
    request.mutable_dirs(0)->set_parent_dirkey(other.root());
    other.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
  });
  openList();
  driver.waitFor("上传到：Zelvar");
  driver.wait(3);
  EXPECT_TRUE(driver.sees("上传到：Zelvar"));
  EXPECT_EQ(app::testing::cloudListing(world), "a.txt");
}

TEST_F(TransferList, NamesAreAskedForAsRowsAreShown) {
  constexpr int kUploads = 250;
  for (int i = 0; i < kUploads; ++i) {
    world.addFile(QString("%1.txt").arg(i).toStdString(), "another text");
    upload(QString("%1.txt").arg(i));
  }
  driver.wait(60);
  const auto requests = [&] { return world.home.faults().count("2206"); };
  ASSERT_EQ(requests(), 0U);
  openList();
  driver.waitFor("已完成(250)");
  driver.waitFor("249(1).txt");
  driver.settle();
  EXPECT_EQ(requests(), 1U);
  while (!driver.sees("0(1).txt") && requests() < 10) driver.drag({180, 600}, {180, 100});
  EXPECT_EQ(requests(), 3U);
}

TEST_F(TransferList, ARowStaysSwipedOpenWhileOtherTasksFinish) {
  world.home.faults().add({service::AccessFault::Kind::late, 1500, 100, "2301"});
  for (const char* name : {"a.txt", "b.txt", "c.txt", "d.txt", "e.txt"}) upload(name);
  openList();
  driver.waitFor("已完成(1)");
  swipe("e.txt");
  driver.wait(2);
  driver.tap("删除任务");
  driver.waitFor("已完成(4)");
  EXPECT_FALSE(driver.sees("e.txt"));
}

TEST_F(TransferList, AFailureShowsTheServersTipWhosePageRestartsAll) {
  desk::testing::WebRecorder* page = nullptr;
  phone.run([&] {
    desk::testing::WebRecorder::install(page);
    ZVClientParamERRCodeTip::sharedInstance()->loadErrorInfo();
  });
  world.refuse("2301", 1053);
  upload("合同.pdf");
  driver.waitFor(picture("navbar_ic_upload_fail"));
  phone.screenshot("failed-button");
  openList();
  driver.waitFor("您的Zelvar网盘空间不足");
  phone.screenshot("failed");

  driver.tap(containing("查看解决办法"));
  driver.settle();
  ASSERT_TRUE(page->calls.join(' ').contains("/tips/space"));
  for (const char* link : {"zelvar://uploadmanager/restartall", "zelvar://activity/finish"}) {
    phone.run([&] { EXPECT_FALSE(page->events.mayStart(link, desk::WebNavigation::linkClicked)); });
  }
  driver.waitFor("已完成(1)");
  EXPECT_FALSE(driver.sees(containing("查看解决办法")));
}

TEST_F(TransferList, TheMenuRetriesOrClearsFailedTasksOnly) {
  openList();
  const auto choose = [&](const QString& action) {
    driver.tap(picture("navbar_ic_more_cd"));
    driver.tap(action);
    driver.waitFor("确定");
    driver.settle();
    driver.tap("确定");
    driver.wait(3);
  };
  driver.tap(picture("navbar_ic_more_cd"));
  EXPECT_FALSE(driver.isEnabled("重试失败项"));
  driver.tap("取消");

  world.refuse("2301", 1013);
  upload("a.txt");
  driver.wait(3);
  choose("重试失败项");
  EXPECT_TRUE(driver.sees("已完成(1)"));
  world.refuse("2301", 1013);
  upload("b.txt");
  driver.wait(3);
  choose("清除失败项");
  EXPECT_FALSE(driver.sees("b.txt"));
  EXPECT_TRUE(driver.sees("a.txt"));
}

TEST_F(TransferList, UploadsWhoseFolderWasDeletedGoIntoAnotherOneTogether) {
  const ZelvarDirPtr chosen = std::make_shared<ZelvarDir>();
  chosen->setDirkey(QByteArray::fromStdString(world.addFolder("Trip")));
  const auto photoPath = [](int number) {
    return platform::photosFolder() + QString("/%1.jpg").arg(number);
  };
  phone.run([&] {
    routes::add<route::FolderChooser>([=](auto&, const auto& route) { route.chosen(chosen); });
    const auto& uploads = ZVUploadManager::sharedInstance();
    for (const auto& [name, folder] :
         {std::pair("plan.txt", "deleted"), {"map.txt", "deleted"}, {"other.txt", "another"}}) {
      const QString path = platform::documentsFolder() + '/' + name;
      platform::files::replace(path, name);
      uploads->uploadFile(path, name, folder, true);
    }
    for (const int number : {1, 2}) {
      platform::photos::testing::writePhoto(photoPath(number), number, {400, 300});
    }
    PhotoLibrary::shared()->rescan();
  });
  driver.wait(2);
  phone.run([&] {
    ZVAssetInfoList photos;
    for (const int number : {1, 2}) {
      const auto photo = PhotoLibrary::shared()->assetAt(photoPath(number)).value();
      photos.push_back(ZVAssetInfo::assetInfoWithPHAsset(photo));
    }
    const auto dissolved = std::make_shared<ZelvarDir>();
    dissolved->setDirkey("dissolved");
    ZVUploadManager::sharedInstance()->uploadShareAlbumList(photos, dissolved, dissolved, true,
                                                            ZVUploadQuality::original);
  });
  openList();
  driver.waitFor("进行中(5)");
  driver.waitFor("目录不存在，请另选目录");
  driver.wait(5);
  driver.tap("plan.txt");
  driver.waitFor("已完成(2)");
  driver.tap("1.jpg");
  driver.waitFor("已完成(4)");
  EXPECT_EQ(app::testing::cloudListing(world, chosen->dirkey().toStdString()),
            "1.jpg 2.jpg map.txt plan.txt");
}

TEST_F(TransferList, OneRowStandsForTheBackupAndOpensItsItems) {
  QString link;
  phone.run([&] {
    routes::add<route::Link>([&](auto&, const route::Link& route) { link = route.url; });
    for (int i = 0; i < 4; ++i) {
      const QString name = QString(i == 0 ? "/Screenshot %1.jpg" : "/IMG_%1.jpg").arg(i);
      platform::photos::testing::writePhoto(platform::photosFolder() + name, i, {400, 300});
    }
    PhotoLibrary::shared()->rescan();
    CloudSettingManager::sharedManager()->setIntelligentFilter(true);
  });
  openList();
  phone.run([] { CloudSettingManager::sharedManager()->setBackupAssetType(3); });
  driver.waitFor("自动备份已完成", 120);
  driver.waitFor("自动备份(过滤了1张照片)");
  phone.screenshot("summary");

  driver.tap(containing("成功时间"));
  driver.waitFor("已完成(3)");
  driver.settle();
  phone.screenshot("backup");
  driver.tap("共过滤截图1张,低质量图0张");
  EXPECT_EQ(link, "zelvar://backupfilter");
}

TEST_F(TransferList, APhotoThatHasLeftThePhoneIsShownAsTheCloudHasIt) {
  const auto fileOf = [](int i) {
    return QString("%1/%2.jpg").arg(platform::photosFolder()).arg(i);
  };
  phone.run([&] {
    for (const int i : {1, 2}) platform::photos::testing::writePhoto(fileOf(i), i, {400, 300});
    PhotoLibrary::shared()->rescan();
    CloudSettingManager::sharedManager()->setBackupAssetType(1);
  });
  openList();
  driver.waitFor("自动备份已完成", 120);
  phone.run([&] {
    const auto asset = PhotoLibrary::shared()->assetAt(fileOf(2)).value();
    ZVUploadManager::sharedInstance()->uploadAssets({ZVAssetInfo::assetInfoWithPHAsset(asset)}, {},
                                                    true, ZVUploadQuality::original);
  });
  driver.waitFor("已完成(1)");
  phone.run([&] {  // another one gets its name
    platform::photos::testing::writePhoto(fileOf(2), 3, {400, 300});
    PhotoLibrary::shared()->rescan();
  });
  driver.wait(5);
  driver.tap("2.jpg");
  driver.wait(3);
  ASSERT_TRUE(phone.get([&] { return previewedFile(); }));
  EXPECT_FALSE(phone.get([&] { return ZVLocalFileManager::hasLocalFile(*previewedFile()); }));
  EXPECT_FALSE(phone.get([&] { return previewedFile()->thumbUrl().isEmpty(); }))
      << "it is shown without a download of the original";
  phone.run([&] { home->navigationController()->pop(false); });
  driver.settle();

  driver.tap(containing("成功时间"));
  driver.waitFor("已完成(3)");
  phone.run([&] {
    QFile::remove(fileOf(1));  // as another program does
    PhotoLibrary::shared()->rescan();
  });
  driver.wait(5);
  driver.tap("1.jpg");
  ASSERT_TRUE(phone.get([&] { return previewedFile(); }));
  driver.wait(3);
  EXPECT_FALSE(phone.get([&] { return previewedFile()->pdirkey().isEmpty(); }))
      << "it can be deleted and moved";
}

TEST_F(TransferList, TheBackupPageHasThePictureOfAPhotoThatHasLeftThePhone) {
  const auto file = [] { return platform::photosFolder() + "/1.jpg"; };
  phone.run([&] {
    platform::photos::testing::writePhoto(file(), 1, {400, 300});
    PhotoLibrary::shared()->rescan();
    CloudSettingManager::sharedManager()->setBackupAssetType(1);
  });
  openList();
  driver.waitFor("自动备份已完成", 120);
  phone.run([&] { QFile::remove(file()); });  // as another program does
  phone.restart();
  home = &phone.show<Home>();
  openList();
  driver.settle();
  driver.tap("自动备份");
  driver.waitFor("已完成(1)");
  const QPointF picture(35, driver.frameOf("1.jpg").center().y());
  const auto hasColours = [picture] {
    ui::Screen& screen = ui::Screen::main();
    const QPoint pixel = (picture * screen.scale()).toPoint();
    return screen.picture().pixelColor(pixel).hsvSaturation() > 100;
  };
  EXPECT_TRUE(driver.waitUntil(hasColours, 10));
}

TEST_F(TransferList, APhotoThatIsNeitherInTheCloudNorReadableStaysClosed) {
  phone.run([&] {
    platform::photos::testing::writePhoto(platform::photosFolder() + "/1.jpg", 1, {400, 300});
    PhotoLibrary::shared()->rescan();
    platform::NetworkFacts::set({platform::NetworkFacts::Status::cellular});
    CloudSettingManager::sharedManager()->setBackupAssetType(1);
  });
  openList();
  driver.waitFor("自动备份(剩余1个)");
  driver.settle();
  driver.tap("自动备份(剩余1个)");
  driver.waitFor("1.jpg");
  phone.run(
      [] { PhotoLibrary::shared()->setAuthorization(platform::photos::Authorization::denied); });
  driver.tap("1.jpg");
  driver.waitFor("没有访问照片的权限");
  EXPECT_TRUE(driver.sees("进行中(1)"));
}

TEST_F(TransferList, TheRowOfTheBackupIsNeverWithoutAPicture) {
  phone.run([&] {
    for (int i = 0; i < 8; ++i) {
      const QString name = QString("/IMG_%1.jpg").arg(i);
      platform::photos::testing::writePhoto(platform::photosFolder() + name, i, {400, 300});
    }
    PhotoLibrary::shared()->rescan();
    CloudSettingManager::sharedManager()->setBackupAssetType(1);
  });
  openList();
  const auto isBlank = [] {
    const QImage screen = ui::Screen::main().picture();
    const double scale = ui::Screen::main().scale();
    return screen.pixelColor(QPoint(20, 119) * scale) == Qt::white &&
           screen.pixelColor(QPoint(50, 144) * scale) == Qt::white;
  };
  EXPECT_FALSE(driver.waitUntil(isBlank, 20));
  EXPECT_TRUE(driver.sees("自动备份已完成"));
}

TEST_F(TransferList, ATapPausesTheBackupWhileItsRowChanges) {
  phone.run([&] {
    for (int i = 0; i < 200; ++i) {
      const QString name = QString("/IMG_%1.jpg").arg(i);
      platform::photos::testing::writePhoto(platform::photosFolder() + name, i, {400, 300});
    }
    PhotoLibrary::shared()->rescan();
    CloudSettingManager::sharedManager()->setBackupAssetType(1);
  });
  openList();
  driver.waitFor(containing("正在备份"));
  const QPointF button(345, driver.frameOf(containing("自动备份")).center().y());
  driver.drag(button, button, 0.02, true);
  for (int i = 0; i < 20; ++i) {
    upload(QString("%1.txt").arg(i));  // the list gets one row more
    driver.wait(0.1);
  }
  driver.drop();
  driver.waitFor("已暂停");
}

TEST_F(TransferList, ABackupThatCannotBeginIsNotCalledComplete) {
  const auto restartWith = [&](platform::photos::Authorization access) {
    phone.restart();
    phone.run([&] {
      PhotoLibrary::shared()->setAuthorization(access);
      CloudSettingManager::sharedManager()->setBackupAssetType(3);
    });
    phone.show<Home>();
    driver.wait(3);
    openList();
    driver.wait(20);
    EXPECT_FALSE(driver.sees("自动备份已完成"));
  };
  world.refuse("26114", 1000, 100);
  restartWith(platform::photos::Authorization::authorized);
  EXPECT_TRUE(driver.sees("正在等待扫描"));

  world.home.faults().clear();
  restartWith(platform::photos::Authorization::denied);
  EXPECT_TRUE(driver.sees("没有访问照片的权限"));
}

TEST(ErrorTips, AreReadFromWellFormedRecordsOnly) {
  const auto tips = ZVClientParamERRCodeTip::parse(
      "{1|too|few}{100,200-299|a|b|https://x.test/?u=${clientuin}&k=1|}junk{|c|d||icon}");
  ASSERT_EQ(tips.size(), 2u);
  EXPECT_EQ(tips[0].codeRanges, (decltype(tips[0].codeRanges){{100, 100}, {200, 299}}));
  EXPECT_EQ(tips[0].jumpURL, "https://x.test/?u=${clientuin}&k=1");
  EXPECT_TRUE(tips[1].codeRanges.empty());
}

}  // namespace
