#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "base/Files.h"
#include "base/Simulation.h"
#include "base/Wait.h"
#include "base/testing/ResourceLimit.h"
#include "sdk/runtime/CXPTaskIO.h"
#include "sdk/runtime/CXPTimer.h"

using namespace std::chrono_literals;

namespace {

using Mode = CXPTaskBase::Mode;

/// Each kind of task has to behave the same.
class Task : public testing::TestWithParam<bool> {
 protected:
  static CScopePtr<CXPTaskBase> make() {
    if (GetParam()) return std::make_shared<CXPTaskIO>("io");
    return std::make_shared<CXPTaskBase>("plain");
  }
};
INSTANTIATE_TEST_SUITE_P(Kinds, Task, testing::Bool(),
                         [](const auto& info) { return info.param ? "io" : "plain"; });

TEST_P(Task, RunsTheCallsOfManyThreadsEachInPushOrder) {
  constexpr int kThreads = 8, kCalls = 2000;
  const auto task = make();
  std::vector<int> last(kThreads, -1);
  int ran = 0;
  const auto push = [&](int thread, int from, int to) {
    for (int i = from; i < to; ++i) {
      EXPECT_NE(0u, CXPTaskBase::PushTask(task, CScopeCall([&, thread, i] {
                                            EXPECT_TRUE(task->IsCurrent());
                                            EXPECT_EQ(last[thread] + 1, i);
                                            last[thread] = i;
                                            ++ran;
                                          })));
    }
  };
  push(0, 0, 10);  // calls from before the start wait for it
  ASSERT_TRUE(task->Start());
  EXPECT_FALSE(task->Start());
  std::vector<std::thread> threads;
  for (int thread = 0; thread < kThreads; ++thread) {
    threads.emplace_back([&, thread] { push(thread, thread == 0 ? 10 : 0, kCalls); });
  }
  for (auto& thread : threads) thread.join();
  EXPECT_TRUE(CXPTaskBase::RunAndWait(task, task, [&] {
    EXPECT_EQ(CXPTaskBase::GetCurrentTask(), task);
    EXPECT_EQ(ran, kThreads * kCalls);
  }));
  EXPECT_EQ(CXPTaskBase::GetCurrentTask(), nullptr);
}

TEST_P(Task, StartsAgainAndRunsWhatWasPending) {
  const auto task = make();
  std::atomic<int> ran = 0;
  EXPECT_FALSE(task->Stop()) << "it does not run yet";
  task->Start();
  EXPECT_TRUE(task->Stop());
  EXPECT_FALSE(task->IsStarted());
  CXPTaskBase::PushTask(task, CScopeCall([&] { ++ran; }));
  EXPECT_EQ(ran, 0);
  task->Start();
  EXPECT_TRUE(base::wait([&] { return ran == 1; }, 10s));

  // From inside: the rest waits for the next start, whoever calls for it.
  base::Signal stopped;
  CXPTaskBase::PushTask(task, CScopeCall([&] {
                          CXPTaskBase::PushTask(task, CScopeCall([&] { ++ran; }));
                          EXPECT_TRUE(task->Stop());
                          stopped.raise();
                        }));
  ASSERT_TRUE(stopped.wait(10s));
  EXPECT_FALSE(task->IsStarted());
  EXPECT_EQ(ran, 1);
  task->Start();
  EXPECT_TRUE(base::wait([&] { return ran == 2; }, 10s));
}

TEST_P(Task, RunsOneCallAtATimeHoweverItIsStartedAndStopped) {
  const auto task = make();
  std::atomic<int> inside = 0, ran = 0;
  int last = -1;
  constexpr int kCalls = 3000;
  std::vector<std::thread> threads;
  for (int i = 0; i < 3; ++i) {
    threads.emplace_back([&] {
      while (ran < kCalls) {
        task->Start();
        std::this_thread::yield();
        task->Stop();
      }
    });
  }
  for (int i = 0; i < kCalls; ++i) {
    CXPTaskBase::PushTask(task, CScopeCall([&, i] {
                            EXPECT_EQ(++inside, 1);
                            EXPECT_TRUE(task->IsCurrent());
                            EXPECT_EQ(++last, i);
                            if (i % 100 == 0) task->Stop();
                            --inside;
                            ++ran;
                          }));
  }
  for (auto& thread : threads) thread.join();
  EXPECT_EQ(ran, kCalls);
}

TEST_P(Task, MayBeDroppedByItsOwnCall) {
  base::Signal dropped;
  auto task = make();
  task->Start();
  auto* const only = &task;
  CXPTaskBase::PushTask(task, CScopeCall([only, dropped] {
                          only->reset();
                          dropped.raise();
                        }));
  EXPECT_TRUE(dropped.wait(10s));
}

TEST_P(Task, RunsWhenNoDescriptorIsFree) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "this sanitizer needs descriptors itself to look at an object";
#endif
  const base::testing::ResourceLimit few(RLIMIT_NOFILE, 64);
  std::vector<base::File> taken;
  while (auto file = base::File::open("/dev/null", base::FileMode::read)) {
    taken.push_back(std::move(*file));
  }
  const auto task = make();
  task->Start();
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(CXPTaskBase::RunAndWait(task, task, [] {}));
  task->Stop();
}

TEST_P(Task, ReleasesAWaiterWhoseTargetHasGone) {
  const auto task = make();
  task->Start();
  auto target = std::make_shared<int>(1);
  const CScopeHolder holder = target;
  base::Signal go;
  CXPTaskBase::PushTask(task, CScopeCall([go] { go.wait(10s); }));
  CXPTaskBase::PushTask(task, CScopeCall([&] { target.reset(); }));
  CXPTaskBase::PushDelayTask(task, CScopeCall([] {}), 1h);
  go.raise();
  EXPECT_FALSE(
      CXPTaskBase::RunAndWait(task, holder, [] { ADD_FAILURE() << "the target is gone"; }));
}

/// The rest runs under a simulation, where hours pass at once and every due time is exact.
class SimulatedTask : public testing::Test {
 protected:
  int64_t now() const { return machine.clock().monotonicMs(); }

  base::Simulation machine{7};
  base::Simulation::Program phone = machine.start("phone");
  CScopePtr<CXPTaskBase> task;
  std::vector<std::pair<int64_t, int>> log;

  void start(std::function<void()> body) {
    machine.call(phone, [&] {
      task = std::make_shared<CXPTaskBase>("task");
      task->Start();
      body();
    });
  }
  CScopeCall note(int what) {
    return CScopeCall([this, what] { log.emplace_back(now(), what); });
  }
  using Log = std::vector<std::pair<int64_t, int>>;
};

TEST_F(SimulatedTask, DelayedCallsFireInTurnAndAreCancelled) {
  uint32_t repeating = 0;
  start([&] {
    CXPTaskBase::PushDelayTask(task, note(3), 100ms);
    CXPTaskBase::PushDelayTask(task, note(4), 100ms);
    CXPTaskBase::PushDelayTask(task, note(2), 50ms);
    CXPTaskBase::PushDelayTask(task, note(9), 1200h);  // longer than 32 bits of milliseconds
    const uint32_t never = CXPTaskBase::PushDelayTask(task, note(-1), 60ms);
    EXPECT_TRUE(CXPTaskBase::CancelTask(task, never));
    EXPECT_TRUE(CXPTaskBase::CancelTask(task, 12345)) << "unknown";
    EXPECT_FALSE(CXPTaskBase::CancelTask(task, 0));
    repeating = CXPTaskBase::PushDelayTask(task, note(1), 40ms, Mode::repeat);
  });
  machine.runFor(130ms);
  machine.call(phone, [&] { CXPTaskBase::CancelTask(task, repeating); });
  machine.run();
  EXPECT_EQ(log, (Log{{40, 1}, {50, 2}, {80, 1}, {100, 3}, {100, 4}, {120, 1}, {4320000000, 9}}));
}

TEST_F(SimulatedTask, ARepeatingCallEndsWithItsTargetOrByItself) {
  auto target = std::make_shared<int>(0);
  uint32_t id = 0;
  int own = 0;
  start([&] {
    CXPTaskBase::PushDelayTask(task, CScopeCall(target, [&] { ++*target; }), 10ms, Mode::repeat);
    id = CXPTaskBase::PushDelayTask(task, CScopeCall([&] {
                                      if (++own == 3) CXPTaskBase::CancelTask(task, id);
                                    }),
                                    10ms, Mode::repeat);
  });
  machine.runFor(35ms);
  EXPECT_EQ(*target, 3);
  target.reset();
  machine.run();  // ends only when nothing repeats any more
  EXPECT_EQ(own, 3);
}

TEST_F(SimulatedTask, DueCallsAreNotStarvedByImmediateOnes) {
  int immediate = 0, seenAt = -1;
  std::function<void()> again = [&] {
    if (++immediate < 1000) CXPTaskBase::PushTask(task, CScopeCall(again));
  };
  start([&] {
    CXPTaskBase::PushTask(task, CScopeCall(again));
    CXPTaskBase::PushDelayTask(task, CScopeCall([&] { seenAt = immediate; }), 0ms);
  });
  machine.run();
  EXPECT_EQ(immediate, 1000);
  EXPECT_LT(seenAt, 10);
}

class Alarm final : public CXPTimer_MultiThread {
 public:
  explicit Alarm(std::function<void(uint32_t)> heard) : heard_(std::move(heard)) {}
  ~Alarm() override { KillTimer(kAll); }
  void OnTimer(uint32_t id) override { heard_(id); }

 private:
  std::function<void(uint32_t)> heard_;
};

TEST_F(SimulatedTask, TimersFireOnceOrAgainAndAreReplaced) {
  auto alarm = std::make_unique<Alarm>([&](uint32_t id) { log.emplace_back(now(), id); });
  start([&] {
    alarm->SetTimer(task, 10ms, 1, Mode::once);
    alarm->SetTimer(task, 30ms, 1, Mode::once);  // in place of the first
    alarm->SetTimer(task, 20ms, 2, Mode::repeat);
    alarm->SetTimer(task, 25ms, 3, Mode::once);
    alarm->KillTimer(3);
    alarm->SetTimer(nullptr, 1ms, 4, Mode::once);
  });
  machine.runFor(45ms);
  machine.call(phone, [&] { alarm.reset(); });
  machine.run();
  EXPECT_EQ(log, (Log{{20, 2}, {30, 1}, {40, 2}}));
}

class Bound final : public CXPTimer {
 public:
  int heard = 0;
  void OnTimer(uint32_t) override { ++heard; }
};

TEST_F(SimulatedTask, ABoundTimerTakesTheTaskThatSetsItAndNoOther) {
  Bound timer;
  start([&] {
    timer.SetTimer(1ms, 1, Mode::once);  // the main executor is no task
    CXPTaskBase::PushTask(task, CScopeCall([&] { timer.SetTimer(1ms, 2, Mode::once); }));
  });
  machine.run();
  EXPECT_EQ(timer.heard, 1);
  machine.call(phone, [&] { timer.SetTimer(1ms, 3, Mode::once); });
  machine.run();
  EXPECT_EQ(timer.heard, 1);
}

}  // namespace
