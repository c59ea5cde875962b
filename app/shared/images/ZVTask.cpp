#include "app/shared/images/ZVTask.h"

#include <atomic>
#include <memory>

namespace {

using Block = std::function<void()>;

Block once(Block block) {
  return [called = std::make_shared<std::atomic_flag>(), block = std::move(block)] {
    if (!called->test_and_set()) block();
  };
}

void runFrom(size_t index, const std::shared_ptr<const std::vector<ZVTask>>& tasks,
             const Block& completion) {
  if (index < tasks->size())
    return (*tasks)[index](once([=] { runFrom(index + 1, tasks, completion); }));
  if (completion) completion();
}

}  // namespace

void ZVTaskQueue::sequenceOperations(std::vector<ZVTask> tasks, Block completion) {
  runFrom(0, std::make_shared<const std::vector<ZVTask>>(std::move(tasks)), completion);
}

void ZVTaskQueue::parallerOperations(const std::vector<ZVTask>& tasks, Block completion) {
  if (tasks.empty() && completion) completion();
  const auto left = std::make_shared<std::atomic<size_t>>(tasks.size());
  for (const ZVTask& task : tasks) {
    task(once([left, completion] {
      if (--*left == 0 && completion) completion();
    }));
  }
}
