#pragma once

#include <cstdint>

#include "sdk/runtime/XpSystem.h"

/// Measures how fast bytes move.
class CHttpSpeedCalc {
 public:
  void AddTransferLen(uint64_t bytes) {
    if (total_ == 0) startMs_ = xp_gettickcount();
    total_ += bytes;
    sinceLast_ += bytes;
  }

  struct Speed {
    uint32_t bytesPerSecond = 0;
    uint64_t sinceLast = 0;
  };
  Speed GetTransferSpeed() {
    const int64_t passed = xp_gettickcount() - startMs_;
    const uint64_t speed = total_ > 0 && passed > 0 ? total_ * 1000 / passed : 0;
    return {static_cast<uint32_t>(speed), std::exchange(sinceLast_, 0)};
  }

 private:
  int64_t startMs_ = 0;
  uint64_t total_ = 0;
  uint64_t sinceLast_ = 0;
};
