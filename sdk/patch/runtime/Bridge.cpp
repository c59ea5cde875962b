#include "sdk/patch/runtime/Bridge.h"

#include <algorithm>
#include <cmath>

namespace patch {

uint64_t integerBits(const QVariant& number) {
  if (const auto* const whole = held<qulonglong>(number)) return *whole;
  const auto* const real = held<double>(number);
  if (!real) return static_cast<uint64_t>(number.toLongLong());
  if (std::isnan(*real)) return 0;
  if (*real >= 0x1p63) return INT64_MAX;
  return static_cast<uint64_t>(static_cast<int64_t>(std::max(*real, -0x1p63)));
}

}  // namespace patch
