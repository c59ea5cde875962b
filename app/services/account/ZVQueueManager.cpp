#include "app/services/account/ZVQueueManager.h"

#include "base/Process.h"

using platform::Queue;

const std::shared_ptr<ZVQueueManager>& ZVQueueManager::sharedManager() {
  return base::shared<ZVQueueManager>();
}

ZVQueueManager::ZVQueueManager() {
  for (const QString& name :
       {QString("__slowQueue__"), fastQueueName, QString("__networkQueue__")}) {
    customQueueCache_.emplace(name, create_serial_queue_for_name(name));
  }
}

std::optional<Queue> ZVQueueManager::queueForName(const QString& name) const {
  const auto found = customQueueCache_.find(name);
  return found == customQueueCache_.end() ? std::nullopt : std::optional(*found);
}

Queue create_serial_queue_for_name(const QString& name) {
  return Queue(name);
}

void run_block_in_main_queue(platform::Block block) {
  Queue::main().runHereOrAsync(std::move(block));
}
void run_block_in_main_queue_async(platform::Block block) {
  Queue::main().async(std::move(block));
}
void run_block_in_queue_sync(const Queue& queue, const platform::Block& block) {
  queue.sync(block);
}
void run_block_in_queue_async(const Queue& queue, platform::Block block) {
  queue.runHereOrAsync(std::move(block));
}
