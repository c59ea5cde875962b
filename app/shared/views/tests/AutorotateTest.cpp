#include <gtest/gtest.h>

#include "app/shared/views/Autorotate.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/testing/Phone.h"

namespace {

struct Player final : ui::ViewController, views::RotatingPage {
  bool shouldAutorotate() const override { return true; }
  unsigned supportedInterfaceOrientations() const override { return views::kOrientationsAll; }
};

TEST(Autorotate, AStackTurnsWithItsTopPageOrOnATablet) {
  ui::testing::Phone phone;
  ui::NavigationController* stack = nullptr;
  phone.show([&] {
    const auto made =
        std::make_shared<ui::NavigationController>(std::make_shared<ui::ViewController>());
    stack = made.get();
    return made;
  });
  phone.run([&] {
    EXPECT_EQ(views::supportedInterfaceOrientations(*stack), views::kOrientationPortrait);
    stack->push(std::make_shared<Player>(), false);
    EXPECT_TRUE(views::shouldAutorotate(*stack));
    stack->pop(false);
    auto facts = platform::DeviceFacts::current();
    facts.isPad = true;
    platform::DeviceFacts::set(facts);
    EXPECT_EQ(views::supportedInterfaceOrientations(*stack), views::kOrientationsAll);
  });
}

}  // namespace
