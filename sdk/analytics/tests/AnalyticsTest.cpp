#include <gtest/gtest.h>

#include "base/testing/QuietLog.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/analytics/TallyoBaseInterface.h"
#include "service/simulated/SimulatedHome.h"

namespace {

using namespace std::chrono_literals;

TEST(Analytics, EachStoredEventArrivesOnceThroughKillsAndOutages) {
  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  base::Simulation machine(1);
  service::SimulatedHome home(machine, runtime::SimulatedNetwork::make());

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
        expected << QString("tap user=%1 succeeded elapse=5 size=0 n=%2").arg(run).arg(i);
      }
    });
    // The kill comes before, between and after the requests and their answers.
    machine.runFor(isLast ? 10min : 60s + 10ms * run);
    machine.kill(phone);
  }

  QStringList arrived;
  const QString kept = QString::fromStdString(home.web().context().folder / "reports/events/");
  for (const QString& name : platform::files::list(kept)) {
    const QString text = *platform::files::read(kept + name);
    for (const QString& line : text.split('\n').filter(" tap ")) arrived << line.section(' ', 1);
  }
  expected.sort();
  arrived.sort();
  EXPECT_EQ(arrived, expected);
}

}  // namespace
