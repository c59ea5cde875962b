#pragma once

#include <cstdint>

/// While it lives, the phone's disk takes no task record, as a full one does; the cloud's goes on.
class FullDisk {
 public:
  FullDisk();
  ~FullDisk();
  /// So much of it is free now; 0 is full again.
  void makeRoom(uint64_t bytes);
  FullDisk(const FullDisk&) = delete;
  FullDisk& operator=(const FullDisk&) = delete;
};
