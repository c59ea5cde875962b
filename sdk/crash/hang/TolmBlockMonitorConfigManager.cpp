#include "sdk/crash/hang/TolmBlockMonitorConfigManager.h"

#include <algorithm>

#include "base/Clock.h"
#include "base/Format.h"
#include "base/Log.h"
#include "base/Process.h"
#include "base/Text.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/records/PropertyList.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/crash/TolmLog.h"
#include "sdk/crash/TolmModelBase.h"

namespace {

using Network = TolmBlockMonitorConfigManager::Network;

const QString kConfigDayKey = QStringLiteral("block_today_config");

/// They name both a limit of the strategy and a counter of the day.
struct Keys {
  const char* count;
  const char* kilobytes;
};

Keys keysFor(Network network) {
  return network == Network::wifi ? Keys{"B9", "B10"} : Keys{"B7", "B8"};
}

std::optional<int32_t> numberIn(const tolm::TextMap& values, const char* key) {
  return base::toNumber<int32_t>(tolm::valueOf(values, key));
}

QString dayFile() {
  return QString::fromStdString(TolmModelBase::getDefualtAnaModel()->folder /
                                ".blocktodayconfig.plist");
}

QVariantMap loadTodayConfig() {
  const QString today = QString::number(base::clock().wallSeconds() / 86'400 * 86'400);
  const QVariantMap stored =
      platform::PropertyList::read(platform::files::read(dayFile()).value_or(QByteArray())).toMap();
  return stored.value(kConfigDayKey) == today ? stored : QVariantMap{{kConfigDayKey, today}};
}

}  // namespace

const std::shared_ptr<TolmBlockMonitorConfigManager>&
TolmBlockMonitorConfigManager::sharedManager() {
  return base::shared<TolmBlockMonitorConfigManager>();
}

Network TolmBlockMonitorConfigManager::currentNetwork() {
  const auto status = platform::NetworkFacts::current().status;
  if (status == platform::NetworkFacts::none) return Network::unknown;
  return status == platform::NetworkFacts::wifi ? Network::wifi : Network::mobile;
}

void TolmBlockMonitorConfigManager::updateStrategy(const tolm::TextMap& values) {
  monitorEnable_ = tolm::valueOf(values, "B1") == "1";
  reporterEnable_ = tolm::valueOf(values, "B2") == "1";
  if (monitorEnable_) blockTimeout_ = numberIn(values, "B3").value_or(blockTimeout_);
  if (!reporterEnable_) return;
  for (const char* key : {"B7", "B8", "B9", "B10"}) {
    if (const auto limit = numberIn(values, key)) limits_[key] = std::max(*limit, 0);
  }
}

int64_t TolmBlockMonitorConfigManager::isLimitToReport() const {
  const Network network = currentNetwork();
  if (network == Network::unknown) return 0;
  const Keys keys = keysFor(network);
  const auto limit = [this](const char* key) {
    return limits_.contains(key) ? limits_.at(key) : 0;
  };
  const QVariantMap today = loadTodayConfig();
  if (today.value(keys.count).toInt() >= limit(keys.count)) {
    const int64_t residual =
        limit(keys.count) * limit(keys.kilobytes) - today.value(keys.kilobytes).toInt();
    if (residual < 1) return 0;
    if (network == Network::wifi)
      tolm::logWarning("WiFi residual traffic: " + std::to_string(residual));
  }
  return limit(keys.kilobytes) * 1024;
}

void TolmBlockMonitorConfigManager::updateTodayConfig(int64_t bytesSent, Network network) {
  if (bytesSent < 1 || network == Network::unknown) return;
  const Keys keys = keysFor(network);
  QVariantMap today = loadTodayConfig();
  today[keys.count] = QString::number(today.value(keys.count).toInt() + 1);
  today[keys.kilobytes] = QString::number(today.value(keys.kilobytes).toInt() + bytesSent / 1024);
  const bool written = platform::files::replace(
      dayFile(), platform::PropertyList::write(today, platform::PropertyList::Form::xml));
  tolm::logInfo(base::format("BlockMonitorConfig: %s to update the today config to the file %s",
                             written ? "sucess" : "fail", qPrintable(dayFile())));
}
