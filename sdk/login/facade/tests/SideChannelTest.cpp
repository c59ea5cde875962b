#include "sdk/login/facade/tests/LoginPhone.h"

namespace {

using service::LoginFault;

const QString kNewPhone = "13700002222";
const QString kNewPassword = "fresh-start-1";

class SideChannelTest : public LoginFixture {
 protected:
  AuthexRegisterSdk_v2& registration() { return phone.make<AuthexRegisterSdk_v2>(86, 2, kAppid); }
  std::string checkAccount(AuthexRegisterSdk_v2& steps, const QString& account) {
    return phone.ask([&] { return steps.registerCheckAccount(account, RegisterProcess::phone); });
  }
  std::string submitCode(RegisterProcess& steps, const QString& code) {
    return phone.ask([&] { return steps.registerSubmitSmsCode(code); });
  }
  void proveNewPhone(AuthexRegisterSdk_v2& steps) {
    ASSERT_EQ(checkAccount(steps, kNewPhone), "free");
    ASSERT_EQ(phone.ask([&] { return steps.registerSubmitPhoneNo(kNewPhone, "app", "1.0"); }),
              "code sent");
    EXPECT_EQ(submitCode(steps, "000"), "code wrong");
    EXPECT_EQ(phone.ask([&] { return steps.registerResendSms(); }), "code sent");
    ASSERT_EQ(submitCode(steps, world.server().lastSmsCode(kNewPhone)), "code right");
  }
};

TEST_F(SideChannelTest, ANewAccountLogsInByNumberAndByPhone) {
  auto& steps = registration();
  EXPECT_EQ(checkAccount(steps, kPhoneNo), "taken");
  proveNewPhone(steps);
  EXPECT_EQ(phone.ask([&] { return steps.registerGetAccount("abc"); }), "bad password")
      << host->error.sErrorMsg.toStdString();
  ASSERT_EQ(phone.ask([&] { return steps.registerGetAccount(kNewPassword); }), "account");
  EXPECT_EQ(phone.logIn(kNewPassword, host->account), "success");
  EXPECT_EQ(phone.logIn(kNewPassword, kNewPhone), "success");
  EXPECT_EQ(QString::number(host->user.dwUserUin), host->account);
}

TEST_F(SideChannelTest, AnAccountWithoutAPasswordLogsInRightAfterItsRegistration) {
  auto& steps = registration();
  proveNewPhone(steps);
  ASSERT_EQ(phone.ask([&] { return steps.registerGetSmsVerifyLoginAccount(1); }), "account");
  EXPECT_EQ(phone.ask([&] {
    return phone.sdk->getUserSigAndBasicInfoBySmsVerifyLoginReg_v2(kNewPhone, kAppid, 0, {}, host);
  }),
            "success");
  EXPECT_FALSE(phone.get([&] { return phone.sdk->IsUserSetPasswd(kNewPhone); }));
}

TEST_F(SideChannelTest, TheOlderRegistrationGivesAnAccountToo) {
  auto& steps = phone.make<AuthexRegisterSdk>(86, 2, kAppid);
  ASSERT_EQ(phone.ask([&] { return steps.registerSubmitPhoneNo(kNewPhone, "1.0"); }), "code sent");
  ASSERT_EQ(submitCode(steps, world.server().lastSmsCode(kNewPhone)), "code right");
  ASSERT_EQ(phone.ask([&] { return steps.registerGetAccount(kNewPassword); }), "account");
  EXPECT_EQ(phone.logIn(kNewPassword, host->account), "success");
}

TEST_F(SideChannelTest, AStepThatDoesNotGoOutLeavesTheRegistrationFree) {
  auto& steps = registration();
  EXPECT_EQ(phone.ask([&] { return steps.registerGetSmsVerifyLoginAccount(1); }), "refused 6");
  EXPECT_EQ(phone.ask([&] { return steps.registerCheckAccount("a@b", RegisterProcess::email); }),
            "refused 18");
  EXPECT_EQ(checkAccount(steps, QString(300, '1')), "refused 17");
  world.server().addFault({LoginFault::close});
  EXPECT_EQ(checkAccount(steps, kNewPhone), "registration failed 1");
  world.server().addFault({LoginFault::code, 180}, 2);
  EXPECT_EQ(checkAccount(steps, kNewPhone), "registration failed 16");
  world.server().refuseKeyExchange(true);
  EXPECT_EQ(checkAccount(steps, kNewPhone), "free");
}

TEST_F(SideChannelTest, ACodeConfirmedByASecondClientLogsTheFirstIn) {
  LoginPhone screen(world);
  auto& shown = screen.make<QRCodeSdk>();
  auto& scanner = phone.make<QRCodeSdk>();
  const auto query = [&] { return shown.queryQRconfirm(kAppid); };
  EXPECT_EQ(screen.ask(query), "refused 17");
  ASSERT_EQ(screen.ask([&] { return shown.getQRPic(kAppid, 1, QRParams()); }), "code shown");
  EXPECT_TRUE(screen.host->picture.startsWith("\x89PNG"));
  EXPECT_EQ(screen.ask(query), "not confirmed 48");

  const QString text = world.server().lastQrText();
  const auto verify = [&](const QString& scanned) {
    return phone.ask([&] { return scanner.verifyQRCode(scanned, kAccount, kAppid); });
  };
  const auto confirm = [&] { return scanner.confirmQRCode(text); };
  EXPECT_EQ(verify(text), "refused 17");
  ASSERT_EQ(phone.logIn(), "success");
  EXPECT_EQ(verify("https://elsewhere.example/?k=QUJD"), "refused 2");
  EXPECT_EQ(verify(text.section("k=", 0, 0) + "k=" + QString(64, 'A')), "refused 2");
  EXPECT_EQ(verify(text.section("k=", 0, 0) + "k=QUJD"), "not verified 16");
  EXPECT_EQ(host->error.sErrorMsg, "二维码已过期，请重新获取二维码");
  EXPECT_EQ(phone.ask(confirm), "refused 6");
  ASSERT_EQ(verify(text), "verified");
  ASSERT_EQ(phone.ask(confirm), "confirmed");

  ASSERT_EQ(screen.ask(query), "confirmed by " + std::to_string(kUin));
  screen.restart();
  EXPECT_EQ(screen.logIn(QVariant()), "success");
}

TEST_F(SideChannelTest, TheDeviceLockKeepsOtherDevicesOutWhileItIsOn) {
  auto& lock = phone.make<AuthexDevLockSdk>(kAppid, 1u, 0u);
  const auto query = [&] { return lock.queryDevLockStatus(kAccount); };
  const auto askSms = [&] { return lock.askDevLockSms(kAccount); };
  const auto check = [&](const QString& code) {
    return phone.ask([&] { return lock.checkDevLockSms(kAccount, code); });
  };
  EXPECT_EQ(phone.ask(query), "refused 2") << "no ticket";
  ASSERT_EQ(phone.logIn(), "success");
  EXPECT_EQ(phone.ask(askSms), "refused 6");
  ASSERT_EQ(phone.ask(query), "is off");
  world.server().addFault({LoginFault::close});
  EXPECT_EQ(phone.ask(askSms), "lock failed 1");
  ASSERT_EQ(phone.ask(askSms), "code sent");
  EXPECT_EQ(check("000"), "code wrong");
  ASSERT_EQ(check(world.server().lastSmsCode(kPhoneNo)), "turned on");
  EXPECT_EQ(phone.ask(query), "is on");

  EXPECT_EQ(LoginPhone(world).logIn(), "sms");
  EXPECT_EQ(phone.logIn(), "success") << "it agrees on the device's secret";
  EXPECT_EQ(phone.logIn(kPassword, kAccount, SigType::da2), "success") << "and proves it";
  ASSERT_FALSE(phone.ticket(SigType::da2).sig.isEmpty());

  ASSERT_EQ(phone.ask([&] { return lock.closeDevLock(kAccount); }), "turned off");
  EXPECT_TRUE(phone.ticket(SigType::da2).sig.isEmpty());
  EXPECT_EQ(LoginPhone(world).logIn(), "success");
  ASSERT_EQ(phone.ask(query), "is off");
  EXPECT_EQ(phone.ask([&] { return lock.openDevLockDirectly(kAccount); }), "turned on");
}

}  // namespace
