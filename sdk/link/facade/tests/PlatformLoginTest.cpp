#include <gtest/gtest.h>

#include "sdk/link/login/QelBaseLoginManager.h"
#include "sdk/link/login/QelOAuthLoginManager.h"
#include "sdk/link/login/QelWidLoginManager.h"
#include "sdk/link/request/IdentityRequests.h"
#include "sdk/link/session/testing/LinkMachine.h"

namespace {

using namespace std::chrono_literals;
using Key = QelLoginInfoType;

struct Application : QelLoginResultDelegate {
  std::vector<std::string> calls;
  QelLoginDictionary info;
  QelErrorDictionary error;

  void loginSucceed(QelLoginType, const QelLoginDictionary& given) override {
    calls.push_back("in");
    info = given;
  }
  void loginFailed(const QelErrorDictionary& why, const QelLoginDictionary& given) override {
    calls.push_back("failed");
    error = why;
    info = given;
  }
  void logoutSuccess() override { calls.push_back("out"); }
};

TEST(PlatformLogin, SpeaksInTheApplicationsValues) {
  LinkMachine machine;
  QelOAuthLoginManagerImpl login(machine.phone);
  const auto application = std::make_shared<Application>();
  EXPECT_EQ(login.loginWithInfo({}, application), QelErrorCode::NoCollaborator);
  login.setUnderlyingLoginManager(machine.link->loginManager);

  const std::string code = machine.servers->server().authorise(AccessNetwork::kUser);
  machine.onTask([&](WholeLink&) {
    login.loginWithInfo({{Key::OAuthCode, code}, {Key::ForceVerifyPwd, int64_t{1}}}, application);
    EXPECT_EQ(machine.link->loginManager->getLoginInfoByType(Key::ForceVerifyPwd), "1");
  });
  machine.pass(5s);
  EXPECT_EQ(application->calls, (std::vector<std::string>{"in"}));
  EXPECT_EQ(application->info[Key::Uid], QelLoginValue(std::string("700123")));
  EXPECT_EQ(application->info[Key::IsRegister], QelLoginValue(int64_t{1}));
  EXPECT_TRUE(std::holds_alternative<qelkel::Bytes>(application->info[Key::B2]));
  machine.onTask([&](WholeLink&) {
    EXPECT_TRUE(std::holds_alternative<int64_t>(*login.getLoginInfo(Key::LoginType)));
    EXPECT_TRUE(std::holds_alternative<qelkel::Bytes>(*login.getLoginInfo(Key::B2Key)));
    EXPECT_FALSE(login.getLoginInfo(Key::A2));
  });
}

TEST(PlatformLogin, OnlyTheLastDelegateHearsOfResults) {
  LinkMachine machine;
  QelOAuthLoginManagerImpl login(machine.phone);
  login.setUnderlyingLoginManager(machine.link->loginManager);
  const auto first = std::make_shared<Application>();
  const auto second = std::make_shared<Application>();
  machine.onTask([&](WholeLink&) {
    login.loginWithInfo({{Key::OAuthCode, std::string("wrong")}}, first);
    login.setLoginResultDelegate(second);
  });
  machine.pass(5s);
  EXPECT_TRUE(first->calls.empty());
  EXPECT_EQ(second->calls, (std::vector<std::string>{"failed"}));
  EXPECT_EQ(std::get<int64_t>(second->error["qelcode"]), 1903);
  EXPECT_TRUE(std::holds_alternative<qelkel::Bytes>(second->info[Key::OAuthCode]));
}

TEST(PlatformLogin, AFailedBindingIsNeverReportedAsSuccess) {
  struct Case {
    QelErrorInfos error;
    int code;
  };
  for (const Case& each :
       {Case{{.cloudQelCode = 11}, 11}, Case{{.sdkCode = -601}, -601}, Case{{}, -1}}) {
    base::Simulation machine(1);
    const auto program = machine.start("application");
    std::optional<QelBindError> result;
    int calls = 0;
    machine.call(program, [&] {
      QelWidLoginManagerImpl login(
          nullptr, {.bind = [&](auto&, auto callback) { callback->didBindFail(each.error); },
                    .unbind = [](auto&, auto callback) { callback->didUnbindSuccess(); }});
      const auto completion = [&](const std::optional<QelBindError>& error) {
        ++calls;
        if (error) result = error;
      };
      login.bind("7", completion);
      login.unbind("7", completion);
      EXPECT_EQ(calls, 0) << "never inside the call";
    });
    machine.run();
    EXPECT_EQ(calls, 2);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->code, each.code);
  }
}

}  // namespace
