#include "sdk/link/request/QelRequestTrace.h"

#include <ctime>

#include "base/Format.h"

std::string QelRequestTrace::getTimeStr(int64_t ms) {
  const std::time_t seconds = ms / 1000;
  std::tm local{};
  if (ms == 0 || !localtime_r(&seconds, &local)) return {};
  return base::format("%02d:%02d:%02d.%03d", local.tm_hour, local.tm_min, local.tm_sec,
                      static_cast<int>(ms % 1000));
}
