#include "sdk/chatapp/analytics/YELKGXO.h"

#include <QVersionNumber>

#include "sdk/chatapp/analytics/Engine.h"
#include "sdk/chatapp/analytics/Log.h"
#include "sdk/chatapp/analytics/YELKGXOStore.h"

using yelk::debug;
using yelk::Engine;

namespace {

bool isGiven(const QString& text, const char* what) {
  if (text.isEmpty()) debug(QString("[ERROR]Failed to trace nil/empty %1.").arg(what));
  return !text.isEmpty();
}

QString timingKey(const QString& id, const YELKGXO::Args& args) {
  return id + '[' + args.value_or(QStringList()).join(QString());
}

QString timingKey(const QString& id, const YELKGXO::Props& props) {
  QString key = id + '{';
  if (!props) return key;
  for (const auto& [name, value] : props->asKeyValueRange()) key += name + value;
  return key;
}

void report(const YELKGXOEvent::Kind& kind, const YELKGXOOptions& options) {
  Engine::postIfEnabled([=](Engine& engine) { engine.sessions().report(kind, options); });
}

void reportCustom(const YELKGXOCustomEvent& event, const YELKGXOOptions& options) {
  Engine::postIfEnabled([=](Engine& engine) {
    engine.sessions().tryReportAdditionInfo(false, {});
    engine.sessions().report(event, options);
  });
}

void beginTimed(const QString& key, const QString& id, const YELKGXOOptions& options) {
  if (!isGiven(id, "event_id")) return;
  Engine::postIfEnabled([=](Engine& engine) { engine.beginTimedEvent(key, id, options); });
}

void endTimed(const QString& key, const YELKGXOCustomEvent& event, const YELKGXOOptions& options) {
  if (!isGiven(event.eventID, "event_id")) return;
  Engine::postIfEnabled([=](Engine& engine) { engine.endTimedEvent(key, event, options); });
}

}  // namespace

void YELKGXO::startWithAppkey(const QString& appkey) {
  if (appkey.isEmpty()) return debug("[ERROR]Failed to start YELKGXO sdk with nil/empty appkey.");
  Engine::post([appkey](Engine& engine) {
    YELKGXOConfig::change([&](YELKGXOConfig& config) {
      config.appkey = config.appkey.isNull() ? appkey : config.appkey + '|' + appkey;
    });
    debug("YELKGXO instance started");
    engine.start();
    engine.sessions().noteActivity();
  });
}

bool YELKGXO::startWithAppkey(const QString& appkey, const QString& checkedSdkVersion) {
  if (QVersionNumber::fromString(checkedSdkVersion) > QVersionNumber::fromString(kVersion)) {
    debug(QString("[ERROR]Current SDK's version %1 is lower than expected %2, use latest YELKGXO "
                  "SDK instead.")
              .arg(kVersion, checkedSdkVersion));
    YELKGXOConfig::change([](YELKGXOConfig& config) { config.statEnable = false; });
    return false;
  }
  startWithAppkey(appkey);
  return true;
}

void YELKGXO::commitCachedStats(int count) {
  Engine::post([count](Engine& engine) {
    if (engine.isStarted()) YELKGXOStore::getInstance()->sendCachedEvents(count);
  });
}

QString YELKGXO::getYELKGXOUDID() {
  return YELKGXOStore::getInstance()->getYELKGXOStoredUid();
}

// ---- Sessions and page views.

void YELKGXO::startNewSession(bool isRealTime) {
  Engine::post([=](Engine& engine) { engine.sessions().noteActivity({.isRealTime = isRealTime}); });
}

void YELKGXO::stopSession() {
  Engine::post([](Engine& engine) {
    if (engine.isStarted()) engine.sessions().stop();
  });
}

void YELKGXO::trackPageViewBegin(const QString& page, const Options& options) {
  if (!isGiven(page, "page")) return;
  Engine::postIfEnabled([=](Engine& engine) {
    engine.setCurrentPage(page);
    engine.beginPageView(page, options);
  });
}

void YELKGXO::trackPageViewEnd(const QString& page, const Options& options) {
  if (!isGiven(page, "page")) return;
  Engine::postIfEnabled([=](Engine& engine) {
    engine.endPageView(page, options);
    engine.setCurrentPage({});
  });
}

void YELKGXO::trackDirectPageViewBegin(const QString& page, const Options& options) {
  if (!isGiven(page, "page")) return;
  Engine::post([=](Engine& engine) { engine.beginPageView(page, options); });
}

void YELKGXO::trackDirectPageViewEnd(const QString& page, const Options& options) {
  if (!isGiven(page, "page")) return;
  Engine::post([=](Engine& engine) { engine.endPageView(page, options); });
}

// ---- Custom events.

void YELKGXO::trackCustomEvent(const QString& id, const Args& args, const Options& options) {
  if (id.isNull()) return debug("[ERROR]Failed to trace nil event_id.");
  reportCustom({.eventID = id, .args = args}, options);
}

void YELKGXO::trackCustomEventBegin(const QString& id, const Args& args, const Options& options) {
  beginTimed(timingKey(id, args), id, options);
}

void YELKGXO::trackCustomEventEnd(const QString& id, const Args& args, const Options& options) {
  endTimed(timingKey(id, args), {.eventID = id, .args = args}, options);
}

void YELKGXO::trackCustomKeyValueEvent(const QString& id, const Props& props,
                                       const Options& options) {
  if (isGiven(id, "event_id")) reportCustom({.eventID = id, .kvs = props}, options);
}

void YELKGXO::trackCustomKeyValueEventBegin(const QString& id, const Props& props,
                                            const Options& options) {
  beginTimed(timingKey(id, props), id, options);
}

void YELKGXO::trackCustomKeyValueEventEnd(const QString& id, const Props& props,
                                          const Options& options) {
  endTimed(timingKey(id, props), {.eventID = id, .kvs = props}, options);
}

// ---- Errors and identity.

void YELKGXO::trackError(const QString& error, const Options& options) {
  if (isGiven(error, "error")) report(YELKGXOErrorEvent{.error = error}, options);
}

void YELKGXO::trackException(const std::exception& exception, const QStringList& callStack,
                             const Options& options) {
  const YELKGXOErrorEvent event{.error = exception.what() + ('\n' + callStack.join('\n')),
                                .attr = 1};
  Engine::postIfEnabled([=](Engine& engine) { engine.sessions().reportApart(event, options); });
}

void YELKGXO::reportKX(const QString& number, const Options& options) {
  Engine::postIfEnabled([=](Engine& engine) {
    YELKGXOConfig::change([&](YELKGXOConfig& config) { config.kx = number; });
    engine.sessions().touch({.appkey = options.appkey});
    engine.sessions().tryReportAdditionInfo(true, options);
  });
}

void YELKGXO::reportAccount(const QString& account, uint32_t type, const QString& ext,
                            const Options& options) {
  Engine::postIfEnabled([=](Engine& engine) {
    YELKGXOConfig::change([&](YELKGXOConfig& config) {
      config.account = account;
      config.accountType = static_cast<int8_t>(type);
      config.accountExt = ext;
    });
    if (account.isNull()) return engine.sessions().touch({.appkey = options.appkey});
    engine.sessions().report(YELKGXOAccountEvent(), options);
  });
}

void YELKGXO::reportAppMonitorStat(const YELKGXOAppMonitorStat& stat, const Options& options) {
  if (stat.interface.isNull()) {
    return debug(
        "[ERROR]Invalid arguments for reportAppMonitorStat:NULL stat object or null interface name "
        "in stat object.");
  }
  report(YELKGXOMonitorStatEvent{stat}, options);
}

void YELKGXO::trackGameUser(const QString& uid, const QString& world, const QString& level,
                            const Options& options) {
  if (uid.isNull()) return debug("[ERROR]Invalid arguments for trackGameUser: null uid.");
  report(YELKGXOGameUserEvent{uid, world, level}, options);
}
