#include <gtest/gtest.h>

#include "app/services/account/ZVQueueManager.h"
#include "base/Simulation.h"

namespace {

TEST(ZVQueueManager, QueuesRunInlineOnlyWhereTheCallerAlreadyIs) {
  base::Simulation machine(1);
  const auto phone = machine.start("phone");
  std::string order;
  machine.call(phone, [&] {
    const auto queue = ZVQueueManager::sharedManager()->queueForName(fastQueueName);
    EXPECT_EQ(queue, ZVQueueManager::sharedManager()->queueForName(fastQueueName));
    EXPECT_FALSE(ZVQueueManager::sharedManager()->queueForName("other"));
    run_block_in_main_queue_async([&] { order += '4'; });
    run_block_in_main_queue([&] { order += '1'; });
    run_block_in_queue_sync(*queue, [&] {
      run_block_in_queue_async(*queue, [&] { order += '2'; });
      run_block_in_main_queue([&] { order += '5'; });
      order += '3';
    });
  });
  machine.run();
  EXPECT_EQ(order, "12345");
}

}  // namespace
