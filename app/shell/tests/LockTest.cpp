#include "app/features/lock/screen/ScreenLock.h"
#include "app/features/lock/screen/ZVFingerprintLockViewController.h"
#include "app/features/lock/testing/PinTyping.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "app/shell/tests/ShellTest.h"
#include "base/testing/ResourceLimit.h"
#include "platform/events/Application.h"
#include "platform/events/FingerprintSensor.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/text/TextField.h"
#include "service/account/CloudCaller.h"

namespace app::testing {
namespace {

using Finger = platform::FingerprintSensor::Finger;
using platform::Application;

constexpr auto kLocked = "请输入屏幕锁密码";
constexpr auto kContent = "recent page";
constexpr auto kLoginScene = "帐号登录";
constexpr auto kAsksForFinger = "请将手指放在 HOME 键上进行解锁";
constexpr auto kLastTry = "您还可以尝试最后一次解锁,若依然错误，将退出登录";
constexpr auto kNoTryLeft = "您已输入错误密码5次,将退出登录并废除原来的密码锁";

class EntryLockTest : public ShellTest {
 protected:
  void SetUp() override {
    start();
    phone->run([] { lock::storePin("0007"); });
  }
  void leaveAndReturn() {
    onPhone([](Application& app) { app.enterBackground(); });
    onPhone([](Application& app) { app.enterForeground(); });
  }
  void type(const QString& pin) { lock::testing::typePin(driver(), pin); }
  void useUpAllTries() {
    for (int tries = 0; tries < 4; ++tries) type("1111");
    driver().waitFor(kLastTry);
    driver().tap("确定");
    type("1111");
    driver().waitFor(kNoTryLeft);
  }
  void useFingerprint() {
    phone->run([] { ZVFingerprintLockViewController::setOpenFingerprintLockOn(true); });
  }
  void touch(Finger finger) {
    onPhone([=](Application&) { platform::FingerprintSensor::shared().touch(finger); });
  }
  void expectNoLockAfterTheNextSignIn() {
    driver().waitFor(kLoginScene);
    phone->signIn(phone->user());
    leaveAndReturn();
    EXPECT_TRUE(driver().sees(kContent));
  }
};

TEST_F(EntryLockTest, CoversTheAppUntilTheRightPin) {
  phone->run([] { ZVMessageTip::loading("at work"); });
  leaveAndReturn();
  EXPECT_FALSE(driver().sees(kContent));
  phone->screenshot("entry-lock");
  for (const char* const left : {"4", "3", "2"}) {
    type("7000");
    driver().waitFor(QString("密码错误,您还可以尝试%1次").arg(left));
  }
  phone->screenshot("entry-lock-wrong");
  type("0007");
  driver().waitFor(kContent);

  restart();
  type("7000");
  driver().waitFor("密码错误,您还可以尝试4次");
}

TEST_F(EntryLockTest, SignsOutAfterTheFifthWrongPinEvenIfKilledAtTheAlert) {
  leaveAndReturn();
  useUpAllTries();
  restart();
  driver().waitFor(kNoTryLeft);
  open("zelvar://web?url=http%3A%2F%2F127.0.0.1%2F");  // closes all alerts
  driver().waitFor(kNoTryLeft);
  driver().tap("确定");
  expectNoLockAfterTheNextSignIn();
}

/// Somebody who holds a phone can fill it. What takes no more room than there is still succeeds.
TEST_F(EntryLockTest, AFullDiskGivesNoFurtherTries) {
  {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 5);
    for (const char* const left : {"4", "3", "2"}) {
      restart();
      type("1111");
      driver().waitFor(QString("密码错误,您还可以尝试%1次").arg(left));
    }
    restart();
    type("1111");
    driver().waitFor(kLastTry);
  }
  {
    const base::testing::ResourceLimit broken(RLIMIT_FSIZE, 0);
    restart();
    type("0007");
    driver().waitFor("手机空间不足，暂时无法验证密码，请清理空间");
    EXPECT_TRUE(driver().sees(kLocked));
  }
  driver().wait(3);
  type("0007");
  driver().waitFor(kContent);
}

TEST_F(EntryLockTest, APinThatWasForgottenOnAFullDiskDoesNotComeBack) {
  leaveAndReturn();
  {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 5);
    driver().tap("忘记密码");
    driver().waitFor("继续");
    driver().settle();
    driver().tap("继续");
    driver().waitFor(kLoginScene);
  }
  expectNoLockAfterTheNextSignIn();
}

TEST_F(EntryLockTest, AForgottenPinSignsOutAlsoWhileAForcedLogoutWaitsBelow) {
  leaveAndReturn();
  phone->run([] { ZVLoginManager::sharedInstance()->logoutWithTips("expired"); });
  driver().settle();
  driver().tap("忘记密码");
  driver().waitFor("继续");
  driver().tap("继续");
  expectNoLockAfterTheNextSignIn();
  phone->signOut();
}

TEST_F(EntryLockTest, AStartFinishesASignOutThatAKillCutShort) {
  phone->run([] {
    CloudSettingManager::sharedManager()->setScreenLockLimitReached(true);
    lock::removePin();
  });
  restart();
  expectNoLockAfterTheNextSignIn();
}

TEST_F(EntryLockTest, AFieldBelowTheLockGetsNoKeys) {
  leaveAndReturn();
  phone->run([&] {
    phone->window().add(std::make_shared<ui::TextField>())->becomeFocus();
    EXPECT_TRUE(ui::isFocusCovered());
  });
  type("0007");
  driver().waitFor(kContent);
  driver().settle();
  EXPECT_FALSE(phone->get(ui::isFocusCovered));
}

TEST_F(EntryLockTest, GivesTheKeyboardBackToTheFieldThatHadIt) {
  ui::TextField* const field =
      phone->get([&] { return &*phone->window().add(std::make_shared<ui::TextField>()); });
  phone->run([&] { field->becomeFocus(); });
  leaveAndReturn();
  EXPECT_FALSE(phone->get([&] { return field->isFocused(); }));
  type("0007");
  driver().waitFor(kContent);
  driver().settle();
  EXPECT_TRUE(phone->get([&] { return field->isFocused(); }));
}

TEST_F(EntryLockTest, AsksForAFingerUntilTheUserLeavesThePrompt) {
  leaveAndReturn();
  touch(Finger::enrolled);
  EXPECT_TRUE(driver().sees(kLocked)) << "the switch is off";

  useFingerprint();
  leaveAndReturn();
  open("zelvar://web?url=http%3A%2F%2F127.0.0.1%2F");
  driver().waitFor(kAsksForFinger);
  phone->screenshot("fingerprint");
  phone->run([] { platform::Application::shared()->resignActive(); });  // for a call
  driver().wait(1);
  EXPECT_FALSE(driver().sees(kAsksForFinger));
  phone->run([] { platform::Application::shared()->becomeActive(); });
  driver().waitFor(kAsksForFinger);
  for (int tries = 0; tries < 3; ++tries) touch(Finger::unknown);
  driver().waitFor("指纹验证失败,请输入屏幕锁密码");

  leaveAndReturn();
  driver().tap("  直接输入密码  ");
  driver().waitFor("切换到数字屏幕锁,请继续输入密码解锁");
  leaveAndReturn();
  touch(Finger::enrolled);
  EXPECT_TRUE(driver().sees(kLocked));
}

TEST_F(EntryLockTest, AFingerUnlocksAlsoWhenNoTryIsLeft) {
  leaveAndReturn();
  useUpAllTries();
  useFingerprint();
  leaveAndReturn();
  touch(Finger::enrolled);
  driver().waitFor(kContent);

  leaveAndReturn();
  driver().tap("取消");
  type("1111");
  driver().waitFor("密码错误,您还可以尝试4次");
}

class SeparatePasswordLoginTest : public ShellTest {
 protected:
  void SetUp() override {
    world.inCloud([](service::CloudCaller& cloud) {
      zelvar::PwdAddMsgReq request;
      request.set_pwd(base::md5("secret"));
      cloud.ask<zelvar::PwdAddMsgRsp>(11002, request);
    });
    start(false);
    logIn();
  }
  void logIn() {
    phone->run([&] {
      ZVLoginManager::sharedInstance()->loginWithAccount("700100", world.home.password());
    });
    driver().waitFor("输入独立密码");
    driver().settle();
  }
  void submit(const QString& password) {
    driver().erase(16);
    driver().type(password);
    driver().pressReturn();
  }
  void closeAlert(const QString& text) {
    driver().waitFor(text);
    driver().pressAlert(0);
    driver().settle();
  }
};

TEST_F(SeparatePasswordLoginTest, OnlyTheRightPasswordFinishesTheLogin) {
  phone->screenshot("login-password");
  phone->restart();
  driver().waitFor(kLoginScene);
  logIn();
  driver().tap(ui::picture("navbar_ic_back"));
  driver().wait(1);
  logIn();

  submit("wrong");
  closeAlert("独立密码错误");
  for (int failures = 0; failures < 3; ++failures) {
    world.refuse("11005", 1000);
    submit("secret");
    driver().waitFor(ui::picture("ico_tip_err"));
    driver().wait(3);
  }
  EXPECT_FALSE(phone->isSignedIn());
  submit("secret");
  driver().waitFor(kContent);

  restart();
  EXPECT_TRUE(driver().sees(kContent));
}

TEST_F(SeparatePasswordLoginTest, AResetOfTheForgottenPasswordFinishesTheLogin) {
  driver().tap("忘记密码");
  driver().settle();
  world.home.run([&] { world.home.cloud().removeSeparatePassword(World::kUser); });
  driver().tap(ui::picture("navbar_ic_back"));
  driver().waitFor(kContent);
}

TEST_F(SeparatePasswordLoginTest, TheThirdWrongPasswordEndsTheLogin) {
  for (const char* const alert :
       {"独立密码错误", "独立密码错误", "您已输入错误密码3次，将退出登录"}) {
    submit("wrong");
    closeAlert(alert);
  }
  driver().waitFor(kLoginScene);
  EXPECT_EQ(phone->get([] { return ZVLoginManager::sharedInstance()->loginState(); }),
            ZVLoginState::loggedOut);
}

}  // namespace
}  // namespace app::testing
