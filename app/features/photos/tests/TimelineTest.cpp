#include <gmock/gmock.h>

#include "app/common/NotificationNames.h"
#include "app/features/photos/Routes.h"
#include "app/features/photos/timeline/JXRBackupedCollectionViewController.h"
#include "app/features/photos/timeline/PhotoDays.h"
#include "app/routes/Photos.h"
#include "app/routes/Routes.h"
#include "app/services/backup/testing/BackupPhone.h"
#include "app/services/tasks/TaskStartup.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/screens/ThemeConstant.h"
#include "app/shared/views/controls/ZVSlider.h"
#include "app/testing/AppTest.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TabBarController.h"
#include "samples/Photo.h"
#include "sdk/cloud/model/ZelvarFile.h"
#include "service/account/CloudCaller.h"

namespace {

using Timeline = JXRBackupedCollectionViewController;
using ::testing::ElementsAre;

constexpr samples::Place kLake{30.246, 120.144};
constexpr samples::Place kBund{31.240, 121.490};
constexpr const char* kLakeName = "中国 杭州";
constexpr const char* kBundName = "中国 上海";
const ui::Target kEdit = ui::picture("navbar_ic_check");

/// By the phone's clock, as the titles are.
int64_t msAt(const char* time, const QTimeZone& zone = QTimeZone::systemTimeZone()) {
  QDateTime date = QDateTime::fromString(time, Qt::ISODate);
  date.setTimeZone(zone);
  return date.toMSecsSinceEpoch();
}

/// The files of each section, as their names joined.
std::vector<std::string> namesIn(const ListSections& sections) {
  std::vector<std::string> names;
  for (const ListSection& section : sections) {
    QString joined;
    for (const ListItem& item : section) joined += item.as<ZelvarFile>()->name().section('.', 0, 0);
    if (!section.empty()) names.push_back(joined.toStdString());
  }
  return names;
}

class PhotosTab : public app::testing::AppTest {
 protected:
  PhotosTab()
      : AppTest({.services = tasks::services, .launched = [] {
                   tasks::startTransfers();
                   applyAppearance();
                   TZImageConfig::config();
                   photos::addRoutes();
                 }}) {}

  void addPhoto(const std::string& name, int64_t taken, samples::Place place = {}) {
    const std::string content = samples::Photo{.number = ++photos_, .size = {120, 90}}.jpeg();
    zelvar::FileExtInfo media;
    media.set_taken_time(taken);
    media.set_longitude(place.longitude);
    media.set_latitude(place.latitude);
    world.inCloud([&](auto& cloud) {
      world.home.content().add(content);
      cloud.addFile(cloud.root(), name + ".jpg", content, media);
    });
  }
  void addTrip() {
    addPhoto("a", msAt("2016-05-01T09:00:00"), kLake);
    addPhoto("b", msAt("2016-05-01T10:00:00"), kLake);
    addPhoto("c", msAt("2016-05-03T10:00:00"), kBund);
    addPhoto("d", msAt("2016-06-01T10:00:00"));
  }
  void open() {
    phone.run([&] {
      const auto page = Timeline::make();
      const auto bar = std::make_shared<ui::TabBarController>();
      bar->setPages({std::make_shared<ui::NavigationController>(page)});
      phone.window().setRootController(bar);
      tab = page.get();
    });
    rest();
  }
  void rest() { driver.wait(4); }
  void tap(const ui::Target& target) {
    driver.tap(target);
    rest();
  }
  /// Sections count from 1: the search field has the first.
  void tapPhoto(int section, int item) {
    driver.tap(phone.get([&] {
      const ui::CellPtr cell = tab->collectionView()->cellAt({section, item});
      return cell->convert(cell->bounds().center(), nullptr);
    }));
    rest();
  }
  void editPlaceOf(int section, int item) {
    tap(kEdit);
    tapPhoto(section, item);
    tap(ui::picture("navbar_ic_more_cd"));
    tap("修改地点");
  }
  PhotoGridViewController* topGrid() {
    return dynamic_cast<PhotoGridViewController*>(tab->navigationController()->topPage());
  }
  std::vector<std::string> shown() {
    return phone.get([&] { return namesIn(topGrid()->sectionArray()); });
  }

  Timeline* tab = nullptr;

 private:
  int photos_ = 0;
};

TEST_F(PhotosTab, GroupsByDayAndPlace) {
  struct Row {
    const char* name;
    const char* time;
    samples::Place place = {};
    const char* chosenPlace = "";
  };
  const Row rows[] = {
      {"a", "2016-05-01T00:00:00", kLake},
      {"b", "2016-04-30T23:59:59", kLake},
      {"c", "2016-05-01T09:00:00"},  // between two of the lake
      {"e", "2016-05-01T10:00:00", {kLake.latitude + 0.01, kLake.longitude}},
      {"d", "2016-05-01T10:00:00", kLake},
      {"f", "2016-05-01T20:00:00", kBund},
      {"g", "2016-05-01T08:00:00", kLake, "p9"},
      {"h", "2016-05-01T07:00:00", {}, "p9"},
  };
  for (const char* const name : {"Europe/Berlin", "America/Los_Angeles", "Asia/Shanghai"}) {
    SCOPED_TRACE(name);
    const QTimeZone zone(name);
    ZelvarFileList files;
    for (const Row& row : rows) {
      const ZelvarFilePtr& file = files.emplaceBack(std::make_shared<ZelvarFile>());
      file->setFid(row.name);
      file->setName(row.name);
      file->setTtime(msAt(row.time, zone));
      file->setGps(std::make_shared<ZelvarGPS>());
      file->gps()->setLongitude(row.place.longitude);
      file->gps()->setLatitude(row.place.latitude);
      file->gps()->setPoi_id(row.chosenPlace);
    }
    const ZelvarFilePtr& undated = files.emplaceBack(std::make_shared<ZelvarFile>());
    undated->setName("i");
    undated->setMtime(msAt("2016-05-01T09:30:00", zone));

    const auto content = phone.get([&] {
      auto device = platform::DeviceFacts::current();
      device.timeZone = zone;
      platform::DeviceFacts::set(device);
      return photos::groupByDayAndPlace(files);
    });
    EXPECT_THAT(namesIn(content.sections), ElementsAre("f", "eda", "ic", "gh", "b"));
    EXPECT_EQ(std::get<QString>(content.headers.back()), "2016年04月30日");
  }
}

TEST_F(PhotosTab, NamesPlacesAndKeepsThemForAStartWithoutNetwork) {
  addTrip();
  world.addFile("plan.txt", "no photo");
  world.refuse("243600");
  open();
  EXPECT_THAT(shown(), ElementsAre("d", "c", "ba"));
  phone.run([&] { tab->showNewest(); });
  driver.waitFor(kLakeName);
  rest();
  phone.screenshot("photos-tab");

  world.setOnline(false);
  phone.restart();
  open();
  for (const char* text : {"2016年05月01日", kLakeName, kBundName}) EXPECT_TRUE(driver.sees(text));
}

TEST_F(PhotosTab, FollowsUploadsButNotUnderASelection) {
  open();
  EXPECT_TRUE(driver.sees("还没有照片"));
  phone.screenshot("photos-empty");
  const auto upload = [&](const char* name, const char* time) {
    addPhoto(name, msAt(time));
    phone.run([] { base::shared<ZelvarSDK>()->cloudChanged(); });
    rest();
  };
  upload("a", "2016-05-01T09:00:00");
  EXPECT_THAT(shown(), ElementsAre("a"));
  tap(kEdit);
  upload("b", "2016-05-01T10:00:00");
  EXPECT_THAT(shown(), ElementsAre("a"));
  tap("取消");
  EXPECT_THAT(shown(), ElementsAre("ba"));
}

TEST_F(PhotosTab, ShowsAnUploadThatEndsWhileAResponseIsOnItsWay) {
  open();
  world.home.faults().add({.value = 3000, .times = 2, .command = "26113"});
  phone.run([] { base::shared<ZelvarSDK>()->cloudChanged(); });
  driver.wait(1.5);
  addPhoto("a", msAt("2016-05-01T09:00:00"));
  phone.run([] { base::shared<ZelvarSDK>()->cloudChanged(); });
  driver.wait(15);
  EXPECT_THAT(shown(), ElementsAre("a"));
}

TEST_F(PhotosTab, ShowsWhatAnotherPhoneHasAddedWithoutMovingWhatIsLookedAt) {
  for (int i = 0; i < 60; ++i) addPhoto(std::to_string(i), msAt("2016-05-01T09:00:00") + i);
  open();
  driver.drag({180, 600}, {180, 400}, 0.6);
  rest();
  const auto lookedAt = [&] {
    return phone.get([&] {
      const auto& list = *tab->collectionView();
      const auto path = list.pathAt(list.bounds().center() + QPointF(20, 0));
      return std::pair(tab->itemAt(path).as<ZelvarFile>()->name(), list.frameOf(path).top());
    });
  };
  const auto version = [&] { return phone.get([&] { return tab->sectionsVersion(); }); };
  const auto photo = lookedAt();
  const uint64_t before = version();
  driver.wait(130);
  EXPECT_EQ(version(), before) << "nothing has changed";
  for (int i = 60; i < 68; ++i) addPhoto(std::to_string(i), msAt("2016-05-01T09:00:00") + i);
  driver.wait(60);
  EXPECT_EQ(phone.get([&] { return tab->itemCount(); }), 68u);
  EXPECT_EQ(lookedAt().first, photo.first);
  EXPECT_GT(lookedAt().second, photo.second);
}

TEST_F(PhotosTab, ASectionKeepsItsPlaceWhenItsFirstPhotoIsDeleted) {
  addTrip();
  open();
  tap(kEdit);
  tapPhoto(3, 0);
  phone.screenshot("photos-selection");
  tap(ui::picture("bottombar_ic_dele"));
  driver.pressAlert(1);
  rest();
  EXPECT_THAT(shown(), ElementsAre("d", "c", "a"));
  EXPECT_TRUE(driver.sees(kLakeName));
}

TEST_F(PhotosTab, ZoomsAndSlidesAndOpensOnlyALargeThumbnail) {
  for (int i = 0; i < 240; ++i) {
    addPhoto(std::to_string(i), msAt("2016-05-01T09:00:00") + i / 12 * 864'000'000LL + i, kLake);
  }
  open();
  driver.drag({180, 500}, {180, 400}, 0.5);
  const QPointF handle = phone.get([&] {
    const auto& bubble = tab->indicatorSlider()->contentView();
    return bubble->convert(bubble->bounds().center(), nullptr);
  });
  driver.drag(handle, {handle.x(), 660}, 0.5, true);
  driver.wait(1);
  phone.screenshot("photos-slider");
  EXPECT_EQ(phone.get([&] { return tab->indicatorSlider()->monthLabel1()->text(); }), "5");
  driver.drop();
  EXPECT_TRUE(driver.sees("2016年05月01日"));

  const auto columns = [&] {
    return phone.get([&] { return tab->currentLayout()->columnCount(); });
  };
  driver.pinch({180, 300}, 200, 80);
  rest();
  phone.screenshot("photos-zoomed");
  EXPECT_EQ(columns(), 7);
  tapPhoto(20, 0);
  EXPECT_EQ(columns(), 4);
  EXPECT_EQ(phone.get([&] { return topGrid(); }), tab);
  tapPhoto(20, 0);
  EXPECT_EQ(phone.get([&] { return topGrid(); }), nullptr);
}

TEST_F(PhotosTab, ChangesAPlaceOnlyWhenTheServiceAgrees) {
  addTrip();
  open();
  editPlaceOf(3, 0);
  phone.screenshot("place-editor");
  EXPECT_TRUE(driver.sees("中国杭州"));
  EXPECT_FALSE(driver.sees("中国上海")) << "nobody took it there";
  tap("搜索地点");
  driver.type("月球");
  driver.waitFor("没有找到相关地点");
  world.refuse("243602");
  driver.erase(2);
  driver.type("火星");
  driver.waitFor("加载失败");
  driver.erase(2);
  driver.type("巴黎");
  rest();
  EXPECT_FALSE(driver.sees("中国杭州"));

  world.refuse("26500");
  tap("法国巴黎");
  EXPECT_TRUE(phone.get([&] { return tab->sectionObjectsForPoi("巴黎").empty(); }));
  tap("法国巴黎");
  EXPECT_THAT(shown(), ElementsAre("d", "c", "b", "a"));
  for (const char* text : {"法国 巴黎", kLakeName}) EXPECT_TRUE(driver.sees(text));

  editPlaceOf(1, 0);  // it has no position
  EXPECT_TRUE(driver.sees("输入名称，搜索拍摄地点"));
  world.home.faults().add({.value = 3000});
  driver.type("巴黎");
  driver.waitFor("加载中...", 1);
  driver.waitFor("法国巴黎");
}

TEST_F(PhotosTab, TheListOfAPlaceFollowsTheTimeline) {
  addTrip();
  open();
  EXPECT_TRUE(phone.get([&] { return tab->sectionObjectsForPoi("").empty(); }));
  phone.run([&] { routes::open(*tab, route::Photos{route::Photos::Source::place, "杭州"}); });
  rest();
  EXPECT_THAT(shown(), ElementsAre("ba"));
  phone.screenshot("photos-of-place");

  tap(kEdit);
  driver.tap(QPointF(40, 150));
  tap(ui::picture("navbar_ic_more_cd"));
  tap("修改地点");
  tap("搜索地点");
  driver.type("上海");
  rest();
  tap("中国上海");
  EXPECT_THAT(shown(), ElementsAre("a"));
}

TEST_F(PhotosTab, TheListOfATagLoadsItsPagesAlsoAfterAFailure) {
  addTrip();
  for (int i = 0; i < 50; ++i) addPhoto("cat" + std::to_string(i), msAt("2016-07-01T09:00:00") + i);
  open();
  phone.run([&] { routes::open(*tab, route::Photos{route::Photos::Source::tag, "cat"}); });
  rest();
  const auto count = [&] { return phone.get([&] { return topGrid()->itemCount(); }); };
  const auto flick = [&] {
    driver.drag({180, 600}, {180, 100});
    rest();
  };
  world.refuse("243430");
  flick();
  EXPECT_EQ(count(), 40);
  flick();
  EXPECT_EQ(count(), 50);
}

void showAsTab(app::testing::Phone& phone) {
  phone.run([&] {
    const auto bar = std::make_shared<ui::TabBarController>();
    bar->setPages({std::make_shared<ui::NavigationController>(Timeline::make())});
    phone.window().setRootController(bar);
  });
}

TEST(PhotosTabOfAPhone, AdvisesToSwitchTheBackupOnOnlyWhileItIsOff) {
  app::testing::World world;
  app::testing::BackupPhone roll(world, {.launched = applyAppearance});
  const ui::Driver& driver = roll.phone.driver();
  const ui::Target advice = ui::containing("开启相册备份");
  showAsTab(roll.phone);
  driver.waitFor(advice);
  roll.switchBackupOn(1);
  driver.wait(1);
  EXPECT_TRUE(driver.sees("还没有照片"));
  EXPECT_FALSE(driver.sees(advice));
}

TEST(PhotosTabOfAPhone, AsksOnceForEachRefreshWhileTheCloudHasNoPhotos) {
  app::testing::World world;
  app::testing::BackupPhone roll(world, {.launched = applyAppearance});
  roll.addPhotos(1);
  roll.settle();
  showAsTab(roll.phone);
  roll.phone.driver().waitFor(ui::containing("未备份"));
  const auto requests = [&] { return world.home.faults().count(""); };
  const size_t before = requests();
  roll.filter().doRefreshCloudAlbum();
  roll.phone.driver().wait(30);
  EXPECT_LT(requests(), before + 20);
}

TEST(PhotosTabOfAPhone, OffersToBackUpWhatTheAutomaticBackupLeavesOut) {
  app::testing::World world;
  app::testing::BackupPhone roll(world, {.launched = applyAppearance});
  const ui::Driver& driver = roll.phone.driver();
  roll.addPhotos(3);
  // Saved from the cloud before the app was reset: another date and name than there.
  roll.putInCloud(roll.add(), false);
  roll.filter().doRefreshCloudAlbum();
  roll.settle();
  const auto show = [&] { showAsTab(roll.phone); };
  show();
  const ui::Target reminder = ui::containing("未备份");
  driver.waitFor(reminder);
  EXPECT_TRUE(driver.sees("手机里有3项未备份，去备份"));
  roll.phone.screenshot("photos-not-backed-up");

  driver.tap(reminder);
  driver.waitFor("全选");
  EXPECT_TRUE(driver.sees("选择未上传照片"));
  driver.tap("全选");
  world.setOnline(false);
  driver.tap("备份");
  driver.wait(10);
  EXPECT_FALSE(driver.sees(reminder)) << "they are in the queue already";
  roll.phone.run([] { ZVUploadManager::sharedInstance()->pauseAll(); });
  world.setOnline(true);
  roll.phone.restart();
  show();
  roll.settle();
  EXPECT_FALSE(driver.sees(reminder)) << "they are still there";
  roll.phone.run([] { ZVUploadManager::sharedInstance()->restartAll(); });
  roll.settle();
  EXPECT_EQ(roll.cloudFiles().size(), 4u);
  EXPECT_FALSE(driver.sees(reminder));

  const std::string photo = roll.add();
  roll.settle();
  EXPECT_TRUE(driver.sees(reminder));
  roll.putInCloud(photo);
  driver.wait(90);
  EXPECT_FALSE(driver.sees(reminder)) << "another phone has backed it up";

  roll.add();
  roll.settle();
  EXPECT_TRUE(driver.sees(reminder));
  using platform::photos::Authorization;
  for (const auto access : {Authorization::denied, Authorization::authorized}) {
    roll.phone.run([&] { platform::photos::PhotoLibrary::shared()->setAuthorization(access); });
    roll.settle();
    EXPECT_EQ(driver.sees(reminder), access == Authorization::authorized);
  }
  roll.switchBackupOn(1);
  driver.wait(1);
  EXPECT_FALSE(driver.sees(reminder)) << "the backup takes care of it";
}

}  // namespace
