#include "sdk/login/store/LoginNetwork.h"

#include "platform/net/NetworkFacts.h"
#include "sdk/login/store/log/AuthexLog.h"

using platform::NetworkFacts;

LoginNetwork::NetState LoginNetwork::netState() {
  const bool isWifi = NetworkFacts::current().status == NetworkFacts::wifi;
  authexInfo("Netstat......   %s", isWifi ? "WIFI" : "3G");
  return isWifi ? wifi : mobile;
}

QString LoginNetwork::crtCarrierName() {
  const QString name = NetworkFacts::current().carrierName;
  return name.isEmpty() ? "Unknown" : name;
}

std::optional<LoginNetwork::Wifi> LoginNetwork::getWifiDic() {
  const NetworkFacts facts = NetworkFacts::current();
  if (facts.status != NetworkFacts::wifi || facts.bssid.isEmpty()) return std::nullopt;
  authexInfo("getWifiSSIDInfo bssid=%@,ssid=%@", facts.bssid, facts.ssid);
  return Wifi{facts.bssid, facts.ssid};
}
