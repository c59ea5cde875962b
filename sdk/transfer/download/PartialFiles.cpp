#include "sdk/transfer/download/PartialFiles.h"

#include <algorithm>

#include "base/Process.h"

const std::shared_ptr<PartialFiles>& PartialFiles::shared() {
  return base::shared<PartialFiles>();
}

bool PartialFiles::enter(const QString& path, const void* who, Turn turn) {
  std::lock_guard lock(mutex_);
  const auto row = waiting_.find(path);
  if (row == waiting_.end()) {
    waiting_[path] = {};
    return true;
  }
  row->push_back({who, std::move(turn)});
  return false;
}

bool PartialFiles::withdraw(const QString& path, const void* who) {
  Turn dropped;
  std::lock_guard lock(mutex_);
  const auto row = waiting_.find(path);
  if (row == waiting_.end()) return false;
  const auto found = std::find_if(row->begin(), row->end(),
                                  [&](const Waiting& waiting) { return waiting.who == who; });
  if (found == row->end()) return false;
  dropped = std::move(found->turn);
  row->erase(found);
  return true;
}

void PartialFiles::leave(const QString& path, std::shared_ptr<const Finished> finished) {
  Turn next;
  {
    std::lock_guard lock(mutex_);
    const auto row = waiting_.find(path);
    if (row->empty()) {
      waiting_.erase(row);
      return;
    }
    next = std::move(row->front().turn);
    row->pop_front();
  }
  next(finished);
}
