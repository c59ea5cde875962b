// links: app_account sdk_link_session_testing service_home
//
// What the app's context and the link's facade add to a small cloud request, beside the link's core
// alone, and what a log call costs that is below the log level.
#include <QCoreApplication>
#include <cstdio>

#include "app/common/LogModules.h"
#include "app/services/account/AccountStartup.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZelvarContext.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/link/facade/NewQelSdkHelper.h"
#include "sdk/link/request/testing/TestPhone.h"
#include "sdk/link/session/testing/WholeLink.h"
#include "service/account/CloudCaller.h"
#include "service/home/HomeCloud.h"

namespace {

constexpr uint64_t kUser = 700'100;
constexpr const char* kCommand = "zelvar.pwd.11001";

/// Calls a second.
double rate(int calls, const std::function<void()>& call) {
  const int64_t begin = base::clock().monotonicUs();
  for (int each = 0; each < calls; ++each) call();
  return calls * 1e6 / static_cast<double>(base::clock().monotonicUs() - begin);
}

/// Sends one request; the signal is raised by its answer.
using Send = std::function<base::Signal()>;

double roundTrips(const Send& send, int together) {
  return together * rate(200 / together, [&] {
           std::vector<base::Signal> answers;
           for (int each = 0; each < together; ++each) answers.push_back(send());
           for (const base::Signal& answer : answers) answer.wait();
         });
}

void signIn(const std::string& code) {
  const base::Signal done;
  base::postToMain([=] {
    account::startCloudAccess();
    NewQelSdkHelper::sharedInstance()->setLogLevel(1);
    ZVLoginManager::sharedInstance()->loginWithGabbloCode(QString::fromStdString(code),
                                                          [=](auto&&...) { done.raise(); });
  });
  done.wait();
}

void measureRoundTrips(service::HomeCloud& home, const std::filesystem::path& folder) {
  const std::string body = zelvar::packRequest(nullptr, 11001, zelvar::PwdQueryMsgReq()).value();
  const auto phone = std::make_shared<TestPhone>();
  phone->facts = {{"networkstatus", "5"}, {"apn", "4"}, {"wifibssid", "home"}};
  WholeLink core(phone, folder, home.deployment());
  const auto login = core.signIn(home.access().authorise(kUser));
  base::wait([&] { return login->successes > 0; });

  const Send throughCore = [&] {
    const auto arrival = std::make_shared<Arrival>();
    core.send(kCommand, body, arrival);
    return arrival->ended;
  };
  const Send throughContext = [&] {
    const base::Signal done;
    ZelvarContext::sharedInstance()->sendRequest(QByteArray::fromStdString(body), kCommand,
                                                 [done](auto, const platform::Error& error) {
                                                   if (error) std::abort();
                                                   done.raise();
                                                 });
    return done;
  };
  for (const int together : {1, 8}) {
    // In turns, and the best of each, so that other work on the machine meets both alike.
    double alone = 0;
    double whole = 0;
    for (int round = roundsOr(30); round > 0; --round) {
      alone = std::max(alone, roundTrips(throughCore, together));
      whole = std::max(whole, roundTrips(throughContext, together));
    }
    printRatio("round trips, " + std::to_string(together) + " at a time", "/s", whole, "core alone",
               alone);
  }
}

void measureDroppedLines() {
  const QString text = "a line that nobody reads";
  const auto& link = NewQelSdkHelper::sharedInstance();
  const auto nanoseconds = [](const auto& call) { return 1e9 / rate(1'000'000, call); };
  std::printf("a log call below the level: platform::log %.1f ns, with extra fields %.1f ns\n",
              nanoseconds([&] { platform::logDebug(kModuleUI, text); }),
              nanoseconds([&] { link->log(3, kModuleUI, {}, text); }));
}

}  // namespace

int main(int count, char** arguments) {
  const QCoreApplication application(count, arguments);
  const base::testing::TempFolder folder;
  service::HomeCloud home(folder / "cloud");
  home.cloud().addUser(kUser, "Ada");
  platform::setRootFolder(QString::fromStdString(folder / "phone"));
  platform::setDeployment(home.deployment());
  signIn(home.access().authorise(kUser));
  measureRoundTrips(home, folder / "core");
  measureDroppedLines();
}
