#include "platform/net/NetworkFacts.h"

#include <mutex>
#include <vector>

#include "base/Process.h"
#include "platform/foundation/NotificationCenter.h"

namespace platform {
namespace {

struct Network {
  struct Listener {
    std::weak_ptr<void> owner;
    std::function<void()> lost;
  };

  std::mutex mutex;
  NetworkFacts facts;
  std::vector<Listener> listeners;
};

}  // namespace

int NetworkFacts::generationOf(const QString& radio) {
  static const QList<QStringList> generations{{"GPRS", "Edge"},
                                              {"WCDMA", "HSDPA", "HSUPA", "CDMA1x", "CDMAEVDORev0",
                                               "CDMAEVDORevA", "CDMAEVDORevB", "eHRPD"},
                                              {"LTE"}};
  for (qsizetype i = 0; i < generations.size(); ++i) {
    if (generations[i].contains(radio)) return static_cast<int>(i) + 2;
  }
  return 0;
}

NetworkFacts NetworkFacts::current() {
  const auto& network = base::shared<Network>();
  std::lock_guard lock(network->mutex);
  return network->facts;
}

void NetworkFacts::set(const NetworkFacts& facts) {
  const auto& network = base::shared<Network>();
  std::vector<Network::Listener> listeners;
  {
    std::lock_guard lock(network->mutex);
    if (network->facts == facts) return;
    if (facts.status == none && network->facts.status != none) listeners = network->listeners;
    network->facts = facts;
  }
  for (const auto& listener : listeners) {
    if (const auto owner = listener.owner.lock()) listener.lost();
  }
  NotificationCenter::shared()->postLater(kNetworkFactsChanged);
}

void NetworkFacts::whenLost(const std::weak_ptr<void>& owner, std::function<void()> lost) {
  const auto& network = base::shared<Network>();
  std::lock_guard lock(network->mutex);
  std::erase_if(network->listeners, [](const auto& each) { return each.owner.expired(); });
  network->listeners.push_back({owner, std::move(lost)});
}

}  // namespace platform
