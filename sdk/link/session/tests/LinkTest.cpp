#include <gtest/gtest.h>

#include "sdk/link/session/QelDNSManager.h"
#include "sdk/link/session/testing/LinkMachine.h"

namespace {

using namespace std::chrono_literals;
using Conditions = runtime::SimulatedNetwork::Conditions;
using Answer = runtime::SimulatedNetwork::Answer;
using service::AccessFault;

const std::vector<std::string> kAddresses = {"10.0.0.1", "10.0.0.2", "10.0.0.3", "10.0.0.4"};

class Link : public testing::Test {
 protected:
  void signIn() {
    const auto login = machine.signIn();
    ASSERT_TRUE(machine.runUntil([&] { return login->successes > 0; }, 60s));
  }
  /// The milliseconds that a request takes; -1 when it is not answered.
  int64_t answered(const std::string& data, base::Millis limit = 30s) {
    const int64_t begin = machine.machine.clock().monotonicMs();
    const auto outcome = machine.ask(data, limit);
    machine.runUntil([&] { return ends(*outcome) > 0; }, limit + 1s);
    if (outcome->successes != 1 || outcome->received != data) return -1;
    return machine.machine.clock().monotonicMs() - begin;
  }
  void usePhone() {
    machine.onTask([](WholeLink& link) { link.sessions->endPause(); });
  }
  /// A new start of the application, signed in as before.
  void restart() {
    machine.stop();
    for (const std::string& address : kAddresses) machine.servers->takeConnections(address);
    machine.start();
    machine.onTask([](WholeLink& link) { link.signInAgain(std::to_string(AccessNetwork::kUser)); });
  }
  void openAll(AccessNetwork::Speaks speaks) {
    machine.onCloud([&](AccessNetwork& servers) {
      for (const std::string& address : kAddresses) servers.open(address, speaks);
    });
  }
  std::vector<int> connections() {
    std::vector<int> counts;
    for (const std::string& address : kAddresses) {
      counts.push_back(machine.servers->takeConnections(address));
    }
    return counts;
  }

  LinkMachine machine;
};

TEST_F(Link, StartsWithOneConnectToTheAddressThatWorkedLast) {
  signIn();
  EXPECT_EQ(machine.current(), "10.0.0.1 Tcp");
  restart();
  // 20 ms each way: the connection, and the request on its heels.
  EXPECT_LE(answered("first"), 2 * 40 + 5);
  EXPECT_EQ(connections(), (std::vector<int>{1, 0, 0, 0}));
}

TEST_F(Link, RunsOverHttpAloneAndReturnsToTcpWhenItCan) {
  openAll(AccessNetwork::Speaks::http);
  signIn();
  EXPECT_TRUE(machine.current().ends_with("Http"));
  EXPECT_GE(answered("over http"), 0);
  EXPECT_GE(answered(std::string(500'000, 'x')), 0);

  restart();
  machine.pass(4min);  // TCP connects, and lets nothing through
  EXPECT_TRUE(machine.current().ends_with("Http"));
  openAll(AccessNetwork::Speaks::all);
  const auto& posted = machine.phone->notifications;
  const auto before = std::ranges::count(posted, "QelConnectionStatus");
  machine.pass(4min);
  EXPECT_TRUE(machine.current().ends_with("Tcp"));
  EXPECT_GT(std::ranges::count(posted, "QelConnectionStatus"), before);
  EXPECT_GE(answered("over tcp"), 0);
}

TEST_F(Link, PostsReachAServerThatHasOnlyIPv6) {
  machine.stop();
  machine.deployment = AccessNetwork::deployment("access.home", "");
  machine.network->addHost("access.home", {"fd00::1"});
  machine.onCloud([](auto& servers) { servers.open("fd00::1", AccessNetwork::Speaks::http); });
  machine.start();
  signIn();
  EXPECT_EQ(machine.current(), "fd00::1 Http");
}

TEST_F(Link, AResponseOverHttpMayTakeLongerThanItsPacketsTimeOut) {
  openAll(AccessNetwork::Speaks::http);
  signIn();
  machine.servers->faults().add(
      {.kind = AccessFault::Kind::late, .value = 25'000, .command = "qeltest"});
  EXPECT_GE(answered("slow", 60s), 25'000);
  EXPECT_EQ(machine.servers->faults().count("qeltest"), 1u);
}

TEST_F(Link, APostOverAForgottenConnectionEndsSoon) {
  openAll(AccessNetwork::Speaks::http);
  signIn();
  EXPECT_GE(answered("over http"), 0);
  machine.network->forget();
  const int64_t time = answered("again", 60s);
  EXPECT_GE(time, 0);
  EXPECT_LE(time, 11'000);
}

TEST_F(Link, ManyRequestsDoNotMakeItKnockMoreOften) {
  signIn();
  machine.network->setConditions({Answer::refuse, 20ms});
  machine.network->cut();
  const auto races = [&] {
    return std::ranges::count(machine.phone->notifications, "QelConnectionStatus") / 2;
  };
  const auto before = races();
  for (int i = 0; i < 300; ++i) {
    machine.ask("waits", 60s);
    machine.pass(200ms);
  }
  EXPECT_LE(races() - before, 20);
}

TEST_F(Link, RestsAfterTwoLostRacesUnlessSomebodyWaits) {
  signIn();
  machine.network->setConditions({Answer::refuse, 20ms});
  machine.network->cut();
  // Each race posts "connecting" and "no session"; a ping comes every 270 s.
  const auto& posted = machine.phone->notifications;
  machine.pass(1h);
  EXPECT_LE(std::ranges::count(posted, "QelConnectionStatus"), 2 * 2 * 20);

  usePhone();
  const auto request = machine.ask("waits", 60s);
  machine.pass(5s);
  for (int look = 0; look < 400; ++look) {
    machine.pass(50ms);
    ASSERT_EQ(machine.phone->lastPayload["kQelSessionException"], BridgeObject(1));
  }
  machine.network->setConditions({Answer::accept, 20ms});
  EXPECT_TRUE(machine.runUntil([&] { return request->successes == 1; }, 8s));
}

TEST_F(Link, TriesLessAndLessOftenUntilSomebodyUsesThePhone) {
  signIn();
  machine.network->setConditions({Answer::refuse, 20ms});
  machine.network->cut();
  const auto& posted = machine.phone->notifications;
  int64_t before = 0;
  for (int minute = 0; minute < 180; ++minute) {
    if (minute == 120) before = std::ranges::count(posted, "QelConnectionStatus");
    machine.ask("waits", 60s);
    machine.pass(1min);
  }
  EXPECT_LE(std::ranges::count(posted, "QelConnectionStatus") - before, 2 * 35);

  before = std::ranges::count(posted, "QelConnectionStatus");
  machine.ask("waits", 60s);
  for (int turn = 0; turn < 600; ++turn) {  // of a mouse wheel
    usePhone();
    machine.pass(16ms);
  }
  EXPECT_LE(std::ranges::count(posted, "QelConnectionStatus") - before, 2 * 25);
  machine.network->setConditions({Answer::accept, 20ms});
  usePhone();
  EXPECT_GE(answered("now", 1s), 0);
}

TEST_F(Link, FollowsARedirectAndLeavesTheOldServerLater) {
  machine.servers->faults().add({.kind = AccessFault::Kind::redirect,
                                 .times = 9,
                                 .command = "handshake",
                                 .address = "10.0.0.4:8000"});
  signIn();
  EXPECT_GE(answered("at the new server"), 0);
  EXPECT_EQ(machine.current(), "10.0.0.4 Tcp");
  machine.pass(3min);
  EXPECT_EQ(connections().back(), 1) << "although it names itself";
  EXPECT_EQ(machine.servers->openConnections(), 1);
  machine.network->cut("10.0.0.1");
  EXPECT_GE(answered("still there"), 0);
  EXPECT_EQ(machine.current(), "10.0.0.4 Tcp");
}

TEST_F(Link, ServersThatSendItToEachOtherDoNotKeepItOpeningConnections) {
  for (int i = 0; i < 50; ++i) {
    machine.servers->faults().add({.kind = AccessFault::Kind::redirect,
                                   .command = "handshake",
                                   .address = i % 2 ? "10.0.0.1:8000" : "10.0.0.4:8000"});
  }
  signIn();
  machine.pass(5s);
  EXPECT_GE(answered("in spite of them"), 0);
  EXPECT_LE(machine.servers->openConnections(), 3);
}

TEST_F(Link, FollowsAServerThatSendsItBackLongAfterwards) {
  signIn();
  const auto renew = [&] {
    machine.onTask([](WholeLink& link) {
      link.context.sessionManager->renewCurSession(QelSessionType::Renew);
    });
    machine.pass(3min);
  };
  for (int i = 0; i < 5; ++i) renew();
  for (const std::string ip : {"10.0.0.4", "10.0.0.1"}) {
    machine.servers->faults().add(
        {.kind = AccessFault::Kind::redirect, .command = "handshake", .address = ip + ":8000"});
    renew();
    EXPECT_EQ(machine.current(), ip + " Tcp");
  }
}

/// What goes wrong, and how long it may take until requests are answered again.
struct Trouble {
  const char* name;
  std::function<void(LinkMachine&)> begin;
  base::Millis limit;
};

TEST_F(Link, ComesBackByItself) {
  const Conditions silent{Answer::silent, 20ms};
  const std::vector<Trouble> troubles = {
      {"the connection breaks", [](auto& m) { m.network->cut(); }, 1s},
      {"the server is killed",
       [](auto& m) { m.onCloud([](auto& servers) { servers.close("10.0.0.1"); }); }, 1s},
      {"a router forgets the connection", [](auto& m) { m.network->forget(); }, 11s},
      {"the server falls silent",
       [&](auto& m) {
         m.onCloud([](auto& servers) { servers.open("10.0.0.1", AccessNetwork::Speaks::all); });
         const std::string server = m.current();
         m.network->setConditions(server.substr(0, server.find(' ')), silent);
       },
       21s},
      {"Wi-Fi gives way to a mobile network", [](auto& m) { m.setNetwork("4", "2"); }, 1s},
      {"and back", [](auto& m) { m.setNetwork("5", "4", "home"); }, 1s},
      {"the network is gone for an hour",
       [](auto& m) {
         m.setNetwork("1", "-1");
         m.network->setConditions({Answer::offline, 20ms});
         m.pass(1h);
         m.network->setConditions({Answer::accept, 20ms});
         m.setNetwork("5", "4", "home");
       },
       1s},
      {"every server is gone for an hour",
       [](auto& m) {
         m.network->setConditions({Answer::refuse, 20ms});
         m.network->cut();
         m.pass(1h);
         m.network->setConditions({Answer::accept, 20ms});
       },
       6s},
  };
  signIn();
  for (const Trouble& trouble : troubles) {
    trouble.begin(machine);
    const int64_t begin = machine.machine.clock().monotonicMs();
    while (answered("again") < 0) {
      ASSERT_LT(machine.machine.clock().monotonicMs() - begin, 600'000) << trouble.name;
    }
    EXPECT_LE(machine.machine.clock().monotonicMs() - begin, trouble.limit.count())
        << trouble.name << ", now " << machine.current();
    machine.pass(1min);
  }
}

TEST_F(Link, ABreakCostsARequestOneResend) {
  signIn();
  restart();
  machine.servers->faults().add({.kind = AccessFault::Kind::never, .command = "qeltest"});
  std::shared_ptr<TransferRecorder> request;
  machine.onTask([&](WholeLink& link) { request = link.ask("qeltest/echo", "thrice", 30s, 3); });
  // The address that worked last carries requests before the server has agreed to the session: the
  // first and the third break come in that time.
  for (const base::Millis time : {5ms, 2000ms, 5ms}) {
    ASSERT_TRUE(machine.runUntil([&] { return machine.isAvailable(); }, 1s));
    machine.pass(time);
    machine.network->cut();
    ASSERT_TRUE(machine.runUntil([&] { return !machine.isAvailable(); }, 1s));
  }
  machine.pass(5s);
  EXPECT_EQ(request->successes, 1) << request->error.sdkCode;
}

TEST_F(Link, AnUnknownHostNameDoesNotEndTheSearch) {
  machine.stop();
  machine.deployment = AccessNetwork::deployment("nowhere.home", "10.0.0.3");
  machine.network->setConditions({Answer::refuse, 20ms});
  machine.start();
  const auto login = machine.signIn();
  machine.pass(10s);
  machine.network->setConditions({Answer::accept, 20ms});
  EXPECT_TRUE(machine.runUntil([&] { return login->successes > 0; }, 10s));
}

TEST_F(Link, FindsAServerThatHasMoved) {
  machine.stop();
  machine.deployment = AccessNetwork::deployment("access.home", "");
  machine.start();
  signIn();
  machine.onCloud([](AccessNetwork& servers) { servers.close("10.0.0.1"); });
  machine.network->addHost("access.home", {"10.0.0.9", "10.0.0.2"});  // nobody is at the first
  EXPECT_GE(answered("are you there?"), 0);
  EXPECT_EQ(machine.current(), "10.0.0.2 Tcp");
}

TEST_F(Link, LeavesAnOverloadedServerAloneForAWhile) {
  signIn();
  machine.servers->faults().add({.kind = AccessFault::Kind::overload, .command = "qeltest"});
  EXPECT_GE(answered("too much"), 0);
  machine.pass(2min);
  EXPECT_FALSE(machine.isAvailable());
  EXPECT_EQ(answered("refused", 10s), -1);
  machine.pass(3min);
  EXPECT_GE(answered("welcome"), 0);
}

TEST_F(Link, ALookUpOfThePreviousNetworkDoesNotFailTheSession) {
  machine.stop();
  machine.deployment = AccessNetwork::deployment("access.home", "");
  machine.start();
  signIn();
  int asked = 0;
  machine.onTask([&](WholeLink& link) {
    const auto resolver = [&](const std::string&) -> std::vector<std::string> {
      if (++asked > 1) return {"10.0.0.1"};
      base::pause(20s);
      return {};
    };
    link.context.dnsManager = std::make_shared<QelDNSManager>(&link.context, resolver);
    link.setNetwork("5", "4", "cafe");
  });
  machine.pass(1s);
  machine.setNetwork("4", "2");
  machine.pass(1s);
  EXPECT_TRUE(machine.isAvailable());
  machine.pass(1min);
  machine.network->cut();
  machine.pass(1s);
  EXPECT_TRUE(machine.isAvailable());
  EXPECT_EQ(asked, 2);
}

TEST_F(Link, EveryLostRaceIsReported) {
  machine.stop();
  machine.deployment = AccessNetwork::deployment("nowhere.home", "");
  machine.deployment.setText("cdn.image", "http://10.3.0.1/a.png");
  machine.start();
  machine.network->setConditions("10.3.0.1", {Answer::silent, 20ms});
  machine.onTask([](WholeLink& link) { link.context.statisticsReportManager = link.reports; });
  machine.ask("lost", 10s);
  machine.pass(1min);
  int sessions = 0;
  int races = 0;
  for (const QelReport& report : machine.link->reports->reports) {
    if (report.cmd == "qel.internal.session") {
      ++sessions;
      EXPECT_EQ(report.ret, static_cast<int>(QelSessionResult::DnsFail));
    }
    if (report.cmd == "qel.internal.opensession.nr") ++races;
  }
  EXPECT_GT(races, 1);
  EXPECT_EQ(sessions, 2 * races) << "each tries TCP and HTTP";
}

}  // namespace
