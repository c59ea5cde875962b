#pragma once

/// While it lives, the phone's disk takes no task record, as a full one does; the cloud's goes on.
class FullDisk {
 public:
  FullDisk();
  ~FullDisk();
  FullDisk(const FullDisk&) = delete;
  FullDisk& operator=(const FullDisk&) = delete;
};
