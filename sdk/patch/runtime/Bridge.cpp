#include "sdk/patch/runtime/Bridge.h"

#include <algorithm>
#include <cmath>

#include "base/Log.h"

namespace patch {

uint64_t integerBits(const QVariant& number) {
  if (const auto* const whole = held<qulonglong>(number)) return *whole;
  const auto* const real = held<double>(number);
  if (!real) return static_cast<uint64_t>(number.toLongLong());
  if (std::isnan(*real)) return 0;
  if (*real >= 0x1p63) return INT64_MAX;
  return static_cast<uint64_t>(static_cast<int64_t>(std::max(*real, -0x1p63)));
}

QVariant callBlock(const Block& block, const QVariantList& arguments) {
  if (block.script.isValid()) return block.call(arguments);
  try {
    return block.call(arguments);
  } catch (const Exception& failure) {
    base::logError("Fixora",
                   "a callback was passed to another method: " + failure.reason.toStdString());
    return {};
  }
}

}  // namespace patch
