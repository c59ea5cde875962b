#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/preview/ZVPreviewFileInfoDetailViewController.h"
#include "app/features/preview/tests/PreviewTest.h"
#include "app/routes/Folder.h"
#include "app/routes/Routes.h"
#include "app/testing/CloudListing.h"
#include "platform/events/Application.h"
#include "platform/ui/view/Drawing.h"
#include "samples/Photo.h"
#include "service/access/AccessServer.h"
#include "service/account/CloudCaller.h"

namespace {

using app::testing::cloudListing;
using Fault = service::AccessFault;

const std::string kMedia = MEDIA_FILES "/";

class PicturePage : public PreviewTest {
 protected:
  /// The samples are blue, with a red top left quarter.
  bool showsSampleUpright() {
    const auto isRed = [&](QPointF at) { return colorAt(at).red() > colorAt(at).blue() + 150; };
    const auto isBlue = [&](QPointF at) { return colorAt(at).blue() > colorAt(at).red() + 150; };
    const QPointF middle = phone.get([&] { return container->view()->bounds().center(); });
    return isRed(middle + QPointF(-20, -15)) && isBlue(middle + QPointF(20, -15)) &&
           isBlue(middle + QPointF(-20, 15));
  }
};

TEST_F(PicturePage, ShowsEachFormatUprightFromTheServiceAndFromTheLocalCopy) {
  const std::pair<const char*, std::string> pictures[] = {
      {"turned.jpg", kMedia + "orientation6.jpg"}, {"mirrored.jpg", kMedia + "orientation7.jpg"},
      {"plain.png", kMedia + "upright.png"},       {"phone.heic", kMedia + "upright.heic"},
      {"web.webp", kMedia + "upright.webp"},       {"scan.tif", kMedia + "upright.tif"},
  };
  for (const auto& [name, path] : pictures) {
    SCOPED_TRACE(name);
    world.addFile(name, contentOf(path));
    open(name);
    EXPECT_TRUE(showsSampleUpright());
    download(name);
    world.setOnline(false);
    open(name);
    EXPECT_TRUE(showsSampleUpright());
    world.setOnline(true);
  }
}

TEST_F(PicturePage, IsLoadedWhenTheNetworkIsBack) {
  world.addFile("plain.png", contentOf(kMedia + "upright.png"));
  fileNamed("plain.png");
  world.setOnline(false);
  open("plain.png");
  EXPECT_TRUE(driver.waitForText("无法预览此文件", 60));
  world.setOnline(true);
  driver.wait(5);
  EXPECT_FALSE(driver.sees("无法预览此文件"));
  EXPECT_TRUE(showsSampleUpright());
}

TEST_F(PicturePage, ShowsFineLinesOfALargePictureAsTheirMean) {
  QImage lines(3000, 2000, QImage::Format_RGB32);
  lines.fill(Qt::white);
  QPainter painter(&lines);
  for (int x = 3; x < lines.width(); x += 8) painter.fillRect(x, 0, 2, lines.height(), Qt::black);
  painter.end();
  world.addFile("lines.png", ui::pngFile(ui::Image(lines)).toStdString());
  download("lines.png");
  open("lines.png");
  colorAt({});  // the first frame
  driver.wait(0.1);
  for (const double x : {100.0, 187.0, 250.0}) EXPECT_NEAR(colorAt({x, 333}).red(), 191, 20) << x;
}

TEST_F(PicturePage, PlaysAGifOverAndOver) {
  world.addFile("blink.gif", contentOf(PREVIEW_FILES "/blink.gif"));
  open("blink.gif");
  for (const Qt::GlobalColor color : {Qt::red, Qt::blue, Qt::red, Qt::blue}) {
    int waits = 0;
    while (colorAt({187, 333}) != color && ++waits < 20) driver.wait(0.3);
    EXPECT_LT(waits, 20);
  }
}

TEST_F(PicturePage, IsDownloadedOnceItIsTheCurrentOneNotWhenItPeeksIn) {
  world.addFile("1.jpg", samples::Photo{1, {600, 450}}.jpeg());
  world.addFile("2.gif", contentOf(PREVIEW_FILES "/blink.gif"));
  open("1.jpg");
  const auto downloads = [&] { return world.home.faults().count("2402"); };
  driver.drag({340, 330}, {240, 330}, 0.5, true);
  driver.wait(3);
  phone.screenshot("preview-peeking");
  EXPECT_EQ(downloads(), 0u);
  driver.drop();
  driver.wait(2);
  driver.drag({340, 330}, {30, 330});
  driver.wait(3);
  EXPECT_EQ(downloads(), 1u);
}

TEST_F(PicturePage, OpensAlsoAfterADownloadFromElsewhereEndedWhileItPeekedIn) {
  world.addFile("1.jpg", samples::Photo{1, {600, 450}}.jpeg());
  world.addFile("2.gif", contentOf(PREVIEW_FILES "/blink.gif"));
  open("1.jpg");
  driver.drag({340, 330}, {240, 330}, 0.5, true);
  driver.wait(1);
  download("2.gif");
  driver.wait(1);
  driver.drop();
  driver.wait(1);
  driver.drag({340, 330}, {30, 330});
  driver.wait(3);
  EXPECT_EQ(world.home.faults().count("2402"), 1u);
}

TEST_F(PicturePage, SaysSoWhenThereIsNoPicture) {
  const std::pair<const char*, std::string> files[] = {
      {"cut.jpg", contentOf(kMedia + "orientation1.jpg").substr(0, 60)},
      {"cut.png", contentOf(kMedia + "upright.png").substr(0, 70)},
      {"cut.heic", contentOf(kMedia + "upright.heic").substr(0, 300)},
      {"cut.gif", contentOf(PREVIEW_FILES "/blink.gif").substr(0, 20)},
      {"empty.jpg", ""},
      {"text.png", "no picture"},
  };
  for (const auto& [name, content] : files) {
    SCOPED_TRACE(name);
    world.addFile(name, content);
    open(name);
    EXPECT_TRUE(driver.waitForText("无法预览此文件", 60));
  }
  phone.screenshot("preview-unreadable");
}

TEST_F(PicturePage, StarsRenamesMovesAndDeletesTheFileOnScreen) {
  const std::string folder = world.addFolder("旅行");
  for (const int number : {1, 2}) {
    world.addFile(std::to_string(number) + ".jpg", samples::Photo{number, {600, 450}}.jpeg());
  }
  open("1.jpg");
  driver.drag({340, 330}, {30, 330});
  driver.waitFor("2.jpg");
  driver.wait(2);
  const auto middleOf = [&](size_t item) {
    return phone.get([&] {
      const ui::ViewPtr view = container->bottomToolBar()->items()[item]->view();
      return view->convert(view->bounds().center(), nullptr);
    });
  };
  const double space = middleOf(2).x() - middleOf(0).x();
  EXPECT_NEAR(middleOf(4).x() - middleOf(2).x(), space, 0.5);
  EXPECT_NEAR(middleOf(6).x() - middleOf(4).x(), space, 0.5);
  driver.tap(middleOf(4) + QPointF(17, 0));  // near it is enough
  driver.wait(4);
  EXPECT_EQ(cloudListing(world), "1.jpg 2.jpg* 旅行/");

  open("2.jpg");
  driver.waitFor(ui::picture("bottombar_ic_star_selected"));
  phone.screenshot("preview-picture");
  chooseFromMenu("重命名 ");
  driver.type("20");
  driver.tap("确定");
  driver.waitFor("20.jpg");
  driver.wait(3);

  chooseFromMenu("移动到");
  driver.waitFor("旅行");
  driver.tap("旅行");
  driver.settle();
  driver.tap("移动");
  driver.wait(4);
  EXPECT_EQ(cloudListing(world, folder), "20.jpg*");

  for (const char* next : {"1.jpg", ""}) {
    driver.tap(ui::picture("bottombar_ic_dele"));
    driver.settle();
    driver.tap("删除1张照片");
    driver.wait(4);
    EXPECT_TRUE(*next ? driver.sees(next) : !isOpen());
  }
  EXPECT_EQ(cloudListing(world, folder), "") << "deleted where it was moved to";
  EXPECT_EQ(cloudListing(world), "旅行/");
}

using UnsupportedPage = PreviewTest;

TEST_F(UnsupportedPage, DownloadsWithAPauseThenOffersTheFileToOtherApps) {
  const std::string content(300'000, 'x');
  world.addFile("图纸.dwg", content);
  QString handedOver;
  phone.run([&] {
    platform::Application::shared()->urlOpener().install(
        "file", [&](const platform::Url& url) { handedOver = url.path(); });
  });
  open("图纸.dwg");
  phone.screenshot("preview-unsupported");
  world.home.faults().add({.kind = Fault::Kind::late, .value = 9'000, .command = "2402"});
  driver.tap("下载");
  driver.waitFor("0%");
  phone.screenshot("preview-downloading");
  driver.tap(ui::picture("downloading_ic_cancel"));
  driver.wait(20);
  phone.screenshot("preview-paused");

  world.setOnline(false);
  driver.wait(4);
  driver.tap("继续下载");
  driver.waitFor(phone.get([] { return ZelvarErrorMessage::errorMessgeForCode(102); }));
  world.setOnline(true);
  driver.wait(10);
  driver.tap("继续下载");
  driver.waitFor("选择打开方式", 60);
  EXPECT_TRUE(driver.sees("此文件类型无法预览\n可以用其他应用打开"));

  driver.wait(1);  // or it is the second half of a double click on the page before
  driver.tap("选择打开方式");
  driver.settle();
  driver.tap("用桌面程序打开");
  driver.wait(1);
  EXPECT_EQ(contentOf(handedOver.toStdString()), content);
}

TEST_F(UnsupportedPage, HandsOverAFileThatWasEditedSinceItWasListed) {
  world.addFile("图纸.dwg", "the newer drawing");
  open("图纸.dwg");
  phone.run([&] {
    const auto file = container->currentPreviewItem().as<ZelvarFile>();
    file->setSha(QByteArray(20, 'x'));
    file->setSize(3);
  });
  driver.tap("下载");
  driver.waitFor("选择打开方式", 60);
}

TEST_F(UnsupportedPage, SaysWhyADownloadHasFailed) {
  world.addFile("图纸.dwg", "a drawing");
  open("图纸.dwg");
  world.refuse("2402", 9'999);
  driver.tap("下载");
  driver.waitFor("(9999)下载失败");
  EXPECT_TRUE(driver.sees("继续下载"));
}

TEST_F(UnsupportedPage, TakesWhatHasNoViewerAndNeedsANetwork) {
  for (const char* name : {"a.dwg", "b.iso", "c"}) {
    world.addFile(name, name);
    open(name);
    EXPECT_TRUE(driver.sees("下载")) << name;
  }
  world.setOnline(false);
  driver.tap("下载");
  driver.waitFor(CloudNetworkUtils::noNetworkErrorDescription());
  EXPECT_FALSE(driver.sees("继续下载"));
}

class FileInfoPage : public PreviewTest {
 protected:
  void addPhoto(const char* name) {
    world.inCloud([&](service::CloudCaller& cloud) {
      zelvar::FileExtInfo media;
      media.set_taken_time(1'493'613'000'000);
      media.set_width(96);
      media.set_height(64);
      const std::string content = contentOf(kMedia + "orientation1.jpg");
      world.home.content().add(content);
      cloud.addFile(cloud.root(), name, content, media);
    });
  }
};

TEST_F(FileInfoPage, RenamesADocumentAndOpensItsFolder) {
  world.addFile("计划.dwg", std::string(2048, 'x'));
  QByteArray opened;
  phone.run([&] { routes::add<route::Folder>([&](auto&, auto& to) { opened = to.dirkey; }); });
  open("计划.dwg");
  chooseFromMenu("文件信息");
  EXPECT_TRUE(driver.sees("修改时间"));
  EXPECT_FALSE(driver.sees("拍摄时间"));
  driver.tap("计划.dwg");
  driver.settle();
  driver.type("计划二");
  driver.tap("确定");
  driver.wait(4);
  EXPECT_TRUE(driver.sees("计划二.dwg"));
  phone.screenshot("info-document");
  driver.tap("Zelvar");
  EXPECT_EQ(opened, fileNamed("计划二.dwg")->pdirkey());
  phone.run([&] { container->navigationController()->pop(false); });
  driver.settle();
  EXPECT_TRUE(driver.sees(ui::Target("计划二.dwg").nth(1))) << "title and name of the viewer";
}

TEST_F(FileInfoPage, ShowsThePhotoDetailsThatThereAreAndTheFileWithoutAny) {
  const char* name = "一张名字很长很长很长很长很长很长很长很长很长很长的照片.jpg";
  const auto show = [&](const char* photo) {
    addPhoto(photo);
    open(photo);
    chooseFromMenu("图片信息");
    driver.wait(0.5);
    EXPECT_TRUE(driver.sees("大小"));
  };
  show(name);
  phone.screenshot("info-picture");
  EXPECT_TRUE(driver.sees(ui::containing("2017-05-01")));
  EXPECT_TRUE(driver.sees("96*64"));
  EXPECT_FALSE(driver.sees("ISO"));
  for (const auto& [photo, kind] :
       {std::pair("1.jpg", Fault::Kind::empty), {"2.jpg", Fault::Kind::businessCode}}) {
    world.home.faults().add({.kind = kind, .value = 1020, .command = "245810"});
    show(photo);
    EXPECT_FALSE(driver.sees("拍摄时间"));
    EXPECT_FALSE(driver.sees("加载中..."));
  }
  world.refuse("245810", 9'999);
  show("3.jpg");
  EXPECT_TRUE(driver.sees("加载失败")) << "for a code without a text of its own";
}

TEST_F(FileInfoPage, TellsTheFolderThatAnotherPhoneHasJustMade) {
  world.addFile("plan.dwg", "text");
  open("plan.dwg");
  const ZelvarFilePtr file = fileNamed("plan.dwg");
  file->setPdirkey(QByteArray::fromStdString(world.addFolder("Zwei", world.addFolder("Backup"))));
  phone.run([&] {  // as the photos list one that was backed up there
    container->navigationController()->push(
        std::make_shared<ZVPreviewFileInfoDetailViewController>(file), false);
  });
  driver.waitFor("Zelvar/Backup/Zwei");
}

TEST_F(FileInfoPage, CompletesItselfOnceThereIsANetwork) {
  addPhoto("photo.jpg");
  open("photo.jpg");
  world.setOnline(false);
  chooseFromMenu("图片信息");
  driver.waitFor("大小");
  driver.wait(2);
  EXPECT_FALSE(driver.sees("拍摄时间"));
  world.setOnline(true);
  driver.waitFor(ui::containing("2017-05-01"), 30);
}

}  // namespace
