#include <QRegularExpression>

#include "app/features/login/register/RegisterPasswordViewController.h"
#include "app/features/login/tests/LoginPagesTest.h"
#include "app/shared/views/drawing/ViewSugar.h"
#include "app/shared/views/messages/XKActivityIndicatorView.h"
#include "base/Files.h"
#include "platform/photos/PhotoLibrary.h"

namespace {

using platform::photos::Authorization;
using platform::photos::PhotoLibrary;

constexpr char kNewPhone[] = "13912345678";

class Registration : public LoginPagesTest {
 protected:
  Registration() {
    driver.tap("注册新帐号");
    arriveAt("请输入手机号码");
  }

  void submit(const QString& text, const char* button) {
    driver.type(text);
    driver.tap(button);
  }

  void reachPasswordPage() {
    submit("139 1234 5678", "下一步");
    arriveAt("+86 139 1234 5678");
    submit(server().lastSmsCode(kNewPhone), "下一步");
    arriveAt("为您的Zelvar设置密码");
  }

  bool isSpinning() {
    return phone.get([] {
      return std::ranges::any_of(ui::Screen::main().windows(), [](const auto& window) {
        return !window->isHidden() && views::firstViewOfClass<XKActivityIndicatorView>(*window);
      });
    });
  }

  /// The new account's number, as the success page shows it.
  QString shownAccount() {
    return driver.texts().filter(QRegularExpression("^[0-9]{5,}$")).value(0);
  }
};

TEST_F(Registration, ANewAccountIsSignedIn) {
  phone.run([] { PhotoLibrary::shared()->setAuthorization(Authorization::authorized); });
  reachPasswordPage();
  phone.screenshot("register-password");
  driver.type("12345");
  EXPECT_FALSE(driver.isEnabled("完成"));
  submit("6", "完成");
  arriveAt("请重新输入密码");
  driver.tap("确定");
  arriveAt("请输入密码");
  EXPECT_FALSE(driver.isEnabled("完成"));

  submit("long enough 1", "完成");
  driver.waitFor("账号截图已保存到相册");
  driver.wait(4);
  phone.screenshot("register-success");
  const QString created = shownAccount();
  ASSERT_FALSE(created.isEmpty());
  driver.tap("开始登录Zelvar");
  EXPECT_EQ(signedInAccount(), created);
}

TEST_F(Registration, MayBeFollowedByTheLoginWhileThePageSlidesIn) {
  phone.run([] { PhotoLibrary::shared()->setAuthorization(Authorization::denied); });
  reachPasswordPage();
  submit("long enough 1", "完成");
  driver.waitFor("开始登录Zelvar");
  world.home.loginFaults().add({service::LoginFault::silent});
  driver.tap("开始登录Zelvar");
  driver.wait(1);
  EXPECT_EQ(loginState(), ZVLoginState::loggingIn);
}

TEST_F(Registration, AsksBeforeTheFirstUseOfTheAlbum) {
  phone.run([] { PhotoLibrary::shared()->setAuthorization(Authorization::notDetermined); });
  reachPasswordPage();
  submit("long enough 1", "完成");
  arriveAt("开始登录Zelvar");
  driver.tap("开始登录Zelvar");
  arriveAt("好啊");
  EXPECT_EQ(loginState(), ZVLoginState::loggedOut);
  driver.tap("好啊");
  arriveAt("不允许");
  driver.tap("不允许");
  EXPECT_FALSE(signedInAccount().isNull());
}

TEST_F(Registration, TheFirstLoginCanBeAskedForAPictureCode) {
  phone.run([] { PhotoLibrary::shared()->setAuthorization(Authorization::denied); });
  reachPasswordPage();
  submit("long enough 1", "完成");
  arriveAt("开始登录Zelvar");
  const QString created = shownAccount();
  service::LoginAccount suspect = *server().account(created.toUInt());
  suspect.wrongPasswords = 3;
  server().updateAccount(suspect);

  driver.tap("开始登录Zelvar");
  arriveAt("换一张");
  driver.drag({2, 400}, {340, 400});
  arriveAt("开始登录Zelvar");
  EXPECT_EQ(loginState(), ZVLoginState::loggedOut);

  driver.tap("开始登录Zelvar");
  arriveAt("换一张");
  driver.type(server().lastPictureLetters());
  driver.tap("提交");
  EXPECT_EQ(signedInAccount(), created);
}

TEST_F(Registration, AWrongCodeCanBeCorrectedAfterAResend) {
  submit(kNewPhone, "下一步");
  arriveAt("再次获取(29)");
  phone.screenshot("register-sms");
  driver.wait(30);
  driver.tap("重新获取验证码");
  driver.wait(1);
  EXPECT_FALSE(driver.isEnabled(ui::containing("再次获取")));
  const auto outbox = base::readFile(server().reportFolder().parent_path() / "sms-outbox.txt");
  EXPECT_EQ(std::ranges::count(outbox.value_or(""), '\n'), 2);

  submit("1234", "下一步");
  driver.waitFor(ui::containing("验证码错误"));
  driver.wait(4);
  submit(server().lastSmsCode(kNewPhone), "下一步");
  driver.waitFor("为您的Zelvar设置密码");
}

TEST_F(Registration, ReturnOnAPageThatSlidesAwayDoesNothing) {
  driver.type(kNewPhone);
  driver.pressReturn();
  driver.waitFor("+86 139 1234 5678");
  driver.pressReturn();
  driver.wait(3);
  EXPECT_FALSE(isSpinning());
  EXPECT_TRUE(driver.sees("+86 139 1234 5678"));
}

TEST_F(Registration, ASpinnerTurnsWhileTheServerIsSilent) {
  const auto expectSpinnerUntil = [&](const char* failure) {
    driver.wait(2);
    EXPECT_TRUE(isSpinning());
    driver.waitFor(failure, 120);
    driver.settle();
    EXPECT_FALSE(isSpinning());
    world.home.loginFaults().clear();
  };
  world.home.loginFaults().add({.kind = service::LoginFault::silent, .times = 99});
  submit(kNewPhone, "下一步");
  expectSpinnerUntil("重新注册");

  driver.tap("重新注册");
  arriveAt("填写手机号");
  driver.tap("下一步");
  arriveAt("+86 139 1234 5678");
  world.home.loginFaults().add({.kind = service::LoginFault::silent, .times = 99});
  submit(server().lastSmsCode(kNewPhone), "下一步");
  expectSpinnerUntil("网络断开，请检查网络后重试");
}

TEST_F(Registration, CanStartOverFromALaterPage) {
  reachPasswordPage();
  for (const char* page : {"短信验证", "填写手机号"}) {
    driver.drag({2, 400}, {340, 400});
    arriveAt(page);
  }
  driver.erase();
  submit("9", "下一步");
  driver.waitFor("+86 139 1234 5679");
}

TEST_F(Registration, ATakenNumberLeadsToTheLogin) {
  const QString taken = service::SimulatedHome::kPhone;
  submit(taken, "下一步");
  arriveAt("重新注册");
  phone.screenshot("register-error");
  driver.tap("重新注册");
  arriveAt(taken);

  driver.tap("下一步");
  arriveAt("直接登录");
  driver.tap("直接登录");
  arriveAt("登录");
  EXPECT_TRUE(driver.sees(taken));
}

TEST_F(Registration, ATakenForeignNumberSignsIn) {
  uint32_t owner = 0;
  world.home.run([&] { owner = server().addAccount({.phone = "54-61234567"}, "long enough 1"); });
  driver.type("61234567");
  driver.tap("中国 +86");
  arriveAt("阿根廷");
  driver.tap("阿根廷");
  arriveAt("阿根廷 +54");
  driver.tap("下一步");
  arriveAt("直接登录");
  driver.tap("直接登录");
  arriveAt("登录");
  submit("long enough 1", "登录");
  EXPECT_EQ(signedInAccount(), QString::number(owner));
}

TEST_F(Registration, NeedsTheAgreementAndUsesTheChosenCountry) {
  driver.type("61234567");
  phone.screenshot("register-phone");
  driver.tap(ui::picture("checkbox_on"));
  EXPECT_FALSE(driver.isEnabled("下一步"));
  phone.screenshot("register-not-agreed");
  driver.tap(ui::picture("checkbox_off"));

  driver.tap("中国 +86");
  arriveAt("阿根廷");
  phone.screenshot("register-country");
  driver.tap("阿根廷");
  arriveAt("阿根廷 +54");
  driver.tap("下一步");
  driver.waitFor("+54 6123 4567");
  EXPECT_FALSE(server().lastSmsCode("54-61234567").isEmpty());
}

TEST(RegisterContext, FormatsNumbers) {
  const struct {
    const char *code, *number, *combined, *formatted;
  } cases[] = {
      {"86", "13912345678", "86-13912345678", "+86 139 1234 5678"},
      {"0086", "123456789", "86-123456789", "+0086 123 4567 89"},
      {"852", "61234567", "852-61234567", "+852 6123 4567"},
      {"00", "1234567", "1234567", "+00 1234567"},
  };
  for (const auto& given : cases) {
    RegisterContext context;
    context.countryCode = given.code;
    context.phoneNumber = given.number;
    EXPECT_EQ(context.combinedNumber(), given.combined);
    EXPECT_EQ(context.formattedNumber(), given.formatted);
  }
}

TEST(RegisterPassword, RefusesShortRunsOfDigits) {
  EXPECT_TRUE(RegisterPasswordViewController::checkPassword("123456789"));
  EXPECT_FALSE(RegisterPasswordViewController::checkPassword("1234567890"));
  EXPECT_FALSE(RegisterPasswordViewController::checkPassword("1234567a"));
}

}  // namespace
