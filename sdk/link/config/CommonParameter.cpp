#include "sdk/link/config/CommonParameter.h"

bool CommonParameter::lastIpTime(const std::string& key, int32_t& time) {
  const auto now = static_cast<int32_t>(base::clock().wallSeconds());
  const auto [entry, added] = lastIpTimes.try_emplace(key, now);
  time = entry->second;
  return !added;
}

int32_t CommonParameter::orDefault(int32_t CommonParameter::*span) const {
  static const CommonParameter defaults;
  return this->*span > 0 ? this->*span : defaults.*span;
}
