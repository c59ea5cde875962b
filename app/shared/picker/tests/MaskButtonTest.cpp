#include <gtest/gtest.h>

#include "app/shared/picker/ZVMaskButton.h"
#include "platform/ui/motion/KeyAnimations.h"
#include "platform/ui/testing/Phone.h"

namespace {

TEST(ZVMaskButton, ACountFliesToItsTargetAndFreesTheWindow) {
  ui::testing::Phone phone;
  ui::ViewController* home = nullptr;
  phone.show([&] {
    const auto page = std::make_shared<ui::ViewController>();
    home = page.get();
    return page;
  });
  ui::View* receiver = nullptr;
  phone.run([&] {
    ui::ViewController& page = *home;
    const auto label = std::make_shared<ui::Label>("3", QFont(), Qt::black);
    page.view()->add(label)->setFrame({0, 200, 200, 20});
    receiver = page.view()->add(std::make_shared<ui::View>(QRectF(300, 70, 40, 40))).get();
    animationFromeLabel(label, *receiver->add(std::make_shared<ui::View>(receiver->bounds())),
                        page);
  });
  const auto isCovered = [] {
    return dynamic_cast<ZVMaskButton*>(ui::Screen::main().viewAt({50, 400}));
  };
  phone.driver.wait(0.7);
  phone.run([&] { EXPECT_TRUE(isCovered()); });
  phone.driver.wait(0.3);
  phone.run([&] {
    EXPECT_FALSE(isCovered());
    EXPECT_TRUE(ui::isPlaying(*receiver, "ZVAnimation"));
  });
}

}  // namespace
