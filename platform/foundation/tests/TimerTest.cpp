#include "platform/foundation/queues/Timer.h"

#include <gtest/gtest.h>

#include "base/Simulation.h"
#include "base/Wait.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/foundation/queues/Queue.h"

namespace platform {
namespace {

using namespace std::chrono_literals;

/// Timers under a clock that jumps: all times are exact.
class TimerTest : public ::testing::Test {
 protected:
  void onMain(base::Block block) { machine_.call(phone_, std::move(block)); }
  int64_t now() const { return machine_.clock().monotonicMs(); }

  base::Simulation machine_{1};
  base::Simulation::Program phone_ = machine_.start("phone");
  std::vector<int64_t> fired_;
};

TEST_F(TimerTest, KeepsItsBeatAndMakesUpForMissedFiringsOnce) {
  Timer timer;
  onMain([&] {
    timer.repeat(0.1, [&] {
      fired_.push_back(now());
      if (fired_.size() == 2) base::pause(250ms);
    });
  });
  machine_.runFor(650ms);
  EXPECT_EQ(fired_, (std::vector<int64_t>{100, 200, 450, 500, 600}));
  EXPECT_TRUE(timer.isActive());
  onMain([&] { timer.cancel(); });
}

TEST_F(TimerTest, FiresOnceAndMayEndItselfFromInside) {
  auto single = std::make_unique<Timer>();
  Timer atOnce;
  onMain([&] {
    single->once(0.05, [&] {
      EXPECT_FALSE(single->isActive());
      fired_.push_back(now());
      single.reset();
    });
    atOnce.repeat(
        1,
        [&] {
          fired_.push_back(now());
          atOnce.cancel();
        },
        Timer::First::atOnce);
    EXPECT_TRUE(fired_.empty()) << "never inline";
  });
  machine_.run();
  EXPECT_EQ(fired_, (std::vector<int64_t>{0, 50}));
  EXPECT_EQ(single, nullptr);
  EXPECT_FALSE(atOnce.isActive());
}

TEST_F(TimerTest, DelayedCallsEndWithTheirOwnerOrByStep) {
  std::string ran;
  auto calls = std::make_unique<DelayedCalls>();
  onMain([&] {
    calls->later("a", 0.02, [&] { ran += 'a'; });
    calls->later("b", 0.01, [&] { ran += 'b'; });
    calls->later("b", 0.03, [&] { ran += 'b'; });
    calls->later("c", 0, [&] {
      ran += 'c';
      calls->cancel("a");
    });
    calls->later("last", 0.04, [&] {
      ran += 'l';
      calls.reset();
    });
    calls->later("late", 0.05, [&] { ran += 'x'; });
    EXPECT_EQ(ran, "");
    EXPECT_TRUE(calls->isPlanned("a"));
  });
  machine_.run();
  EXPECT_EQ(ran, "cbbl");
}

}  // namespace
}  // namespace platform
