#include "sdk/link/config/IPInfoModel.h"

#include "base/Format.h"
#include "base/Text.h"
#include "sdk/link/config/IpInfo.h"
#include "sdk/runtime/XpSystem.h"

namespace {

/// None for a number that names no network; servers may send any.
uint32_t bitOf(QelAPNType apn) {
  const auto number = static_cast<uint32_t>(apn);
  return number < 32 ? 1u << number : 0;
}

}  // namespace

std::string IpInfo::toString() const {
  return base::format("[apn:%s][ip:%s:%d][source:%s]", ToString(apnType), ip.c_str(), port,
                      ToString(sourceType));
}

std::string IPInfoModel::getIPInfoModelKey(QelProtocol protocol, QelAPNType apn,
                                           const std::string& bssid) {
  const char* const road = protocol == QelProtocol::Tcp ? "tcp" : "http";
  const std::string key = base::format("LatestIP_%s_%d", road, static_cast<int>(apn));
  return apn == QelAPNType::wifi ? key + "_" + bssid : key;
}

bool IPInfoModel::parseIPInfoModelKey(const std::string& key, QelProtocol& protocol,
                                      QelAPNType& apn, std::string& bssid) {
  auto pieces = base::split(key, '_');
  if (!pieces.empty() && pieces.back().empty()) pieces.pop_back();
  if (pieces.size() < 3) return false;
  protocol = pieces[1] == "tcp" ? QelProtocol::Tcp : QelProtocol::Http;
  apn = static_cast<QelAPNType>(xp_strtoll(std::string(pieces[2])));
  if (pieces.size() == 4) bssid = pieces[3];
  return true;
}

void IPInfoModel::setSupportAPN(QelAPNType apn) {
  apnBitmap |= bitOf(apn);
}

bool IPInfoModel::isSupportAPN(QelAPNType apn) const {
  return (apnBitmap & bitOf(apn)) != 0;
}

void IPInfoModel::reset() {
  apnInUse = QelAPNType::unknow;
  status = QelIpStatus::Init;
}

std::string IPInfoModel::toString() const {
  return base::format("ip %s:%u %s %s, status:%s, apnBitmap:0x%x, apnInfo:%s", ip.c_str(), port,
                      ToString(type), ToString(protocol), ToString(status), apnBitmap,
                      apnInfo.c_str());
}
