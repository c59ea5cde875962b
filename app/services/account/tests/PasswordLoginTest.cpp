#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZelvarContext.h"
#include "app/services/account/tests/AccountTest.h"
#include "base/testing/ResourceLimit.h"
#include "platform/events/Application.h"
#include "platform/foundation/files/Files.h"
#include "platform/ui/view/Image.h"
#include "sdk/link/facade/NewQelQRCodeSdk.h"
#include "sdk/link/facade/NewQelSdkHelper.h"
#include "sdk/login/facade/AuthexSdk_v2.h"
#include "sdk/login/facade/testing/RecordingHost.h"
#include "service/login/LoginServer.h"

namespace app::testing {
namespace {

/// Every write fails while it lives. The service shares the disk, so it may only read meanwhile.
struct FullDisk : base::testing::ResourceLimit {
  FullDisk() : ResourceLimit(RLIMIT_FSIZE, 0) {}
};

class PasswordLogin : public AccountTest {
 protected:
  PasswordLogin() : AccountTest(false) { world.addFile("ada.txt", "a"); }

  void logIn(const QString& account, const QString& password) {
    phone.run([&] { login().loginWithAccount(account, password); });
    pass(1min);
  }
  void logIn() { logIn("700100", world.home.password()); }
};

TEST_F(PasswordLogin, ListsTheRootResumesWithoutNetworkAndChangesUser) {
  logIn();
  EXPECT_EQ(root(), QStringList{"ada.txt"});
  phone.run([] {
    EXPECT_EQ(cookies().keys(), (QByteArrayList{"p_skey", "p_uin", "skey", "uin", "zv_uf"}));
    EXPECT_EQ(ZVUserManager::webURLByAppendingUserState("https://a/${clientkey}").text(),
              "https://a/" + login().stWebKeyData().toHex());
    EXPECT_TRUE(login().openId().isNull());
  });

  world.setOnline(false);
  phone.restart();
  pass(1min);
  EXPECT_EQ(state(), ZVLoginState::loggedIn);
  world.setOnline(true);
  EXPECT_EQ(root(), QStringList{"ada.txt"});

  phone.signOut();
  phone.restart();
  world.home.run([&] { world.home.login().addAccount({.uin = World::kOtherUser}, "another"); });
  world.addFile("other.txt", "b", {}, World::kOtherUser);
  logIn("700101", "another");
  EXPECT_EQ(root(), QStringList{"other.txt"});
  EXPECT_EQ(phone.get(cookies)["p_uin"], "o700101");
  EXPECT_EQ(events, (Events{"in 700100", "in 700100", "out 700100", "in 700101"}));
}

TEST_F(PasswordLogin, ASignOutEndsTheWebTicketsToo) {
  logIn();
  const std::string ticket = phone.get(cookies)["skey"].toStdString();
  const auto isGood = [&] {
    bool result = false;
    world.home.run([&] { result = world.home.access().holderOfWebTicket(ticket).has_value(); });
    return result;
  };
  EXPECT_TRUE(isGood());
  phone.signOut();
  pass();
  EXPECT_FALSE(isGood());
}

TEST_F(PasswordLogin, ARefusedFreshTicketEndsInOneFailure) {
  phone.run([] { login().setInLoginScene(true); });
  for (const int code : {1903, 1950}) {
    faults().add({.kind = Fault::code, .value = code, .times = 2, .command = "qel.login"});
    logIn();
    ASSERT_EQ(events.size(), 1u) << code;
    EXPECT_TRUE(std::exchange(events, {})[0].starts_with("failed")) << code;
    faults().clear();
  }
  logIn();
  EXPECT_EQ(events, Events{"in 700100"});
}

TEST_F(PasswordLogin, WrongPasswordsLeadToAPictureAndStayOutOfTheLog) {
  for (int tries = 0; tries < 3; ++tries) logIn("700100", "mistyped secret");
  logIn();
  ASSERT_EQ(state(), ZVLoginState::loggingIn);
  const auto [another] = phone.await<ui::Image>(
      [](auto done) { login().submitVerificationCode("not these letters", done); });
  EXPECT_TRUE(another);
  const QString letters = world.home.login().lastPictureLetters();
  phone.run([&] { login().submitVerificationCode(letters, {}); });
  pass(1min);
  EXPECT_EQ(events, (Events{"failed -703", "failed -703", "failed -703", "in 700100"}));

  const QByteArray log = phone.get([] {
    NewQelSdkHelper::sharedInstance()->flushLog();
    return *platform::files::read(NewQelSdkHelper::sharedInstance()->showLogFile());
  });
  EXPECT_TRUE(log.contains("userlogin failed"));
  EXPECT_FALSE(log.contains("mistyped secret"));
  EXPECT_FALSE(log.contains(world.home.password().toUtf8()));
}

TEST_F(PasswordLogin, AnExpiredB2IsRenewedWhileRequestsWaitButAnExpiredA2EndsTheLogin) {
  logIn();
  skip(8 * 24h);
  EXPECT_EQ(root(), QStringList{"ada.txt"});
  EXPECT_EQ(faults().count("qel.login"), 2u);

  phone.show<ui::ViewController>();
  skip(31 * 24h);
  EXPECT_NE(root(), QStringList{"ada.txt"});
  phone.driver().waitFor("请重新登陆");
  phone.driver().tap("确定");
  pass();
  EXPECT_EQ(events, (Events{"in 700100", "out 700100"}));
}

TEST_F(PasswordLogin, AWindowThatStaysOpenForWeeksStaysSignedIn) {
  logIn();
  skip(20 * 24h);
  pass(25h);
  skip(20 * 24h);
  EXPECT_EQ(root(), QStringList{"ada.txt"});
  EXPECT_EQ(events, Events{"in 700100"});
}

TEST_F(PasswordLogin, AResetForgetsTheNumberThatTheFormFillsIn) {
  logIn();
  phone.await<>([](auto done) { CloudSettingManager::sharedManager()->resetApp(done); });
  phone.restart();
  EXPECT_EQ(phone.get([] { return login().lastAuthexUser(); }), QString());
}

TEST_F(PasswordLogin, EveryCallerOfARenewalIsAnswered) {
  const auto renew = [&] {
    return phone.await<QByteArray, Error>(
        [](auto done) { login().refreshSKeyWithCompletionHandler(done); });
  };
  EXPECT_EQ(std::get<Error>(renew()).code, -1) << "nobody is signed in";

  // While the renewal that follows the login is still running.
  phone.run([&] { login().loginWithAccount("700100", world.home.password()); });
  ASSERT_TRUE(world.machine.runUntil([&] { return phone.isSignedIn(); }, 1min));
  int others = 0;
  phone.run([&] { login().refreshSKeyWithCompletionHandler([&](const auto&...) { ++others; }); });
  EXPECT_FALSE(std::get<QByteArray>(renew()).isEmpty());
  EXPECT_EQ(others, 1) << "two pages want one at the same time";

  world.setOnline(false);
  EXPECT_EQ(std::get<Error>(renew()).text, "换票失败");
  EXPECT_EQ(state(), ZVLoginState::loggedIn);
}

TEST_F(PasswordLogin, WhateverIsTypedOrLinkedEndsInOneFailure) {
  const QString huge(70'000, 'x');
  const std::pair<QString, QString> typed[] = {
      {"", "a"},           {" ", "a"},           {"0", "a"},
      {"4294967296", "a"}, {"' OR 1=1 --", "a"}, {huge, "a"},
      {"700100", ""},      {"700100", huge},     {QString("a\n%s%@") + QChar(0), "a"}};
  for (const auto& [account, password] : typed) {
    events.clear();
    logIn(account, password);
    ASSERT_EQ(events.size(), 1u) << qPrintable(account.left(20));
    EXPECT_TRUE(events[0].starts_with("failed")) << qPrintable(account.left(20));
  }
  for (const QString& link :
       QStringList{"zv:", "zv://a/p;action=1&data=" + huge, "zv://a/p;=&=%"}) {
    events.clear();
    phone.run([&] { login().loginWithKXUrl(platform::Url(link), {}); });
    pass();
    EXPECT_EQ(events, Events{"failed -701"}) << qPrintable(link.left(20));
  }
  logIn();
  EXPECT_EQ(state(), ZVLoginState::loggedIn);
}

TEST_F(PasswordLogin, OnAFullDiskALogoutLastsAndTheNextUserIsNotTakenForTheLast) {
  world.home.run([&] { world.home.login().addAccount({.uin = World::kOtherUser}, "another"); });
  logIn();
  {
    const FullDisk full;
    phone.signOut();
    logIn("700101", "another");
  }
  ASSERT_EQ(events.back(), "in 700101");
  EXPECT_EQ(phone.get([] { return ZelvarContext::sharedInstance()->getUin(); }), 700101);

  phone.restart();
  EXPECT_EQ(state(), ZVLoginState::loggedOut);
  logIn();
  phone.restart();
  EXPECT_EQ(state(), ZVLoginState::loggedIn);
}

TEST_F(PasswordLogin, AFullDiskDoesNotWaiveTheSeparatePassword) {
  const auto shell = std::make_shared<Shell>();
  phone.run([&] { login().setDelegate(shell); });
  addSeparatePassword();
  logIn();
  phone.run(std::exchange(shell->pass, {}));
  pass();
  {
    const FullDisk full;
    phone.signOut();
    logIn();
  }
  EXPECT_EQ(state(), ZVLoginState::loggingIn);
  EXPECT_TRUE(shell->pass);
}

/// The phone is signed in, and helps a second one.
class SecondPhone : public PasswordLogin {
 protected:
  SecondPhone() { logIn(); }

  std::string ask(Phone& asker, const std::function<int()>& request) {
    host->events.clear();
    EXPECT_EQ(asker.get(request), 0);
    pass();
    return host->events.empty() ? "nothing" : host->events.front();
  }
  static uint32_t appid() {
    return static_cast<uint32_t>(service::SimulatedHome::deployment().number("login.appid"));
  }
  static AuthexSdk_v2& loginSdk() { return *NewQelSdkHelper::sharedInstance()->getAuthexSdk(); }

  const std::shared_ptr<RecordingHost> host = std::make_shared<RecordingHost>();
  Phone& second = world.addPhone({.signsIn = false});
};

TEST_F(SecondPhone, SignsInThroughTheMessengerAppAlsoWhenItIsKilledMeanwhile) {
  const platform::Url request = second.get([] {
    auto& opener = platform::Application::shared()->urlOpener();
    opener.install("authexmkx", [](const auto&) {});
    EXPECT_TRUE(login().kxLogin());
    return opener.opened().back();
  });
  second.restart();
  ASSERT_EQ(
      ask(phone,
          [&] { return loginSdk().quickLoginStart_v2(request, "700100", "zv", host, nullptr); }),
      "link");

  const auto [success, error, info] = second.await<bool, Error, QelLoginDictionary>(
      [&](auto done) { login().loginWithKXUrl(host->link, done); });
  EXPECT_TRUE(success) << error.code;
  second.restart();
  pass();
  EXPECT_EQ(second.get([] { return login().uid(); }), "700100");
  EXPECT_TRUE(second.get([] { return users().userInfoHasBeenUpdated(); }));
}

TEST_F(SecondPhone, HasItsCodeConfirmedThroughTheBridge) {
  const auto shown = second.get([&] { return std::make_shared<QRCodeSdk>(host); });
  auto scanner = phone.get([&] { return NewQelQRCodeSdk(host); });
  ASSERT_EQ(ask(second, [&] { return shown->getQRPic(appid(), 1); }), "code shown");
  const QString text = world.home.login().lastQrText();
  ASSERT_EQ(ask(phone, [&] { return scanner.verifyQRCode(text, "700100"); }), "verified");
  ASSERT_EQ(ask(phone, [&] { return scanner.confirmQRCode(text); }), "confirmed");
  EXPECT_EQ(ask(second, [&] { return shown->queryQRconfirm(appid()); }), "confirmed by 700100");
}

}  // namespace
}  // namespace app::testing
