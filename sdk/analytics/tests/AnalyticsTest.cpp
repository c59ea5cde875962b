#include <gtest/gtest.h>

#include <ranges>

#include "base/Inflate.h"
#include "base/testing/QuietLog.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/analytics/Packages.h"
#include "sdk/analytics/TallyoBaseInterface.h"
#include "sdk/tagged/Packing.h"
#include "service/simulated/SimulatedHome.h"

namespace {

using namespace std::chrono_literals;

TEST(Analytics, EachStoredEventArrivesOnceThroughKillsAndOutages) {
  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  base::Simulation machine(1);
  service::SimulatedHome home(machine, runtime::SimulatedNetwork::make());
  // By their first event: a batch whose answer was lost comes again.
  std::map<std::string, std::vector<tallyo::Event>> batches;
  home.web().add("/analytics/upload", [&](const base::HttpRequest& request) {
    const std::string bytes = base::inflate(request.body, 1 << 20).value();
    const tallyo::Batch batch = qelkel::unpack<tallyo::Batch>(bytes).value();
    batches[batch.events.front().id] = batch.events;
    return base::HttpResponse{};
  });

  QStringList expected;
  for (int run = 0; run < 12; ++run) {
    const bool isLast = run == 11;
    const auto phone = machine.start("phone");
    machine.call(phone, [&] {
      platform::setRootFolder(QString::fromStdString(folder.path()));
      platform::setDeployment(home.deployment());
      platform::HttpClient::setSharedTransport(home.downloads(0));
      if (run % 3 == 0) platform::NetworkFacts::set({.status = platform::NetworkFacts::none});
      TallyoBaseInterface::enableAnalytics(QString::number(run));
      for (int i = 0; i < 40; ++i) {
        TallyoBaseInterface::onUserAction("tap", true, 5, 0, {{"n", i}});
        expected << QString("%1 taps %2").arg(run).arg(i);
      }
    });
    // The kill comes before, between and after the requests and their answers.
    machine.runFor(isLast ? 10min : 60s + 10ms * run);
    machine.kill(phone);
  }

  QStringList arrived;
  for (const tallyo::Event& event : batches | std::views::values | std::views::join) {
    if (event.name != "tap") continue;
    arrived << QString("%1 taps %2").arg(event.userId.c_str(), event.params.at("n").c_str());
  }
  expected.sort();
  arrived.sort();
  EXPECT_EQ(arrived, expected);
}

}  // namespace
