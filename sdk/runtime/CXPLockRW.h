#pragma once

#include <mutex>

/// A lock that a thread may take again while it holds it; free once every hold has ended. Hold it
/// while nobody else is called and nothing is waited for. The app does not use it yet.
class CXPLockRW {
 public:
  void LockRW() { mutex_.lock(); }
  void Unlock() { mutex_.unlock(); }

 private:
  std::recursive_mutex mutex_;
};

/// Holds the lock until the end of the scope.
class CXPAutolockReadWrite {
 public:
  explicit CXPAutolockReadWrite(CXPLockRW& lock) : lock_(lock) { lock_.LockRW(); }
  ~CXPAutolockReadWrite() { lock_.Unlock(); }
  CXPAutolockReadWrite(const CXPAutolockReadWrite&) = delete;
  CXPAutolockReadWrite& operator=(const CXPAutolockReadWrite&) = delete;

 private:
  CXPLockRW& lock_;
};
