#include <gmock/gmock.h>

#include <QCryptographicHash>

#include "base/testing/Seeds.h"
#include "sdk/link/facade/tests/LoginPhone.h"

namespace qel::testing {
namespace {

using service::AccessFault;
using service::LoginFault;
using ::testing::ElementsAre;

constexpr uint64_t kUser = service::SimulatedHome::kUser;
constexpr uint32_t kOther = 700'200;
const QString kOthersPassword = "another password";

class AuthexDriver : public ::testing::Test, protected LoginPhone {};

TEST_F(AuthexDriver, APasswordLeadsToRequestsInThatAccountAlsoAfterARestart) {
  const QString name = service::SimulatedHome::kPhone;
  const auto login = beginLogin(name, home.password());
  ASSERT_EQ(next(login), "in");
  EXPECT_EQ(login->info[loginKey(Key::Uid)], user);
  EXPECT_EQ(QelAuthexUserInfo::from(login->info[loginKey(Key::UserInfo)])->sNickName, "Ada");
  EXPECT_EQ(userOfARequest(), kUser);
  for (const Key key : {Key::A2, Key::St, Key::StKey, Key::SKey, Key::VKey, Key::EncryptedA2}) {
    EXPECT_FALSE(info(key).toByteArray().isEmpty()) << loginKey(key);
  }

  setOnline(false);
  restart();
  EXPECT_EQ(stateOf(name), QelLoginState::Online);
  EXPECT_EQ(resume("nobody@example.org"), -101);
  EXPECT_EQ(resume(name), 0);
  setOnline(true);
  EXPECT_EQ(userOfARequest(), kUser);
  EXPECT_EQ(home.faults().count("qel.login"), 1u);
}

TEST_F(AuthexDriver, ARememberedPasswordServesUntilTheAccountIsCleared) {
  ASSERT_EQ(logIn(), "in");
  run([] { driver().resetLogin(); });
  EXPECT_EQ(stateOf(user), QelLoginState::OffLine);

  // A login server that is down for a while costs nobody the remembered password.
  home.kill();
  EXPECT_EQ(next(beginLogin(user, "")), "failed -704");
  home.start();
  EXPECT_EQ(next(beginLogin(user, "")), "in");

  run([&] { driver().clearLoginInfo(user); });
  EXPECT_EQ(stateOf(user), QelLoginState::OffLine);
  EXPECT_THAT(next(beginLogin(user, "")), ::testing::StartsWith("failed"));
}

TEST_F(AuthexDriver, AFailureIsToldOnceAndLeavesNoAccount) {
  const auto refuseB2 = [&](AccessFault::Kind kind) {
    home.faults().add({.kind = kind, .value = 2450, .times = 9, .command = "qel.login"});
  };
  const struct {
    const char* what;
    std::function<void()> prepare;
    QString password;
    const char* end;
  } cases[] = {
      {"a wrong password", [] {}, "wrong", "failed -703"},
      {"no network", [&] { setOnline(false); }, home.password(), "failed -602"},
      {"B2 refused", [&] { refuseB2(AccessFault::Kind::code); }, home.password(), "failed -804"},
      {"B2 empty", [&] { refuseB2(AccessFault::Kind::empty); }, home.password(), "failed -807"},
      {"B2 never", [&] { refuseB2(AccessFault::Kind::never); }, home.password(), "failed -601"},
  };
  for (const auto& each : cases) {
    EXPECT_EQ(posted("LoginFailEvent"), 0u) << each.what;
    each.prepare();
    const auto login = beginLogin(user, each.password);
    machine.runFor(5min);
    EXPECT_THAT(login->events, ElementsAre(each.end)) << each.what;
    EXPECT_FALSE(info(Key::Uid).isValid()) << each.what;
    EXPECT_EQ(stateOf(user), QelLoginState::OffLine) << each.what;
    setOnline(true);
    home.faults().clear();
  }
  EXPECT_EQ(posted("LoginFailEvent"), 1u) << "three B2 failures in a row";
  EXPECT_EQ(logIn(), "in");
}

TEST_F(AuthexDriver, APictureIsAnsweredOrTheLoginTimesOut) {
  const auto askForPicture = [&] {
    service::LoginAccount account = home.login().account(kUser).value();
    account.wrongPasswords = 3;
    home.login().updateAccount(account);
    const auto login = beginLogin(user, home.password());
    EXPECT_EQ(next(login), "picture");
    return login;
  };
  const auto abandoned = askForPicture();
  EXPECT_EQ(resume(user), QelAuthexManagerImpl::kWrongState);
  EXPECT_EQ(next(abandoned, 1), "failed -601");
  run([] { EXPECT_EQ(driver().submitVerifyCode("late"), QelAuthexManagerImpl::kWrongState); });

  const auto login = askForPicture();
  run([] { driver().refreshVerifyCode(); });
  ASSERT_EQ(next(login, 1), "picture");
  run([&] { EXPECT_EQ(driver().submitVerifyCode(home.login().lastPictureLetters()), 0); });
  EXPECT_EQ(next(login, 2), "in");
}

TEST_F(AuthexDriver, AnExpiredB2IsRenewedWhileRequestsWait) {
  ASSERT_EQ(logIn(), "in");
  const QVariant old = info(Key::B2);
  home.faults().add({.kind = AccessFault::Kind::code, .value = 1065, .command = "qeltest"});
  EXPECT_EQ(userOfARequest(), kUser);
  EXPECT_NE(info(Key::B2), old);
  restart();
  EXPECT_EQ(stateOf(user), QelLoginState::Online);
}

TEST_F(AuthexDriver, AB2ResponseIsReadThoughTheTicketsWereRenewedMeanwhile) {
  ASSERT_EQ(logIn(), "in");
  service::AccessFaults& faults = home.faults();
  faults.add({.kind = AccessFault::Kind::code, .value = 1065, .command = "qeltest"});
  faults.add({.kind = AccessFault::Kind::late, .value = 5000, .command = "qel.login"});
  run([] { platform::Queue::main().after(1, [] { driver().refreshAuthexSig(0); }); });
  EXPECT_EQ(userOfARequest(), kUser);
  EXPECT_EQ(posted("ExchangeSigSuccess"), 1u);
}

TEST_F(AuthexDriver, ARenewalOfTicketsCostsTheAccountOnlyWhenTheServerRefusesIt) {
  const auto renew = [&] {
    run([] { driver().refreshAuthexSig(0); });
    machine.runFor(5min);
  };
  ASSERT_EQ(logIn(), "in");
  renew();
  EXPECT_EQ(posted("ExchangeSigSuccess"), 1u);

  setOnline(false);
  renew();
  setOnline(true);
  home.loginFaults().add({.kind = LoginFault::silent, .times = 99});
  renew();
  home.loginFaults().clear();
  EXPECT_EQ(posted("QelNeedRelogin"), 0u);
  EXPECT_EQ(userOfARequest(), kUser);

  const size_t failures = posted("ExchangeSigFailed");
  home.loginFaults().add({.kind = LoginFault::code, .replyCode = 15, .times = 99});
  renew();
  EXPECT_EQ(posted("ExchangeSigFailed"), failures + 1);
  EXPECT_EQ(posted("QelNeedRelogin"), 1u);
  EXPECT_FALSE(info(Key::Uid).isValid());
}

TEST_F(AuthexDriver, ALoginOrRenewalEndsWhenTheServerDemandsWhatNobodyCanAnswer) {
  ASSERT_EQ(logIn(), "in");
  for (const uint8_t demand : {2, 161, 163, 208, 216}) {
    const size_t failures = posted("ExchangeSigFailed");
    home.loginFaults().add({LoginFault::code, demand});
    run([] { EXPECT_EQ(driver().refreshAuthexSig(0), 0); });
    machine.runFor(10s);
    EXPECT_EQ(posted("ExchangeSigFailed"), failures + 1) << int{demand};
  }
  EXPECT_EQ(posted("QelNeedRelogin"), 0u);
  run([] { EXPECT_EQ(driver().refreshAuthexSig(0), 0); });
  machine.runFor(10s);
  EXPECT_EQ(posted("ExchangeSigSuccess"), 1u);
  EXPECT_EQ(userOfARequest(), kUser);

  home.loginFaults().add({LoginFault::code, 208});
  const auto login = beginLogin(user, home.password());
  machine.runFor(10s);
  EXPECT_THAT(login->events, ElementsAre("failed -701"));
}

TEST_F(AuthexDriver, APasswordMayComeAsADigestInDigitsOrBytes) {
  const QByteArray digest =
      QCryptographicHash::hash(home.password().toUtf8(), QCryptographicHash::Md5);
  for (const QVariant& given : {QVariant(digest), QVariant(QString(digest.toHex())),
                                QVariant(QString(digest.toHex().toUpper()))}) {
    const auto login = beginLogin({{loginKey(Key::Account), user},
                                   {loginKey(Key::Password), given},
                                   {loginKey(Key::IsPasswordMD5), true},
                                   {loginKey(Key::ForceVerifyPwd), true}});
    EXPECT_EQ(next(login), "in") << given.typeName();
  }
}

TEST_F(AuthexDriver, TicketsThatExpiredInADrawerAreRenewedAtTheNextStart) {
  ASSERT_EQ(logIn(), "in");
  machine.setWallMs(machine.clock().wallMs() + base::Millis(40 * 24h).count());
  setOnline(false);
  restart();
  EXPECT_EQ(stateOf(user), QelAuthexManagerImpl::kExpired);
  EXPECT_EQ(resume(user), 0);
  machine.runFor(10s);
  setOnline(true);
  EXPECT_EQ(userOfARequest(), kUser) << "it waits for the new tickets";
  EXPECT_EQ(posted("ExchangeSigSuccess"), 1u);
  EXPECT_EQ(posted("QelNeedRelogin"), 0u);
  EXPECT_EQ(stateOf(user), QelLoginState::Online);
}

TEST_F(AuthexDriver, AnExpiredAccountIsRenewedNoMoreOftenHoweverManyAsk) {
  ASSERT_EQ(logIn(), "in");
  machine.setWallMs(machine.clock().wallMs() + base::Millis(40 * 24h).count());
  setOnline(false);
  restart();
  EXPECT_EQ(resume(user), 0);
  for (int i = 0; i < 10; ++i) {
    run([] { driver().refreshAuthexSig(0); });
    machine.runFor(1s);
  }
  const size_t failures = posted("ExchangeSigFailed");
  machine.runFor(1min);
  EXPECT_LE(posted("ExchangeSigFailed"), failures + 5);

  home.kill();
  setOnline(true);
  machine.runFor(1h);
  EXPECT_LE(posted("ExchangeSigFailed"), failures + 40) << "the login service is away";
}

TEST_F(AuthexDriver, AnExpiredAccountLogsInAnewWhenTheServerDemandsWhatNobodyCanAnswer) {
  ASSERT_EQ(logIn(), "in");
  machine.setWallMs(machine.clock().wallMs() + base::Millis(40 * 24h).count());
  restart();
  home.loginFaults().add({.kind = LoginFault::code, .replyCode = 208, .times = 99});
  EXPECT_EQ(resume(user), 0);
  machine.runFor(1min);
  EXPECT_EQ(posted("QelNeedRelogin"), 1u);
  EXPECT_EQ(posted("ExchangeSigFailed"), 1u);
}

TEST_F(AuthexDriver, ALogoutForgetsTheAccount) {
  const auto login = beginLogin(user, home.password());
  ASSERT_EQ(next(login), "in");
  run([] { driver().logout(); });
  EXPECT_EQ(next(login, 1), "out");
  machine.runFor(1s);
  EXPECT_FALSE(info(Key::A2).isValid());
  restart();
  EXPECT_EQ(stateOf(user), QelLoginState::OffLine);
}

TEST_F(AuthexDriver, AQuickLoginReturnsToTheOtherAppOnceAndItsAnswerLogsIn) {
  std::vector<platform::Url> urls;
  const auto grant = [&] {
    int result = 0;
    run([&] {
      result = driver().quickLogin([&](auto& url) { urls.push_back(url); },
                                   uint32_t(platform::deployment()->number("login.appid")), 1000,
                                   "org.example.other", "other", 0, "other://timeout");
    });
    machine.runFor(1min);
    return result;
  };
  EXPECT_EQ(grant(), QelAuthexManagerImpl::kWrongState);
  ASSERT_EQ(logIn(), "in");
  EXPECT_EQ(grant(), 0);
  home.loginFaults().add({.kind = LoginFault::silent, .times = 99});
  EXPECT_EQ(grant(), 0);
  home.loginFaults().clear();
  ASSERT_EQ(urls.size(), 2u);
  EXPECT_THAT(urls[0].text().toStdString(), ::testing::HasSubstr("action=1&result=0"));
  EXPECT_EQ(urls[1].text(), "other://timeout");

  // An answer that this app has not asked for logs nobody in.
  const auto login = std::make_shared<LoginEvents>();
  run([&] { driver().quickLoginWithAPP({{loginKey(Key::QuickLoginUrl), urls[0].text()}}, login); });
  EXPECT_EQ(next(login), "failed -701");
}

TEST_F(AuthexDriver, TheLogHasTheLoginSdksLinesAndNoSecretAlsoAfterAChangeOfType) {
  QString log;
  run([&] {
    sdk().setLoginType(QelLoginType::Gabblo);
    sdk().setLoginType(QelLoginType::Authex);
    QelLogger::getInstance()->takeAllLines();
    QelLogger::getInstance()->setLogLevel(4);
    QelLogger::getInstance()->setLogCallback(
        [&](const std::string& line, QelLogLevel) { log += QString::fromLatin1(line); });
  });
  ASSERT_EQ(logIn(), "in");
  EXPECT_TRUE(log.contains("[M:authex]") && log.contains("finish login. infoDic:"));
  EXPECT_FALSE(log.contains(home.password()));
  run([] {
    EXPECT_FALSE(driver().QelBaseLoginManager::getLoginInfo(Key::Password).isValid())
        << "nobody needs it any more";
  });
  for (const Key key : {Key::A2, Key::StKey, Key::SKey, Key::B2, Key::B2Key}) {
    const QByteArray secret = info(key).toByteArray();
    EXPECT_FALSE(log.contains(QString::fromLatin1(secret))) << loginKey(key);
    EXPECT_FALSE(log.contains(secret.toHex(), Qt::CaseInsensitive)) << loginKey(key);
  }
  run([] { QelLogger::getInstance()->setLogCallback(nullptr); });
}

/// Two people share a phone that is killed and loses its network, drawn from a seed.
class SharedPhone : LoginPhone {
 public:
  explicit SharedPhone(uint64_t seed) : LoginPhone(seed) {
    home.run([&] { home.login().addAccount({.uin = kOther}, kOthersPassword); });
  }

  void live() {
    for (int step = 0; step < 25; ++step) {
      act();
      if (const QString uid = info(Key::Uid).toString(); !uid.isEmpty()) {
        run([&] { sdk().sendRequest(uid.toUtf8(), "qeltest/echo", 30, [](auto&) {}); });
      }
      machine.runFor(base::Millis(pick(2) ? pick(150) : pick(3000)));
    }
    setOnline(true);
    home.faults().clear();
    machine.runFor(3min);
    check();
  }

 private:
  uint64_t pick(uint64_t limit) { return machine.random().below(limit); }

  void act() {
    const bool first = pick(2);
    const QString account = first ? user : QString::number(kOther);
    switch (pick(9)) {
      case 0:
        running_ = nullptr;
        return run([] { driver().resetLogin(); });
      case 1:
        running_ = nullptr;
        return restart();
      case 2:
        if (stateOf(account) == QelLoginState::Online && resume(account) == 0) running_ = nullptr;
        return;
      case 3:
        return setOnline(pick(3) != 0);
      case 4:
        return home.faults().add({.kind = AccessFault::Kind::late, .value = 2000});
      case 5:
        return run([] { driver().refreshAuthexSig(0); });
      default:
        running_ = beginLogin(account, first ? home.password() : kOthersPassword);
        logins_.emplace_back(account, running_);
    }
  }

  void check() {
    for (const auto& request : home.faults().requests()) {
      if (request.command != "qeltest/echo" || request.user == 0) continue;
      EXPECT_EQ(request.body, std::to_string(request.user)) << "ran in another account";
    }
    for (const auto& [account, login] : logins_) {
      EXPECT_LE(login->events.size(), 1u);
      if (login->events == std::vector<std::string>{"in"}) {
        EXPECT_EQ(login->info[loginKey(Key::Uid)], account);
      }
    }
    if (!running_) return;
    ASSERT_EQ(running_->events.size(), 1u) << "the last login never ended";
    const QString expected = running_->events[0] == "in" ? logins_.back().first : "";
    EXPECT_EQ(info(Key::Uid).toString(), expected);
    EXPECT_EQ(userOfARequest(), expected.toULongLong());
  }

  std::vector<std::pair<QString, std::shared_ptr<LoginEvents>>> logins_;
  /// The last login, unless something has superseded it.
  std::shared_ptr<LoginEvents> running_;
};

TEST(AuthexDriverSimulation, EveryLoginEndsOnceAndNoRequestRunsInAnotherAccount) {
  base::testing::forSeeds(10, [](uint64_t seed) { SharedPhone(seed).live(); });
}

TEST(AuthexAccounts, TellsNamesFromNumbers) {
  for (const char* number : {"12345", " 12345 ", "3999999999"}) {
    EXPECT_FALSE(AuthexAccounts::isNameAccount(number)) << number;
  }
  for (const char* name : {"1234", "4000000000", "13800000000", "1234a"}) {
    EXPECT_TRUE(AuthexAccounts::isNameAccount(name)) << name;
  }
}

}  // namespace
}  // namespace qel::testing
