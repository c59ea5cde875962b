#include "app/services/account/Retry.h"

#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/services/account/ZVServiceManager.h"

namespace {

constexpr double kFirstPauseSeconds = 10;
constexpr double kLongestPauseSeconds = 3600;

}  // namespace

Retry::Retry() {
  observer_.observe(kCloudNetworkStatusChange, [this](const auto&) {
    if (request_ && CloudNetworkUtils::isNetworkEnable()) repeatNow();
  });
}

void Retry::later(std::function<void()> request) {
  if (ZVServiceManager::doorClosed()) return;
  request_ = std::move(request);
  seconds_ = std::clamp(2 * seconds_, kFirstPauseSeconds, kLongestPauseSeconds);
  timer_.once(seconds_, [this] { repeatNow(); });
}

void Retry::end() {
  request_ = nullptr;
  seconds_ = 0;
  timer_.cancel();
}

void Retry::repeatNow() {
  timer_.cancel();
  if (const auto request = std::exchange(request_, nullptr)) request();
}
