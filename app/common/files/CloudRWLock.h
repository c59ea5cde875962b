#pragma once

#include <condition_variable>
#include <mutex>

constexpr int LOCK_FLAG_WRITE = 10000;

/// A lock for many readers or one writer. A waiting writer lets no new reader in. Not re-entrant;
/// keep it for short sections and never across a wait.
/// The app does not use it yet.
class CloudRWLock {
 public:
  void lockRead();
  bool tryLockRead();
  void unLockRead();

  void lockWrite();
  bool tryLockWrite();
  void unLockWrite();

  /// The readers inside, plus LOCK_FLAG_WRITE while a writer is inside or waits for them.
  int lockCount() const;

 private:
  mutable std::mutex mutex_;
  std::condition_variable changed_;
  int count_ = 0;
};
