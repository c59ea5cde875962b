#pragma once

#include <cstdint>

namespace service {

/// While it lives, no disk has more than so many bytes left.
class SmallDisk {
 public:
  explicit SmallDisk(uint64_t available);
  ~SmallDisk();
  SmallDisk(const SmallDisk&) = delete;
  SmallDisk& operator=(const SmallDisk&) = delete;
};

}  // namespace service
