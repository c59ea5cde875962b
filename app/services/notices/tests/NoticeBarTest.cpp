#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/services/notices/ZVActivityManager.h"
#include "app/services/notices/ZVYellowBarViewHeader.h"
#include "app/testing/AppTest.h"
#include "sdk/cloud/model/ZelvarActivity.h"
#include "sdk/cloud/protocol/activity.pb.h"
#include "service/account/CloudCaller.h"
#include "service/web/Web.h"

namespace {

constexpr char kWelcome[] = "欢迎使用Zelvar";

ZVServiceManager::Services noticeServices() {
  return {ZVActivityManager::sharedManager(), ZVYellowBarManager::share()};
}

/// Shows the first notice, as the list screens do.
class PageWithBar : public ui::ViewController, public ZVYellowBarHost {
 public:
  void viewDidLoad() override {
    const auto bar = view()->add(std::make_shared<ZVYellowBarViewHeader>(QRectF(0, 64, 375, 44)));
    bar->setCallBackViewController(this);
    observer_.observe(kZVYellowBarDataDidChange, [bar](const platform::Notification& note) {
      bar->setYellowBarObj(note.value(kZVYellowBarFirstObjectKey).value<ZVYellowBarObjPtr>());
    });
  }
  void showActivityPage(const QString& title, const platform::Url& url) override {
    opened = title + ' ' + url.text();
  }

  QString opened;

 private:
  platform::Observer observer_{this};
};

class Notices : public app::testing::AppTest {
 protected:
  Notices() : AppTest({.services = noticeServices}) { driver.wait(2); }

  bool hasRedDot() {
    return phone.get(
        [] { return CloudUserDefaultsUtils::boolForUserKey(kUserDefaultsActivityRedDotKey); });
  }
  ZelvarYellowBarActivityPtr activity() {
    return phone.get([] { return ZVActivityManager::sharedManager()->yellowBarActivity(); });
  }
};

TEST_F(Notices, APlainNoticeGoesFirstAndATapEndsTheBannerForGood) {
  const PageWithBar& page = phone.show<PageWithBar>();
  const auto banner = activity();
  ASSERT_TRUE(banner && phone.get([&] { return banner->isNew(); }));
  banner->setUrlStr("https://cloud.test/event");
  phone.run([&] {
    const auto& manager = ZVYellowBarManager::share();
    for (int screen = 0; screen < 2; ++screen) {
      manager->addYellowBarObj({ZVYellowBarType::activity, banner->message(), banner});
    }
    manager->addYellowBarObj({.showText = "空间不足"});
  });
  driver.waitFor("空间不足");
  phone.screenshot("notice-bar");
  driver.tap(ui::picture("ico_login_delete"));
  driver.waitFor(kWelcome);
  driver.tap(kWelcome);
  driver.wait(1);
  EXPECT_EQ(page.opened, "Zelvar https://cloud.test/event");
  EXPECT_FALSE(driver.sees(kWelcome));

  world.setOnline(false);
  phone.restart();
  ASSERT_TRUE(activity());
  EXPECT_FALSE(activity()->storedIsNew());
}

TEST_F(Notices, ABannerThatWasClosedDoesNotComeBack) {
  const PageWithBar& page = phone.show<PageWithBar>();
  phone.run([banner = activity()] {
    ZVYellowBarManager::share()->addYellowBarObj(
        {ZVYellowBarType::activity, banner->message(), banner});
  });
  driver.waitFor(kWelcome);
  phone.screenshot("notice-banner");
  driver.tap(ui::picture("ico_login_delete"));
  driver.wait(1);
  EXPECT_FALSE(driver.sees(kWelcome));
  EXPECT_EQ(page.opened, QString());
  EXPECT_FALSE(phone.get([banner = activity()] { return banner->isNew(); }));
}

/// Fetched twice before that.
TEST_F(Notices, AnActivityIsNewsUntilItsPictureHasCome) {
  const auto folder = world.home.folder() / "operations";
  zelvar::ZelvarActGetActivityMsgRsp news;
  auto& bar = *news.add_yellow_bars();
  bar.set_act_id(2);
  bar.set_end_time(INT64_MAX);
  bar.set_image_url(world.home.deployment().text("operations.origin") + "/operations/spring.png");
  world.home.faults().add({.kind = service::AccessFault::Kind::replaced,
                           .times = 3,
                           .command = "17001",
                           .body = zelvar::packResponse(17001, news)});
  std::optional<platform::Observer> observer;  // of the phone's program
  std::vector<bool> announced;
  phone.run([&] {
    observer.emplace().observe(kYellowBarActivityDidRefreshNotification, [&](const auto&) {
      announced.push_back(ZVActivityManager::sharedManager()->yellowBarActivity()->isNew());
    });
  });
  const auto refresh = [&] {
    phone.run([] { ZVActivityManager::sharedManager()->refreshActivitys(); });
    driver.wait(5);
  };
  refresh();
  EXPECT_TRUE(announced.empty());

  std::filesystem::create_directories(folder);
  QImage picture(375, 44, QImage::Format_RGB32);
  ASSERT_TRUE(picture.save(QString::fromStdString(folder / "spring.png")));
  refresh();
  refresh();
  EXPECT_EQ(announced, (std::vector{true, false}));
  EXPECT_TRUE(phone.get([] { return ZVActivityManager::sharedManager()->yellowBarPicture(); }));
  phone.run([&] { observer.reset(); });
}

TEST_F(Notices, ARedDotThatWasSeenStaysAway) {
  EXPECT_TRUE(hasRedDot());
  phone.run([] { ZVActivityManager::sharedManager()->actRedDothadRead(); });
  driver.wait(2);
  phone.restart();
  driver.wait(5);
  EXPECT_FALSE(hasRedDot());
}

TEST_F(Notices, AResponseAfterTheSessionHasEndedIsDropped) {
  phone.run([] {
    ZVActivityManager::sharedManager()->refreshActivitys();
    ZVActivityManager::sharedManager()->willLogout();
  });
  driver.wait(5);
  EXPECT_FALSE(activity());
}

}  // namespace
