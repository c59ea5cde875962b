#include <gtest/gtest.h>

#include "base/Text.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/login/QelAnonymLoginManager.h"
#include "sdk/link/login/QelOAuthLoginManager.h"
#include "sdk/link/login/QelTicketLoginManager.h"
#include "sdk/link/login/QelWidLoginManager.h"
#include "sdk/link/request/QelPushManager.h"
#include "sdk/link/session/testing/LinkMachine.h"

namespace {

using namespace std::chrono_literals;
using Key = QelLoginInfoType;
using service::AccessFault;

const std::string kUser = std::to_string(AccessNetwork::kUser);

class Login : public testing::Test {
 protected:
  template <class Manager>
  std::shared_ptr<Manager> use(QelLoginType type) {
    std::shared_ptr<Manager> manager;
    machine.onTask([&](WholeLink& link) { manager = link.useLogin<Manager>(type); });
    return manager;
  }
  std::shared_ptr<LoginOutcome> login(const QelLoginInfo& info) {
    outcomes.push_back(std::make_shared<LoginOutcome>());
    machine.onMain([&](WholeLink& link) { link.loginManager->login(info, outcomes.back()); });
    return outcomes.back();
  }
  bool succeeds(const std::shared_ptr<LoginOutcome>& outcome) {
    machine.runUntil([&] { return outcome->successes + outcome->failures > 0; }, 3min);
    return outcome->successes == 1 && outcome->failures == 0;
  }
  bool answered(const std::string& data) {
    const auto outcome = machine.ask(data);
    machine.runUntil([&] { return ends(*outcome) > 0; }, 40s);
    return outcome->successes == 1 && outcome->received == data;
  }
  size_t asked(const std::string& command) { return machine.servers->faults().count(command); }
  void fault(const AccessFault& fault) { machine.servers->faults().add(fault); }
  QelLoginInfo& stored(QelLoginType type, const std::string& account) {
    return machine.phone->accounts[type][account];
  }

  LinkMachine machine;
  std::vector<std::shared_ptr<LoginOutcome>> outcomes;
};

TEST_F(Login, AnAuthorisationLeadsToAnAccountThatIsRemembered) {
  const auto first = machine.signIn();
  ASSERT_TRUE(succeeds(first));
  EXPECT_EQ(first->info.at(Key::Uid), kUser);
  EXPECT_EQ(machine.link->loginManager->state(), QelLoginState::Online);
  EXPECT_EQ(stored(QelLoginType::Gabblo, kUser)[Key::LoginState], "1");
  EXPECT_FALSE(stored(QelLoginType::Gabblo, kUser)[Key::B2Key].empty());

  machine.kill();
  machine.start();
  machine.onTask([](WholeLink& link) { link.signInAgain(kUser); });
  EXPECT_TRUE(answered("without signing in again"));
  EXPECT_EQ(asked("qel.loginnouin"), 1u);

  // A phone that stays in a drawer for too long has to sign in anew.
  const auto state = [&] {
    auto result = QelLoginState::OffLine;
    machine.onTask([&](WholeLink& link) { result = link.loginManager->getUserLoginState(kUser); });
    return result;
  };
  EXPECT_EQ(state(), QelLoginState::Online);
  machine.kill();
  machine.pass(91 * 24h);
  machine.start();
  EXPECT_EQ(state(), QelOAuthLoginManager::kExpired);
}

TEST_F(Login, AnExpiredTicketIsRenewedOnceAndWaitingRequestsGoOut) {
  ASSERT_TRUE(succeeds(machine.signIn()));
  const std::string old = stored(QelLoginType::Gabblo, kUser)[Key::B2];
  fault({.kind = AccessFault::Kind::code, .value = 1065, .times = 3, .command = "qeltest"});
  std::vector<std::shared_ptr<TransferRecorder>> requests;
  for (int i = 0; i < 3; ++i) requests.push_back(machine.ask("held " + std::to_string(i)));
  machine.pass(10s);
  for (const auto& request : requests) EXPECT_EQ(request->successes, 1);
  EXPECT_EQ(asked("qel.loginnouin"), 2u);
  EXPECT_NE(stored(QelLoginType::Gabblo, kUser)[Key::B2], old);
  EXPECT_EQ(outcomes.size(), 0u);
}

TEST_F(Login, AnExpiredTokenIsRenewedAlsoAfterTheClockWasSetBack) {
  ASSERT_TRUE(succeeds(machine.signIn()));
  for (const auto back : {0h, 365 * 24h}) {
    machine.machine.setWallMs(machine.machine.clock().wallMs() - base::Millis(back).count());
    fault({.kind = AccessFault::Kind::code, .value = 1952, .command = "qeltest"});
    EXPECT_TRUE(answered("after a renewal"));
    machine.pass(1min);
  }
  EXPECT_EQ(asked("qel.gettoken"), 2u);
}

TEST_F(Login, NoRequestTravelsUnderTheTicketWithoutAnAccount) {
  const auto outcome = machine.signIn();
  ASSERT_TRUE(succeeds(outcome));
  fault({.kind = AccessFault::Kind::code, .value = 1065, .command = "qeltest"});
  std::vector<std::shared_ptr<TransferRecorder>> requests;
  for (int i = 0; i < 20; ++i) {
    requests.push_back(machine.ask("during the renewal"));
    machine.pass(10ms);
  }
  machine.pass(10s);
  for (const auto& request : requests) EXPECT_EQ(request->successes, 1);
  EXPECT_TRUE(outcome->relogins.empty());
  size_t inTheAccount = 0;
  for (const auto& seen : machine.servers->faults().requests()) {
    inTheAccount += seen.command == "qeltest/echo" && seen.user == AccessNetwork::kUser;
  }
  EXPECT_EQ(inTheAccount, asked("qeltest/echo"));
}

TEST_F(Login, ARequestOfOneAccountNeverRunsInTheNext) {
  const std::string other = "700124";
  const auto code = machine.servers->server().authorise(700124);
  ASSERT_TRUE(succeeds(login({{Key::OAuthCode, code}})));
  const QelLoginInfo otherAccount = stored(QelLoginType::Gabblo, other);

  enum class Reset { never, afterTheRequest, beforeTheRequest };
  for (const Reset reset : {Reset::never, Reset::afterTheRequest, Reset::beforeTheRequest}) {
    ASSERT_TRUE(succeeds(machine.signIn()));
    stored(QelLoginType::Gabblo, other) = otherAccount;
    machine.setNetwork("4", "2");  // so that the request has to wait for a session
    std::shared_ptr<TransferRecorder> request;
    machine.onMain([&](WholeLink& link) {
      if (reset == Reset::beforeTheRequest) link.loginManager->reset(true);
      request = link.ask("qeltest/echo", "of the first account");
      if (reset == Reset::afterTheRequest) link.loginManager->reset(true);
      link.signInAgain(other);
    });
    machine.pass(1min);
    EXPECT_EQ(request->error.sdkCode, QelErrorCode::Cancelled);
    EXPECT_EQ(asked("qeltest"), 0u);
  }
  EXPECT_TRUE(answered("of the second account"));
}

TEST_F(Login, RequestsHearThatTheirAccountHasEnded) {
  const auto code = [&] { return machine.servers->server().authorise(AccessNetwork::kUser); };
  const std::pair<const char*, std::function<void(WholeLink&)>> ends[] = {
      {"a sign-out", [](WholeLink& link) { link.loginManager->logout(); }},
      {"another sign-in", [&](WholeLink& link) { link.signIn(code()); }},
  };
  for (const auto& [what, end] : ends) {
    ASSERT_TRUE(succeeds(machine.signIn()));
    fault({.kind = AccessFault::Kind::never, .command = "qeltest"});
    const auto request = machine.ask("never answered");
    machine.pass(1s);
    machine.onMain(end);
    machine.pass(1min);
    EXPECT_EQ(request->failures, 1) << what;
    EXPECT_EQ(request->error.sdkCode, QelErrorCode::Cancelled) << what;
  }
}

TEST_F(Login, PushesThatWaitForAnAccountAreNotOldBecauseOfTheOneBefore) {
  struct Pushes final : QelPushListener {
    std::vector<std::string> arrived;
    void pushArrived(const std::string& data) override { arrived.push_back(data); }
  };
  const auto pushes = std::make_shared<Pushes>();
  const auto push = [&](uint64_t user, const std::string& data) {
    machine.onCloud([&](AccessNetwork& net) { net.server().push(user, "note", data); });
    machine.pass(5s);
  };
  machine.onTask([&](WholeLink& link) { link.context.pushManager->addListener(pushes); });
  push(AccessNetwork::kUser + 1, "for the second");
  ASSERT_TRUE(succeeds(machine.signIn()));
  push(AccessNetwork::kUser, "for the first");
  const auto code = machine.servers->server().authorise(AccessNetwork::kUser + 1);
  ASSERT_TRUE(succeeds(login({{Key::OAuthCode, code}})));
  machine.pass(1h);
  EXPECT_EQ(pushes->arrived, (std::vector<std::string>{"for the first", "for the second"}));
}

TEST_F(Login, AResetWhileTheResponseIsStoredLeavesNothingOfTheAccount) {
  bool isReset = false;
  machine.phone->willSaveLoginInfo = [&, first = true]() mutable {
    if (!std::exchange(first, false)) return;
    base::mainExecutor()->post([&] {
      machine.link->loginManager->reset(true);
      isReset = true;
    });
    (void)base::wait([&] { return isReset; }, 1s);
  };
  machine.signIn();
  machine.pass(10s);
  ASSERT_TRUE(isReset);
  EXPECT_EQ(machine.link->loginManager->state(), QelLoginState::OffLine);
  EXPECT_TRUE(stored(QelLoginType::Gabblo, kUser).empty());
}

TEST_F(Login, FinishingEndsOnlyTheAttemptThatRunsAtTheCall) {
  const auto authex = use<QelAuthexManager>(QelLoginType::Authex);
  const auto next = std::make_shared<LoginOutcome>();
  login({});
  machine.onMain([&](WholeLink&) {
    authex->finishLogin(false);
    authex->reset(true);
    authex->login(QelLoginInfo(), next);
  });
  machine.pass(1s);
  EXPECT_EQ(authex->state(), QelLoginState::Logining);
  machine.onMain([&](WholeLink&) {
    authex->finishLogin(true);
    authex->reset(true);
  });
  machine.pass(1s);
  EXPECT_EQ(authex->state(), QelLoginState::OffLine);
}

TEST_F(Login, ARenewalKeepsTheRestOfTheStoredAccount) {
  const auto authex = use<QelAuthexManager>(QelLoginType::Authex);
  const QelLoginInfo account = {{Key::LoginState, "1"}, {Key::B2, "old"}, {Key::B2Key, "key"}};
  stored(QelLoginType::Authex, "42") = account;
  login({});
  machine.onMain([&](WholeLink&) {
    authex->setUin("42");
    authex->finishLogin(true);
    authex->renewEncryptKey();  // fails: there is no A2
  });
  machine.pass(1s);
  EXPECT_EQ(stored(QelLoginType::Authex, "42"), account);
  machine.onTask([&](WholeLink&) { authex->storeLoginInfo(); });
  EXPECT_EQ(stored(QelLoginType::Authex, "42")[Key::LoginState], "1");
}

TEST_F(Login, ARenewalThatFailsHalfwayIsRepeated) {
  ASSERT_TRUE(succeeds(machine.signIn()));
  fault({.kind = AccessFault::Kind::code, .value = 1065, .command = "qeltest"});
  fault({.kind = AccessFault::Kind::code, .value = 2450, .command = "qel.getuid"});
  machine.ask("meets both");
  machine.pass(40s);
  EXPECT_TRUE(answered("afterwards"));
  EXPECT_EQ(asked("qel.getuid"), 3u);
}

TEST_F(Login, AnAccessTokenIsRenewedInTimeAndWhenTheServerRefusesIt) {
  const auto outcome = machine.signIn();
  ASSERT_TRUE(succeeds(outcome));
  machine.pass(1h + 45min);
  EXPECT_TRUE(answered("with ten minutes to go"));
  machine.pass(10s);
  EXPECT_EQ(asked("qel.gettoken"), 0u);
  machine.pass(10min);
  EXPECT_TRUE(answered("soon it ends"));
  machine.pass(10s);
  EXPECT_EQ(asked("qel.gettoken"), 1u);

  fault({.kind = AccessFault::Kind::code, .value = 1950, .command = "qeltest"});
  EXPECT_TRUE(answered("refused, then answered"));
  EXPECT_EQ(asked("qel.gettoken"), 2u);
}

TEST_F(Login, ARefusedTokenIsAskedForLessAndLessOftenAndHoldsNobodyUp) {
  ASSERT_TRUE(succeeds(machine.signIn()));
  machine.pass(2h);
  fault({.kind = AccessFault::Kind::code, .value = 2450, .times = 999, .command = "qel.gettoken"});
  fault({.kind = AccessFault::Kind::never, .command = "qeltest"});
  machine.ask("never answered", 20min);
  machine.pass(10min);
  EXPECT_LE(asked("qel.gettoken"), 9u);

  fault({.kind = AccessFault::Kind::code, .value = 1950, .command = "qeltest"});
  const auto request = machine.ask("refused, then sent with the refresh token");
  machine.pass(1s);
  EXPECT_EQ(request->successes, 1);
}

TEST_F(Login, AnExpiredTokenDoesNotMakeItKnockWhileTheCloudIsAway) {
  ASSERT_TRUE(succeeds(machine.signIn()));
  machine.network->setConditions({runtime::SimulatedNetwork::Answer::refuse, 20ms});
  machine.network->cut();
  const auto& posted = machine.phone->notifications;
  const auto racesInAnHour = [&] {
    const auto before = std::ranges::count(posted, "QelConnectionStatus");
    for (int i = 0; i < 20; ++i) {
      machine.ask("a note", 60s);
      machine.pass(3min);
    }
    return (std::ranges::count(posted, "QelConnectionStatus") - before) / 2;
  };
  const auto atFirst = racesInAnHour();
  machine.pass(1h);
  EXPECT_LE(racesInAnHour(), atFirst + 10);
  machine.network->setConditions({});
  EXPECT_TRUE(answered("there again"));
  machine.pass(10s);
  EXPECT_EQ(asked("qel.gettoken"), 1u);
}

TEST_F(Login, AMessengersCodeIsEnoughToSignInAndSend) {
  use<QelOAuthLoginManager>(QelLoginType::KX);
  const std::string code = machine.servers->server().authorise(AccessNetwork::kUser);
  ASSERT_TRUE(succeeds(login({{Key::OAuthCode, code}})));
  EXPECT_TRUE(answered("as that user"));
}

TEST_F(Login, ANewSignInHearsNothingOfTheOneBefore) {
  machine.servers->faults().add(
      {.kind = AccessFault::Kind::late, .value = 3000, .command = "qel.getuid"});
  const auto code = [&] { return machine.servers->server().authorise(AccessNetwork::kUser); };
  const auto first = login({{Key::OAuthCode, code()}});
  machine.pass(500ms);
  const auto second = login({{Key::OAuthCode, code()}});
  EXPECT_TRUE(succeeds(second));
  machine.pass(3min);
  EXPECT_EQ(second->successes + second->failures, 1);
  EXPECT_EQ(first->successes + first->failures, 0);
  EXPECT_EQ(machine.link->loginManager->state(), QelLoginState::Online);
}

TEST_F(Login, FailuresReachTheCallerOnce) {
  struct Case {
    const char* what;
    std::function<void()> begin;
    int sdkCode;
  };
  const std::vector<Case> cases = {
      {"refused",
       [&] { fault({.kind = AccessFault::Kind::code, .value = 2450, .command = "login"}); },
       QelErrorCode::CannotComplete},
      {"an answer without content",
       [&] { fault({.kind = AccessFault::Kind::empty, .command = "qel.getuid"}); },
       QelErrorCode::NoBusinessData},
      {"silence",
       [&] { fault({.kind = AccessFault::Kind::never, .times = 99, .command = "qel.getuid"}); },
       QelErrorCode::RequestTimeout},
      {"no network", [&] { machine.setNetwork("1", "-1"); }, QelErrorCode::NetworkNotReachable},
  };
  for (const Case& each : cases) {
    machine.setNetwork("5", "4", "home");
    machine.pass(5s);
    machine.servers->faults().clear();
    each.begin();
    const auto outcome = machine.signIn();
    EXPECT_FALSE(succeeds(outcome)) << each.what;
    machine.pass(3min);
    EXPECT_EQ(outcome->failures, 1) << each.what;
    EXPECT_EQ(outcome->error.sdkCode, each.sdkCode) << each.what;
    EXPECT_EQ(machine.link->loginManager->state(), QelLoginState::OffLine) << each.what;
  }
}

TEST_F(Login, SigningOutForgetsTheAccountWhateverTheServerSays) {
  for (const bool reachable : {true, false}) {
    const auto outcome = machine.signIn();
    ASSERT_TRUE(succeeds(outcome));
    if (!reachable) machine.setNetwork("1", "-1");
    machine.onTask([](WholeLink& link) { EXPECT_EQ(link.loginManager->logout(), 0); });
    machine.runUntil([&] { return outcome->logouts > 0; }, 2min);
    EXPECT_EQ(outcome->logouts, 1);
    EXPECT_TRUE(stored(QelLoginType::Gabblo, kUser).empty());
    EXPECT_EQ(machine.link->loginManager->getUin(), "");
    machine.onTask([](WholeLink& link) { EXPECT_EQ(link.context.configManager->uin, ""); });
  }
}

TEST_F(Login, AnonymousUsersAndInstallationsGetATicketToo) {
  const auto anonymous = use<QelAnonymLoginManager>(QelLoginType::Anonymous);
  EXPECT_TRUE(succeeds(login({})));
  EXPECT_FALSE(anonymous->getUid().empty());
  EXPECT_EQ(anonymous->getUin(), "999");
  EXPECT_TRUE(answered("from nobody"));

  const auto wid = use<QelWidLoginManager>(QelLoginType::WID);
  EXPECT_TRUE(succeeds(login({})));
  const int64_t number = wid->getWid();
  EXPECT_NE(number, 0);
  EXPECT_TRUE(answered("from an installation"));

  // The next start takes the number up and needs no server for it.
  const auto again = use<QelWidLoginManager>(QelLoginType::WID);
  EXPECT_EQ(again->getWid(), number);
  EXPECT_TRUE(again->isEncryptKeyReady());
  EXPECT_EQ(asked("qelcloud.getwid"), 1u);
}

TEST_F(Login, AnInstallationAsksLessOftenWhileTheServerIsOverloaded) {
  const auto wid = use<QelWidLoginManager>(QelLoginType::WID);
  fault({.kind = AccessFault::Kind::code, .value = 2103, .command = "getwid"});
  EXPECT_FALSE(succeeds(login({})));
  const auto renew = [&] {
    const size_t before = asked("getwid");
    wid->renewEncryptKey();
    machine.pass(5s);
    return asked("getwid") - before;
  };
  EXPECT_EQ(renew(), 0u);
  machine.pass(600s);
  EXPECT_EQ(renew(), 1u);
}

TEST_F(Login, TicketsOfAnAccountProveItInPackets) {
  const auto ct = use<QelCtLoginManager>(QelLoginType::Ctlogin);
  EXPECT_EQ(login({{Key::Uin, "42"}})->successes, 0);
  EXPECT_FALSE(ct->isAuthReady());
  NEWZMF_PROTOCAL::ZmfTokenInfo token;
  EXPECT_FALSE(ct->getZmfTokenInfo(token));
  ct->setLoginInfoByType(Key::St, "session ticket");
  EXPECT_TRUE(ct->getZmfTokenInfo(token));
  EXPECT_EQ(token.Type, 16);

  const auto authex = use<QelAuthexManager>(QelLoginType::Authex);
  login({{Key::Uin, "42"}});
  EXPECT_EQ(authex->state(), QelLoginState::Logining) << "the driver goes on";
  authex->setLoginInfoByType(Key::A2, "a2 ticket");
  authex->setLoginInfoByType(Key::B2Key, "sixteen byte key");
  EXPECT_TRUE(authex->getZmfTokenInfo(token));
  EXPECT_EQ(token.Type, 64);
  EXPECT_GE(authex->getEncryptedA2().size(), 24u);
  machine.onTask([&](WholeLink&) { authex->finishLogin(true); });
  EXPECT_EQ(authex->state(), QelLoginState::Online);
  machine.onMain([&](WholeLink&) { authex->reset(false); });
  EXPECT_EQ(authex->getUin(), "");
  EXPECT_TRUE(stored(QelLoginType::Authex, "42").empty());
}

}  // namespace
