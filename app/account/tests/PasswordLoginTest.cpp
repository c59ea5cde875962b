#include "app/account/tests/AccountTest.h"
#include "platform/foundation/Files.h"
#include "platform/ui/view/Image.h"
#include "sdk/link/facade/NewQelSdkHelper.h"
#include "service/login/LoginServer.h"

namespace app::testing {
namespace {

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

TEST_F(PasswordLogin, EveryCallerOfARenewalIsAnswered) {
  const auto renew = [&] {
    return phone.await<QByteArray, Error>(
        [](auto done) { login().refreshSKeyWithCompletionHandler(done); });
  };
  EXPECT_EQ(std::get<Error>(renew()).code, -1) << "nobody is signed in";

  // While the renewal that follows the login is still running.
  phone.run([&] { login().loginWithAccount("700100", world.home.password()); });
  ASSERT_TRUE(world.machine.runUntil([&] { return phone.isSignedIn(); }, 1min));
  EXPECT_FALSE(std::get<QByteArray>(renew()).isEmpty());

  world.setOnline(false);
  EXPECT_EQ(std::get<Error>(renew()).text, "换票失败");
  EXPECT_EQ(state(), ZVLoginState::loggedIn);
}

}  // namespace
}  // namespace app::testing
