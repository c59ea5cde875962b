#include "base/net/SocketFolder.h"
#include "platform/foundation/testing/MainLoop.h"
#include "sdk/login/facade/tests/LoginPhone.h"
#include "service/home/HomeCloud.h"

namespace {

// The one test with real threads, sockets and posts; it has this process's own login SDK to itself.
TEST(LoginOverLoopbackTest, APasswordLogsInOverTcpAndOverHttpWhenThatIsCut) {
  const base::testing::QuietLog quiet;
  // The SDK's log outlives the test.
  static const base::testing::TempFolder folder;
  std::at_quick_exit([] {
    std::error_code ignored;
    std::filesystem::remove_all(folder.path(), ignored);
  });
  platform::setRootFolder(QString::fromStdString(folder / "phone"));
  service::HomeCloud home(folder / "cloud");
  home.login().addAccount({.uin = kUin}, kPassword);
  base::Deployment settings = home.deployment();
  const std::string sockets = settings.text("home.sockets");
  std::atomic<int> overTcp = 0;
  const auto serve = [&](base::Connection& peer) {
    ++overTcp;
    home.login().serve(peer);
  };
  std::optional<base::LoopbackServer> tcp(std::in_place, serve, sockets, uint16_t{1});
  for (const char* const list : {"login.tcp.addresses", "login.tcp.names"}) {
    settings.setText(list, "127.0.0.1:1");
  }
  base::shared<LoginDeployment>()->set(settings);
  base::SocketFolder::use(sockets);
  const auto host = std::make_shared<RecordingHost>();
  const auto sdk = AuthexSdk_v2::initWithBasicInfo_v2("1.0.0.0");
  const auto logIn = [&] {
    host->events.clear();
    EXPECT_EQ(sdk->getUserSigAndBasicInfoByLogin_v2(kAccount, kAppid, 0, {}, kPassword,
                                                    AuthexLoginFlag::text, host),
              0);
    const bool ended = platform::testing::runUntil([&] { return !host->events.empty(); }, 60s);
    return ended ? host->events.front() : "nothing";
  };

  ASSERT_EQ(logIn(), "success");
  const QByteArray first = sdk->getMemUserSig_v2(kAccount, kAppid, SigType::tgt).value(0).sig;
  EXPECT_FALSE(first.isEmpty());
  EXPECT_EQ(overTcp, 1);
  tcp.reset();
  ASSERT_EQ(logIn(), "success");
  EXPECT_NE(sdk->getMemUserSig_v2(kAccount, kAppid, SigType::tgt).value(0).sig, first);
}

}  // namespace
