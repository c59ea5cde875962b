#include <gtest/gtest.h>

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelHeartbeats.h"
#include "sdk/link/core/QelSegmentSizes.h"
#include "sdk/link/request/QelPushManager.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/session/QelHorseRaceManager.h"
#include "sdk/link/session/QelIpSpeedTestManager.h"
#include "sdk/link/session/QelWifiAuthManager.h"
#include "sdk/link/session/SpeedTestRequests.h"
#include "sdk/link/session/testing/LinkMachine.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/Gask.h"

namespace {

using namespace std::chrono_literals;

/// What the link does by itself while a signed-in user does nothing.
class Care : public testing::Test {
 protected:
  void signIn() {
    const auto login = machine.signIn();
    ASSERT_TRUE(machine.runUntil([&] { return login->successes > 0; }, 60s));
    machine.pass(5s);
  }
  void setRunMode(int mode) {
    machine.phone->facts["runmode"] = std::to_string(mode);
    machine.onTask([](WholeLink& link) {
      link.context.heartbeatManager->setRunMode(link.context.dataSource->getRunMode());
      if (link.context.dataSource->isBackground()) {
        link.context.horseRaceManager->enterBackground();
      } else {
        link.context.horseRaceManager->enterForeground();
      }
    });
  }
  /// The scenes of the heartbeats since the last question.
  std::vector<int> heartbeats() {
    std::vector<int> scenes;
    size_t count = 0;
    for (const auto& request : machine.servers->faults().requests()) {
      if (!request.command.ends_with("heartbeat") || ++count <= heartbeats_) continue;
      NEWZMF_SERVICE::QelCmdHeartBeatReq body;
      EXPECT_EQ(UnpackGask(request.body, body), Gask::Ok);
      scenes.push_back(body.scene);
    }
    heartbeats_ = count;
    return scenes;
  }
  /// What the statistics have been told of a command.
  std::vector<const QelReport*> reportsOf(const std::string& command) const {
    std::vector<const QelReport*> found;
    for (const QelReport& report : machine.link->reports->reports) {
      if (report.cmd == command) found.push_back(&report);
    }
    return found;
  }
  void setClockBack() {
    machine.machine.setWallMs(machine.machine.clock().wallMs() - base::Millis(30 * 24h).count());
  }
  int connections() {
    int count = 0;
    for (const char* address : {"10.0.0.1", "10.0.0.2", "10.0.0.3", "10.0.0.4"}) {
      count += machine.servers->takeConnections(address);
    }
    return count;
  }

  LinkMachine machine;

 private:
  size_t heartbeats_ = 0;
};

TEST_F(Care, HeartbeatsTellWhyTheyComeAndBringSettings) {
  machine.onTask([](WholeLink& link) { link.context.statisticsReportManager = link.reports; });
  signIn();
  for (const QelReport* report : reportsOf("qel.internal.heartbeat")) {
    EXPECT_GT(report->reqsize, 0);
    EXPECT_GT(report->rspsize, 0);
  }
  EXPECT_EQ(heartbeats(), (std::vector<int>{1}));
  machine.servers->server().setConfig("QELSettting", "HeartbeatInterval", "600");
  machine.pass(15min);
  EXPECT_EQ(heartbeats(), (std::vector<int>{3}));
  machine.onTask([](WholeLink& link) {
    EXPECT_EQ(link.context.configManager->commParameter.heartbeatInterval, 600);
    EXPECT_EQ(link.context.configManager->ipInfoCenter.bssid2carrier["home"], "home");
  });
  setRunMode(2);
  machine.pass(11min);
  EXPECT_EQ(heartbeats(), (std::vector<int>{6, 6}));
  setRunMode(1);
  machine.network->cut();
  machine.pass(5s);
  const auto scenes = heartbeats();
  ASSERT_FALSE(scenes.empty());
  EXPECT_EQ(scenes.back(), 2) << "a session is there again";
}

struct Pushes final : QelPushListener {
  int count = 0;
  void pushArrived(const std::string&) override { ++count; }
};

TEST_F(Care, PushesFollowTheSession) {
  const struct {
    const char* what;
    std::function<void()> happens;
  } cases[] = {
      {"nothing", [] {}},
      {"the connection breaks", [&] { machine.network->cut(); }},
      {"another network", [&] { machine.setNetwork("4", "2"); }},
      {"the session is renewed after a time-out",
       [&] {
         machine.network->forget();
         machine.ask("lost", 3s);
         machine.pass(4s);
       }},
      {"a session to a remembered address is renewed",
       [&] {
         machine.network->cut();
         machine.pass(5s);
         machine.network->forget();
         machine.ask("lost", 3s);
         machine.pass(4s);
       }},
  };
  const auto pushes = std::make_shared<Pushes>();
  machine.onTask([&](WholeLink& link) { link.context.pushManager->addListener(pushes); });
  signIn();
  for (const auto& each : cases) {
    each.happens();
    machine.pass(2s);
    pushes->count = 0;
    machine.onCloud(
        [](AccessNetwork& servers) { servers.server().push(AccessNetwork::kUser, "note", "new"); });
    machine.pass(1s);
    EXPECT_EQ(pushes->count, 1) << each.what;
  }
}

TEST_F(Care, NobodyIsKnownToTheServerBeforeTheSignIn) {
  machine.onTask([](WholeLink& link) { link.sessions->start(); });
  machine.pass(20min);
  EXPECT_TRUE(machine.isAvailable());
  EXPECT_EQ(heartbeats(), std::vector<int>{});
}

TEST_F(Care, TheBestAddressIsLookedForOnceAWeekInTheBackground) {
  signIn();
  setRunMode(2);  // notes the network
  machine.pass(1min);
  connections();
  const auto backgroundFor = [&](base::Millis time) {
    setRunMode(1);
    machine.pass(time);
    connections();
    setRunMode(2);
    machine.pass(1min);
    return connections();
  };
  EXPECT_EQ(backgroundFor(6 * 24h), 0);
  EXPECT_EQ(machine.current(), "10.0.0.1 Tcp");
  machine.network->setConditions("10.0.0.1", {.delay = 200ms});
  EXPECT_GE(backgroundFor(26h), 2);
  EXPECT_EQ(backgroundFor(1h), 0);
  setClockBack();
  EXPECT_GE(backgroundFor(1h), 2);
  EXPECT_EQ(backgroundFor(1h), 0);
  EXPECT_TRUE(machine.isAvailable());
  machine.stop();
  machine.start();
  machine.onTask([](WholeLink& link) { link.sessions->start(); });
  machine.pass(1s);
  EXPECT_EQ(machine.current(), "10.0.0.3 Tcp") << "the quickest";
}

TEST_F(Care, SegmentsShrinkOnWifiWhenRequestsTimeOut) {
  signIn();
  const auto size = [&] {
    int result = 0;
    machine.onTask([&](WholeLink& link) { result = link.context.mmsManager->getMMS(); });
    return result;
  };
  EXPECT_EQ(size(), 1424);
  machine.servers->faults().add(
      {.kind = service::AccessFault::Kind::never, .times = 3, .command = "qeltest"});
  for (int i = 0; i < 3; ++i) machine.ask("swallowed", 5s);
  machine.pass(6s);
  EXPECT_EQ(size(), 700);
  machine.setNetwork("4", "1");
  EXPECT_EQ(size(), 1424);
}

TEST_F(Care, LargeRequestsPassAWifiThatSwallowsLargePackets) {
  signIn();
  machine.network->setConditions({.largestPacket = 1300});
  const std::string data = machine.machine.random().bytes(5000);
  const auto outcome = machine.ask(data, 30s);
  machine.pass(30s);
  EXPECT_EQ(outcome->successes, 1) << outcome->error.description();
  machine.network->setConditions({.largestPacket = 800});
  machine.ask(data, 30s);
  machine.pass(40s);
  const auto next = machine.ask(data, 30s);
  machine.pass(1s);
  EXPECT_EQ(next->successes, 1) << next->error.description();
}

TEST_F(Care, MeasuresTheAddressesThatTheServerNames) {
  signIn();
  machine.onCloud([](AccessNetwork& servers) {
    servers.open("10.0.0.2", AccessNetwork::Speaks::http);
    servers.close("10.0.0.3");
    servers.server().setTestServers({{.ipText = "10.0.0.1", .port = 8000},
                                     {.ip = 0x0A000002, .port = 8000},
                                     {.ip = 0x0A000003, .port = 8000}});
  });
  const auto tester = std::make_shared<QelIpSpeedTestManager>(&machine.link->context);
  const auto reports = [&] {
    machine.onTask([&](WholeLink&) { tester->getTestIpList({}, {}); });
    machine.pass(2min);
    return machine.servers->faults().count("speed4test");
  };
  EXPECT_EQ(reports(), 1u);
  NEWZMF_SERVICE::QelCmdSpeed4TestReq report;
  const auto requests = machine.servers->faults().requests();
  ASSERT_EQ(UnpackGask(requests.back().body, report), Gask::Ok);
  ASSERT_EQ(report.testResults.size(), 3u);
  const auto& [tcp, http, none] =
      std::tie(report.testResults[0], report.testResults[1], report.testResults[2]);
  EXPECT_EQ(tcp.result, 1);
  EXPECT_EQ(tcp.domain, "10.0.0.1");
  EXPECT_EQ(tcp.latency.connect, 40);
  EXPECT_EQ(tcp.latency.accecptuy, 40);
  EXPECT_EQ(http.result, 2);
  EXPECT_EQ(none.result, 61);
  EXPECT_EQ(none.latency.connect, 0);

  machine.pass(23h);
  EXPECT_EQ(reports(), 1u);
  machine.pass(1h);
  EXPECT_EQ(reports(), 2u);
  setClockBack();
  EXPECT_EQ(reports(), 3u);
}

TEST_F(Care, TheStatisticsCountWhatIsSentForThem) {
  machine.onTask([](WholeLink& link) { link.context.statisticsReportManager = link.reports; });
  signIn();
  using Kind = service::AccessFault::Kind;
  for (const auto& [kind, body, result] :
       std::vector<std::tuple<Kind, std::string, int>>{{Kind::never, "", -622},
                                                       {Kind::empty, "", -807},
                                                       {Kind::replaced, "\x01\x01", -604},
                                                       {Kind::late, "", 0}}) {
    machine.servers->faults().add({.kind = kind, .command = "qeltest", .body = body});
    machine.onTask([](WholeLink& link) {
      link.context.requestManager->send(std::make_shared<QelAutoTestRequest>(
          link.context.requestManager->generateSeqNo(), &link.context, "qeltest/test1k"));
    });
    machine.pass(70s);
    EXPECT_EQ(reportsOf("qeltest/test1k").back()->ret, result);
  }
  // The speed test has a report of its own.
  const auto tester = std::make_shared<QelIpSpeedTestManager>(&machine.link->context);
  machine.onCloud([](AccessNetwork& servers) {
    servers.server().setTestServers({{.ipText = "10.0.0.1", .port = 8000}});
  });
  machine.onTask([&](WholeLink&) { tester->getTestIpList({}, {}); });
  machine.pass(1min);
  EXPECT_EQ(machine.servers->faults().count("speed4test"), 1u);
  EXPECT_TRUE(reportsOf("qel.gettestip").empty());
  EXPECT_TRUE(reportsOf("qel.speed4test").empty());
}

struct Portal : QelWifiAuthCallback {
  int found = 0;
  void didWifiNeedAuth() override { ++found; }
};

TEST_F(Care, AWifiPortalIsNoticedAfterTwoForeignAnswers) {
  constexpr const char* kFile = "HTTP/1.1 200 OK\r\nContent-Length: 7\r\n\r\nhello\r\n";
  constexpr const char* kPage = "HTTP/1.1 200 OK\r\nContent-Length: 6\r\n\r\n<html>";
  constexpr const char* kElsewhere =
      "HTTP/1.1 302 Found\r\nLocation: http://10.3.0.1/login\r\nContent-Length: 0\r\n\r\n";
  constexpr const char* kError = "HTTP/1.1 503 Busy\r\nContent-Length: 0\r\n\r\n";
  struct Case {
    std::vector<std::string> answers;
    int found;
  };
  const std::vector<Case> cases = {{{kFile}, 0},        {{kPage, kPage}, 1},
                                   {{kPage, kFile}, 0}, {{kElsewhere, kElsewhere}, 1},
                                   {{kError}, 0},       {{kPage, kError}, 0}};
  machine.stop();
  machine.deployment.setText("portal.url", "http://10.3.0.1/detect.txt?a=1");
  machine.deployment.setText("portal.marker", "hello");
  machine.start();
  std::vector<std::string> answers;
  size_t asked = 0;
  std::vector<std::shared_ptr<runtime::SimulatedNetwork::Peer>> peers;
  machine.onCloud([&](AccessNetwork&) {
    machine.network->listen("10.3.0.1", 80, [&](auto peer) {
      peers.push_back(peer);
      peer->onReceive = [&, peer = peer.get()](std::string_view request) {
        EXPECT_TRUE(request.starts_with("GET /detect.txt?a=1&id=")) << request;
        if (asked < answers.size()) peer->send(answers[asked]);
        ++asked;
      };
    });
  });
  const auto portal = std::make_shared<Portal>();
  machine.onTask([&](WholeLink& link) { link.context.wifiAuthManager->setCallback(portal); });
  for (const Case& each : cases) {
    answers = each.answers;
    asked = 0;
    portal->found = 0;
    machine.setNetwork("5", "4", "cafe");
    machine.pass(1min);
    EXPECT_EQ(asked, each.answers.size());
    EXPECT_EQ(portal->found, each.found) << each.answers.back();
  }
}

}  // namespace
