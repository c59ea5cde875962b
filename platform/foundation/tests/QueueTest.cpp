#include "platform/foundation/queues/Queue.h"

#include <gtest/gtest.h>

#include "base/Wait.h"
#include "platform/foundation/testing/MainLoop.h"

namespace platform {
namespace {

using testing::runUntil;

TEST(Queue, MainKeepsPostingOrderAcrossThreadsAndTimers) {
  std::string order;
  const Queue worker("worker");
  Queue::main().after(1, [&] { order += 'd'; });
  Queue::main().async([&] { order += 'a'; });
  worker.sync([&] {
    EXPECT_FALSE(isMainThread());
    EXPECT_EQ(Queue::current(), worker);
    Queue::main().async([&] { order += 'b'; });
  });
  const base::Delayed never = Queue::main().after(0.01, [&] { order += 'x'; });
  Queue::main().after(0, [&] { order += 'c'; });
  EXPECT_EQ(order, "") << "nothing runs inline";
  EXPECT_TRUE(Queue::main().cancel(never));
  EXPECT_TRUE(runUntil([&] { return order.size() == 4; }));
  EXPECT_EQ(order, "abcd");
}

TEST(Queue, RunsInlineOnlyWhenAlreadyThere) {
  const Queue queue("inline");
  std::string order;
  queue.sync([&] {
    queue.sync([&] { order += '1'; });
    queue.runHereOrAsync([&] { order += '2'; });
    queue.async([&] { order += '4'; });
    order += '3';
  });
  queue.sync([] {});
  EXPECT_EQ(order, "1234");
}

TEST(QueueDeathTest, WaitingForMainIsRefused) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_DEATH(Queue("worker").sync([] { Queue::main().sync([] {}); }), "waits for the main");
}

}  // namespace
}  // namespace platform
