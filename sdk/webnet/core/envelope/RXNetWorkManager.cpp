#include "sdk/webnet/core/envelope/RXNetWorkManager.h"

#include "base/Process.h"
#include "sdk/webnet/core/device/HttpRequestManager.h"
#include "sdk/webnet/core/device/NrvGlobalConfig.h"
#include "sdk/webnet/core/device/RXInfo.h"
#include "sdk/webnet/core/envelope/NRVIpListManager.h"

namespace webnet {
namespace {

void updateApnType() {
  const auto network = platform::NetworkFacts::current();
  const auto& state = base::shared<HttpRequestManager>();
  state->setApnType(network);
  if (network.status == platform::NetworkFacts::none) return;
  base::shared<NrvGlobalConfig>()->wifiAddr = RXInfo::getWifiAddress();
  base::shared<NRVIpListManager>()->apnChangedWithType(state->getApnType());
}

}  // namespace

void RXNetWorkManager::checkNetwork() {
  observer_.removeAll();
  observer_.observe(platform::kNetworkFactsChanged, [](const auto&) { updateApnType(); });
  updateApnType();
}

}  // namespace webnet
