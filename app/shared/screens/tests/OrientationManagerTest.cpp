#include <gtest/gtest.h>

#include "app/shared/screens/ZVOrientationManager.h"
#include "base/Simulation.h"
#include "platform/events/Application.h"

namespace {

using namespace std::chrono_literals;
using platform::DeviceFacts;

TEST(ZVOrientationManager, OnlyAPadHasAnOrientation) {
  base::Simulation machine(1);
  const auto phone = machine.start("phone");
  int told = 0;
  std::unique_ptr<platform::Observer> observer;
  machine.call(phone, [&] {
    EXPECT_EQ(ZVOrientationManager::sharedInstance(), nullptr);
    DeviceFacts pad;
    pad.isPad = true;
    DeviceFacts::set(pad);
    EXPECT_EQ(ZVOrientationManager::sharedInstance()->currentOrientation(), 1);
    observer = std::make_unique<platform::Observer>();
    observer->observe(kZVOrientationChangedNotification, [&](const auto&) { ++told; });
    for (const int orientation : {5, 3, 6, 3}) {
      pad.orientation = orientation;
      platform::Application::shared()->changeDevice(pad);
    }
    EXPECT_EQ(told, 0);
  });
  machine.runFor(1s);
  machine.call(phone, [&] { observer.reset(); });
  EXPECT_EQ(told, 1);
}

}  // namespace
