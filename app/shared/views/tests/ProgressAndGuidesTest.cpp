#include "app/shared/views/guide/GuideViewController.h"
#include "app/shared/views/guide/ZVUserGuide.h"
#include "app/shared/views/messages/CircleProgressView.h"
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
