#include "sdk/chatapp/analytics/ReportRouter.h"

#include "base/Clock.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/chatapp/analytics/Log.h"
#include "sdk/chatapp/analytics/YELKGXODispatcher.h"
#include "sdk/chatapp/analytics/YELKGXOStore.h"

namespace yelk {
namespace {

using platform::NetworkFacts;
using Strategy = YELKGXOStrategy;

constexpr size_t kMostCachedEvents = 128;
const QString kSDKDataSendTimestamp = QStringLiteral("YELKGXO_SDK_DATA_SENT_TS");

YELKGXOStore& store() {
  return *YELKGXOStore::getInstance();
}

void sendAllStored() {
  store().sendCachedEvents(YELKGXOStore::kAll);
}

void sendNow(const YELKGXOStoreEvent& event) {
  // Older events must not be overtaken.
  if (store().storedEventCount() != 0) return store().storeEvent(event, sendAllStored);
  YELKGXODispatcher::getInstance()->send({event.content}, [event](bool isAccepted) {
    isAccepted ? sendAllStored() : store().storeEvent(event);
  });
}

void sendFullBatch() {
  const uint32_t count = store().storedEventCount();
  const uint32_t least = YELKGXOConfig::current()->minBatchReportCount;
  if (count < least) return debug(QString("Stored event count:%1").arg(count));
  store().sendCachedEvents(static_cast<int>(least));
}

void sendWhenPeriodIsOver() {
  const auto& defaults = platform::UserDefaults::standard();
  const int64_t now = base::clock().wallSeconds();
  const int64_t last = defaults->integer(kSDKDataSendTimestamp);
  // The clock may have been ahead.
  const int64_t age = now - last;
  if (age >= 0 && age < int64_t{YELKGXOConfig::current()->sendPeriodMinutes} * 60) return;
  if (last != 0) sendAllStored();
  defaults->set(kSDKDataSendTimestamp, qint64(now));
}

void route(const YELKGXOStoreEvent& event, Strategy strategy, bool isSmart) {
  const NetworkFacts::Status network = NetworkFacts::current().status;
  const bool isWifi = network == NetworkFacts::wifi;
  if (strategy == Strategy::onlyWifiNoCache) {
    if (!isWifi) return debug("Disard event since no active wifi network.");
    return YELKGXODispatcher::getInstance()->send({event.content}, [](bool) {});
  }
  if (network == NetworkFacts::none) {
    debug("Store event since no active network.");
    return store().storeEvent(event);
  }
  switch (isSmart && isWifi ? Strategy::instant : strategy) {
    case Strategy::instant:
      return sendNow(event);
    case Strategy::batch:
      return store().storeEvent(event, sendFullBatch);
    case Strategy::onlyWifi:
      return isWifi ? sendNow(event) : store().storeEvent(event);
    case Strategy::period:
      return store().storeEvent(event, sendWhenPeriodIsOver);
    case Strategy::appLaunch:
    case Strategy::developer:
      return store().storeEvent(event);
    default:
      debug(QString("Not supported report strategy:%1").arg(static_cast<int>(strategy)));
  }
}

}  // namespace

void ReportRouter::start() {
  isStarted_ = true;
  for (const YELKGXOEvent& event : std::exchange(cachedEvents_, {})) reportOneEvent(event);
}

void ReportRouter::reportEvent(YELKGXOEvent event) {
  if (isStarted_) return reportOneEvent(event);
  warn("[WARN]YELKGXO's init method is NOT invoked.");
  if (cachedEvents_.size() >= kMostCachedEvents) {
    return warn("[ERROR]Too many cached sending events befor YELKGXO started.");
  }
  cachedEvents_.push_back(std::move(event));
}

void ReportRouter::reportOneEvent(const YELKGXOEvent& event) {
  const auto config = YELKGXOConfig::current();
  const int32_t limit = config->maxSessionStatReportCount;
  if (!config->statEnable || (limit > 0 && sessionStatReportCount_ >= limit)) return;
  ++sessionStatReportCount_;

  // Written once: an event that is sent again has the same text and number.
  const QString text = event.toJsonString(++sequenceNumber_);
  if (config->debugEnable) debug("Report event :" + text);
  if (text.size() > config->maxReportEventLength && event.getType() != YELKGXOErrorEvent::kType) {
    return debug(QString("[ERROR]Too large event content length to report:%1").arg(text.size()));
  }
  route({.content = text, .ts = event.ts},
        event.options.isRealTime ? Strategy::instant : config->reportStrategy,
        config->smartReporting);
}

}  // namespace yelk
