#include "sdk/chatapp/analytics/Engine.h"

#include "base/Clock.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "sdk/chatapp/analytics/Log.h"
#include "sdk/chatapp/analytics/YELKGXODataConfigHolder.h"
#include "sdk/chatapp/analytics/YELKGXOHelper.h"
#include "sdk/chatapp/analytics/YELKGXOStore.h"

namespace yelk {
namespace {

bool isFull(qsizetype openCount) {
  return openCount >= YELKGXOConfig::current()->maxParallelTimingEvents;
}

uint32_t durationSince(int64_t beginTime) {
  return static_cast<uint32_t>(std::max<int64_t>(base::clock().wallSeconds() - beginTime, 1));
}

}  // namespace

void Engine::post(Work work) {
  Engine& engine = *base::shared<Engine>();
  engine.queue_.async([&engine, work = std::move(work)] {
    if (YELKGXOConfig::current()->statEnable) work(engine);
  });
}

void Engine::postIfEnabled(Work work) {
  post([work = std::move(work)](Engine& engine) {
    if (YELKGXOHelper::getInstance()->checkYELKGXOEnable()) work(engine);
  });
}

Engine::Engine() {
  onLifeCycle(platform::kApplicationWillResignActive, [](Engine& self) {
    self.sessions_.touch();
    if (!self.currentPage_.isNull()) self.endPageView(self.currentPage_, {});
  });
  onLifeCycle(platform::kApplicationDidEnterBackground,
              [](Engine& self) { self.sessions_.touch(); });
  onLifeCycle(platform::kApplicationWillEnterForeground,
              [](Engine& self) { self.sessions_.noteActivity(); });
  onLifeCycle(platform::kApplicationDidBecomeActive, [](Engine& self) {
    self.sessions_.noteActivity();
    if (!self.currentPage_.isNull()) self.beginPageView(self.currentPage_, {});
  });
  observer_.observe(platform::kApplicationWillTerminate, [this](const auto&) {
    debug("YELKGXO shutdown.");
    queue_.sync([] { YELKGXOStore::getInstance()->close(); });
  });
}

void Engine::onLifeCycle(const QString& notification, Work work) {
  observer_.observe(notification, [work = std::move(work)](const auto&) {
    post([work](Engine& self) {
      if (self.isStarted()) work(self);
    });
  });
}

void Engine::start() {
  if (isStarted()) return;
  YELKGXOStore& store = *YELKGXOStore::getInstance();
  YELKGXOHelper::getInstance()->setYELKGXOEnableFlag(true);
  store.launch();
  for (const YELKGXODataConfig& config : store.loadConfig()) {
    YELKGXODataConfigHolder::getInstance()->setConfig(config);
  }
  YELKGXOHelper::getInstance()->getUser();
  if (YELKGXOConfig::current()->reportStrategy == YELKGXOStrategy::appLaunch) {
    store.sendCachedEvents(YELKGXOStore::kAll);
  }
  router_.start();
}

void Engine::beginPageView(const QString& page, const YELKGXOOptions& options) {
  debug("Trace begin page:" + page);
  sessions_.tryReportAdditionInfo(false, {.appkey = options.appkey});
  if (timedPages_.contains(page)) return debug("[ERROR]Duplicate entry page " + page);
  if (isFull(timedPages_.size())) return debug("[ERROR]Too many parallel page events in memory.");
  timedPages_[page] = base::clock().wallSeconds();
  sessions_.noteActivity({.appkey = options.appkey});
}

void Engine::endPageView(const QString& page, const YELKGXOOptions& options) {
  if (!timedPages_.contains(page)) return debug("[ERROR]NULL entry for page:" + page);
  start();
  sessions_.report(YELKGXOPageView{.page = page,
                                   .refer = std::exchange(lastPage_, page),
                                   .duration = durationSince(timedPages_.take(page))},
                   options);
}

void Engine::beginTimedEvent(const QString& key, const QString& id, const YELKGXOOptions& options) {
  sessions_.tryReportAdditionInfo(false, {.appkey = options.appkey});
  if (timedEvents_.contains(key)) {
    return debug(QString("[ERROR]Duplicate key %1 for event_id:%2").arg(key, id));
  }
  if (isFull(timedEvents_.size())) return debug("[ERROR]Too many parallel events in memory.");
  timedEvents_[key] = base::clock().wallSeconds();
}

void Engine::endTimedEvent(const QString& key, YELKGXOCustomEvent event,
                           const YELKGXOOptions& options) {
  if (!timedEvents_.contains(key)) {
    return debug(QString("[ERROR]NULL key %1 for event_id:%2").arg(key, event.eventID));
  }
  event.duration = durationSince(timedEvents_.take(key));
  sessions_.report(std::move(event), options);
}

}  // namespace yelk
