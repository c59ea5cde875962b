#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "base/Process.h"
#include "base/Wait.h"

namespace base {
namespace {

TEST(Executor, RunsBlocksOfEachThreadInOrderAndOneAtATime) {
  const ExecutorPtr executor = makeExecutor("order");
  std::vector<std::pair<int, int>> seen;
  std::atomic<int> inside{0};
  std::vector<std::thread> threads;
  for (int thread = 0; thread < 8; ++thread) {
    threads.emplace_back([&, thread] {
      for (int i = 0; i < 2000; ++i) {
        executor->post([&, thread, i] {
          EXPECT_EQ(++inside, 1);
          seen.emplace_back(thread, i);
          --inside;
        });
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  runAndWait(executor, [] {});

  ASSERT_EQ(seen.size(), 16000u);
  std::vector<int> next(8, 0);
  for (const auto& [thread, i] : seen) EXPECT_EQ(i, next[static_cast<size_t>(thread)]++);
}

TEST(Executor, DelayedBlocksKeepPostingOrderAndCanBeCancelled) {
  const ExecutorPtr executor = makeExecutor("delay");
  std::string order;
  Signal done;
  executor->postAfter(500ms, [&] {
    order += 'c';
    done.raise();
  });
  const Delayed never = executor->postAfter(400ms, [&] { order += 'x'; });
  executor->postAfter(20ms, [&] { order += 'a'; });
  executor->postAfter(20ms, [&] { order += 'b'; });
  EXPECT_TRUE(executor->cancel(never));
  EXPECT_FALSE(executor->cancel(never));
  ASSERT_TRUE(done.wait(10s));
  EXPECT_EQ(order, "abc");
}

TEST(Executor, WhatACancelledBlockHeldMayUseTheExecutor) {
  const ExecutorPtr executor = makeExecutor("held");
  Signal done;
  std::shared_ptr<void> held(nullptr, [&](void*) { executor->post([done] { done.raise(); }); });
  const Delayed delayed = executor->postAfter(1h, [held = std::move(held)] {});
  EXPECT_TRUE(executor->cancel(delayed));
  EXPECT_TRUE(done.wait(10s));
}

TEST(Executor, PostedBlocksOutliveTheLastReference) {
  Signal done;
  {
    const ExecutorPtr executor = makeExecutor("orphan");
    executor->post([] { pause(20ms); });
    executor->post([done] { done.raise(); });
  }
  EXPECT_TRUE(done.wait(10s));
}

TEST(Executor, MayBeDroppedAndStoppedFromItsOwnBlock) {
  Signal done;
  ExecutorPtr executor = makeExecutor("self");
  executor->post([&] {
    Executor::current()->stop();
    executor.reset();
    done.raise();
  });
  EXPECT_TRUE(done.wait(10s));
}

TEST(Executor, AWaitForADroppedBlockEnds) {
  const ExecutorPtr executor = makeExecutor("stopping");
  executor->post([] {
    pause(20ms);  // until the other block waits its turn
    Executor::current()->stop();
  });
  runAndWait(executor, [] { FAIL() << "was dropped"; });
}

TEST(GlobalExecutor, NeverLacksAThread) {
  std::atomic<int> waiting{0};
  Signal open;
  Signal last;
  for (int i = 0; i < 40; ++i) {
    globalExecutor()->post([&] {
      ++waiting;
      wakeWaiters();
      open.wait();
      if (--waiting == 0) last.raise();
    });
  }
  EXPECT_TRUE(wait([&] { return waiting == 40; }, 20s));
  open.raise();
  EXPECT_TRUE(last.wait(20s));
}

TEST(Shared, IsMadeOnceAndOnlyOnUse) {
  struct Counted {
    Counted() { ++made(); }
    static std::atomic<int>& made() {
      static std::atomic<int> count{0};
      return count;
    }
  };
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; ++i) threads.emplace_back([] { shared<Counted>(); });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(Counted::made(), 1);
  EXPECT_EQ(shared<Counted>(), shared<Counted>());
}

}  // namespace
}  // namespace base
