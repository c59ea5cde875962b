#include "sdk/webnet/core/envelope/NRVIpListManager.h"

#include "base/Process.h"
#include "sdk/webnet/core/device/NrvGlobalConfig.h"
#include "sdk/webnet/core/device/RXFileUtils.h"
#include "sdk/webnet/core/device/RXInfo.h"
#include "sdk/webnet/core/envelope/EnvelopeServices.h"

namespace webnet {
namespace {

const QString kIpListFile = QStringLiteral("nrvIpInfos");
const QString kProxyModeKey = QStringLiteral("spdy_bProxy");
constexpr double kRetrySeconds = 300;
constexpr double kBackOffStepSeconds = 600;
constexpr int kMostBackOffSteps = 6;
constexpr int kForeignListHours = 4;

}  // namespace

// --- The file ---

NRVIpListManager::NRVIpListManager() {
  QVariantMap stored = RXFileUtils::load(kIpListFile).toMap();
  setSpdyProxyMode(stored.take(kProxyModeKey).toInt());
  for (const auto& [network, types] : stored.asKeyValueRange()) {
    loadNetwork(network.toLongLong(), types.toMap());
  }
}

void NRVIpListManager::loadNetwork(int64_t network, const QVariantMap& types) {
  const QVariantMap proxies = types[QString::number(spdyProxyIps)].toMap();
  if (proxies["lifeTimeSince1970"].toDouble() < nowSeconds()) return;
  for (const QVariant& each : types) {
    const QVariantMap list = each.toMap();
    lists_[{network, list["eIPType"].toLongLong()}] = {
        list["ipArrays"].toStringList(), list["iTotalPollNum"].toInt(), list["currPollNum"].toInt(),
        list["currIpIndex"].toInt(), list["lifeTimeSince1970"].toDouble()};
  }
}

void NRVIpListManager::saveDataToFileAndClear() {
  getIpListTimer_.cancel();
  QVariantMap stored{{kProxyModeKey, proxyMode_}};
  std::unique_lock lock(mutex_);
  for (const auto& [key, list] : lists_) {
    QVariant& network = stored[QString::number(key.first)];
    QVariantMap types = network.toMap();
    types[QString::number(key.second)] = QVariantMap{
        {"eIPType", qlonglong{key.second}},    {"ipArrays", list.ipArrays},
        {"iTotalPollNum", list.iTotalPollNum}, {"currPollNum", list.currPollNum},
        {"currIpIndex", list.currIpIndex},     {"lifeTimeSince1970", list.lifeTimeSince1970}};
    network = types;
  }
  lock.unlock();
  RXFileUtils::save(stored, kIpListFile);
}

// --- Fetching ---

void NRVIpListManager::apnChangedWithType(ApnType type) {
  if (type == ApnType::none) return;
  currentSSID_ = type == ApnType::wifi ? base::shared<NrvGlobalConfig>()->wifiAddr.load()
                                       : base::shared<HttpRequestManager>()->apnSubtype();
  if (haveToGetIpList()) getIpListFromServer();
  if (!platform::NetworkFacts::current().hasSystemProxy || spdyAvailable()) {
    tellProxy();
  }
}

void NRVIpListManager::tellProxy() {
  platform::NotificationCenter::shared()->post(kProxyEndpointsChangedNotification);
}

bool NRVIpListManager::haveToGetIpList() const {
  if (base::shared<HttpRequestManager>()->isChanged()) return true;
  const std::lock_guard lock(mutex_);
  const auto found = lists_.find({currentSSID_, spdyProxyIps});
  return found == lists_.end() || nowSeconds() > found->second.lifeTimeSince1970;
}

void NRVIpListManager::getIpListFromServer() {
  if (!getIpListTimer_.isActive() || gettingIpListSSID_ != currentSSID_) requestLists();
}

void NRVIpListManager::requestLists() {
  getIpListTimer_.once(kRetrySeconds, [this] { requestLists(); });
  gettingIpListSSID_ = currentSSID_;
  NrvRouteIpListService::getRouteIpList();
}

void NRVIpListManager::saveIpLists(const NrvJoinIPInfo& list, int64_t network) {
  getIpListTimer_.cancel();
  const bool isForeign = base::shared<NrvGlobalConfig>()->wifiAddr > network;
  const int hours = isForeign ? std::min(list.iLifePeriod, kForeignListHours) : list.iLifePeriod;
  NRVIPInfo info{.iTotalPollNum = list.iTotalPollNum,
                 .lifeTimeSince1970 = nowSeconds() + hours * 3600.0};
  for (const std::string& endpoint : list.vIPList.value_or(std::vector<std::string>())) {
    info.ipArrays << QString::fromStdString(endpoint);
  }
  const std::lock_guard lock(mutex_);
  lists_[{network, list.eIPType}] = info;
}

void NRVIpListManager::setSpdyProxyMode(int mode) {
  proxyMode_ = mode;
  if (mode == 1 || mode == 3) isDefaultUseProxy_ = true;
}

void NRVIpListManager::startFrequencyControl() {
  if (frequencyControlTimer_.isActive()) return;
  frequencyControlTimer_.once(frequencyControlCount_ * kBackOffStepSeconds, [this] {
    frequencyControlCount_ = std::min(frequencyControlCount_ + 1, kMostBackOffSteps);
    getIpListFromServer();
  });
}

void NRVIpListManager::clearFrequencyControlTimer() {
  frequencyControlCount_ = 0;
  frequencyControlTimer_.cancel();
}

// --- Choosing an endpoint ---

QString NRVIpListManager::getCurrentIpOfType(IpType type) const {
  const std::lock_guard lock(mutex_);
  const auto found = lists_.find({currentSSID_, type});
  return found == lists_.end() ? QString()
                               : found->second.ipArrays.value(found->second.currIpIndex);
}

bool NRVIpListManager::failCurrentIpOfType(IpType type) {
  if (platform::NetworkFacts::current().status == platform::NetworkFacts::none) return false;
  const std::lock_guard lock(mutex_);
  const auto found = lists_.find({currentSSID_, type});
  if (found == lists_.end() || found->second.ipArrays.isEmpty()) return false;
  NRVIPInfo& list = found->second;
  if (++list.currPollNum < list.iTotalPollNum) {
    list.currIpIndex = static_cast<int>((list.currIpIndex + 1) % list.ipArrays.size());
    return true;
  }
  if (std::exchange(list.currIpIndex, -1) != -1) {
    base::postToMain([self = shared_from_this()] { self->startFrequencyControl(); });
  }
  return false;
}

void NRVIpListManager::resetCurrentIpIndexOfType(IpType type) {
  const std::lock_guard lock(mutex_);
  const auto found = lists_.find({currentSSID_, type});
  if (found != lists_.end()) found->second.currIpIndex = found->second.currPollNum = 0;
}

}  // namespace webnet
