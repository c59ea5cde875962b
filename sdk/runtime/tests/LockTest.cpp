#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "sdk/runtime/CXPEvent.h"
#include "sdk/runtime/CXPLockRW.h"

using namespace std::chrono_literals;

namespace {

TEST(Event, LetsOneOrAllPass) {
  CXPEvent once, always(CXPEvent::Reset::manual);
  EXPECT_FALSE(once.Wait(1ms));
  once.Signal();
  EXPECT_TRUE(once.Wait(1ms));
  EXPECT_FALSE(once.Wait(1ms));
  always.Signal();
  EXPECT_TRUE(always.Wait(1ms));
  EXPECT_TRUE(always.Wait());

  // As many waiters pass as there were signals.
  std::atomic<int> passed = 0;
  std::vector<std::thread> waiters;
  for (int i = 0; i < 4; ++i) {
    waiters.emplace_back([&] {
      EXPECT_TRUE(once.Wait(10s));
      ++passed;
    });
  }
  for (int i = 1; i <= 4; ++i) {
    once.Signal();
    EXPECT_TRUE(base::wait([&] { return passed == i; }, 10s));
  }
  for (auto& waiter : waiters) waiter.join();
}

TEST(LockRW, IsFreeAfterTheLastHoldOfItsThread) {
  CXPLockRW lock;
  int value = 0;
  const auto add = [&] {
    for (int i = 0; i < 10'000; ++i) {
      const CXPAutolockReadWrite outer(lock);
      const int before = value;
      { const CXPAutolockReadWrite inner(lock); }
      value = before + 1;  // still alone
    }
  };
  std::thread other(add);
  add();
  other.join();
  EXPECT_EQ(value, 20'000);
}

}  // namespace
