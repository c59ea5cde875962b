#include <gtest/gtest.h>

#include <QJsonArray>
#include <QJsonDocument>

#include "base/Files.h"
#include "base/Inflate.h"
#include "base/testing/QuietLog.h"
#include "base/testing/Seeds.h"
#include "platform/ciphers/Ciphers.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Json.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/chatapp/analytics/ReportBody.h"
#include "sdk/chatapp/analytics/YELKGX.h"
#include "sdk/chatapp/analytics/YELKGXO.h"
#include "sdk/chatapp/analytics/YELKGXOConfig.h"
#include "service/simulated/SimulatedHome.h"

namespace {

using namespace std::chrono_literals;
using platform::NetworkFacts;
using Sizes = std::vector<qsizetype>;
using Strategy = YELKGXOStrategy;

QJsonArray eventsOf(const base::HttpRequest& report) {
  const std::string key = service::SimulatedHome::deployment().text("chat.analytics.key");
  std::string json = platform::rc4(key, report.body).value();
  if (report.header("Content-Encoding") == "rc4,gzip") {
    json = base::inflate(std::string_view(json).substr(sizeof(uint32_t)), 1 << 20).value();
  }
  return QJsonDocument::fromJson(json.c_str()).array();
}

/// A phone that can be killed, and a collector that notes what it accepts.
struct Rig {
  explicit Rig(uint64_t seed = 1) : machine(seed) {
    machine.setWallMs(1'800'000'000'000);
    home.web().add("/mstat/report", [this](const base::HttpRequest& request) {
      ++requests;
      if (fails()) return base::HttpResponse{.status = 500};
      const QJsonArray batch = eventsOf(request);
      sizes.push_back(batch.size());
      for (const QJsonValue event : batch) events << event.toObject();
      return base::HttpResponse{.body = response};
    });
  }
  ~Rig() {
    if (phone) machine.kill(phone);
  }

  void start(NetworkFacts::Status network, const std::function<void(YELKGXOConfig&)>& edit = {}) {
    if (phone) machine.kill(phone);
    phone = machine.start("phone");
    machine.call(phone, [&] {
      platform::setRootFolder(QString::fromStdString(folder.path()));
      platform::setDeployment(home.deployment());
      platform::HttpClient::setSharedTransport(home.downloads(0));
      NetworkFacts::set({.status = network});
      if (edit) YELKGXOConfig::change(edit);
      YELKGX::startWithAppkey("gx0001");
    });
  }
  void run(
      const base::Block& block = [] {}, base::Millis time = 5s) {
    machine.call(phone, block);
    machine.runFor(time);
  }
  void track(int count, base::Millis time = 5s) {
    run(
        [&] {
          for (int i = 0; i < count; ++i) YELKGXO::trackCustomEvent(QString::number(tracked++), {});
        },
        time);
  }
  /// One member of each event of a type.
  QStringList values(int type, const char* key) const {
    QStringList found;
    for (const QJsonObject& event : events) {
      if (event["et"] == type) found << event[key].toVariant().toString();
    }
    return found;
  }

  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  base::Simulation machine;
  service::SimulatedHome home{machine, runtime::SimulatedNetwork::make()};
  base::Simulation::Program phone;
  std::function<bool()> fails = [] { return false; };
  std::string response;
  int tracked = 0;
  int requests = 0;
  Sizes sizes;
  QList<QJsonObject> events;
};

auto strategy(Strategy chosen) {
  return [chosen](YELKGXOConfig& config) { config.reportStrategy = chosen; };
}

TEST(ChatAnalytics, ABodyIsCompressedFrom256BytesOn) {
  // The published RC4 vector for "Key" and "Plaintext".
  EXPECT_EQ(yelk::encodeReport("Plaintext", "Key")->bytes, "\xBB\xF3\x16\xE8\xD9\x40\xAF\x0A\xD3");
  EXPECT_EQ(yelk::encodeReport(std::string(255, 'x'), "Key")->encoding, "rc4");
  const auto body = yelk::encodeReport(std::string(256, 'x'), "Key");
  EXPECT_EQ(body->encoding, "rc4,gzip");
  EXPECT_EQ(platform::rc4("Key", body->bytes)->substr(0, 6), std::string("\0\0\1\0\x1F\x8B", 6));
}

TEST(ChatAnalytics, StrategyAndNetworkDecideWhatIsSent) {
  // A session event and 30 others: how many leave now, and how many are kept for the next start.
  const struct {
    Strategy strategy;
    NetworkFacts::Status network;
    qsizetype sent, kept;
  } cases[] = {
      {Strategy::instant, NetworkFacts::cellular, 31, 0},
      {Strategy::instant, NetworkFacts::none, 0, 31},
      {Strategy::batch, NetworkFacts::cellular, 30, 1},
      {Strategy::appLaunch, NetworkFacts::cellular, 0, 31},
      {Strategy::appLaunch, NetworkFacts::wifi, 31, 0},
      {Strategy::onlyWifi, NetworkFacts::cellular, 0, 31},
      {Strategy::period, NetworkFacts::cellular, 0, 31},
      {Strategy::onlyWifiNoCache, NetworkFacts::wifi, 31, 0},
      {Strategy::onlyWifiNoCache, NetworkFacts::cellular, 0, 0},
      {Strategy(8), NetworkFacts::cellular, 0, 0},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(&each - cases);
    Rig rig;
    rig.start(each.network, strategy(each.strategy));
    for (int i = 0; i < 30; ++i) rig.track(1, 1s);
    EXPECT_EQ(std::exchange(rig.events, {}).size(), each.sent);
    rig.start(NetworkFacts::wifi);
    rig.run();
    EXPECT_EQ(rig.events.size() - 1, each.kept);
  }
}

TEST(ChatAnalytics, AClockThatWasAYearAheadDelaysNothing) {
  Rig rig;
  const int64_t now = rig.machine.clock().wallMs();
  rig.machine.setWallMs(now + 365 * 24 * 3'600'000LL);
  rig.start(NetworkFacts::cellular, strategy(Strategy::period));
  rig.track(1);
  rig.machine.setWallMs(now);
  rig.track(1);
  EXPECT_EQ(rig.events.size(), 3);
}

TEST(ChatAnalytics, StoredEventsLeaveInBatchesAndTenFailuresDropOne) {
  Rig rig;
  rig.start(NetworkFacts::cellular, strategy(Strategy::developer));
  const auto commit = [&](int count) { rig.run([=] { YELKGXO::commitCachedStats(count); }); };
  rig.track(69);
  commit(-1);
  EXPECT_EQ(std::exchange(rig.sizes, {}), Sizes({30, 30, 10}));
  rig.track(12);
  commit(5);
  EXPECT_EQ(rig.sizes, Sizes({5, 5}));

  rig.fails = [] { return true; };
  rig.requests = 0;
  for (int attempt = 0; attempt < 12; ++attempt) commit(-1);
  EXPECT_EQ(rig.requests, 10);
}

TEST(ChatAnalytics, AFullStoreLosesOnlyItsOldestAndACorruptOneBeginsAnew) {
  Rig rig;
  rig.start(NetworkFacts::none, [](YELKGXOConfig& config) { config.maxStoreEventCount = 4; });
  rig.run();
  for (int i = 0; i < 8; ++i) rig.track(1);
  rig.run([] { YELKGXO::trackCustomEvent(QString(5000, 'x'), {}); });
  rig.start(NetworkFacts::wifi);
  rig.run();
  EXPECT_EQ(rig.values(1000, "ei"), QStringList({"4", "5", "6", "7"}));

  QString path;
  rig.run([&] {
    path = platform::documentsFolder() + "/.marvane_gxo_analysis.db";
    platform::Application::shared()->terminate();
  });
  ASSERT_TRUE(base::replaceFile(path.toStdString(), std::string(8192, 'x')));
  rig.start(NetworkFacts::none);
  rig.track(1);
  rig.start(NetworkFacts::wifi);
  rig.run();
  EXPECT_EQ(rig.values(1000, "ei").last(), "8");
}

TEST(ChatAnalytics, ASessionEndsWithAPauseOrTheDay) {
  Rig rig;
  rig.start(NetworkFacts::wifi);
  const auto leaveFor = [&](base::Millis time) {
    rig.run([] { platform::Application::shared()->enterBackground(); }, time);
    rig.run([] { platform::Application::shared()->enterForeground(); });
    return rig.values(2, "si").size();
  };
  rig.run([] { platform::Application::shared()->becomeActive(); });
  rig.run([] { YELKGXO::trackPageViewBegin("home"); }, 7s);
  EXPECT_EQ(leaveFor(29s), 1);
  EXPECT_EQ(leaveFor(31s), 2);
  EXPECT_EQ(rig.values(1000, "ei"), QStringList(2, "onBackground_GX"));
  EXPECT_EQ(rig.values(1000, "ky").first(), "GXSDKgx0001");
  EXPECT_EQ(rig.values(1, "du"), QStringList({"7", "5"}));
  EXPECT_EQ(rig.values(1, "rf"), QStringList({"", "-"}));

  rig.machine.runFor(24h);
  rig.track(1);
  EXPECT_EQ(rig.values(2, "ut"), QStringList({"0", "0", "1"}));
  EXPECT_EQ(rig.values(1000, "si").last(), rig.values(2, "si").last());
}

TEST(ChatAnalytics, EventsCarryTheirOwnMembers) {
  Rig rig;
  rig.start(NetworkFacts::wifi);
  const YELKGXO::Props props = QMap<QString, QString>{{"k", "v"}};
  rig.run([&] {
    YELKGXO::trackCustomKeyValueEventBegin("timed", props);
    YELKGXO::trackCustomEventEnd("timed", {});
  });
  rig.events.clear();
  rig.run([&] {
    YELKGXO::trackCustomKeyValueEventEnd("timed", props);
    YELKGXO::reportKX("42");
    YELKGXO::reportAccount("ada", 255, {});
    YELKGXO::reportAppMonitorStat({.interface = "list", .consumedMilliseconds = 9});
    YELKGXO::trackGameUser("u", "w", {});
    YELKGXO::trackError(QString(60, 'e').append('\n').repeated(150));
  });
  const char* const expected[] = {
      R"({"du":5,"ei":"timed","et":1000,"kv":{"k":"v"}})",
      R"({"et":1001,"kx":"42"})",
      R"({"acc":{"a":"ada","t":-1},"et":1001,"kx":"ada"})",
      R"({"cn":"WIFI","et":1002,"na":"list","op":"","rc":0,"rp":0,"rq":0,"rt":0,"sp":1,"tm":9})",
      R"({"et":1003,"gid":"u","wod":"w"})",
  };
  ASSERT_EQ(rig.events.size(), 6);
  for (size_t index = 0; index < std::size(expected); ++index) {
    QJsonObject event = rig.events[index];
    for (const char* key :
         {"ts", "si", "idx", "sv", "ut", "ch", "av", "mc", "ui", "mid", "ifv", "ky"}) {
      EXPECT_FALSE(event.take(key).isUndefined()) << key;
    }
    EXPECT_EQ(platform::toJson(event).toStdString(), expected[index]);
  }
  EXPECT_EQ(rig.values(3, "er").first().count('\n'), 99);
  EXPECT_EQ(platform::jsonObject(rig.values(3, "errkv").first().toUtf8())["kx"], "42");
}

TEST(ChatAnalytics, AnOnlineConfigurationHoldsAfterARestart) {
  const struct {
    const char* response;
    qsizetype sessions, others;
  } cases[] = {
      {R"({"cfg":{"1":{"c":{"rs":1},"v":1,"m":""}}})", 1, 1},
      {R"({"cfg":{"1":{"c":{"rs":1},"v":0,"m":""}}})", 0, 0},
      {R"({"cfg":{"1":{"c":{"rs":1},"v":1,"m":""}},"mid":1})", 0, 0},
      {R"({"cfg":{"1":{"c":{"rs":1,"__HIBERNATE__":"1.4.0"},"v":1,"m":""}}})", 1, 1},
      {R"({"cfg":{"1":{"c":{"rs":1,"__HIBERNATE__":"1.10"},"v":1,"m":""}}})", 0, 0},
      {R"({"cfg":{"1":{"c":{"rs":1,"__YELKGXO_KILL__":{"sv":"1.4.1"}},"v":1,"m":""}}})", 1, 0},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.response);
    Rig rig;
    rig.response = each.response;
    rig.start(NetworkFacts::wifi);
    rig.run();
    rig.events.clear();
    rig.start(NetworkFacts::cellular);
    rig.track(1);
    EXPECT_EQ(rig.values(2, "si").size(), each.sessions);
    EXPECT_EQ(rig.values(1000, "ei").size(), each.others);
  }
}

TEST(ChatAnalytics, TheCloudHandsOutItsConfiguration) {
  Rig rig;
  rig.home.kill();
  rig.home.start();
  ASSERT_TRUE(base::replaceFile(rig.home.folder() / "chat-analytics.json",
                                R"({"cfg":{"2":{"c":{"colour":"red"},"v":1,"m":""}}})"));
  rig.start(NetworkFacts::wifi);
  rig.run();
  rig.run([] { EXPECT_EQ(YELKGXOConfig::getCustomProperty("colour", "none"), "red"); });
}

TEST(ChatAnalytics, NoStoredEventIsLostOrSentTwiceInOneRun) {
  base::testing::forSeeds(10, [](uint64_t seed) {
    Rig rig(seed);
    auto& random = rig.machine.random();
    // Fewer failures than an event may suffer.
    int failuresLeft = 9;
    rig.fails = [&] { return random.below(3) == 0 && failuresLeft-- > 0; };
    QSet<QString> arrived;
    const auto endRun = [&] {
      rig.machine.kill(std::exchange(rig.phone, nullptr));
      rig.machine.runFor(5s);
      const QStringList ids = rig.values(1000, "ei");
      const QSet<QString> distinct(ids.begin(), ids.end());
      EXPECT_EQ(distinct.size(), ids.size());
      arrived += distinct;
      rig.events.clear();
    };
    for (int run = 0; run < 4; ++run) {
      rig.start(NetworkFacts::cellular, strategy(Strategy::developer));
      rig.track(static_cast<int>(random.below(70)), 1s);
      endRun();
      // The kill comes before, between and after the requests and their responses.
      rig.start(NetworkFacts::cellular);
      const uint64_t lastStep = rig.machine.steps() + random.below(60);
      rig.machine.runUntil([&] { return rig.machine.steps() >= lastStep; }, 5s);
      endRun();
    }
    failuresLeft = 0;
    rig.start(NetworkFacts::cellular);
    rig.run();
    endRun();
    EXPECT_EQ(arrived.size(), rig.tracked);
  });
}

}  // namespace
