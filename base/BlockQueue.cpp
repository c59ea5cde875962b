#include "base/BlockQueue.h"

#include <algorithm>

namespace base {

Delayed BlockQueue::pushAt(int64_t dueUs, Block block) {
  const Delayed delayed{dueUs, ++lastNumber_};
  delayed_.emplace(delayed, std::move(block));
  return delayed;
}

Block BlockQueue::cancel(const Delayed& delayed) {
  if (!delayed) return nullptr;
  if (auto node = delayed_.extract(delayed)) return std::move(node.mapped());
  const auto found = std::find_if(ready_.begin(), ready_.end(),
                                  [&](const Ready& ready) { return ready.delayed == delayed; });
  return found == ready_.end() ? nullptr : take(static_cast<size_t>(found - ready_.begin()));
}

void BlockQueue::promote(int64_t nowUs) {
  while (!delayed_.empty() && delayed_.begin()->first.dueUs <= nowUs) {
    auto node = delayed_.extract(delayed_.begin());
    ready_.push_back({node.key(), std::move(node.mapped())});
  }
}

Block BlockQueue::take(size_t place) {
  const auto at = ready_.begin() + static_cast<ptrdiff_t>(place);
  Block block = std::move(at->block);
  ready_.erase(at);
  return block;
}

std::optional<int64_t> BlockQueue::nextDueUs() const {
  if (delayed_.empty()) return std::nullopt;
  return delayed_.begin()->first.dueUs;
}

std::deque<Block> BlockQueue::clear() {
  std::deque<Block> blocks;
  for (Ready& ready : ready_) blocks.push_back(std::move(ready.block));
  for (auto& [delayed, block] : delayed_) blocks.push_back(std::move(block));
  ready_.clear();
  delayed_.clear();
  return blocks;
}

}  // namespace base
