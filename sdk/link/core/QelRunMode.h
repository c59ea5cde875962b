#pragma once

#include <cstdint>

namespace QELCLOUD_PROTOCAL {

enum class QEL_RUNMODE : int32_t {
  Foreground = 1,
  Background = 2,
  /// In the background with one session only.
  PowerSaving = 3,
};

}  // namespace QELCLOUD_PROTOCAL
