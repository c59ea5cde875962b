#include "app/shared/views/CircleProgressView.h"
#include "app/shared/views/WaitingView.h"
#include "app/shared/views/ZVCleaningProgressView.h"
#include "app/shared/views/ZVDecompressOnlineToolBar.h"
#include "app/shared/views/ZVUploadToolBar.h"
#include "app/shared/views/guide/GuideViewController.h"
#include "app/shared/views/guide/ZVUserGuide.h"
#include "app/testing/AppTest.h"

namespace {

class SmallViews : public app::testing::AppTest {
 protected:
  SmallViews() : AppTest({.signsIn = false, .services = {}, .launched = {}}) {}

  template <class View>
  View& add(const QRectF& frame) {
    return *phone.get([&] { return page.view()->add(std::make_shared<View>(frame)).get(); });
  }

  ui::ViewController& page = phone.show<ui::ViewController>();
};

TEST_F(SmallViews, TheGaugeRunsToItsEndInFourSecondsAndTurnsGreen) {
  auto& gauge = add<ZVCleaningProgressView>({62, 120, 250, 250});
  int finished = 0;
  phone.run([&] {
    gauge.setFinishedBlock([&] { ++finished; });
    gauge.setProgress(150, true);
  });
  driver.wait(2);
  EXPECT_NEAR(gauge.animationProgress(), 50, 1);
  EXPECT_TRUE(driver.sees(ui::picture("ico_cleanup_delete")));
  phone.run([&] { gauge.setProgress(20, true); });
  driver.wait(0.05);
  EXPECT_EQ(gauge.animationProgress(), 20);
  phone.run([&] { gauge.setProgress(100, true); });
  driver.wait(3.9);
  EXPECT_EQ(finished, 0);
  driver.wait(2);
  EXPECT_EQ(finished, 1);
  EXPECT_EQ(gauge.discColor(), QColor(109, 198, 102));
  EXPECT_TRUE(driver.sees(ui::picture("ico_cleanup_dismiss")));
  phone.screenshot("small-gauge-done");
}

TEST_F(SmallViews, TheRingLimitsItsArcButNotItsBadge) {
  auto& ring = add<CircleProgressView>({100, 100, 40, 40});
  const std::tuple<double, double, QString> cases[] = {
      {0, 0.01, "0%"}, {1.5, 1, "150%"}, {std::nan(""), 0.01, "0%"}, {0.42, 0.42, "42%"}};
  phone.run([&] {
    for (const auto& [given, arc, badge] : cases) {
      ring.setProgress(given);
      EXPECT_EQ(ring.progress(), arc);
      EXPECT_EQ(ring.percentLabel()->text(), badge);
    }
  });
}

TEST_F(SmallViews, TheBarsShowOneFaceAndSurviveAChangeOfMind) {
  auto& archive = add<ZVDecompressOnlineToolBar>({0, 560, 375, 44});
  auto& upload = add<ZVUploadToolBar>({0, 623, 375, 44});
  const auto seenAfter = [&](const base::Block& change) {
    phone.run(change);
    driver.settle();
    return driver.texts();
  };
  EXPECT_EQ(seenAfter([&] {
              archive.leftButton()->setTitle("Zelvar");
              upload.leftButton()->setTitle("上传目录: 相册");
            }),
            QStringList({"Zelvar", "全部解压", "上传目录: 相册", "上传"}));
  phone.screenshot("small-bars");
  EXPECT_EQ(seenAfter([&] {
              archive.showProgressView();
              archive.setDecompressProgress(0.999);
              upload.setShow(true);
              upload.setShow(false);
              showWaitingView(page);
              showWaitingView(page);
            }),
            QStringList({"正在加载..."}));
  EXPECT_EQ(archive.progressLabel()->text(), "正在解压 99%");
  phone.screenshot("small-waiting");
  EXPECT_EQ(seenAfter([&] { hideWaitingView(page); }), QStringList({"正在解压..."}));
  EXPECT_EQ(seenAfter([&] {
              archive.showResultView();
              for (const bool show : {true, false, true}) upload.setShow(show);
            }),
            QStringList({"查看已解压文件", "上传目录: 相册", "上传"}));
}

TEST_F(SmallViews, ACoachMarkShowsOnceAlsoAcrossRestarts) {
  const auto shows = [&](const base::Block& guide, const char* picture) {
    phone.run(guide);
    driver.settle();
    const bool seen = driver.sees(ui::picture("bubble"));
    if (seen) phone.screenshot(picture);
    driver.tap(QPointF(180, 300));
    driver.settle();
    EXPECT_FALSE(driver.sees(ui::picture("bubble")));
    return seen;
  };
  const auto tab = [] { ZVUserGuide::showTabbarGuideAtView(nullptr, 140); };
  EXPECT_TRUE(shows(tab, "small-guide-tab"));
  EXPECT_TRUE(shows([] { ZVUserGuide::showNavItemGuideAtView(nullptr); }, "small-guide-item"));
  phone.restart();
  phone.show<ui::ViewController>();
  EXPECT_FALSE(shows(tab, "small-guide-tab"));
  phone.run(ZVUserGuide::resetPresentedHelpers);
  EXPECT_TRUE(shows(tab, "small-guide-tab"));
}

TEST_F(SmallViews, AGuideScreenTellsItsHostOfATap) {
  struct Host final : GuideViewControllerDelegate {
    void guideViewControllerDidCancel(GuideViewController& guide) override { guide.dismiss(false); }
  };
  const auto host = std::make_shared<Host>();
  phone.run([&] {
    const auto guide = std::make_shared<GuideTypeViewController>();
    guide->buttonCenter = {40, 42};
    guide->delegate = host;
    page.present(guide, false);
  });
  driver.settle();
  phone.screenshot("small-guide-screen");
  driver.tap("在这里查看最近文件");
  driver.settle();
  EXPECT_FALSE(driver.sees("在这里查看最近文件"));
}

}  // namespace
