#include <chrono>
#include <thread>

#include "app/services/account/CloudSettingManager.h"
#include "app/shell/testing/RealAppTest.h"
#include "platform/events/Application.h"
#include "platform/foundation/files/Folders.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/testing/CameraRoll.h"
#include "samples/Photo.h"
#include "samples/Video.h"
#include "sdk/cloud/protocol/share.pb.h"
#include "service/account/CloudCaller.h"

namespace {

/// The ways between the Photos tab, the preview and the links.
class PhotoJourney : public app::testing::RealAppTest {
 protected:
  PhotoJourney()
      : RealAppTest({}, [] {
          platform::photos::PhotoLibrary::shared()->setAuthorization(
              platform::photos::Authorization::denied);
        }) {}

  void tap(const ui::Target& target) {
    driver.tap(target);
    driver.wait(3);
  }
};

TEST_F(PhotoJourney, APlaceChangedOnTheInformationPageShowsThereAndInTheTab) {
  world.inCloud([&](service::CloudCaller& cloud) {
    const std::string content = samples::Photo{.size = {120, 90}}.jpeg();
    zelvar::FileExtInfo media;
    media.set_longitude(120.144);
    media.set_latitude(30.246);
    world.home.content().add(content);
    cloud.addFile(cloud.root(), "lake.jpg", content, media);
  });
  driver.wait(3);
  tap("照片");
  driver.waitFor("中国 杭州");
  tap("文件");
  tap("lake.jpg");  // a folder's listing carries no position
  tap(ui::picture("navbar_ic_more_cd"));
  tap("图片信息");
  tap("拍摄地点");
  tap("搜索地点");
  driver.type("上海");
  driver.wait(3);
  tap("中国上海");
  EXPECT_TRUE(driver.sees("拍摄地点"));
  EXPECT_TRUE(driver.sees("中国 上海"));
  for (int page = 0; page < 2; ++page) tap(ui::picture("navbar_ic_back"));
  tap("照片");
  EXPECT_TRUE(driver.sees("中国 上海"));
}

TEST_F(PhotoJourney, TheBackupsHistoryShowsAPhotoThatHasLeftThePhone) {
  const auto library = [] { return platform::photos::PhotoLibrary::shared(); };
  QString path;
  phone.run([&] {
    path = platform::photosFolder() + "/IMG_1.jpg";
    platform::photos::testing::writePhoto(path, 1, {400, 300});
    library()->setAuthorization(platform::photos::Authorization::authorized);
    library()->rescan();
    CloudSettingManager::sharedManager()->setBackupAssetType(1);
  });
  driver.wait(60);
  std::filesystem::remove(path.toStdString());
  phone.restart();
  driver.wait(10);
  tap(ui::picture("navbar_ic_upload_default"));
  tap(ui::containing("自动备份"));
  tap("IMG_1.jpg");
  EXPECT_TRUE(driver.sees("IMG_1.jpg"));
  EXPECT_FALSE(driver.sees(ui::containing("已完成")));
  phone.screenshot("backup-history-deleted-photo");
  const QPointF middle(187, 333);
  EXPECT_NE(phone.get([&] {
    return ui::Screen::main().picture().pixelColor((middle * ui::Screen::main().scale()).toPoint());
  }),
            QColor(Qt::white));
}

TEST_F(PhotoJourney, PlaysAVideoThatAnotherUserSharesByALink) {
  const uint64_t other = app::testing::World::kOtherUser;
  const std::string id = world.addFile("日出 1.mp4", samples::video(1), {}, other);
  std::string page;
  world.inCloud(
      [&](service::CloudCaller& cloud) {
        zelvar::ZelvarShareAddV2MsgReq request;
        request.add_files()->set_file_id(id);
        page = cloud.ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, request).share_link();
      },
      other);
  const auto open = [&](const std::string& key) {
    const std::string link = "zelvar://outlink_video?share_key=" + key + "&file_id=" + id +
                             "&file_name=a%20b.mp4&file_size=1&pdir_key=";
    phone.run([&] { platform::Application::shared()->openUrl(platform::Url(link.c_str())); });
    driver.waitFor("a b.mp4");
  };
  driver.wait(3);
  open("wrong");
  driver.waitFor(ui::picture("player_ic_start"));
  phone.screenshot("shared-video-refused");
  tap("关闭");

  open(page.substr(page.rfind('/') + 1));
  const auto limit = std::chrono::steady_clock::now() + std::chrono::minutes(1);
  while (!driver.sees(ui::picture("player_ic_replay"))) {  // it plays in real time
    ASSERT_LT(std::chrono::steady_clock::now(), limit);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    driver.wait(0.02);
  }
  phone.screenshot("shared-video");
  tap("关闭");
  EXPECT_FALSE(driver.sees("a b.mp4"));
}

}  // namespace
