#include "sdk/webnet/core/device/HttpRequestManager.h"

#include "platform/foundation/NotificationCenter.h"

namespace webnet {
namespace {

using platform::NetworkFacts;

ApnType typeOf(const NetworkFacts& network) {
  if (network.status == NetworkFacts::none) return ApnType::none;
  if (network.status == NetworkFacts::wifi) return ApnType::wifi;
  const int generation = NetworkFacts::generationOf(network.radio);
  if (generation == 2) return ApnType::cellular2G;
  return generation == 4 ? ApnType::lte : ApnType::cellular3G;
}

}  // namespace

HttpRequestManager::HttpRequestManager()
    : countryCode_(NetworkFacts::current().countryCode),
      networkCode_(NetworkFacts::current().networkCode) {}

void HttpRequestManager::setApnType(const NetworkFacts& network) {
  static const QHash<QString, int> subtypes{
      {"GPRS", 1},          {"Edge", 2},    {"WCDMA", 4},        {"HSDPA", 8},
      {"HSUPA", 9},         {"CDMA1x", 16}, {"CDMAEVDORev0", 5}, {"CDMAEVDORevA", 6},
      {"CDMAEVDORevB", 12}, {"eHRPD", 14},  {"LTE", 13}};
  oldAPN_ = curAPN_.exchange(typeOf(network));
  if (network.status == NetworkFacts::cellular) {
    apnSubtype_ = subtypes.value(network.radio, apnSubtype_);
  }
  platform::NotificationCenter::shared()->post(kApnChangedNotification);
}

const char* HttpRequestManager::apnImpGetApnString() const {
  static constexpr const char* names[] = {"n/a", "cmnet", "cmnet", "3g", "4g", "wifi"};
  return names[static_cast<int>(getApnType())];
}

QString HttpRequestManager::mccmncStr() const {
  return countryCode_.isEmpty() || networkCode_.isEmpty() ? QString() : countryCode_ + networkCode_;
}

}  // namespace webnet
