// links: sdk_link_session_testing
//
// How long a signed-in user waits for the first answer after a start, with and without an address
// that worked before, and what an idle link needs over a week.
#include <malloc.h>

#include <algorithm>
#include <cstdio>

#include "base/Wait.h"
#include "base/net/LoopbackServer.h"
#include "bench/Measure.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/session/IPStrategyManager.h"
#include "sdk/link/session/testing/LinkMachine.h"
#include "service/access/PhoneProtocols.h"

namespace {

using namespace std::chrono_literals;

const int kRounds = roundsOr(20);
const std::string kUser = std::to_string(AccessNetwork::kUser);

template <class Work>
double bestMs(const Work& work) {
  double result = 1e9;
  for (int round = 0; round < kRounds; ++round) result = std::min(result, work());
  return result;
}

/// As if nothing were known of the network.
void forgetAddresses(WholeLink& link) {
  link.context.configManager->ipInfoCenter.latestIp.clear();
  link.context.ipStrategyManager->reload();
}

/// What the socket alone needs: a connection, and bytes there and back.
double bareMs(uint16_t port) {
  const int64_t begin = base::clock().monotonicUs();
  const auto connection = base::Connection::open("127.0.0.1", port);
  connection->write("x");
  connection->read(1);
  return static_cast<double>(base::clock().monotonicUs() - begin) / 1000;
}

void measureLoopback() {
  const base::testing::TempFolder folder;
  service::Cloud cloud(folder / "cloud");
  cloud.addUser(AccessNetwork::kUser, "Ada");
  service::AccessServer server(cloud, {"sixteen byte key", "a secret of the service"});
  service::PhoneProtocols protocols(server, [](auto&, auto&) { return base::HttpResponse{404}; });
  const base::LoopbackServer port([&](base::Connection& peer) { protocols.serve(peer); });
  base::Deployment deployment = AccessNetwork::deployment("127.0.0.1", "");
  deployment.setNumber("access.ports", port.port());
  const auto phone = std::make_shared<TestPhone>();
  phone->facts = {{"networkstatus", "5"}, {"apn", "4"}, {"wifibssid", "home"}};

  const auto start = [&](bool isKnown) {
    WholeLink link(phone, folder / "phone", deployment);
    if (!isKnown) link.onTask([&] { forgetAddresses(link); });
    const int64_t begin = base::clock().monotonicUs();
    link.signInAgain(kUser);
    const auto arrival = std::make_shared<Arrival>();
    link.send("qeltest/echo", "x", arrival);
    arrival->ended.wait();
    return static_cast<double>(base::clock().monotonicUs() - begin) / 1000;
  };
  {
    WholeLink first(phone, folder / "phone", deployment);
    const auto login = first.signIn(server.authorise(AccessNetwork::kUser));
    base::wait([&] { return login->successes > 0; });
    base::pause(100ms);
  }
  const base::LoopbackServer echo([](base::Connection& peer) { peer.write(peer.readSome()); });
  const double bare = bestMs([&] { return bareMs(echo.port()); });
  for (const bool isKnown : {true, false}) {
    const double took = bestMs([&] { return start(isKnown); });
    printRatio(isKnown ? "first answer, known address" : "first answer, no known address", "ms",
               took, "bare connect and echo", bare);
  }
}

/// The same where only the network takes time, counted in round trips of it.
void countRoundTrips() {
  LinkMachine machine;
  const auto login = machine.signIn();
  machine.runUntil([&] { return login->successes > 0; }, 1min);
  for (const bool isKnown : {true, false}) {
    machine.stop();
    machine.start();
    machine.onTask([&](WholeLink& link) {
      if (!isKnown) forgetAddresses(link);
      link.signInAgain(kUser);
    });
    const int64_t begin = machine.machine.clock().monotonicMs();
    const auto answer = machine.ask("x");
    machine.runUntil([&] { return ends(*answer) > 0; }, 1min);
    const int64_t took = machine.machine.clock().monotonicMs() - begin;
    std::printf("first answer, %-17s %7.1f round trips, the connect included\n",
                isKnown ? "known address" : "no known address", static_cast<double>(took) / 40);
  }
}

void measureIdleWeek() {
  LinkMachine machine;
  const auto login = machine.signIn();
  machine.runUntil([&] { return login->successes > 0; }, 1min);
  std::printf("heap of an idle link with its server, KiB after each day:");
  for (int day = 1; day <= 7; ++day) {
    machine.pass(24h);
    machine.link->reports->reports = {};
    machine.servers->faults().clear();
    std::printf(" %zu", mallinfo2().uordblks / 1024);
  }
  std::printf("\n");
}

}  // namespace

int main() {
  const base::testing::QuietLog quiet;
  measureLoopback();
  countRoundTrips();
  measureIdleWeek();
}
