#include "app/shell/background/ZVBackgroundManager.h"
#include "app/shell/push/ZVRemoteNotificationCenter.h"
#include "app/shell/tests/ShellTest.h"
#include "sdk/tagged/UniAttribute.h"

namespace app::testing {
namespace {

using service::AccessFault;

class Background : public ShellTest {
 protected:
  void amend(shell::Features& features) override {
    features.runningWork.push_back([this] { return isWorking; });
    features.onlineMessages[77] = [this] { events.push_back("online"); };
    features.remoteMessages[77] = [this] { events.push_back("remote"); };
  }

  bool isHeldAfter(double seconds) {
    driver().wait(seconds);
    return phone->get(
        [] { return ZVBackgroundManager::sharedInstance()->tool().isPlayingSilence(); });
  }
  void giveToken(const QByteArray& token) {
    phone->run([&] {
      ZVRemoteNotificationCenter::defaultCenter()->registeredRemoteNotificationWithDeviceToken(
          token);
    });
  }
  bool serviceHas(const QByteArray& token) {
    std::string last;
    for (const auto& request : world.home.faults().requests()) {
      if (request.command.ends_with("push.register")) last = request.body;
    }
    return last.find(token.toHex().toStdString()) != std::string::npos;
  }

  bool isWorking = true;
};

TEST_F(Background, TheAppIsHeldFromTheEndOfItsTaskToTheEndOfItsWork) {
  onPhone([](auto& app) { app.enterBackground(); });
  EXPECT_FALSE(isHeldAfter(170));
  EXPECT_TRUE(isHeldAfter(20));

  onPhone([](auto& app) { app.interruptAudio(true); });
  EXPECT_FALSE(isHeldAfter(1));
  onPhone([](auto& app) { app.interruptAudio(false); });
  EXPECT_TRUE(isHeldAfter(1));

  isWorking = false;
  EXPECT_FALSE(isHeldAfter(11));
  isWorking = true;  // the new task that followed finds it
  EXPECT_TRUE(isHeldAfter(190));
  onPhone([](auto& app) { app.enterForeground(); });
  EXPECT_FALSE(isHeldAfter(0));
}

TEST_F(Background, ARefusedTaskHoldsAtOnceUnlessTheUserPlaysMusic) {
  onPhone([](auto& app) {
    app.backgroundTasks().setLimit(0);
    ZVBackgroundManager::sharedInstance()->startPlayMusic();
    app.enterBackground();
  });
  EXPECT_FALSE(isHeldAfter(1));
  phone->run([] { ZVBackgroundManager::sharedInstance()->stopPlayMusic(); });
  EXPECT_TRUE(isHeldAfter(0));
}

TEST_F(Background, ATokenThatComesDuringARegistrationIsSentAfterIt) {
  const AccessFault faults[] = {{.kind = AccessFault::Kind::late, .value = 3000},
                                {.kind = AccessFault::Kind::businessCode, .value = 5},
                                {.kind = AccessFault::Kind::never, .times = 2}};
  QByteArray token = "token";
  for (AccessFault fault : faults) {
    driver().wait(5);
    fault.command = "push.register";
    world.home.faults().add(fault);
    giveToken("old" + token);
    giveToken(token += '!');
    driver().wait(130);
    EXPECT_TRUE(serviceHas(token) && !serviceHas("old")) << static_cast<int>(fault.kind);
    world.home.faults().clear();
  }

  phone->signOut();
  giveToken("while signed out");
  driver().wait(5);
  EXPECT_FALSE(serviceHas("while signed out"));
  phone->signIn(World::kOtherUser);
  driver().wait(5);
  EXPECT_TRUE(serviceHas("while signed out"));
}

TEST_F(Background, ARemoteNotificationWithATypeOpensNoLink) {
  const QString link = "zelvar://action/recentfeeds";
  onPhone([&](auto& app) {
    app.receivePush({{"msgtype", "77"}, {"schema", link}});
    app.receivePush({{"msgtype", 7}, {"schema", link}});
    app.receivePush({{"schema", link}});
    app.receiveSilentPush({{"schema", link}});
  });
  EXPECT_EQ(events, (Events{"remote", "newest", "newest"}));
}

TEST_F(Background, OnlinePushesAreReadOrIgnored) {
  const auto push = [](const auto& pushType, const std::string& messageType) {
    qelgask::UniAttribute attributes;
    attributes.put("push_type", pushType);
    attributes.put("message_type", messageType);
    return attributes.encode();
  };
  using namespace std::string_literals;
  const std::pair<std::string, size_t> cases[] = {
      {push("1"s, "77"), 1}, {push(" 1x"s, "77"), 1},     {push("1"s, "3"), 0},
      {push("2"s, "77"), 0}, {push(int32_t{1}, "77"), 0}, {push("1"s, "77").substr(0, 20), 0},
      {"\xff\xff", 0},
  };
  driver().wait(5);
  for (const auto& each : cases) {
    world.home.run([&] { world.home.access().push(World::kUser, "", each.first); });
    driver().wait(5);
    EXPECT_EQ(takeEvents().size(), each.second) << &each - cases;
  }
}

}  // namespace
}  // namespace app::testing
