#include "sdk/login/facade/tests/LoginPhone.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/wire/Primitives.h"
#include "sdk/login/wire/QRCodeCommands.h"
#include "sdk/login/wire/RegisterCommands.h"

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
  void answerNextWith(const QByteArray& payload) {
    world.home.loginFaults().add({LoginFault::code, 0, payload});
  }
  void answerNextWith(RegisterCmd& answer, RegisterCmd::Reply reply) {
    answer.cReplayCode = reply;
    answer.tokenData = "token";
    answerNextWith(answer.encodeResponse());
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

TEST_F(SideChannelTest, AnAccountWhoseAnswerWasLostIsGivenAgainAlsoWithAnotherPassword) {
  auto& steps = registration();
  proveNewPhone(steps);
  world.home.loginFaults().add({LoginFault::damaged});
  EXPECT_NE(phone.ask([&] { return steps.registerGetAccount("another-one-2"); }), "account");
  ASSERT_EQ(phone.ask([&] { return steps.registerGetAccount(kNewPassword); }), "account");
  EXPECT_EQ(phone.logIn(kNewPassword, host->account), "success");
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

TEST_F(SideChannelTest, AnAddressBecomesTheNameOfAnAccount) {
  auto& steps = registration();
  const QString address = "bo@example.org";
  const auto activate = [&](const char* link) {
    return phone.ask([&] { return steps.registerEmailHandleOpenURL(platform::Url(link)) ? 0 : 1; });
  };
  const char* const link = "zv://reg_end?uin=800201&email=bo%40example.org";
  ASSERT_EQ(phone.ask([&] { return steps.registerCheckAccount(address, RegisterProcess::email); }),
            "free");
  EXPECT_EQ(activate(link), "refused 1");
  ASSERT_EQ(phone.ask([&] { return steps.registerSubmitPhoneNo(kNewPhone, "app", "1.0"); }),
            "code sent");
  ASSERT_EQ(submitCode(steps, world.server().lastSmsCode(kNewPhone)), "code right");
  ASSERT_EQ(phone.ask([&] { return steps.registerGetAccount(kNewPassword); }), "activate");
  EXPECT_EQ(activate(link), "account");
  EXPECT_EQ(phone.logIn(kNewPassword, address), "success");
}

TEST_F(SideChannelTest, TheServerCanWaitForAnSmsFromTheUser) {
  auto& steps = registration();
  const auto check = [&] { return steps.registerCheckUpSmsState(kNewPhone); };
  RegisterCmd_0xa demand;
  demand.upSmsNo = "1069";
  demand.jsonData = "{}";
  answerNextWith(demand, RegisterCmd::needUpSms);
  ASSERT_EQ(phone.ask([&] { return steps.registerSubmitPhoneNo(kNewPhone, "app", "1.0"); }),
            "send to 1069");

  RegisterCmd_0x3 state;
  state.wNextCheckTime = 5;
  answerNextWith(state, RegisterCmd::smsNotArrived);
  EXPECT_EQ(phone.ask(check), "check again in 5");
  answerNextWith(state, RegisterCmd::success);
  EXPECT_EQ(phone.ask(check), "sms arrived");
  EXPECT_EQ(phone.ask(check), "refused 6");
}

TEST_F(SideChannelTest, TheOlderRegistrationCanAskForAPicture) {
  auto& steps = phone.make<AuthexRegisterSdk>(86, 2, kAppid);
  RegisterCmd_0x1 demand;
  demand.picData = "one";
  answerNextWith(demand, RegisterCmd::needPicture);
  ASSERT_EQ(phone.ask([&] { return steps.registerSubmitPhoneNo(kNewPhone, "1.0"); }),
            "picture one");
  EXPECT_EQ(submitCode(steps, "123456"), "refused 6");

  RegisterCmd_0x2 accepted;
  answerNextWith(accepted, RegisterCmd::success);
  EXPECT_EQ(phone.ask([&] { return steps.registerCheckPicCode("ABCD", 1); }), "code sent");
}

TEST_F(SideChannelTest, AConfirmationForATelevisionRenewsThePasswordTicketOnlyWhenItIsWhole) {
  const auto passwordTicket = [] {
    const auto& platform = AuthexPlatformInfo::shared();
    return platform->decodeUserPwdSigData(platform->config.pwdSigUser(kUin), kUin).value();
  };
  ASSERT_EQ(phone.logIn(), "success");
  auto& scanner = phone.make<QRCodeSdk>();
  const QString text = QString::fromStdString(phone.settings.text("login.qr.prefix")) + "?k=QUJD";
  const MemSig before = phone.get(passwordTicket);

  for (const QRLoginTicket& sent : {QRLoginTicket{"keyless"}, {"whole", "0123456789abcdef"}}) {
    QRVerifyCmd verified;
    QRConfirmCmd confirmed;
    verified.dwAppid = confirmed.dwAppid = kAppid;
    verified.ddwUin = confirmed.ddwUin = kUin;
    verified.needAha1 = 1;
    QMap<int, QByteArray> items;
    sent.addTo(items);
    confirmed.sealedTicket =
        AuthexUlvoEncrypt(Fields::write(field::items<uint16_t>(items)), before.sigKey);
    answerNextWith(verified.encodeResponse());
    answerNextWith(confirmed.encodeResponse());

    ASSERT_EQ(phone.ask([&] { return scanner.verifyQRCode(text, kAccount, kAppid); }), "verified");
    ASSERT_EQ(phone.ask([&] { return scanner.confirmQRCode(text); }), "confirmed");
    EXPECT_EQ(phone.get(passwordTicket).sig, sent.isWhole() ? sent.sig : before.sig);
  }
}

TEST_F(SideChannelTest, AStepThatDoesNotGoOutLeavesTheRegistrationFree) {
  auto& steps = registration();
  EXPECT_EQ(phone.ask([&] { return steps.registerGetSmsVerifyLoginAccount(1); }), "refused 6");
  EXPECT_EQ(phone.ask([&] { return steps.registerCheckAccount("a@b", RegisterProcess::email); }),
            "refused 18");
  EXPECT_EQ(checkAccount(steps, QString(300, '1')), "refused 17");
  world.home.loginFaults().add({LoginFault::close});
  EXPECT_EQ(checkAccount(steps, kNewPhone), "registration failed 1");
  world.home.loginFaults().add({.kind = LoginFault::code, .replyCode = 180, .times = 2});
  EXPECT_EQ(checkAccount(steps, kNewPhone), "registration failed 16");
  world.home.loginFaults().add({LoginFault::code, 180});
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
  world.home.loginFaults().add({LoginFault::close});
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
