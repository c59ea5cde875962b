#include "app/features/photos/cleaner/ZVCleaningProgressView.h"
#include "app/testing/AppTest.h"

namespace {

class CleaningProgressView : public app::testing::AppTest {
 protected:
  CleaningProgressView() : AppTest({.signsIn = false, .services = {}, .launched = {}}) {}
};

TEST_F(CleaningProgressView, TheGaugeRunsToItsEndInFourSecondsAndTurnsGreen) {
  auto& page = phone.show<ui::ViewController>();
  auto& gauge = *phone.get([&] {
    return page.view()
        ->add(std::make_shared<ZVCleaningProgressView>(QRectF(62, 120, 250, 250)))
        .get();
  });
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

}  // namespace
