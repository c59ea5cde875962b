#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZelvarContext.h"
#include "app/services/account/tests/AccountTest.h"
#include "base/Wait.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

namespace app::testing {
namespace {

bool hasStoredLogin() {
  return NewQelSdkHelper::sharedInstance()->isUserLogin("700100");
}

class ChatLogin : public AccountTest {
 protected:
  ChatLogin() : AccountTest(false) {}

  using Tokens = std::pair<QString, QString>;
  Tokens tokens() {
    return phone.get([] { return Tokens{login().accessToken(), login().openId()}; });
  }
  /// They still open the user's account.
  bool areGood(const Tokens& tokens) {
    std::optional<service::TicketLogin> holder;
    world.home.run([&] {
      holder =
          world.home.access().holderOf(tokens.first.toStdString(), tokens.second.toStdString());
    });
    return holder && holder->user == World::kUser;
  }

  /// With a good authorisation, unless one is given. The callback's outcomes arrive in `results`.
  void begin(std::string code = {}) {
    if (code.empty()) world.home.run([&] { code = world.home.authorise(); });
    phone.run([&] {
      login().loginWithGabbloCode(QString::fromStdString(code),
                                  [this](bool success, auto&&...) { results.push_back(success); });
    });
  }

  std::vector<bool> results;
};

TEST_F(ChatLogin, ListsTheRootResumesWithoutNetworkAndChangesUser) {
  world.addFile("ada.txt", "a");
  phone.signIn(World::kUser);
  EXPECT_EQ(root(), QStringList{"ada.txt"});

  world.setOnline(false);
  phone.restart();
  pass(1min);
  EXPECT_EQ(state(), ZVLoginState::loggedIn);
  EXPECT_EQ(phone.get([] { return users().uin(); }), 700100);
  EXPECT_FALSE(phone.get([] { return users().userInfoHasBeenUpdated(); }));
  world.setOnline(true);
  EXPECT_EQ(root(), QStringList{"ada.txt"});

  phone.signOut();
  EXPECT_TRUE(phone.get([] { return login().refreshToken().isNull(); }));
  EXPECT_FALSE(phone.get(hasStoredLogin));
  phone.restart();
  EXPECT_EQ(state(), ZVLoginState::loggedOut);

  phone.signIn(World::kOtherUser);
  world.addFile("other.txt", "b", {}, World::kOtherUser);
  EXPECT_EQ(root(), QStringList{"other.txt"});
  EXPECT_EQ(events, (Events{"in 700100", "in 700100", "out 700100", "in 700101"}));
  EXPECT_EQ(phone.get([] { return login().loginHistory().first()->uin(); }), 700101);
}

TEST_F(ChatLogin, TheLoginOfAnotherCloudIsNotResumed) {
  phone.signIn(World::kUser);
  for (const bool isAnother : {false, true}) {
    const auto [resumed] = phone.await<bool>([&](auto done) {
      base::Deployment cloud = *platform::deployment();
      cloud.setText("home.id", isAnother ? "new" : "known");
      platform::setDeployment(cloud);
      login().autoLogin(done);
    });
    EXPECT_EQ(resumed, !isAnother);
  }
}

TEST_F(ChatLogin, ASignOutEndsTheOldTokensAndNotTheNextLogin) {
  struct Case {
    const char* what;
    std::function<void()> happens;
  };
  const Case cases[] = {
      {"nothing else", [] {}},
      {"the link is broken", [this] { world.network->cut(); }},
      {"the server refuses the ticket",
       [this] { faults().add({.kind = Fault::code, .value = 1903, .command = "qel.logoff"}); }},
      {"the server is slow",
       [this] { faults().add({.kind = Fault::late, .value = 9000, .command = "qel.logoff"}); }},
  };
  for (const auto& [what, happens] : cases) {
    phone.signIn(World::kUser);
    const auto old = tokens();
    EXPECT_TRUE(areGood(old)) << what;
    happens();
    phone.signOut();
    phone.signIn(World::kUser);
    pass(1min);
    EXPECT_EQ(areGood(old), std::string(what) == "the server refuses the ticket") << what;
    EXPECT_TRUE(areGood(tokens())) << what;
    EXPECT_EQ(state(), ZVLoginState::loggedIn) << what;
    phone.signOut();
  }
}

TEST_F(ChatLogin, ASignOutThatTheCloudCannotHearReachesItLater) {
  using Answer = runtime::SimulatedNetwork::Answer;
  const auto setCloudAway = [this](bool isAway) {
    world.network->setConditions({isAway ? Answer::refuse : Answer::accept, 20ms});
    if (isAway) world.network->cut();
  };
  const auto setOnline = [this](bool online) { world.setOnline(online); };
  const auto setDiskFull = [this](bool isFull) {
    faults().clear();
    if (!isFull) return;
    faults().add({.kind = Fault::code, .value = 1002, .times = 99, .command = "qel.logoff"});
  };
  const auto renewTicket = [this](bool begins) {
    faults().clear();
    if (begins) {
      faults().add({.kind = Fault::code, .value = 1065, .command = "2201"});
      faults().add({.kind = Fault::never, .command = "qel.loginnouin"});
      phone.run([] { users().refreshUserInfoWithCompletion(); });
      pass(1s);
    }
    world.setOnline(!begins);
  };
  const auto breakOff = [this](bool begins) {
    if (!begins) faults().add({.kind = Fault::close, .times = 2, .command = "qel.logoff"});
    world.setOnline(!begins);
  };
  struct Case {
    const char* what;
    std::function<void(bool begins)> obstacle;
    base::Block meanwhile = [] {};
    uint64_t next = 0;
  };
  const Case cases[] = {
      {"no network", [&](bool begins) { setOnline(!begins); }},
      {"no cloud", setCloudAway},
      {"a full disk", setDiskFull},
      {"no network while the ticket is renewed", renewTicket},
      {"connections that break", breakOff},
      {"a kill", [&](bool begins) { setOnline(!begins); },
       [&] {
         phone.kill();
         phone.start();
       }},
      {"a reset", [&](bool begins) { setOnline(!begins); },
       [&] {
         phone.await<>([](auto done) { CloudSettingManager::sharedManager()->resetApp(done); });
         phone.restart();
       }},
      {"somebody else", [&](bool begins) { setOnline(!begins); }, [] {}, World::kOtherUser},
      {"the same user", [&](bool begins) { setOnline(!begins); }, [] {}, World::kUser},
  };
  for (const auto& [what, obstacle, meanwhile, next] : cases) {
    phone.signIn(World::kUser);
    const Tokens old = tokens();
    obstacle(true);
    phone.signOut();
    pass(10min);
    meanwhile();
    EXPECT_TRUE(areGood(old)) << what;
    obstacle(false);
    if (next) phone.signIn(next);
    pass(2min);
    EXPECT_FALSE(areGood(old)) << what;
    const size_t sent = faults().count("qel.logoff");
    pass(10min);
    EXPECT_EQ(faults().count("qel.logoff"), sent) << what;
    if (next) {
      EXPECT_EQ(state(), ZVLoginState::loggedIn) << what;
      EXPECT_EQ(areGood(tokens()), next == World::kUser) << what;
      phone.signOut();
    }
  }
}

TEST_F(ChatLogin, ASignOutUnderAClockThatIsYearsBehindHoldsOnceItIsRight) {
  phone.signIn(World::kUser);
  const Tokens old = tokens();
  skip(-3 * 365 * 24h);
  phone.signOut();
  pass(1min);
  skip(3 * 365 * 24h);
  phone.signIn(World::kUser);  // now the cloud forgets what has expired
  EXPECT_FALSE(areGood(old));
}

TEST_F(ChatLogin, ASignOutOutlastsAClockThatWasYearsAhead) {
  phone.signIn(World::kUser);
  const Tokens old = tokens();
  phone.signOut();
  pass(1min);
  skip(3 * 365 * 24h);
  phone.signIn(World::kUser);
  skip(-3 * 365 * 24h);
  EXPECT_FALSE(areGood(old));
}

TEST_F(ChatLogin, ASignOutOutlastsAnotherProgramAtThePortOfTheCloudButNotANewCloud) {
  phone.signIn(World::kUser);
  const Tokens old = tokens();
  faults().add({.kind = Fault::close, .times = 99'999});
  phone.signOut();
  pass(10min);
  faults().clear();
  pass(10min);
  EXPECT_FALSE(areGood(old));

  phone.signIn(World::kUser);
  faults().add({.kind = Fault::close, .times = 99'999, .command = "qel.logoff"});
  phone.signOut();
  pass(48h);
  const size_t sent = faults().count("qel.logoff");
  pass(24h);
  EXPECT_EQ(faults().count("qel.logoff"), sent);
  EXPECT_LT(sent, 50u);
}

TEST_F(ChatLogin, EachFailureEndsTheAttemptOnceAndLeavesTheWayFree) {
  begin("forged");
  pass();
  world.setOnline(false);
  begin();
  pass();
  world.setOnline(true);
  faults().add({.kind = Fault::businessCode, .value = 1013, .command = "2201"});
  begin();
  pass(1min);
  EXPECT_EQ(results, (std::vector{false, false, false}));
  ASSERT_EQ(events.size(), 3u);
  EXPECT_EQ(events[1], "failed -602");
  EXPECT_EQ(events[2], "failed 1013");

  phone.restart();
  EXPECT_EQ(state(), ZVLoginState::loggedOut);
  phone.signIn(World::kUser);
}

TEST_F(ChatLogin, APageHearsWhyItsLoginWasRefused) {
  phone.run([] { login().setInLoginScene(true); });
  const std::tuple<Fault, int, const char*, const char*> cases[] = {
      {Fault::code, 1903, "qel.getuid", "网络繁忙，请稍后再试"},
      {Fault::code, 1903, "2201", "由于您密码已修改或存在盗号风险，为保护账号安全请重新登录"},
      {Fault::businessCode, 1013, "qel.getuid", "系统繁忙，请稍后尝试"},
  };
  for (const auto& [kind, code, command, text] : cases) {
    faults().clear();
    faults().add({.kind = kind, .value = code, .times = 9, .command = command});
    std::string authorisation;
    world.home.run([&] { authorisation = world.home.authorise(); });
    std::vector<QString> told;
    phone.run([&] {
      login().loginWithGabbloCode(
          authorisation.c_str(),
          [&](bool, const Error& error, const auto&) { told.push_back(error.text); });
    });
    pass(3min);
    EXPECT_EQ(told, std::vector<QString>{text}) << code << ' ' << command;
    EXPECT_EQ(std::exchange(events, {}).size(), 1u) << code << ' ' << command;
    EXPECT_EQ(state(), ZVLoginState::loggedOut);
  }
}

TEST_F(ChatLogin, ARecordThatComesAfterACancelSignsNobodyIn) {
  faults().add({.kind = Fault::late, .value = 3000, .command = "2201"});
  begin();
  ASSERT_TRUE(world.machine.runUntil([&] { return faults().count("2201") == 1; }, 1min));
  phone.run([] { login().cancelLogin(); });
  pass(1min);
  EXPECT_EQ(results, std::vector{false});
  EXPECT_EQ(events, Events());
  phone.restart();
  EXPECT_EQ(state(), ZVLoginState::loggedOut);
}

TEST_F(ChatLogin, TheSeparatePasswordStandsBetweenTheLinkAndTheUser) {
  const auto shell = std::make_shared<Shell>();
  addSeparatePassword();
  begin();
  pass();
  EXPECT_EQ(events, Events{"failed -1"}) << "nobody can ask for it";

  phone.run([&] { login().setDelegate(shell); });
  begin();
  pass();
  ASSERT_EQ(state(), ZVLoginState::loggingIn);
  phone.run([] { login().cancelLogin(); });
  phone.run(std::exchange(shell->pass, {}));
  pass();
  EXPECT_EQ(state(), ZVLoginState::loggedOut) << "the page of a cancelled login";

  begin();
  pass();
  phone.run(std::exchange(shell->pass, {}));
  pass();
  phone.restart();
  pass();
  EXPECT_EQ(events, (Events{"failed -1", "in 700100", "in 700100"}));
}

TEST_F(ChatLogin, APasswordSetElsewhereEndsTheResumedLoginAfterAnAlert) {
  phone.signIn(World::kUser);
  addSeparatePassword();
  faults().add({.kind = Fault::late, .value = 3000, .command = "2201"});
  phone.restart();
  phone.show<ui::ViewController>();
  phone.driver().waitFor("需要验证独立密码");
  phone.run([] { login().logoutWithTips(); });
  pass();
  EXPECT_TRUE(phone.isSignedIn()) << "a second logout is dropped";

  phone.driver().tap("确定");
  pass();
  EXPECT_EQ(events.back(), "out 700100");
  EXPECT_FALSE(phone.get(hasStoredLogin));
}

TEST_F(ChatLogin, ALoginResumedOfflineIsFinishedWhenTheNetworkReturns) {
  const auto startOffline = [&] {
    world.setOnline(false);
    phone.restart();
    phone.run([] { login().setInLoginScene(true); });
    pass(1h);
    world.setOnline(true);
    pass(1min);
  };
  phone.signIn(World::kUser);
  startOffline();
  EXPECT_FALSE(phone.get([] { return login().gabbloTicket(); }).isEmpty());

  addSeparatePassword();
  startOffline();
  EXPECT_EQ(events, (Events{"in 700100", "in 700100", "in 700100", "out 700100"}));
}

TEST_F(ChatLogin, ALoginResumedWhileTheServiceWasDownIsFinishedWhenItIsBack) {
  using Answer = runtime::SimulatedNetwork::Answer;
  phone.signIn(World::kUser);
  world.network->setConditions({Answer::refuse, 20ms});
  world.network->cut();
  phone.restart();
  pass(1h);
  world.network->setConditions({Answer::accept, 20ms});
  pass(10min);
  EXPECT_FALSE(phone.get([] { return login().gabbloTicket(); }).isEmpty());
}

TEST_F(AccountTest, TheServersTimeGoesOnInAWindowThatStaysOpen) {
  const auto serverTime = [this] { return phone.get([] { return users().serverTime(); }); };
  const int64_t before = serverTime();
  pass(48h);
  EXPECT_EQ(serverTime() - before, base::Millis(48h).count());
}

TEST_F(AccountTest, AnExpiredTokenOrTicketIsRenewedWhileRequestsWait) {
  world.addFile("ada.txt", "a");
  for (const auto& [age, renewal] : {std::pair{3h, "qel.gettoken"}, {8 * 24h, "qel.getuid"}}) {
    pass();
    faults().clear();
    skip(age);
    EXPECT_EQ(root(), QStringList{"ada.txt"});
    EXPECT_GE(faults().count(renewal), 1u);
  }
  EXPECT_EQ(events, Events{"in 700100"});
}

TEST_F(AccountTest, TheServerCanEndTheLogin) {
  phone.run([] { login().setInLoginScene(true); });
  skip(91 * 24h);
  phone.run([] { users().refreshUserInfoWithCompletion(); });
  pass(2min);
  EXPECT_EQ(events, (Events{"in 700100", "out 700100"}));
}

/// The alert has no page to lie on.
TEST_F(AccountTest, AForcedLogoutAlsoEndsTheLoginBeforeThereIsAScreen) {
  phone.run([] { login().logoutWithTips("expired"); });
  pass();
  EXPECT_EQ(events, (Events{"in 700100", "out 700100"}));
}

TEST_F(AccountTest, AFailedFetchKeepsTheChatTicket) {
  pass();
  const QByteArray held = phone.get([] { return login().gabbloTicket(); });
  ASSERT_FALSE(held.isEmpty());
  faults().add({.kind = Fault::businessCode, .value = 1013, .command = "243102"});
  const auto [ticket, error] = phone.await<QByteArray, Error>(
      [](auto done) { login().refreshLoginTicketWithCompletionHandler(done); });
  EXPECT_EQ(error.code, 1013);
  EXPECT_EQ(phone.get([] { return login().gabbloTicket(); }), held);
}

TEST_F(ChatLogin, TheChatPlatformsProfileNamesTheUser) {
  world.home.web().add("/sns/userinfo", [&](const base::HttpRequest& request) {
    const auto holder =
        world.home.access().holderOf(request.query("access_token"), request.query("openid"));
    EXPECT_EQ(holder ? holder->user : 0, World::kUser);
    return base::HttpResponse{200, {}, R"({"nickname":"Lovelace","headimgurl":"http://ada"})"};
  });
  QString shown;
  phone.run([&] {
    base::shared<platform::Observer>()->observe(
        kZVUserInfoRefreshNotification, [&](const auto&) { shown = users().user()->logo(); });
  });
  phone.signIn(World::kUser);
  pass();
  EXPECT_EQ(phone.get([] { return users().user()->name(); }), "Lovelace");
  EXPECT_EQ(shown, "http://ada") << "an open page would keep the picture that it has";

  phone.run([] { users().refreshUserInfoWithCompletion(); });
  pass();
  EXPECT_EQ(phone.get([] { return users().user()->logo(); }), "http://ada");
}

// ---- The cloud SDK's context.

TEST_F(AccountTest, EveryRequestIsAnsweredOnceOnTheContextsQueue) {
  faults().add({.kind = Fault::businessCode, .value = 1029, .command = "refused"});
  faults().add({.kind = Fault::never, .times = 2, .command = "silent"});
  faults().add({.kind = Fault::code, .value = 1053, .times = 2, .command = "unknown phone"});
  const std::tuple<const char*, qsizetype, int> cases[] = {{"refused", 0, 1029},
                                                           {"silent", 0, 90'000'200},
                                                           {"unknown phone", 0, 104},
                                                           {"too large", 524'289, -101}};
  for (const auto& [command, size, code] : cases) {
    std::vector<int> codes;
    phone.run([&] {
      ZelvarContext::sharedInstance()->sendRequest(
          QByteArray(size, 'x'), command, [&](auto, const Error& error) {
            EXPECT_EQ(base::Executor::current()->name(), "com.zelvar.network");
            EXPECT_EQ(error.domain, QelErrorDomain);
            codes.push_back(error.code);
          });
    });
    pass(3min);
    EXPECT_EQ(codes, std::vector{code});
  }
}

TEST_F(ChatLogin, WhatTheLastUserLeftIsNotSentAsTheNext) {
  std::vector<int> codes;
  const auto sendLeftover = [&] {
    phone.run([&] {
      ZelvarContext::sharedInstance()->sendRequest(
          {}, "leftover", [&](auto, const Error& error) { codes.push_back(error.code); });
    });
  };
  phone.signIn(World::kOtherUser);
  phone.signOut();
  sendLeftover();
  faults().add({.kind = Fault::late, .value = 3000, .command = "qel.getuid"});
  begin();
  pass(1s);
  sendLeftover();
  pass(1min);
  EXPECT_EQ(events.back(), "in 700100");
  EXPECT_EQ(codes, (std::vector{ZelvarContext::kCancelled, ZelvarContext::kCancelled}));
  EXPECT_EQ(faults().count("leftover"), 0u);
}

TEST_F(ChatLogin, AnAnswerThatAsksForTheUserDoesNotLockUpALogin) {
  phone.run([] {
    ZelvarContext::sharedInstance()->sendRequest(QByteArray(524'289, 'x'), "refused",
                                                 [](auto&&...) {
                                                   base::pause(1s);
                                                   EXPECT_TRUE(login().uid() != "700101");
                                                 });
  });
  pass(100ms);
  phone.signIn(World::kUser);
}

// ---- The log.

TEST_F(AccountTest, OneLogHoldsAllLayersAndNoSecretAndReachesTheService) {
  pass();
  const QByteArrayList secrets = phone.get([] {
    const auto key = [](QelLoginInfoType type) {
      return NewQelSdkHelper::sharedInstance()->getLoginResInfoKey(type).toByteArray();
    };
    return QByteArrayList{key(QelLoginInfoType::RefreshToken), key(QelLoginInfoType::AccessToken),
                          key(QelLoginInfoType::B2), key(QelLoginInfoType::B2Key).toHex()};
  });
  const auto [result] = phone.await<int>([&](auto done) {
    base::shared<platform::Observer>()->observe(
        kQelLoguploadResultNotify,
        [done](const platform::Notification& note) { done(note.object.as<QVariant>()->toInt()); });
    NewQelSdkHelper::sharedInstance()->log(2, "UI", {{"k", "v"}}, "100%");
    CloudSettingManager::uploadLogRequest({}, {}, {});
  });
  EXPECT_EQ(result, 0);
  EXPECT_FALSE(std::filesystem::is_empty(world.home.folder() / "logs"));

  const QByteArray log = phone.get(
      [] { return *platform::files::read(NewQelSdkHelper::sharedInstance()->showLogFile()); });
  for (const char* const line : {"[M:UI][k:v]100%\n", "[M:Account]loginWithGabblo", "登陆成功"}) {
    EXPECT_TRUE(log.contains(line)) << line;
  }
  for (const QByteArray& secret : secrets) EXPECT_FALSE(log.contains(secret));
}

}  // namespace
}  // namespace app::testing
