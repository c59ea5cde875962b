#include <QRegularExpression>

#include "app/features/login/QuickLoginViewController.h"
#include "app/features/login/tests/LoginPagesTest.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/ui/pages/Keys.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace {

constexpr char kAccountField[] = "请输入KX号或手机号";
constexpr char kPasswordField[] = "请输入密码";
constexpr char kCodeField[] = "请输入图中的字符";
constexpr char kWrongPassword[] = "帐号或密码错误，请重新输入";

class Login : public LoginPagesTest {
 protected:
  void makeSuspect() {
    service::LoginAccount suspect = *server().account(account.toUInt());
    suspect.wrongPasswords = 3;
    server().updateAccount(suspect);
  }
  void reachPictureCode(const QString& typedPassword) {
    makeSuspect();
    typeInto(kAccountField, account);
    typeInto(kPasswordField, typedPassword);
    driver.tap("登录");
    arriveAt("换一张");
  }

  QList<int64_t> history() {
    return phone.get([] {
      QList<int64_t> numbers;
      for (const auto& user : ZVLoginManager::sharedInstance()->loginHistory()) {
        numbers << user->uin();
      }
      return numbers;
    });
  }
};

TEST_F(Login, AWrongPasswordIsToldAndTheRightOneSignsIn) {
  phone.screenshot("login-empty");
  const QString typed = QString(account).insert(3, ' ');  // as phone numbers are written
  typeInto(kAccountField, typed);
  EXPECT_FALSE(driver.isEnabled("登录"));
  driver.pressReturn();
  driver.type("not the password");
  driver.tap("登录");

  arriveAt(kWrongPassword);
  phone.screenshot("login-failed");
  EXPECT_TRUE(driver.sees(typed));
  EXPECT_FALSE(driver.isEnabled("登录"));

  driver.type(password);
  driver.pressReturn();
  EXPECT_EQ(signedInAccount(), account);
}

TEST_F(Login, AForgottenPasswordLeadsToTheResetPage) {
  desk::testing::WebRecorder* browser = nullptr;
  phone.run([&] { desk::testing::WebRecorder::install(browser); });
  typeInto(kAccountField, account);
  driver.tap("忘记密码");
  driver.settle();
  ASSERT_NE(browser, nullptr);
  EXPECT_EQ(
      browser->calls.filter(QRegularExpression("^load http.*/password/reset-account$")).size(), 1);
  driver.tap(ui::picture("navbar_ic_back"));
  arriveAt(kPasswordField);
  EXPECT_TRUE(driver.sees(account));
}

TEST_F(Login, ASecondTapCancelsAndNoNetworkSendsNothing) {
  typeInto(kAccountField, account);
  typeInto(kPasswordField, password);
  world.home.loginFaults().add({service::LoginFault::silent});
  driver.tap("登录");
  arriveAt("登录中");
  phone.screenshot("login-running");
  driver.tap("登录中");
  driver.waitFor("登录");
  EXPECT_EQ(loginState(), ZVLoginState::loggedOut);

  world.setOnline(false);
  driver.wait(1);
  driver.tap("登录");
  driver.waitFor("网络未连接，请检查网络后再试");
  EXPECT_EQ(loginState(), ZVLoginState::loggedOut);
}

TEST_F(Login, NeitherADoubleClickNorReturnCancels) {
  typeInto(kAccountField, account);
  typeInto(kPasswordField, password);
  world.home.loginFaults().add({service::LoginFault::silent});
  driver.tap(driver.frameOf("登录").center(), 2);
  driver.wait(1);
  EXPECT_TRUE(driver.sees("登录中"));
  driver.pressReturn();
  driver.wait(1);
  EXPECT_EQ(loginState(), ZVLoginState::loggingIn);
}

TEST_F(Login, ALoginThatBeginsWhileThePageSlidesBackIsNotCancelled) {
  typeInto(kAccountField, account);
  typeInto(kPasswordField, password);
  driver.tap("Zelvar使用条款和隐私政策");
  driver.settle();
  world.home.loginFaults().add({service::LoginFault::silent});
  phone.run(ui::goBack);
  driver.wait(0.1);
  driver.tap("登录");
  driver.wait(1);
  EXPECT_TRUE(driver.sees("登录中"));
  EXPECT_EQ(loginState(), ZVLoginState::loggingIn);
}

/// At every moment while the picture is on its way.
TEST_F(Login, ACancelledLoginAsksForNoPictureCode) {
  makeSuspect();
  typeInto(kAccountField, account);
  typeInto(kPasswordField, password);
  const QPointF button = driver.frameOf("登录").center();
  for (int steps = 0; steps < 40; steps += 2) {
    const QString before = server().lastPictureLetters();
    driver.tap(button);
    ASSERT_TRUE(driver.waitUntil([&] { return server().lastPictureLetters() != before; }));
    const uint64_t until = world.machine.steps() + steps;
    world.machine.runUntil([&] { return world.machine.steps() >= until; }, base::Millis(1000));
    const bool isAsked = phone.get([&] {
      const auto& stack = static_cast<ui::NavigationController&>(*phone.window().rootController());
      if (stack.topPage()->title() == "输入验证码") return true;
      ZVLoginManager::sharedInstance()->cancelLogin();
      return false;
    });
    if (isAsked) break;
    driver.wait(1);
    ASSERT_FALSE(driver.sees("换一张")) << steps;
  }
}

TEST_F(Login, ACodeForALoginThatIsOverEndsLikeAFailedOne) {
  reachPictureCode(password);
  phone.run([] { ZVLoginManager::sharedInstance()->cancelLogin(); });
  driver.type(server().lastPictureLetters());
  driver.tap("提交");
  driver.waitFor("登录已中断，请重新登录");
  arriveAt("登录");
}

TEST_F(Login, AWrongPictureCodeBringsAnotherPicture) {
  reachPictureCode(password);
  phone.screenshot("login-picture-code");
  driver.tap("提交");
  driver.waitFor("请输入验证码");
  driver.wait(3);

  const QString first = server().lastPictureLetters();
  driver.tap("换一张");
  driver.wait(1);
  EXPECT_NE(server().lastPictureLetters(), first);
  driver.type(first);
  driver.tap("提交");
  driver.waitFor("验证码错误，请重新输入");
  arriveAt(kCodeField);
  EXPECT_EQ(loginState(), ZVLoginState::loggingIn);

  driver.type(server().lastPictureLetters());
  driver.pressReturn();
  EXPECT_EQ(signedInAccount(), account);
}

TEST_F(Login, AFailureClosesThePictureCodePage) {
  reachPictureCode("not the password");
  driver.type(server().lastPictureLetters());
  driver.tap("提交");
  driver.waitFor(kWrongPassword);
  arriveAt("登录");
  EXPECT_TRUE(driver.sees(account));

  driver.type(password);
  driver.tap("登录");
  arriveAt("换一张");
  driver.type(server().lastPictureLetters());
  driver.tap("提交");
  driver.wait(5);
  EXPECT_EQ(loginState(), ZVLoginState::loggedIn) << "the refused password must be gone";
}

TEST_F(Login, LeavingThePictureCodePageCancelsTheLogin) {
  reachPictureCode(password);
  driver.drag({2, 400}, {340, 400});
  EXPECT_FALSE(driver.sees("登录中")) << "while it slides back";
  arriveAt("登录");
  EXPECT_EQ(loginState(), ZVLoginState::loggedOut);
}

TEST_F(Login, TheHistoryOffersTheTwoNewestAccountsAndForgetsDeletedOnes) {
  EXPECT_FALSE(driver.sees(ui::picture("ico_login_more")));
  phone.run([] {
    for (const int64_t uin : {501, 502, 503}) {
      const auto user = std::make_shared<ZelvarUser>();
      user->setUin(uin);
      ZVLoginManager::sharedInstance()->addLoginHistory(user);
    }
  });
  showLoginScene();

  driver.tap(ui::picture("ico_login_more"));
  arriveAt("503");
  phone.screenshot("login-history");
  EXPECT_FALSE(driver.sees("501"));
  driver.tap("502");
  driver.type("goes to the password field");
  EXPECT_TRUE(driver.sees("502"));
  EXPECT_TRUE(driver.isEnabled("登录"));

  driver.tap(ui::picture("ico_login_more"));
  driver.tap(ui::picture("ico_login_delete").nth(1));
  driver.waitFor("501");
  EXPECT_FALSE(driver.sees("502"));
  EXPECT_EQ(history(), (QList<int64_t>{503, 501}));

  driver.tap(ui::picture("ico_login_delete"));
  driver.tap(ui::picture("ico_login_delete"));
  driver.waitFor("密码");
  EXPECT_FALSE(driver.sees(ui::picture("ico_login_more")));
  EXPECT_TRUE(history().isEmpty());
}

TEST_F(Login, ADeletedAccountIsNotFilledInAgain) {
  typeInto(kAccountField, account);
  typeInto(kPasswordField, password);
  driver.pressReturn();
  ASSERT_EQ(signedInAccount(), account);
  phone.signOut();
  showLoginScene();
  ASSERT_TRUE(driver.sees(account));

  driver.tap(ui::picture("ico_login_more"));
  driver.tap(ui::picture("ico_login_delete"));
  driver.settle();
  showLoginScene();
  EXPECT_FALSE(driver.sees(account));
}

TEST_F(Login, TheOneTapPageFallsBackOnThePassword) {
  phone.show<QuickLoginViewController>();
  arriveAt("KX登录");
  phone.screenshot("login-quick");
  EXPECT_FALSE(driver.sees("Gabblo登录"));
  driver.tap("KX登录");
  driver.waitFor(kPasswordField);
}

}  // namespace
