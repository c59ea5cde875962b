#include "sdk/chatapp/analytics/Sessions.h"

#include "base/Clock.h"
#include "base/RandomSource.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/chatapp/analytics/YELKGXOConfig.h"
#include "sdk/chatapp/analytics/YELKGXOStore.h"

namespace yelk {
namespace {

constexpr int64_t kSecondsPerDay = 86'400;

uint32_t now() {
  return static_cast<uint32_t>(base::clock().wallSeconds());
}

}  // namespace

void Sessions::noteActivity(const YELKGXOOptions& options) {
  // A clock that was set back counts as a pause, too.
  const auto pause = static_cast<uint32_t>(now() - lastActiveTs_);
  if (pause >= YELKGXOConfig::current()->sessionTimeoutSecs) begin(options);
  touch(options);
}

void Sessions::touch(const YELKGXOOptions& options) {
  if (sessionID_ == 0 || expireDayTimestamp_ <= now()) begin(options);
  lastActiveTs_ = now();
}

void Sessions::report(YELKGXOEvent::Kind kind, const YELKGXOOptions& options) {
  touch({.appkey = options.appkey});
  router_.reportEvent({std::move(kind), sessionID_, now(), options});
}

void Sessions::reportApart(YELKGXOEvent::Kind kind, const YELKGXOOptions& options) {
  router_.reportEvent({std::move(kind), generateSessionID(), now(), options});
}

void Sessions::tryReportAdditionInfo(bool force, const YELKGXOOptions& options) {
  if (std::exchange(isAdditionSent_, true) && !force) return;
  if (YELKGXOConfig::current()->kx.isNull()) return;
  router_.reportEvent({YELKGXOAdditionEvent(), sessionID_, now(), options});
}

uint32_t Sessions::generateSessionID() {
  router_.resetSessionCount();
  const QDateTime local = platform::now();
  const int64_t sinceMidnight = local.time().msecsSinceStartOfDay() / 1000;
  expireDayTimestamp_ = local.toSecsSinceEpoch() - sinceMidnight + kSecondsPerDay;
  return 1 + static_cast<uint32_t>(base::random().below(INT32_MAX));
}

void Sessions::begin(const YELKGXOOptions& options) {
  sessionID_ = generateSessionID();
  if (YELKGXOConfig::current()->reportStrategy == YELKGXOStrategy::appLaunch) {
    YELKGXOStore::getInstance()->sendCachedEvents(YELKGXOStore::kAll);
  }
  router_.reportEvent({YELKGXOSessionEnv(), sessionID_, now(), options});
  tryReportAdditionInfo(true, {.appkey = options.appkey});
}

}  // namespace yelk
