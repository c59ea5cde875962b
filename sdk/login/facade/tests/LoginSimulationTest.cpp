#include "base/testing/Seeds.h"
#include "sdk/login/facade/tests/LoginPhone.h"

namespace {

using Answer = runtime::SimulatedNetwork::Answer;
using service::LoginFault;

/// One login, with a delegate of its own. It answers pictures as a user would.
struct Attempt : AuthexCallbackProtocol_v2 {
  void loginSuccessSig_v2(AuthexSdk_v2&, const QList<MemSig>& sigs, const AuthexUserInfo& user,
                          int64_t) override {
    EXPECT_EQ(user.dwUserUin, kUin);
    EXPECT_EQ(sigs.size(), 2);
    succeeded = true;
    ++ends;
  }
  void loginFailed_v2(AuthexSdk_v2&, int, const AuthexErrInfo&, int64_t) override { ++ends; }
  void showPicture_v2(AuthexSdk_v2& sdk, const QByteArray&, const QVariantMap&,
                      int64_t of) override {
    if (isAbandoned) return;
    if (sdk.checkPictureAndLogin_v2(letters(), {}, of) == 0) return;
    sdk.resetLoginProcess_v2(of);
    isAbandoned = true;
  }

  std::function<QString()> letters;
  int64_t tag = -1;
  int ends = 0;
  bool succeeded = false;
  /// Cancelled or killed: it need not end, though its report may have been under way.
  bool isAbandoned = false;
};

/// A user who logs in again and again, side by side, while everything else goes wrong.
class Story {
 public:
  explicit Story(uint64_t seed) : world_(seed), phone_(world_) {}

  void play() {
    for (int turn = 0; turn < 60; ++turn) {
      act();
      world_.machine.runFor(base::Millis(draw(4) == 0 ? draw(15'000) : draw(60)));
    }
    heal();
    world_.machine.runFor(10min);
    for (const auto& attempt : attempts_) {
      EXPECT_TRUE(attempt->ends == 1 || (attempt->ends == 0 && attempt->isAbandoned))
          << attempt->ends;
    }
    restart();
    world_.changeAccount([](auto& account) { account.wrongPasswords = 0; });
    EXPECT_EQ(phone_.logIn(hasSucceeded() ? QVariant() : kPassword), "success");
  }
  int count(bool Attempt::*flag) const {
    return static_cast<int>(std::ranges::count_if(attempts_, flag));
  }

 private:
  uint64_t draw(uint64_t limit) { return world_.machine.random().below(limit); }
  bool hasSucceeded() const { return count(&Attempt::succeeded) > 0; }

  void act() {
    switch (draw(12)) {
      case 0:
        return cancel();
      case 1:
        return restart();
      case 2:
        return world_.network->cut();
      case 3:
        return world_.network->setConditions({static_cast<Answer>(draw(4))});
      case 4:
        if (!isUp_) return;
        return world_.home.loginFaults().add({.kind = static_cast<LoginFault::Kind>(draw(3)),
                                              .times = static_cast<int>(1 + draw(4))});
      case 5:
        if (std::exchange(isUp_, false)) world_.home.kill();
        return;
      case 6:
      case 7:
        return heal();
      default:
        return start();
    }
  }

  void start() {
    const auto attempt = std::make_shared<Attempt>();
    attempt->letters = [this] { return isUp_ ? world_.server().lastPictureLetters() : "DOWN"; };
    const uint64_t kind = draw(5);
    const QVariant password = kind == 0 ? QVariant() : kind == 1 ? "guess" : kPassword;
    const int result = phone_.get([&] {
      AuthexSdk_v2& sdk = *phone_.sdk;
      if (kind == 2) {
        return sdk.getUserSigAndBasicInfoByExchage_v2(kAccount, 0, kAppid, 0, {}, attempt,
                                                      &attempt->tag);
      }
      return sdk.getUserSigAndBasicInfoByLogin_v2(
          kind == 3 ? kName : kAccount, kAppid, 0, {}, password,
          kind == 0 ? AuthexLoginFlag::remembered : AuthexLoginFlag::text, attempt, &attempt->tag);
    });
    if (result == AuthexResult::badCredential) {
      EXPECT_FALSE(hasSucceeded());
    }
    (result == 0 ? attempts_ : refused_).push_back(attempt);
    for (const auto& refused : refused_) EXPECT_EQ(refused->ends, 0);
  }

  void cancel() {
    const auto tag = static_cast<int64_t>(10 * (1 + draw(3)));
    phone_.run([&] {
      for (const auto& attempt : attempts_) {
        attempt->isAbandoned |= attempt->tag == tag && attempt->ends == 0;
      }
      phone_.sdk->postResetLoginProcess_v2(tag);
    });
  }

  void restart() {
    const QByteArray guid = phone_.sdk->guid();
    bringCloudUp();
    phone_.restart();
    for (const auto& attempt : attempts_) attempt->isAbandoned |= attempt->ends == 0;
    EXPECT_EQ(phone_.sdk->guid(), guid);
    if (!hasSucceeded()) return;
    EXPECT_EQ(phone_.ticket(SigType::tgt).sigKey.size(), 16);
    EXPECT_TRUE(phone_.get([&] { return phone_.sdk->hasPasswordSig_v2(kAccount); }));
  }

  void bringCloudUp() {
    if (!std::exchange(isUp_, true)) world_.home.start();
  }

  void heal() {
    bringCloudUp();
    world_.home.loginFaults().clear();
    world_.network->setConditions({});
  }

  LoginWorld world_;
  LoginPhone phone_;
  bool isUp_ = true;
  std::vector<std::shared_ptr<Attempt>> attempts_;
  std::vector<std::shared_ptr<Attempt>> refused_;
};

TEST(LoginSimulationTest, EveryLoginEndsOnceAndNoKillCostsTicketsOrGuid) {
  int successes = 0;
  int abandoned = 0;
  base::testing::forSeeds(12, [&](uint64_t seed) {
    Story story(seed);
    story.play();
    successes += story.count(&Attempt::succeeded);
    abandoned += story.count(&Attempt::isAbandoned);
  });
  EXPECT_GT(successes, 0);
  EXPECT_GT(abandoned, 0);
}

}  // namespace
