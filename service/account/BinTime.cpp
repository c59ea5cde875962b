#include "service/account/BinTime.h"

#include <algorithm>

#include "service/account/Values.h"

namespace service {
namespace {

constexpr int64_t kDayMs = 24LL * 3600 * 1000;
/// A clock that is wrong for a while, or was wrong and is set right, must not empty the bin:
/// between two calls, no more than this counts.
constexpr int64_t kMostAtOnceMs = 7 * kDayMs;

}  // namespace

int64_t passBinTime(Account& account, int64_t now) {
  const int64_t last = numberValue(account, "bin.look");
  const int64_t confirmed = std::min(numberValue(account, "bin.earlier_look"), now);
  if (now >= last && now - last < kDayMs) return confirmed;
  const int64_t uncounted = std::max<int64_t>(now - last - kMostAtOnceMs, 0);
  if (uncounted > 0 || now < last) account.tree.keepBinLonger(account.user, uncounted, now);
  const int64_t earlier = now < last ? confirmed : last;
  setValue(account, "bin.earlier_look", std::to_string(earlier));
  setValue(account, "bin.look", std::to_string(now));
  return earlier;
}

}  // namespace service
