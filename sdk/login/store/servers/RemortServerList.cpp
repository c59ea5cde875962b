#include "sdk/login/store/servers/RemortServerList.h"

#include <algorithm>

#include "base/Process.h"
#include "sdk/login/store/LoginFiles.h"
#include "sdk/login/store/LoginNetwork.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

constexpr uint16_t kTimeout = 10;
constexpr uint16_t kFixedHostRetryTimeout = 5;
constexpr qsizetype kMostAccessPoints = 5;
const QString kMobileFile = QStringLiteral("ServerSetFor3G");
const QString kWifiFile = QStringLiteral("ServerSetForWifi");
const QString kAccessPointsFile = QStringLiteral("ahWifiList");

QString fileOf(const QString& name, LoginTransport transport) {
  return transport == LoginTransport::http ? name + "Http" : name;
}

QString tableKey(LoginTransport transport) {
  return transport == LoginTransport::http ? "HTTP" : "BIN";
}

std::optional<QVariantMap> load(const QString& name) {
  return readDictionaryFile(dataSafeFilePathWithName(name));
}

void save(const QString& name, const QVariantMap& values) {
  if (!writeDictionaryFile(dataSafeFilePathWithName(name), values)) {
    authexError("the server list %@ cannot be written", name);
  }
}

int64_t timeOf(const QVariant& storedSet) {
  return storedSet.toMap().value("TIME").toLongLong();
}

}  // namespace

RemortServerList::Sets::Sets(LoginTransport transport)
    : mobile(transport, load(fileOf(kMobileFile, transport)), LoginNetwork::crtCarrierName()),
      anyWifi(transport, load(fileOf(kWifiFile, transport))) {}

RemortServerList::RemortServerList()
    : stDefaultHost_(base::shared<LoginDeployment>()->endpoints("login.tcp.addresses").value(0)),
      sets_{Sets(LoginTransport::bin), Sets(LoginTransport::http)},
      serverSetForWifiList_(load(kAccessPointsFile).value_or(QVariantMap())) {}

std::optional<RemortServerList::Server> RemortServerList::getRemortHost() {
  const std::lock_guard lock(mutex_);
  return choose(false);
}

std::optional<RemortServerList::Server> RemortServerList::getNextRemortHost() {
  const std::lock_guard lock(mutex_);
  return choose(true);
}

std::optional<RemortServerList::Server> RemortServerList::choose(bool isRetry) {
  std::optional<LoginEndpoint> server = stDefaultHost_;
  uint16_t timeout = kTimeout;
  if (wHostType_ == fixed) {
    if (isRetry) timeout = kFixedHostRetryTimeout;
  } else {
    const bool isWifi = LoginNetwork::netState() == LoginNetwork::wifi;
    const int before = std::exchange(wHostType_, isWifi ? wifi : mobile);
    TryServerSet& set = isWifi ? getWifiTryServerSet() : sets(wNetworkType_).mobile;
    server = isRetry && before == wHostType_ ? set.getNextRemortHost() : set.getRemortHost();
  }
  if (!server) return std::nullopt;
  return Server{server->host, server->port, wHostTimeOut_ != 0 ? wHostTimeOut_ : timeout};
}

TryServerSet& RemortServerList::getWifiTryServerSet() {
  QString bssid = testBSSID_;
  if (bssid.isEmpty()) {
    const auto accessPoint = LoginNetwork::getWifiDic();
    bssid = accessPoint ? accessPoint->bssid : "DEFAULT_WIFI_BSSID";
  }
  Sets& own = sets(wNetworkType_);
  if (!own.accessPoint || own.bssid != bssid) {
    const QVariant stored = serverSetForWifiList_.value(tableKey(wNetworkType_)).toMap()[bssid];
    own.accessPoint.emplace(wNetworkType_,
                            stored.isValid() ? std::optional(stored.toMap()) : std::nullopt);
    own.bssid = bssid;
  }
  return *own.accessPoint;
}

void RemortServerList::resetTryOrder() {
  const std::lock_guard lock(mutex_);
  for (Sets& own : sets_) {
    own.mobile.resetTryOrder();
    own.anyWifi.resetTryOrder();
    if (own.accessPoint) own.accessPoint->resetTryOrder();
  }
  wNetworkType_ = LoginTransport::bin;
}

void RemortServerList::switchNetworkType() {
  const std::lock_guard lock(mutex_);
  wNetworkType_ = wNetworkType_ == LoginTransport::bin ? LoginTransport::http : LoginTransport::bin;
}

LoginTransport RemortServerList::wNetworkType() const {
  const std::lock_guard lock(mutex_);
  return wNetworkType_;
}

bool RemortServerList::setNowIp(const LoginEndpoint& answered, const LoginEndpoint& next) {
  return setNextIP(answered, next, wNetworkType());
}

bool RemortServerList::setNextIP(const LoginEndpoint& answered, const LoginEndpoint& next,
                                 LoginTransport mode) {
  const std::lock_guard lock(mutex_);
  Sets& own = sets(mode);
  const auto learn = [&](TryServerSet& set, const QString& name) {
    if (!set.updateDictIP(answered, next)) return false;
    save(fileOf(name, mode), set.ServerSetDict());
    return true;
  };
  if (wHostType_ == mobile) {
    own.anyWifi.resetTryOrder();
    return learn(own.mobile, kMobileFile);
  }
  if (wHostType_ == wifi) {
    own.mobile.resetTryOrder();
    learn(own.anyWifi, kWifiFile);
    if (own.accessPoint && own.accessPoint->updateDictIP(answered, next)) {
      updateWifiTryServerSet(mode);
    }
  }
  return true;
}

void RemortServerList::updateWifiTryServerSet(LoginTransport transport) {
  const Sets& own = sets(transport);
  QVariantMap table = serverSetForWifiList_.value(tableKey(transport)).toMap();
  table.remove(own.bssid);
  if (table.size() >= kMostAccessPoints) {
    table.erase(std::min_element(table.cbegin(), table.cend(), [](const auto& a, const auto& b) {
      return timeOf(a) < timeOf(b);
    }));
  }
  table.insert(own.bssid, own.accessPoint->ServerSetDict());
  serverSetForWifiList_.insert(tableKey(transport), table);
  save(kAccessPointsFile, serverSetForWifiList_);
}

int RemortServerList::wHostType() const {
  const std::lock_guard lock(mutex_);
  return wHostType_;
}

void RemortServerList::setWHostType(int type) {
  const std::lock_guard lock(mutex_);
  wHostType_ = type;
}

bool RemortServerList::setHostType(int type, const QString& host, uint16_t port) {
  if (host.isNull() || host.toUtf8().size() > TryServerSet::kLongestHost) return false;
  const std::lock_guard lock(mutex_);
  wHostType_ = type;
  stDefaultHost_ = {host, port};
  return true;
}

void RemortServerList::setHostTimeout(uint16_t seconds) {
  const std::lock_guard lock(mutex_);
  wHostTimeOut_ = seconds;
}

void RemortServerList::switchWifi(const QString& bssid) {
  const std::lock_guard lock(mutex_);
  testBSSID_ = bssid;
}
