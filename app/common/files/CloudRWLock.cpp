#include "app/common/files/CloudRWLock.h"

#include <cassert>

void CloudRWLock::lockRead() {
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [this] { return count_ < LOCK_FLAG_WRITE; });
  ++count_;
}

bool CloudRWLock::tryLockRead() {
  std::lock_guard lock(mutex_);
  if (count_ >= LOCK_FLAG_WRITE) return false;
  ++count_;
  return true;
}

void CloudRWLock::unLockRead() {
  std::lock_guard lock(mutex_);
  --count_;
  changed_.notify_all();
}

void CloudRWLock::lockWrite() {
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [this] { return count_ < LOCK_FLAG_WRITE; });
  count_ += LOCK_FLAG_WRITE;
  changed_.wait(lock, [this] { return count_ == LOCK_FLAG_WRITE; });
}

bool CloudRWLock::tryLockWrite() {
  std::lock_guard lock(mutex_);
  if (count_ != 0) return false;
  count_ = LOCK_FLAG_WRITE;
  return true;
}

void CloudRWLock::unLockWrite() {
  std::lock_guard lock(mutex_);
  assert(count_ >= LOCK_FLAG_WRITE);
  count_ -= LOCK_FLAG_WRITE;
  changed_.notify_all();
}

int CloudRWLock::lockCount() const {
  std::lock_guard lock(mutex_);
  return count_;
}
