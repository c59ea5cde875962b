// links: login_facade service_home service_login
//
// A password login over loopback up to stored tickets, beside its key exchange alone; the largest
// challenge; the reading of a ticket, as for every packet of the long connection.
#include <QCoreApplication>

#include "base/Process.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/MainQueue.h"
#include "sdk/login/facade/AuthexSdk_v2.h"
#include "sdk/login/facade/core/Challenge.h"
#include "sdk/login/store/LoginDeployment.h"
#include "service/home/HomeCloud.h"
#include "service/login/Challenge.h"
#include "service/login/LoginServer.h"

namespace {

constexpr uint32_t kAppid = 1001;

struct Host : AuthexCallbackProtocol_v2 {
  void loginSuccessSig_v2(AuthexSdk_v2&, const QList<MemSig>&, const AuthexUserInfo&,
                          int64_t) override {
    QCoreApplication::exit(0);
  }
  void loginFailed_v2(AuthexSdk_v2&, int, const AuthexErrInfo&, int64_t) override { std::abort(); }
};

template <class Work>
double bestMs(const Work& work) {
  double best = 1e9;
  for (int round = 0; round < 20; ++round) best = std::min(best, seconds(work));
  return best * 1000;
}

/// What both sides compute for a program's first login.
void exchangeKeys(const platform::EcKeyPair& server) {
  using platform::EcKeyPair;
  const auto client = EcKeyPair::generate(platform::Curve::secp192k1).value();
  if (client.agreeWithPoint(server.publicPoint(EcKeyPair::Point::uncompressed)) !=
      server.agreeWithPoint(client.publicPoint(EcKeyPair::Point::compressed))) {
    std::abort();
  }
}

}  // namespace

int main(int argc, char** argv) {
  const QCoreApplication application(argc, argv);
  const platform::MainQueue main;
  const base::testing::TempFolder folder;
  platform::setRootFolder(QString::fromStdString(folder / "phone"));
  service::HomeCloud home(folder / "cloud");
  const QString password = AuthexRandPasswd(10);
  const QString account = QString::number(home.login().addAccount({}, password));
  base::shared<LoginDeployment>()->set(home.deployment());
  base::SocketFolder::use(home.deployment().text("home.sockets"));
  const auto sdk = AuthexSdk_v2::initWithBasicInfo_v2("1.0.0.0");
  const auto host = std::make_shared<Host>();

  const auto logIn = [&] {
    if (sdk->getUserSigAndBasicInfoByLogin_v2(account, kAppid, 0, {}, password,
                                              AuthexLoginFlag::text, host) != 0) {
      std::abort();
    }
    QCoreApplication::exec();
  };
  const double first = seconds(logIn) * 1000;
  const double later = bestMs(logIn);
  const auto serverKey = platform::EcKeyPair::generate(platform::Curve::secp192k1).value();
  const double exchange = bestMs([&] { exchangeKeys(serverKey); });
  printRatio("password login", "ms", later, "key exchange alone", exchange);
  std::printf("the first login    %.1f ms\n", first);

  const service::Challenge largest(service::Challenge::kFarthest);
  const AuthexTlv_0x122& asked = largest.question;
  std::printf("largest challenge  %.1f ms\n", bestMs([&] {
                if (solveChallenge(asked.G, asked.N, asked.Y, asked.S) != largest.answer)
                  std::abort();
              }));

  std::printf("reading a ticket   %.2f us\n", bestMs([&] {
                for (int read = 0; read < 1000; ++read) {
                  if (sdk->getMemUserSig_v2(account, kAppid, SigType::tgt).isEmpty()) std::abort();
                }
              }));
}
