#include <gtest/gtest.h>

#include <QBuffer>

#include "app/common/NotificationNames.h"
#include "app/common/items/CloudItems.h"
#include "app/routes/Link.h"
#include "app/routes/Routes.h"
#include "app/services/backup/testing/BackupPhone.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/picker/ZVImagePickerViewController.h"
#include "app/shared/picker/ZVPreviewAssetImageViewController.h"
#include "app/shared/picker/ZVUploadActionViewController.h"
#include "app/shared/screens/ThemeConstant.h"
#include "app/shared/transfers/ZVTaskBarButtonItemManager.h"
#include "app/shared/views/bars/ZVCustomNavigationBar.h"
#include "app/shared/views/bars/ZVNavigationItem.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/shared/views/drawing/ViewSugar.h"
#include "app/testing/CloudListing.h"
#include "platform/photos/ImagePicker.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TabBarController.h"
#include "samples/Photo.h"
#include "samples/Video.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

namespace {

using app::testing::cloudListing;
using platform::photos::Authorization;
using platform::photos::PhotoLibrary;
using Picker = ZVImagePickerViewController;

constexpr int64_t kNoon = 1'425'787'200;  // 8 March 2015 in Hong Kong
constexpr int64_t kDay = 86'400;
const ui::Target kPlus = ui::picture("navbar_ic_add");
const ui::Target kFirstDay = ui::picture("checkbox_off");

/// A tab with a plus button, and a camera roll of two days: c.jpg and b.jpg, then a.jpg.
class PickerTest : public ::testing::Test {
 protected:
  PickerTest() {
    addPhoto("a.jpg", kNoon - kDay);
    addPhoto("b.jpg", kNoon);
    addPhoto("c.jpg", kNoon + 60);
    phone.run([&] {
      const auto page = std::make_shared<ui::ViewController>();
      page->view()->setBackgroundColor(Qt::white);
      page->navigationItem()->setLeftItem(
          ZVTaskBarButtonItemManager::instance()->taskBarButtonItem());
      page->navigationItem()->setRightItem(uploadBarButtonItemWithTaget([this](ui::BarItem& plus) {
        const auto made = [this](const ZelvarDirPtr& dir, auto) { events << dir->name(); };
        ZVUploadActionViewController::showFromView(*plus.view(), made)->setCurrentDir(shownDir);
      }));
      const auto own = std::make_shared<ui::NavigationController>(
          page, std::make_shared<ZVCustomNavigationBar>());
      const auto tabs = std::make_shared<ui::TabBarController>();
      tabs->setPages({own});
      phone.window().setRootController(tabs);
      stack = own.get();
    });
    roll.settle();
  }

  static void launch() {
    applyAppearance();
    ZVNavigationItem::install();
    ZVContainerViewController::registDefaultAbilityList(
        {PreviewAbility::of<ZVPreviewAssetImageViewController>()});
  }

  void addPhoto(const std::string& name, int64_t seconds) {
    const int number = static_cast<int>(roll.originals().size());
    roll.addFile(name, samples::Photo{.number = number, .size = {400, 300}}.jpeg(), seconds);
  }
  void addVideo() {
    roll.addFile("v.mp4", samples::video(1), kNoon + 120);
    roll.settle();
  }

  void tap(const ui::Target& target) {
    driver.tap(target);
    driver.wait(3);
  }
  void showFolder(const QString& name, const std::string& key) {
    shownDir = std::make_shared<ZelvarDir>();
    shownDir->setDirkey(QByteArray::fromStdString(key));
    shownDir->setName(name);
  }
  void open(const char* item = "图片") {
    tap(kPlus);
    tap(item);
  }
  void present(Picker::Options options) {
    phone.run([&] { stack->present(Picker::inNavigation(options), true); });
    driver.wait(2);
  }
  bool isClosed() {
    return phone.get([&] { return !stack->presented() && stack->pages().size() == 1; });
  }

  /// Null when the grid does not show it.
  QRectF cellOf(const QString& name) {
    return phone.get([&] {
      const auto* grid = views::firstViewOfClass<ui::CollectionView>(phone.window());
      for (const ui::IndexPath& path : grid->visiblePaths()) {
        const auto cell = std::static_pointer_cast<ZVCollectionViewCell>(grid->cellAt(path));
        if (cell->currentCellItem().as<ZVAssetInfo>()->filename() != name) continue;
        return cell->convert(cell->bounds(), nullptr);
      }
      return QRectF();
    });
  }
  void check(const QString& name) {
    driver.tap(cellOf(name).topRight() + QPointF(-15, 15));
    driver.wait(1);
  }
  void preview(const QString& name) {
    driver.tap(cellOf(name).bottomLeft() + QPointF(15, -15));
    driver.wait(1);
  }
  void upload(const char* button = "上传") {
    tap(button);
    roll.settle();
  }

  app::testing::World world;
  app::testing::BackupPhone roll{world, {.launched = launch}};
  app::testing::Phone& phone = roll.phone;
  const ui::Driver& driver = phone.driver();
  ui::NavigationController* stack = nullptr;
  ZelvarDirPtr shownDir;
  QStringList events;
};

TEST_F(PickerTest, UploadsADayAndAVideoIntoANewFolderAndRemembersIt) {
  addVideo();
  tap(kPlus);
  EXPECT_TRUE(driver.sees("4"));
  EXPECT_TRUE(driver.sees("今日还可上传20GB"));
  phone.screenshot("add-sheet");
  tap("图片");
  EXPECT_FALSE(driver.sees("上传"));
  check("v.mp4");
  tap(kFirstDay.nth(3));
  EXPECT_TRUE(driver.sees("选中2项"));
  tap(ui::containing("上传目录"));
  tap("新建文件夹");
  driver.type("Trip");
  tap("确定");
  tap("确定");
  EXPECT_TRUE(driver.sees("上传目录: Zelvar/Trip"));
  phone.screenshot("picker");
  driver.tap(driver.frameOf("上传").center(), 2);
  roll.settle();

  EXPECT_TRUE(isClosed());
  EXPECT_EQ(cloudListing(world), "Trip/");
  const auto& originals = roll.originals();
  EXPECT_EQ(roll.cloudFiles(), (std::multimap{*originals.find("a.jpg"), *originals.find("v.mp4")}));

  tap(kPlus);
  EXPECT_FALSE(driver.sees("2")) << "the badge counts photos newer than the last look";
  tap("图片");
  check("b.jpg");
  EXPECT_TRUE(driver.sees("上传目录: Zelvar/Trip"));
  phone.screenshot("picker-cloud-marks");
}

TEST_F(PickerTest, TheShownFolderWinsOverTheLastDestinationAndADeletedOneIsForgotten) {
  const std::string trip = world.addFolder("Trip");
  const std::string work = world.addFolder("Work");
  const std::string plans = world.addFolder("Plans", work);
  open();
  check("a.jpg");
  tap(ui::containing("上传目录"));
  tap("Trip");
  tap("确定");
  upload();

  showFolder("Work", work);
  open();
  check("b.jpg");
  EXPECT_TRUE(driver.sees("上传目录: Zelvar/Work"));
  tap(ui::containing("上传目录"));
  tap("Work");
  tap("Plans");
  tap("确定");
  upload();
  EXPECT_EQ(cloudListing(world, trip) + " " + cloudListing(world, plans), "a.jpg b.jpg");

  const ZelvarDirPtr gone = std::exchange(shownDir, nullptr);
  phone.await<platform::Error>([&](auto done) {
    gone->setPdirkey(rootZelvarDir()->dirkey());
    base::shared<ZelvarSDK>()->deleteDir({gone}, {}, done);
  });
  open();
  check("c.jpg");
  upload();
  EXPECT_EQ(cloudListing(world), "Trip/ c.jpg");
}

TEST_F(PickerTest, TheSheetMakesAFolderOpensTheEditorOrJustCloses) {
  phone.run([&] {
    routes::add<route::Link>([&](auto&, const route::Link& link) { events << link.url; });
  });
  // Before the sheet has closed, what it opens takes what is typed next.
  tap(kPlus);
  driver.tap("文件夹");
  driver.type("Trip");
  tap("确定");
  EXPECT_EQ(cloudListing(world), "Trip/");

  tap(kPlus);
  driver.tap(driver.frameOf("笔记").center(), 2);
  EXPECT_TRUE(driver.sees("文件夹"));
  EXPECT_EQ(events, QStringList({"Trip", "zelvar://noteeditor"}));
  driver.wait(1);

  const std::function<void()> closers[] = {
      [&] { tap(ui::picture("upload_ic_close")); },
      [&] { driver.tap(QPointF(100, 500)); },
      [&] { phone.run([] { EXPECT_TRUE(ui::goBack()); }); },
      [&] { phone.run([] { platform::NotificationCenter::shared()->post(kZVWillOpenUrlPage); }); },
  };
  for (const auto& close : closers) {
    tap(kPlus);
    close();
    driver.wait(1);
    EXPECT_FALSE(driver.sees("文件夹"));
    EXPECT_TRUE(driver.sees(kPlus));
  }
  EXPECT_EQ(events.size(), 2);
}

TEST_F(PickerTest, ThePreviewSharesTheSelectionAndTheQuality) {
  struct Chooser : ZVImagePickerProtocol {
    void didSelectedWithAllSeletcedInfos(const ZVAssetInfoList& assets, ZVUploadQuality) override {
      count = assets.size();
    }
    void didComfirmUploadSelectedInfos(const ZVAssetInfoList& assets, ZVUploadQuality q) override {
      for (const auto& asset : assets) confirmed += asset->filename() + ' ';
      quality = q;
    }
    size_t count = 0;
    QString confirmed;
    ZVUploadQuality quality = ZVUploadQuality::original;
  };
  const auto chooser = std::make_shared<Chooser>();
  addVideo();
  present({.isFromShareAlbum = true, .delegate = chooser});
  preview("v.mp4");
  roll.setCellular(true);
  driver.tap("分享");
  driver.waitFor("没有选中上传文件");
  roll.setCellular(false);
  driver.wait(3);
  EXPECT_FALSE(driver.sees("高清视频"));
  tap(ui::picture("preview_check_off"));
  tap("高清视频");
  phone.screenshot("picker-preview-video");

  driver.drag({320, 300}, {40, 300});
  driver.wait(1);
  EXPECT_FALSE(driver.sees("高清视频"));
  tap(ui::picture("preview_check_off"));
  EXPECT_EQ(chooser->count, 2u);
  phone.screenshot("picker-preview-photo");
  upload("分享");
  EXPECT_EQ(chooser->confirmed, "v.mp4 c.jpg ");
  EXPECT_EQ(chooser->quality, ZVUploadQuality::compressed);
  EXPECT_TRUE(isClosed());
  EXPECT_EQ(cloudListing(world), "");
}

TEST_F(PickerTest, TheVideoItemListsOnlyVideosAndAsksOnACellularNetwork) {
  open("视频");
  EXPECT_TRUE(driver.sees("相册为空"));
  phone.screenshot("picker-empty");
  addVideo();
  EXPECT_TRUE(cellOf("c.jpg").isNull());
  roll.setCellular(true);
  check("v.mp4");
  tap("上传");
  driver.pressAlert(0);
  roll.settle();
  EXPECT_EQ(cloudListing(world), "");
  tap("上传");
  upload("继续");
  EXPECT_EQ(cloudListing(world), "v.mp4");
}

TEST_F(PickerTest, SaysThatNothingIsLeftToUploadOnceTheAccessIsGone) {
  roll.setCellular(true);
  open();
  check("a.jpg");
  tap("上传");
  phone.run([] { PhotoLibrary::shared()->setAuthorization(Authorization::denied); });
  roll.settle();
  driver.tap("继续");
  driver.waitFor("没有选中上传文件");
}

TEST_F(PickerTest, WhatCannotBeReadIsNotChosen) {
  open();
  phone.run([] {
    const auto id =
        ZVAlbumsManager::assetInfoForMatchKey("b.jpg", ZVAssetMatchKey::fileName)->localID();
    PhotoLibrary::shared()->conditions.set({.onlyInCloud = {id}});
  });
  check("b.jpg");
  EXPECT_TRUE(driver.sees("该图片尚未从iCloud下载\n请在系统相册中下载到本地后重新尝试"));
  driver.wait(3);
  driver.tap(kFirstDay);
  driver.waitFor(ui::containing("有部分选中图片"));
  driver.wait(3);
  EXPECT_TRUE(driver.sees("选中1项"));

  // The last selected photo leaves the library.
  roll.remove("c.jpg");
  roll.settle();
  EXPECT_FALSE(driver.sees("上传"));
  driver.drag(cellOf("b.jpg").center(), cellOf("b.jpg").center() + QPointF(40, 0));
  driver.waitFor(ui::containing("有部分选中图片"));
  driver.wait(3);
  EXPECT_FALSE(driver.sees("上传"));
}

TEST_F(PickerTest, BacksUpWhatIsMissingUnlessTheBackupIsOn) {
  roll.putInCloud("b.jpg");  // as another phone does
  present({.title = "选择未上传照片", .passBackedupFile = true});
  roll.settle();
  EXPECT_TRUE(cellOf("b.jpg").isNull());
  tap("全选");
  EXPECT_TRUE(driver.sees("取消全选"));
  phone.screenshot("picker-not-backed-up");
  upload("备份");
  EXPECT_EQ(roll.cloudFiles().size(), 3u);
  EXPECT_EQ(cloudListing(world).find("a.jpg"), std::string::npos) << "it is in the backup folder";

  roll.switchBackupOn();
  present({.passBackedupFile = true});
  EXPECT_TRUE(isClosed());
}

TEST_F(PickerTest, TheCloudOfABackedUpPhotoIsSeenOnAPalePicture) {
  QImage pale(400, 300, QImage::Format_RGB32);
  pale.fill(Qt::white);
  for (const char* name : {"new.jpg", "saved.jpg"}) {
    QBuffer file;
    pale.setText("Comment", name);
    pale.save(&file, "jpg");
    roll.addFile(name, file.data().toStdString(), kNoon + 120);
  }
  roll.settle();
  roll.putInCloud("saved.jpg");
  phone.run([] { ZVPhotoFilterManager::sharedInstance()->doRefreshCloudAlbum(); });
  roll.settle();
  open();
  phone.screenshot("picker-pale");
  const auto lightnessBelow = [&](const QString& name) {
    const QPointF place = cellOf(name).bottomRight() - QPointF(30, 4);
    return phone.get([&] {
      const QPoint pixel = (place * ui::Screen::main().scale()).toPoint();
      return ui::Screen::main().picture().pixelColor(pixel).lightness();
    });
  };
  EXPECT_GT(lightnessBelow("new.jpg"), 250);
  EXPECT_LT(lightnessBelow("saved.jpg"), 190);
}

TEST_F(PickerTest, AnAlbumOpensFromTheListBelowThePickerAndGoesIntoTheShownFolder) {
  std::filesystem::create_directory(roll.pathOf("Trip"));
  addPhoto("Trip/d.jpg", kNoon);
  roll.settle();
  const std::string work = world.addFolder("Work");
  showFolder("Work", work);
  open();
  tap("相簿");
  EXPECT_TRUE(driver.sees("4"));
  phone.screenshot("picker-albums");
  tap("Trip");
  tap(kFirstDay);
  upload();
  EXPECT_EQ(cloudListing(world, work), "d.jpg");
}

TEST_F(PickerTest, PushedByALinkItStaysInEditModeAndLeavesAfterTheStart) {
  phone.run([&] {
    stack->push(Picker::viewControllerWithUserInfos({}), false);
    platform::NotificationCenter::shared()->post(kZVWillOpenUrlPage);
  });
  driver.wait(1);
  check("a.jpg");
  upload();
  EXPECT_EQ(cloudListing(world), "a.jpg");
  EXPECT_TRUE(isClosed());
}

TEST_F(PickerTest, ClosesAlsoWhileItStillSlidesIn) {
  phone.run([&] { stack->push(Picker::viewControllerWithUserInfos({}), true); });
  driver.wait(0.1);
  phone.run(ui::goBack);
  driver.wait(2);
  EXPECT_TRUE(isClosed());
}

TEST_F(PickerTest, TheAccessPageCoversTheGridUntilAccessIsGiven) {
  const auto setAccess = [&](Authorization access) {
    phone.run([&] { PhotoLibrary::shared()->setAuthorization(access); });
    roll.settle();
  };
  setAccess(Authorization::denied);
  open();
  EXPECT_TRUE(driver.sees("需要您开启照片访问权限"));
  EXPECT_FALSE(driver.sees("相簿"));
  phone.screenshot("picker-no-access");
  setAccess(Authorization::authorized);
  EXPECT_FALSE(driver.sees("需要您开启照片访问权限"));
  EXPECT_FALSE(cellOf("a.jpg").isNull());
}

TEST_F(PickerTest, TheCameraAsksOnceAndGivesTheChosenPicture) {
  std::vector<QSize> shots;
  const auto shoot = [&] {
    phone.run([&] {
      platform::photos::Camera::shared()->takePicture(
          *stack, [&](const QImage& image) { shots.push_back(image.size()); });
    });
    driver.wait(1);
  };
  shoot();
  tap("好");
  EXPECT_FALSE(driver.isEnabled("使用照片"));
  driver.tap(QPointF(40, 100));
  driver.wait(1);
  phone.screenshot("camera");
  tap("使用照片");
  shoot();
  tap("取消");
  EXPECT_EQ(shots, (std::vector<QSize>{{400, 300}, {0, 0}}));
}

}  // namespace
