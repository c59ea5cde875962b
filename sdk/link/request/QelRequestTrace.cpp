#include "sdk/link/request/QelRequestTrace.h"

#include "base/Format.h"
#include "sdk/runtime/XpSystem.h"

std::string QelRequestTrace::getTimeStr(int64_t ms) {
  if (ms == 0) return {};
  const std::tm local = xp_localtime(ms / 1000);
  return base::format("%02d:%02d:%02d.%03d", local.tm_hour, local.tm_min, local.tm_sec,
                      static_cast<int>(ms % 1000));
}
