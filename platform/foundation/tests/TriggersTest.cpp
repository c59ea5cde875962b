#include <gtest/gtest.h>

#include "base/Simulation.h"
#include "base/Wait.h"
#include "base/testing/Seeds.h"
#include "platform/foundation/queues/MergingTrigger.h"
#include "platform/foundation/queues/OperationQueue.h"
#include "platform/foundation/queues/QueueTimer.h"

namespace platform {
namespace {

using namespace std::chrono_literals;

TEST(QueueTimer, KeepsTheScheduleOfItsMakingAndMakesUpOnceAfterAStart) {
  base::Simulation machine(1);
  const auto phone = machine.start("phone");
  std::vector<int64_t> fired;
  std::unique_ptr<QueueTimer> timer;
  machine.call(phone, [&] {
    timer = std::make_unique<QueueTimer>(
        Queue("timer"), 60, [&] { fired.push_back(machine.clock().monotonicMs() / 1000); });
  });
  machine.runFor(30s);
  machine.call(phone, [&] { timer->start(); });
  machine.runFor(100s);
  machine.call(phone, [&] {
    timer->stop();
    timer->stop();
  });
  machine.runFor(200s);
  machine.call(phone, [&] { timer->start(); });
  machine.runFor(40s);
  EXPECT_EQ(fired, (std::vector<int64_t>{60, 120, 330, 360}));
  machine.call(phone, [&] { timer.reset(); });
}

TEST(MergingTrigger, TurnsABurstIntoOneRunAndOneMore) {
  for (const auto& [merge, expected] :
       {std::pair{MergingTrigger::Merge::add, std::vector<uint64_t>{7, 6, 9}},
        std::pair{MergingTrigger::Merge::bitOr, std::vector<uint64_t>{3, 3, 9}}}) {
    const Queue queue("merge");
    std::vector<uint64_t> runs;
    MergingTrigger* self = nullptr;
    MergingTrigger trigger(queue, merge, [&](uint64_t merged) {
      runs.push_back(merged);
      if (runs.size() == 1) {
        for (const uint64_t value : {1, 2, 3}) self->merge(value);
      }
    });
    self = &trigger;
    queue.sync([&] {
      for (const uint64_t value : {1, 1, 2, 3}) trigger.merge(value);
    });
    queue.sync([] {});
    queue.sync([] {});
    EXPECT_EQ(runs.size(), 2u);
    trigger.merge(9);
    queue.sync([] {});
    EXPECT_EQ(runs, expected);
  }
}

TEST(OperationQueue, KeepsItsWidthUntilOperationsSayThatTheyAreDone) {
  OperationQueue queue(3);
  std::mutex mutex;
  std::vector<OperationQueue::Done> open;
  std::atomic<int> started = 0;
  for (int i = 0; i < 10; ++i) {
    queue.add({[&](OperationQueue::Done done) {
      std::lock_guard lock(mutex);
      open.push_back(std::move(done));
      ++started;
    }});
  }
  for (int ended = 0; ended < 10; ++ended) {
    ASSERT_TRUE(base::wait([&] { return started == std::min(ended + 3, 10); }, 10s));
    OperationQueue::Done done;
    {
      std::lock_guard lock(mutex);
      done = std::move(open.back());
      open.pop_back();
    }
    if (ended % 2) done();  // to drop it is enough
  }
  EXPECT_EQ(started, 10);
}

TEST(OperationQueue, TellsACancelBeforeAndAfterTheStartOnce) {
  OperationQueue queue(1);
  base::Signal running;
  base::Signal stop;
  std::string told;
  const auto first = queue.add({[&](const auto&) {
                                  running.raise();
                                  stop.wait();
                                },
                                [&](bool hadStarted) {
                                  told += hadStarted ? "running " : "?";
                                  stop.raise();
                                }});
  const auto second = queue.add({[](const auto&) { FAIL() << "was cancelled"; },
                                 [&](bool hadStarted) { told += hadStarted ? "?" : "waiting "; }});
  running.wait();
  second.cancel();
  second.cancel();
  first.cancel();
  base::Signal last;
  queue.add({[&](const auto&) { last.raise(); }});
  EXPECT_TRUE(last.wait(10s));
  first.cancel();
  EXPECT_EQ(told, "waiting running ");
}

/// Whatever the order of threads, each operation either starts or is told that it never will.
TEST(OperationQueue, ACancelNeverMissesAStart) {
  base::testing::forSeeds(300, [](uint64_t seed) {
    base::Simulation machine(seed);
    std::string told(4, '-');
    machine.call(machine.start("phone"), [&] {
      const auto queue = std::make_shared<OperationQueue>(2);
      for (char& mark : told) {
        const auto handle = queue->add({[&mark](const auto&) {
                                          EXPECT_EQ(mark, '-');
                                          mark = 's';
                                        },
                                        [&mark](bool hadStarted) {
                                          EXPECT_EQ(mark, hadStarted ? 's' : '-');
                                          mark = 'c';
                                        }});
        Queue("canceller").async([handle] { handle.cancel(); });
      }
      base::wait([&] { return told.find('-') == std::string::npos; });
    });
    EXPECT_EQ(told.find('-'), std::string::npos);
  });
}

TEST(MergingTrigger, RunsOneAtATimeOnTheGlobalQueueToo) {
  base::Simulation machine(1);
  const auto phone = machine.start("phone");
  std::vector<uint64_t> runs;
  std::optional<MergingTrigger> trigger;
  machine.call(phone, [&] {
    trigger.emplace(Queue::global(), MergingTrigger::Merge::add, [&](uint64_t merged) {
      runs.push_back(merged);
      base::pause(1min);
    });
  });
  for (int i = 0; i < 10; ++i) {
    machine.call(phone, [&] { trigger->merge(); });
    machine.runFor(1s);
  }
  machine.run();
  EXPECT_EQ(runs, (std::vector<uint64_t>{1, 9}));
}

}  // namespace
}  // namespace platform
