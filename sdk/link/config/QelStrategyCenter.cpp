#include "sdk/link/config/QelStrategyCenter.h"

#include <algorithm>

#include "base/Format.h"

bool QelStrategy::hasStrategy(const std::string& uin) const {
  const size_t size = uinMin.size();
  const std::string end = uin.size() < size ? "" : uin.substr(uin.size() - size);
  return uinMin <= end && end <= uinMax;
}

bool QelStrategy::isAlpha() const {
  return uinMin != std::string(uinMin.size(), '0') || uinMax != std::string(uinMin.size(), '9');
}

std::string QelStrategy::toString() const {
  return base::format("id:%s, name:%s, alpha:%s-%s, used:%d", sid.c_str(), name.c_str(),
                      uinMin.c_str(), uinMax.c_str(), used);
}

bool QelStrategyCenter::hasStrategy(const std::string& sid, const std::string& uin) const {
  const auto strategy = strategies.find(sid);
  return strategy != strategies.end() && strategy->second.hasStrategy(uin);
}

bool QelStrategyCenter::useStrategy(const std::string& sid, const std::string& uin) {
  if (!hasStrategy(sid, uin)) return false;
  strategies[sid].used = true;
  return true;
}

std::string QelStrategyCenter::curStrategy(const std::string& uin) const {
  const auto found = std::ranges::find_if(strategies, [&](const auto& entry) {
    const QelStrategy& strategy = entry.second;
    return strategy.isAlpha() && strategy.used && strategy.hasStrategy(uin);
  });
  return found == strategies.end() ? "" : found->first;
}
