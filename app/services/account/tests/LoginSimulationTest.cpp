#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZelvarContext.h"
#include "app/services/account/tests/AccountTest.h"
#include "base/RandomSource.h"
#include "base/testing/Seeds.h"
#include "sdk/link/facade/NewQelSdkHelper.h"
#include "service/login/LoginServer.h"

namespace app::testing {
namespace {

/// Two people share one phone and do everything at the worst moment.
class Household {
 public:
  explicit Household(uint64_t seed) : world_(seed), phone_(world_.addPhone(options())) {
    world_.home.run([&] {
      world_.home.login().addAccount({.uin = World::kOtherUser}, world_.home.password());
    });
  }

  void live(int steps) {
    using Step = void (Household::*)();
    constexpr Step kSteps[] = {
        &Household::logInByChatApp,  &Household::logInByChatApp, &Household::logInByPassword,
        &Household::logInByPassword, &Household::cancel,         &Household::logOut,
        &Household::logOut,          &Household::work,           &Household::work,
        &Household::restart,         &Household::changeNetwork,  &Household::delayAnAnswer};
    constexpr uint64_t kPauses[] = {1, 40, 400, 4000};
    while (steps--) {
      (this->*kSteps[draw(std::size(kSteps))])();
      world_.machine.runFor(base::Millis(draw(kPauses[draw(std::size(kPauses))])));
    }
  }

  void settleAndCheck() {
    world_.setOnline(true);
    world_.machine.runFor(5min);
    for (const auto& ends : attempts_) EXPECT_EQ(*ends, 1) << "ends of an attempt";
    for (const service::SeenRequest& request : faults().requests()) {
      if (!request.command.starts_with("zelvar.work")) continue;
      EXPECT_EQ(request.body, std::to_string(request.user)) << "a request went as another user";
    }
    faults().clear();

    const QString user = signedIn();
    phone_.run([&] {
      EXPECT_EQ(login().loginState(),
                user.isNull() ? ZVLoginState::loggedOut : ZVLoginState::loggedIn);
      EXPECT_EQ(login().uid(), user);
      checkNothingOfOthers(user);
    });
    restart();
    world_.machine.runFor(1min);
    EXPECT_EQ(signedIn(), user) << "after a restart";
    if (user.isNull()) return;
    const auto [record, from, error] = phone_.await<ZelvarUserPtr, ZelvarDataFrom, Error>(
        [](auto done) { cloudSdk().fetchUserInfo(done); });
    EXPECT_EQ(record ? record->uin() : error.code, user.toLongLong());
  }

 private:
  PhoneOptions options() {
    return {.signsIn = false, .services = [this] {
              events_.clear();
              base::shared<LoginEvents>()->writeTo(events_);
              NewQelSdkHelper::sharedInstance()->setLogLevel(0);
              login().setInLoginScene(true);
              return ZVServiceManager::Services();
            }};
  }

  uint64_t draw(uint64_t limit) { return world_.machine.random().below(limit); }
  uint64_t anybody() { return World::kUser + draw(2); }
  service::AccessFaults& faults() { return world_.home.faults(); }

  /// By the notifications of this process.
  QString signedIn() const {
    QString user;
    for (const std::string& event : events_) {
      EXPECT_TRUE(user.isNull() || event.starts_with("out")) << event << " during a login";
      user = event.starts_with("in ") ? QString::fromStdString(event.substr(3)) : QString();
    }
    return user;
  }

  static void checkNothingOfOthers(const QString& user) {
    const auto held = cookies();
    if (user.isNull()) {
      for (const char* const name : {"uin", "skey", "p_skey", "openid", "refresh_token"}) {
        EXPECT_FALSE(held.contains(name)) << name;
      }
      return;
    }
    EXPECT_EQ(users().uin(), user.toLongLong());
    const QByteArray number = 'o' + user.toUtf8();
    for (const char* const name : {"uin", "p_uin"}) EXPECT_EQ(held.value(name, number), number);
    EXPECT_EQ(held.value("openid", login().openId().toUtf8()), login().openId().toUtf8());
    const int64_t owner = CloudSettingManager::sharedManager()->lastRecyclebinViewOrder();
    EXPECT_TRUE(owner == 0 || owner == user.toLongLong()) << "a setting of " << owner;
  }

  // ---- The steps.

  void logInByChatApp() {
    std::string code = "forged";
    if (draw(5) > 0) world_.home.run([&] { code = world_.home.authorise(anybody()); });
    const auto ends = attempts_.emplace_back(std::make_shared<int>());
    phone_.run([&] {
      login().loginWithGabbloCode(QString::fromStdString(code), [ends](auto&&...) { ++*ends; });
    });
  }

  void logInByPassword() {
    // Never so many wrong ones that a picture code is asked for, which nobody here would enter.
    const bool isWrong = draw(8) == 0 && !std::exchange(hasMistyped_, true);
    const QString password = isWrong ? "wrong" : world_.home.password();
    phone_.run([&] { login().loginWithAccount(QString::number(anybody()), password); });
  }

  void cancel() {
    phone_.run([] { login().cancelLogin(); });
  }

  void logOut() {
    phone_.run([&] { login().logoutWithTips(draw(2) ? "a reason" : QString()); });
  }

  /// As a screen does, which may not yet have heard of a logout under way.
  void work() {
    phone_.run([&] {
      const QString user = signedIn();
      if (user.isNull()) return;
      CloudSettingManager::sharedManager()->setLastRecyclebinViewOrder(user.toLongLong());
      ZelvarContext::sharedInstance()->sendRequest(user.toUtf8(), "zelvar.work.2201",
                                                   [](auto&&...) {});
      cloudSdk().fetchUserInfo([user](const ZelvarUserPtr& record, auto&&...) {
        EXPECT_TRUE(!record || record->uin() == user.toLongLong()) << "another user's answer";
      });
    });
  }

  void restart() {
    signedIn();
    for (const auto& ends : std::exchange(attempts_, {})) EXPECT_LE(*ends, 1);
    phone_.restart();
  }

  void changeNetwork() { draw(2) ? world_.network->cut() : world_.setOnline(!world_.isOnline()); }

  void delayAnAnswer() {
    constexpr const char* kCommands[] = {"2201", "207000", "243102", "qel.getuid", "qel.login"};
    faults().add({.kind = draw(3) ? Fault::late : Fault::never,
                  .value = static_cast<int64_t>(draw(5000)),
                  .command = kCommands[draw(std::size(kCommands))]});
  }

  std::vector<std::string> events_;
  std::vector<std::shared_ptr<int>> attempts_;
  bool hasMistyped_ = false;
  World world_;
  Phone& phone_;
};

TEST(LoginSimulation, EveryAttemptEndsOnceAndNothingReachesTheNextUser) {
  base::testing::forSeeds(20, [](uint64_t seed) {
    Household household(seed);
    household.live(30);
    household.settleAndCheck();
  });
}

}  // namespace
}  // namespace app::testing
