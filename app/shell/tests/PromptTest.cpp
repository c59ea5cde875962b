#include <fstream>
#include <regex>
#include <set>
#include "app/services/account/CloudSettingManager.h"

#include "app/shell/ShownPage.h"
#include "app/shell/overlay/ZVOverlayManager.h"
#include "app/shell/tests/ShellTest.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/text/TextField.h"
#include "platform/ui/view/Screen.h"
#include "service/account/Cloud.h"

namespace app::testing {
namespace {

using namespace std::chrono_literals;

class Prompts : public ShellTest {
 protected:
  void publish(const service::Release& release) {
    world.home.run([&] { world.home.cloud().publish(release); });
  }
  bool seesAfterSignIn(const QString& text, double seconds) {
    phone->signOut();
    phone->signIn(World::kUser);
    world.machine.runFor(std::chrono::seconds(static_cast<int>(seconds)));
    return driver().sees(text);
  }
};

TEST_F(Prompts, AnOptionalUpgradeIsOfferedEveryThreeDaysForEachVersion) {
  const QString offer = "升级到4.0版本？";
  publish({400, "4.0"});
  ASSERT_TRUE(seesAfterSignIn(offer, 8));
  driver().tap("暂不升级");
  driver().settle();
  EXPECT_FALSE(open("zelvar://newer-page"));
  EXPECT_TRUE(driver().sees("请更新至最新版本"));

  phone->kill();
  world.machine.runFor(71h);
  phone->start();
  EXPECT_FALSE(seesAfterSignIn(offer, 8));
  phone->kill();
  world.machine.runFor(2h);
  phone->start();
  ASSERT_TRUE(seesAfterSignIn(offer, 8));
  driver().tap("暂不升级");

  // The clock was wrong when it was offered, and is set right.
  world.machine.setWallMs(world.machine.clock().wallMs() - base::Millis(365 * 24h).count());
  ASSERT_TRUE(seesAfterSignIn(offer, 8));
  driver().tap("暂不升级");

  publish({401, "4.1", "更快\\r\\n更稳"});
  EXPECT_TRUE(seesAfterSignIn("\n版本新增：\n\n更快\n更稳", 8));
  phone->screenshot("upgrade");
}

TEST_F(Prompts, AForcedUpgradeComesEachTimeAndLeadsToTheStore) {
  publish({.version = 400, .name = "4.0", .isForced = true});
  onPhone([this](auto& app) {
    app.urlOpener().install("https",
                            [this](auto url) { events.push_back(url.text().toStdString()); });
  });
  for (int login = 0; login < 2; ++login) {
    ASSERT_TRUE(seesAfterSignIn("马上升级", 8));
    EXPECT_FALSE(phone->get(ui::goBack));
    EXPECT_TRUE(phone->get(ui::confirm));
    driver().wait(1);
    EXPECT_EQ(takeEvents(), Events{"https://cloud.test/store"});
  }

  const size_t checks = requests("203002");
  EXPECT_FALSE(seesAfterSignIn("马上升级", 3));
  phone->signOut();
  driver().wait(10);
  EXPECT_EQ(requests("203002"), checks);
}

/// On a desk, the next start may be weeks away.
TEST_F(Prompts, AStartWithoutNetworkIsMadeUpForOnceThereIsOne) {
  const auto commandsOfAStart = [this](double secondsWithout) {
    driver().wait(60);
    world.home.faults().clear();
    world.setOnline(secondsWithout == 0);
    phone->restart();
    driver().wait(secondsWithout);
    world.setOnline(true);
    driver().wait(120);
    std::set<std::string> commands;
    for (const auto& request : world.home.faults().requests()) {
      commands.insert(request.command);
    }
    return commands;
  };
  std::set<std::string> wanted = commandsOfAStart(0);
  std::erase_if(wanted, [](const std::string& command) {
    // The lists load again when somebody looks at them, and the start screen is the next start's.
    return std::regex_search(command, std::regex("StartScreen|disk_get|recent_feed|14030"));
  });
  for (const double seconds : {2, 8}) {
    const std::set<std::string> sent = commandsOfAStart(seconds);
    for (const std::string& command : wanted) {
      EXPECT_TRUE(sent.contains(command)) << command << " after " << seconds << " s";
    }
  }
}

TEST_F(Prompts, ARatingThatIsWantedAtOnceWaitsForTheStartPageToGo) {
  const auto folder = world.home.folder() / "operations";
  std::filesystem::create_directories(folder);
  std::ofstream(folder / "2491.json")
      << R"([{"adid": "r1", "extdata": "{\"on_off\": 1, \"forced2show\": 1, \"version\": 8,)"
         R"(\"title\": \"喜欢吗？\", \"cancel_title\": \"以后\"}"}])";
  phone->restart();
  driver().waitFor("喜欢吗？");
}

TEST_F(Prompts, TheRatingIsAskedAtTheFifthSignInAndTwentyAfterACancel) {
  const QString question = "给个支持好不好！";
  std::vector<int> asked;
  for (int login = 1; login <= 27; ++login) {
    // The fifth is left too early, so the sixth takes its place.
    if (!seesAfterSignIn(question, login == 5 ? 80 : 95)) continue;
    asked.push_back(login);
    phone->screenshot("rating");
    driver().tap("伦家很忙");
    driver().settle();
  }
  EXPECT_EQ(asked, (std::vector{6, 26}));
}

/// They would take a click, and the next letters would replace what is selected.
TEST_F(Prompts, NoQuestionComesWhileSomebodyWrites) {
  const QString rating = "给个支持好不好！";
  const QString upgrade = "升级到4.0版本？";
  for (int login = 1; login < 5; ++login) EXPECT_FALSE(seesAfterSignIn(rating, 95));
  publish({400, "4.0"});
  phone->signOut();
  phone->signIn(World::kUser);
  phone->run([] {
    const auto field = std::make_shared<ui::TextField>();
    shell::lastPushedViewController()->view()->add(field)->setFrame({20, 300, 330, 40});
    field->becomeFocus();
  });
  driver().wait(95);
  EXPECT_FALSE(driver().sees(upgrade));
  EXPECT_FALSE(driver().sees(rating));
  phone->run([] { ui::Screen::main().endEditing(); });
  driver().waitFor(upgrade);
  driver().tap("暂不升级");
  EXPECT_TRUE(seesAfterSignIn(rating, 95)) << "at the next sign-in";
}

// ---- The overlay.

class LockPage final : public NamedPage, public ZVOverlayStageDelegate {
 public:
  explicit LockPage(Events& events) : NamedPage("lock page", events), events_(events) {}
  ZVOverlayStage overlayStage() const override { return ZVOverlayStage::screenLock; }
  void setCompleteHandler(std::function<void()> handler) override { unlock_ = std::move(handler); }
  void overlayWillAppear() override { events_.push_back("lock on top"); }
  void touchesEnded(const ui::Touch&) override { unlock_(); }

 private:
  Events& events_;
  std::function<void()> unlock_;
};

class Overlay : public ShellTest {
 protected:
  void SetUp() override {
    start();
    phone->run([] { ASSERT_TRUE(CloudSettingManager::sharedManager()->setScreenLockStr("1234")); });
  }
  void amend(shell::Features& features) override {
    features.screenLock = [this] { return std::make_shared<LockPage>(events); };
  }
};

TEST_F(Overlay, TheLockComesWithAnAutomaticLoginAndKeepsKeysAndLinksBelowIt) {
  restart();
  EXPECT_EQ(events, Events{"lock on top"});
  EXPECT_TRUE(open("https://a.test/"));
  EXPECT_FALSE(phone->get(ui::goBack));
  driver().tap("lock page");
  driver().waitFor("https://a.test/");
}

TEST_F(Overlay, LeavingTheFrontWhileTheLockFadesLocksAgain) {
  onPhone([](auto& app) { app.enterBackground(); });
  onPhone([](auto& app) { app.enterForeground(); });
  driver().tap("lock page");
  onPhone([](auto& app) { app.enterBackground(); });
  onPhone([](auto& app) { app.enterForeground(); });
  ASSERT_TRUE(driver().sees("lock page"));
  EXPECT_EQ(events.size(), 2u);
  driver().tap("lock page");
  driver().waitFor("recent page");
}

}  // namespace
}  // namespace app::testing
