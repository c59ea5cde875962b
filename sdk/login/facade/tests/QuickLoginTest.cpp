#include "platform/events/Application.h"
#include "sdk/login/facade/quick/QuickLoginPackage.h"
#include "sdk/login/facade/tests/LoginPhone.h"

namespace {

using platform::Url;

/// `phone` has the account; `requester` wants it.
class QuickLoginTest : public LoginFixture {
 protected:
  Url request() {
    return requester.get([&] {
      auto& opener = platform::Application::shared()->urlOpener();
      opener.install("authexmkx", [](const Url&) {});
      EXPECT_TRUE(requester.sdk->quickLogin_v2(kAppid, 1, "asker"));
      return opener.opened().back();
    });
  }
  std::string provide(const Url& link) {
    return phone.ask(
        [&] { return phone.sdk->quickLoginStart_v2(link, kAccount, "org.asker", host, nullptr); });
  }
  std::string provideUnasked() {
    return phone.ask([&] {
      return phone.sdk->quickLoginActiveStart_v2(kAccount, kAppid, 1, 2002, 1, "org.asker", "asker",
                                                 host, nullptr);
    });
  }
  AuthexSdk_v2::QuickLoginResult take(const Url& answer, bool userAgreed = false) {
    return requester.get([&] { return requester.sdk->quickLoginResult_v2(answer, userAgreed); });
  }
  bool hasAccount() {
    return requester.get([&] { return requester.sdk->hasPasswordSig_v2(kAccount); });
  }

  LoginPhone requester{world};
};

TEST_F(QuickLoginTest, TwoCopiesHandALoginOverAcrossARestart) {
  const Url link = request();
  EXPECT_TRUE(link.text().startsWith(
      "authexmkx://QLogin/asker/path;appid=1001&subappid=1&scheme=asker&key="));
  requester.restart();
  ASSERT_EQ(phone.logIn(), "success");
  ASSERT_EQ(provide(link), "link");
  EXPECT_TRUE(
      host->link.text().startsWith("asker://localhost/path;action=1&result=0&quicktype=1&data="));

  const auto result = take(host->link);
  EXPECT_EQ(result.code, 0);
  EXPECT_EQ(result.uin, kUin);
  EXPECT_EQ(take(host->link).code, 17) << "one request, one answer";
  requester.restart();
  EXPECT_EQ(requester.sdk->guid(), phone.sdk->guid());
  EXPECT_EQ(requester.logIn(QVariant()), "success");
  EXPECT_EQ(phone.logIn(QVariant()), "success");
}

TEST_F(QuickLoginTest, AnUnaskedAnswerNeedsTheUsersConsentAndTheDeploymentsKeys) {
  ASSERT_EQ(phone.logIn(), "success");
  ASSERT_EQ(provideUnasked(), "link");
  const QByteArray guid = requester.sdk->guid();
  EXPECT_FALSE(requester.get([&] { return requester.sdk->quickLogin_v2(kAppid, 1, "asker"); }))
      << "the other app is not installed";
  EXPECT_EQ(take(host->link).code, 17);
  request();
  EXPECT_EQ(take(host->link).code, 17) << "it does not answer the request that is open";
  EXPECT_FALSE(hasAccount());
  EXPECT_EQ(requester.sdk->guid(), guid);

  const base::Deployment whole = requester.settings;
  requester.settings.setText("login.handover.private", "");
  requester.restart();
  EXPECT_EQ(take(host->link, true).code, 17);
  requester.settings = whole;
  requester.restart();
  EXPECT_EQ(take(host->link, true).code, 0);
  EXPECT_TRUE(hasAccount());

  phone.settings.setText("login.handover.public", "");
  phone.restart();
  EXPECT_EQ(provideUnasked(), "refused 17");
}

TEST_F(QuickLoginTest, NothingIsHandedOverWithoutAnAccountAKeyAndAnApp) {
  const QString link = request().text();
  EXPECT_EQ(provide(Url(link)), "refused 5");
  world.machine.runFor(1s);
  EXPECT_EQ(host->events, std::vector<std::string>{"quick login failed 5"});
  ASSERT_EQ(phone.logIn(), "success");
  EXPECT_EQ(provide(Url(QString(link).replace("key=", "key=AAAA"))), "quick login failed 17");
  for (const char* scheme : {"scheme=https", "scheme=a%3A%2F%2Fb%3F", "scheme="}) {
    EXPECT_EQ(provide(Url(QString(link).replace("scheme=asker", scheme))), "refused 16") << scheme;
  }
}

TEST_F(QuickLoginTest, ACancelledFailedOrDamagedAnswerStoresNothing) {
  const Url link = request();
  ASSERT_EQ(phone.logIn(), "success");
  ASSERT_EQ(provide(link), "link");
  const QString good = host->link.text();
  for (const QString& damaged : {good.left(good.size() - 200), good.section("data=", 0, 0),
                                 QString(good).replace("data=", "data=AAAA"),
                                 QString(good).replace("quicktype=1", "quicktype=3")}) {
    EXPECT_EQ(take(Url(damaged)).code, 17);
  }
  EXPECT_EQ(take(Url("asker://localhost/path;action=1&odd&result=5")).code, 5);

  ASSERT_EQ(phone.ask([&] { return phone.sdk->quickLoginCancelled_v2(link, host, nullptr); }),
            "link");
  EXPECT_EQ(host->link.text(), "asker://localhost/path;action=2");
  EXPECT_EQ(take(host->link).action, AuthexSdk_v2::QuickLoginResult::cancelled);
  EXPECT_FALSE(hasAccount());
}

TEST_F(QuickLoginTest, ThePackageHasItsLayout) {
  const QByteArray bytes =
      QByteArray::fromHex("0002 0001 0010 0000000000002711 000003e9 0002 6162 0002 0003 0001 67");
  EXPECT_EQ((QuickLoginPackage{{{10001, 1001, "ab"}}, "g"}.encode()), bytes);
  EXPECT_EQ(QuickLoginPackage::decode(bytes)->accounts.front().tickets, "ab");
  for (qsizetype size = 0; size < bytes.size(); ++size) {
    EXPECT_FALSE(QuickLoginPackage::decode(bytes.left(size))) << size;
  }
}

TEST_F(QuickLoginTest, TheMessengersLoginsStandInTheSharedList) {
  const auto listed = [&] {
    return phone.get([&] { return phone.sdk->readUserListFromPasteboard_v2(); });
  };
  ASSERT_EQ(phone.logIn(), "success");
  EXPECT_FALSE(listed());
  ASSERT_EQ(phone.exchange(16), "success");
  EXPECT_EQ(listed()->front().sNickName, "小林");
  for (const auto& [account, result] :
       {std::pair<QString, int>("", -4302), {"who", -4318}, {"9999", -4323}, {kName, 0}}) {
    EXPECT_EQ(phone.get([&] { return phone.sdk->deleteUserFromPasteboard_v2(account); }), result);
  }
  EXPECT_TRUE(listed()->isEmpty());
}

TEST_F(QuickLoginTest, TheMicroblogsBufferIsReadWithinItsBounds) {
  const std::pair<const char*, int> buffers[] = {
      {"0000", 0},
      {"0001 0001 0004 00000005", 5},
      {"0001 0001 0004 00000000", -1},
      {"0002 0009 0000", -1},
      {"0001 0002 ffff 00", -1},
      {"", -1},
      {"0002 0009 0001 ff 0002 000c 0000000000002711 0002 426f", 0},
  };
  AuthexUserInfo user;
  for (const auto& [hex, result] : buffers) {
    const QString text = QByteArray::fromHex(hex).toBase64();
    EXPECT_EQ(phone.get([&] { return AuthexSdk_v2::getQuickLoginBuffInfo_Blurco_v2(text, user); }),
              result)
        << hex;
  }
  EXPECT_EQ(user.dwUserUin, 10001u);
  EXPECT_EQ(user.sNickName, "Bo");
}

}  // namespace
