#include <gtest/gtest.h>

#include <map>
#include <random>

#include "app/gallery/Scenes.h"
#include "base/testing/Seeds.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TabBarController.h"
#include "platform/ui/testing/Phone.h"

namespace gallery {
namespace {

using ui::ViewController;

/// No page may appear without being told that it will, or disappear when it was not there.
struct Order final : ui::PageWatcher {
  enum class State { away, coming, shown };
  std::map<const ViewController*, State> states;
  std::string mistakes;

  void willLoad(ViewController& page) override { states[&page] = State::away; }
  void willAppear(ViewController& page) override { states[&page] = State::coming; }
  void didAppear(ViewController& page) override {
    if (states[&page] != State::coming) mistakes += page.className() + " appeared unannounced ";
    states[&page] = State::shown;
  }
  void didDisappear(ViewController& page) override {
    if (states[&page] == State::away) mistakes += page.className() + " disappeared twice ";
    states[&page] = State::away;
  }
};

/// Somebody plays with the phone: taps, flicks, swipes back half-way, pinches and turns the wheel
/// without waiting for anything. Afterwards everything must stand as if he had been patient.
TEST(Gallery, SurvivesAnImpatientUser) {
  base::testing::forSeeds(6, [](uint64_t seed) {
    const auto order = std::make_shared<Order>();
    ui::testing::Phone phone(seed);
    phone.run([&] { ViewController::setWatcher(order); });
    phone.show([] { return makeScene("table"); });
    std::mt19937 random(seed);
    const auto pick = [&](int most) { return static_cast<int>(random() % most); };
    const auto point = [&] { return QPointF(pick(375), pick(667)); };
    for (int step = 0; step < 150; ++step) {
      const QPointF at = point();
      switch (pick(8)) {
        case 0:
          phone.driver.drag(at, at + QPointF(0, pick(600) - 300), 0.05 + pick(3) * 0.1);
          break;
        case 1:
          phone.driver.drag(at, at + QPointF(pick(400) - 200, 0), 0.05 + pick(3) * 0.1);
          break;
        case 2:
          phone.driver.drag({4, at.y()}, {40.0 + pick(300), at.y()}, 0.1 + pick(3) * 0.1);
          break;
        case 3:
          phone.driver.wheel(at, QPointF(0, pick(400) - 200));
          break;
        case 4:
          phone.driver.pinch({187, 300}, 80 + pick(200), 80 + pick(200), 0.1);
          break;
        case 5:
          phone.driver.tap(QPointF(pick(375), 640));
          break;
        default:
          phone.driver.tap(at);
      }
      if (pick(3) == 0) phone.driver.wait(pick(10) * 0.05);
    }
    phone.driver.settle();
    phone.run([&] {
      while (!ui::Alert::open().empty()) ui::Alert::open().back()->close(false);
      EXPECT_EQ(order->mistakes, "");
      auto& tabs = static_cast<ui::TabBarController&>(*phone.window().rootController());
      auto& stack = static_cast<ui::NavigationController&>(*tabs.selectedPage());
      EXPECT_TRUE(stack.topPage()->isVisible());
      EXPECT_FALSE(stack.topPage()->isAnimating());
      EXPECT_EQ(stack.topPage()->view()->frame(), tabs.view()->bounds());
      int visible = 0;
      for (const auto& page : stack.pages()) visible += page->isVisible();
      EXPECT_EQ(visible, 1);
    });
  });
}

}  // namespace
}  // namespace gallery
