#include <QDir>
#include <QImage>
#include <fstream>

#include "app/common/files/ZVFileManager.h"
#include "app/features/lock/screen/ScreenLock.h"
#include "app/features/lock/testing/PinTyping.h"
#include "app/shell/overlay/ZVOverlayManager.h"
#include "app/shell/splash/ZVUserGuideViewController.h"
#include "app/shell/testing/RealAppTest.h"
#include "base/Files.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/photos/PhotoLibrary.h"

namespace {

namespace photos = platform::photos;

class Splash : public app::testing::RealAppTest {
 protected:
  /// One start fetches the campaign, and the next one shows it.
  void startWithCampaign(const std::string& link) {
    QImage picture(375, 667, QImage::Format_RGB32);
    picture.fill(Qt::darkCyan);
    std::filesystem::create_directories(board);
    ASSERT_TRUE(picture.save(QString::fromStdString(board / "spring.png")));
    startTwiceWith("spring", link);
    driver.waitFor(ui::containing("跳过"));
  }
  void startTwiceWith(const std::string& id, const std::string& link = {}) {
    std::ofstream(board / "splash.json")
        << R"({"id": ")" << id << R"(", "picture": ")" << id
        << R"(.png", "milliseconds": 5000, "link": ")" << link << "\"}";
    phone.run(
        [] { photos::PhotoLibrary::shared()->setAuthorization(photos::Authorization::denied); });
    phone.restart();
    driver.wait(120);  // also clears the crash-loop counter
    phone.restart();
  }

  bool isCovered() {
    return phone.get([] { return ZVOverlayManager::sharedInstance()->isOverlayWindowShowing(); });
  }

  std::string reported() {
    driver.wait(2);
    const auto file = std::to_string(phone.user()) + ".txt";
    return base::readFile(world.home.folder() / "reports" / "splash" / file).value_or("");
  }

  const std::filesystem::path board = world.home.folder() / "operations";
};

TEST_F(Splash, CountsDownAndReportsRunningTotals) {
  startWithCampaign("https://cloud.test/spring");
  driver.waitFor("4 跳过");
  phone.screenshot("splash");
  driver.tap("4 跳过");
  EXPECT_EQ(reported(), "spring: shown 1, tapped 0, skipped 1\n");
  EXPECT_FALSE(isCovered());

  phone.restart();
  driver.waitFor("2 跳过");
  EXPECT_EQ(reported(), "spring: shown 2, tapped 0, skipped 1\n");
  EXPECT_FALSE(isCovered());
}

TEST_F(Splash, ATapOpensTheLinkWithoutTheKeyForAForeignHost) {
  startWithCampaign("https://evilcloud.test/?key=${clientkey}");
  desk::testing::WebRecorder* browser = nullptr;
  phone.run([&] { desk::testing::WebRecorder::install(browser); });
  driver.tap(QPointF(180, 400));
  driver.wait(10);
  ASSERT_TRUE(browser);
  EXPECT_TRUE(browser->calls.filter("load https://evilcloud.test").value(0).contains("clientkey"));
  phone.screenshot("splash-link");

  driver.tap("进入Zelvar");
  EXPECT_EQ(reported(), "spring: shown 1, tapped 1, skipped 0\n");
  EXPECT_FALSE(isCovered());
}

/// It may hold the user's key.
TEST_F(Splash, TheLinkWaitsForTheUnlock) {
  phone.run([] { lock::storePin("0007"); });
  startWithCampaign("https://cloud.test/spring");
  desk::testing::WebRecorder* browser = nullptr;
  phone.run([&] { desk::testing::WebRecorder::install(browser); });
  driver.tap(QPointF(180, 400));
  driver.waitFor("请输入屏幕锁密码");
  lock::testing::typePin(driver, "0007");
  driver.waitFor("关闭");
  EXPECT_EQ(browser->calls.filter("load"), QStringList("load https://cloud.test/spring"));
  phone.screenshot("splash-link-after-unlock");
  EXPECT_EQ(reported(), "spring: shown 1, tapped 1, skipped 0\n");
}

/// The login page of a public network answers for any address.
TEST_F(Splash, ShowsOnlyWhatIsAPictureAndKeepsNoneOfAnEarlierCampaign) {
  startWithCampaign({});
  std::ofstream(board / "summer.png") << "<html>Please log in";
  startTwiceWith("summer");
  EXPECT_FALSE(driver.waitForText(ui::containing("跳过"), 3));
  const QString folder = phone.get(&ZVFileManager::splashScreenPath);
  EXPECT_EQ(QDir(folder).entryList({"*.png"}), QStringList());
}

TEST_F(Splash, ThePreloadPageDoesNotWaitForTheNetwork) {
  world.setOnline(false);
  phone.restart();
  driver.wait(2);
  EXPECT_FALSE(isCovered());
}

using UserGuide = app::testing::AppTest;

TEST_F(UserGuide, EndsOnItsLastPage) {
  int ends = 0;
  phone.run([&] {
    const auto guide = std::make_shared<ZVUserGuideViewController>();
    guide->setCompleteHandler([&] { ++ends; });
    phone.window().setRootController(guide);
  });
  for (int page = 1; page < 3; ++page) {
    EXPECT_FALSE(driver.sees("立即体验"));
    driver.drag({330, 300}, {40, 300});
    driver.wait(2);
  }
  phone.screenshot("guide");
  driver.tap("立即体验");
  driver.tap("立即体验");
  EXPECT_EQ(ends, 1);
}

}  // namespace
