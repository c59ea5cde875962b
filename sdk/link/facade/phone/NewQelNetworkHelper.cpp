#include "sdk/link/facade/phone/NewQelNetworkHelper.h"

#include <QHash>

#include "base/Process.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/Text.h"
#include "platform/net/NetworkFacts.h"

using platform::integerValue;
using platform::NetworkFacts;

namespace {

constexpr int64_t kHomeCountry = 460;

int64_t carrierTypeOf(const NetworkFacts& network) {
  static const QHash<int64_t, int64_t> typeByNetworkCode{{0, 1}, {2, 1}, {7, 1}, {1, 2},
                                                         {6, 2}, {3, 3}, {5, 3}, {20, 4}};
  if (integerValue(network.countryCode) != kHomeCountry || network.networkCode.isEmpty()) return 0;
  return typeByNetworkCode.value(integerValue(network.networkCode));
}

}  // namespace

const std::shared_ptr<NewQelNetworkHelper>& NewQelNetworkHelper::sharedInstance() {
  return base::shared<NewQelNetworkHelper>();
}

NewQelNetworkHelper::NewQelNetworkHelper() {
  observer_.observe(platform::kNetworkFactsChanged,
                    [this](const auto&) { notifyNetworkAbilityChanged(); });
  updateCarrierInfo();
}

void NewQelNetworkHelper::updateCarrierInfo() {
  const NetworkFacts network = NetworkFacts::current();
  NewQelCarrierInfo info = carrierInfo();
  info.carrierType = carrierTypeOf(network);
  info.carrierName = network.carrierName;
  info.currentRadioAccessTechnology = network.radio;
  info.MNC = "nomnc";
  if (!network.carrierName.isNull() && !network.countryCode.isEmpty() &&
      !network.networkCode.isEmpty()) {
    info.MNC = network.countryCode + network.networkCode;
    info.mccNum = integerValue(network.countryCode);
    info.mncNum = integerValue(network.networkCode);
  }
  carrierInfo_.set(info);
  platform::logInfo("QEL", "carrierName " + info.carrierName);
  platform::logInfo("QEL", "sysVersion = " + platform::DeviceFacts::current().systemVersion +
                               ", currentRadioAccessTechnology = " + network.radio);
}

void NewQelNetworkHelper::updateAsyncCarrierInfoWithBlock(
    std::function<void(const NewQelCarrierInfo&)> block) {
  platform::Queue::global().async([self = shared_from_this(), block = std::move(block)] {
    self->updateCarrierInfo();
    if (block) platform::Queue::main().async([self, block] { block(self->carrierInfo()); });
  });
}

int64_t NewQelNetworkHelper::getWWANType() const {
  return NetworkFacts::generationOf(carrierInfo().currentRadioAccessTechnology);
}

int64_t NewQelNetworkHelper::carrierStringToType(const QString& code) {
  static const QHash<QString, int64_t> types{{"3", 3}, {"5", 2}, {"8", 1}};
  return types.value(code);
}

void NewQelNetworkHelper::notifyNetworkAbilityChanged() {
  const QString before = getCarrierName();
  updateCarrierInfo();
  const QString now = getCarrierName();
  if (!before.isNull() && before == now) return;
  platform::NotificationCenter::shared()->postLater(kCarrierNameChangedNotification,
                                                    std::make_shared<QString>(now));
}
