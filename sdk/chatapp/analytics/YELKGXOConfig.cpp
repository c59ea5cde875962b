#include "sdk/chatapp/analytics/YELKGXOConfig.h"

#include <mutex>

#include "base/Process.h"
#include "sdk/chatapp/analytics/YELKGXODataConfigHolder.h"

namespace {

struct Latest {
  std::mutex mutex;
  std::shared_ptr<const YELKGXOConfig> config = std::make_shared<YELKGXOConfig>();
};

}  // namespace

std::shared_ptr<const YELKGXOConfig> YELKGXOConfig::current() {
  Latest& latest = *base::shared<Latest>();
  const std::lock_guard lock(latest.mutex);
  return latest.config;
}

void YELKGXOConfig::change(const std::function<void(YELKGXOConfig&)>& edit) {
  Latest& latest = *base::shared<Latest>();
  const std::lock_guard lock(latest.mutex);
  auto changed = std::make_shared<YELKGXOConfig>(*latest.config);
  edit(*changed);
  latest.config = std::move(changed);
}

QVariant YELKGXOConfig::getCustomProperty(const QString& key, const QVariant& fallback) {
  const QVariant value = YELKGXODataConfigHolder::getInstance()->getAppProperty(key);
  return value.isValid() ? value : fallback;
}
