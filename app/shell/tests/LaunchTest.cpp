#include "app/common/NotificationNames.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/routes/BackupSettings.h"
#include "app/routes/Clipboard.h"
#include "app/routes/FileInfo.h"
#include "app/routes/Folder.h"
#include "app/routes/Link.h"
#include "app/routes/Note.h"
#include "app/routes/Photos.h"
#include "app/routes/PlaceEditor.h"
#include "app/routes/Routes.h"
#include "app/routes/Search.h"
#include "app/routes/Security.h"
#include "app/routes/SeparatePassword.h"
#include "app/routes/SharedFolders.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shell/launch/ZVPreloadManager.h"
#include "app/shell/tests/ShellTest.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/pages/Keys.h"
#include "sdk/transfer/download/TZDownloadStrategyManager.h"

namespace app::testing {
namespace {

const QString kResetQuestion = "应用异常提示";
const QString kLoginPage = "帐号登录";

class NotedService final : public ZVServiceProtocol {
 public:
  NotedService(std::string name, Events& events) : name_(std::move(name)), events_(events) {}
  void willLogin() override { note("in"); }
  void willLogout() override { note("out"); }

 private:
  void note(const std::string& what) {
    const bool inLoginScene = ZVLoginManager::sharedInstance()->inLoginScene();
    events_.push_back(name_ + ' ' + what + (inLoginScene ? ", login scene" : ""));
  }
  const std::string name_;
  Events& events_;
};

class Order : public ShellTest {
  void amend(shell::Features& features) override {
    features.startSteps.push_back([this] { events.push_back("start step"); });
    features.services = [this, real = features.services] {
      ZVServiceManager::Services all = real();
      all.insert(all.begin(), std::make_shared<NotedService>("first", events));
      all.push_back(std::make_shared<NotedService>("last", events));
      return all;
    };
    features.tabs[shell::Tab::recent] = [this] {
      events.push_back("tabs");
      return page("recent page")();
    };
  }
};

TEST_F(Order, ServicesHearOfEachChangeBeforeTheSceneChanges) {
  EXPECT_EQ(takeEvents(),
            (Events{"start step", "first in, login scene", "last in, login scene", "tabs"}));
  restart();
  EXPECT_EQ(takeEvents(), (Events{"start step", "first in", "last in", "tabs"}));
  EXPECT_TRUE(driver().sees("recent page"));

  const QByteArray lines = log();
  qsizetype at = lines.lastIndexOf("app PUV:");
  for (const char* const line : {"启动的options", "applicationDidBecomeActive", "26113拉取开始",
                                 "mainVcWillAppear", "Register Remote Notification"}) {
    ASSERT_GE(at, 0) << "before " << line;
    at = lines.indexOf(line, at);
  }
  EXPECT_GE(at, 0);

  phone->signOut();
  EXPECT_EQ(takeEvents(), (Events{"last out", "first out"}));
  driver().waitFor(kLoginPage);
  phone->restart();
  driver().waitFor(kLoginPage);
}

TEST_F(ShellTest, StartsSignedInWithoutANetwork) {
  world.setOnline(false);
  restart();
  EXPECT_TRUE(driver().sees("recent page"));
}

TEST_F(ShellTest, SignsInWithTheKeyboardAlone) {
  start(false);
  driver().waitFor(kLoginPage);
  driver().type(QString::number(World::kUser));
  EXPECT_TRUE(phone->get([] { return ui::focusNextField(); }));
  driver().type(world.home.password());
  driver().pressReturn();
  driver().waitFor("recent page");
}

TEST(Launch, ALoginThatBeginsWithTheStartOutlivesTheLoginPage) {
  World world;
  std::string code;
  world.home.run([&] {
    world.home.cloud().addUser(World::kUser, "Ada");
    code = world.home.authorise();
  });
  world.home.faults().add({.value = 2000, .command = "qel.login"});
  Phone& phone = world.addPhone(realApp({.signsIn = false}, [&] {
    // As a partner app's return link does, right after the automatic login has been asked for.
    platform::Queue::main().async([&] {
      ZVLoginManager::sharedInstance()->loginWithGabbloCode(QString::fromStdString(code), {});
    });
  }));
  phone.driver().wait(10);
  EXPECT_TRUE(phone.isSignedIn());
}

// ---- The crash-loop guard.

TEST_F(ShellTest, TheFourthStartAfterThreeKillsAsksAndWaitsForTheAnswer) {
  restart();
  restart();
  EXPECT_FALSE(driver().sees(kResetQuestion));
  restart();
  ASSERT_TRUE(driver().sees(kResetQuestion));
  phone->screenshot("reset-question");
  EXPECT_FALSE(open("zelvar://action/recentfeeds"));
  EXPECT_FALSE(phone->isSignedIn());

  driver().tap("取消");
  driver().waitFor("recent page");
  EXPECT_EQ(events, Events{"newest"});
  restart();
  EXPECT_FALSE(driver().sees(kResetQuestion));
}

TEST_F(ShellTest, OrderlyEndsAndLongRunsAreNoCrashes) {
  driver().tap("文件");
  for (int run = 0; run < 4; ++run) {
    onPhone([](auto& app) { app.terminate(); });
    restart();
    ASSERT_FALSE(driver().sees(kResetQuestion));
  }
  for (int run = 0; run < 4; ++run) {
    driver().wait(15);
    restart();
    ASSERT_FALSE(driver().sees(kResetQuestion));
  }
}

TEST_F(ShellTest, AResetWipesThePhoneAndStartsSignedOut) {
  const QString file = phone->get([] { return platform::documentsFolder() + "/left-over"; });
  phone->run([&] { ASSERT_TRUE(platform::files::replace(file, "x")); });
  for (int run = 0; run < 3; ++run) restart();
  driver().tap("重置应用");
  driver().waitFor(kLoginPage);
  EXPECT_FALSE(QFile::exists(file));
  phone->signIn(World::kUser);
  driver().waitFor("recent page");
}

// ---- The preload.

TEST_F(ShellTest, ThePreloadOfOneUserNeverReachesTheNext) {
  world.addFile("private.jpg", "picture");
  phone->signOut();
  world.home.faults().add({.value = 5000, .times = 9, .command = "27001"});
  world.home.faults().add({.value = 5000, .times = 9, .command = "26113"});
  phone->signIn(World::kUser);
  phone->signOut();
  world.home.faults().clear();

  std::set<qsizetype> photoLists;  // their lengths; the backup filter fetches the list, too
  const auto observer = phone->get([&] {
    auto made = std::make_shared<platform::Observer>();
    made->observe(kCloudAlbumFetchFinishedNotification, [&](const platform::Notification& note) {
      photoLists.insert(note.value(kCloudAlbumFileListKey).value<ZelvarFileList>().size());
    });
    return made;
  });
  phone->signIn(World::kOtherUser);
  driver().wait(20);
  EXPECT_THAT(photoLists, ::testing::ElementsAre(0));
  EXPECT_TRUE(phone->get([] { return ZVPreloadManager::sharedInstance()->takeFeedPreloadDatas(); })
                  .isEmpty());

  phone->signOut();
  phone->signIn(World::kUser);
  driver().wait(20);
  EXPECT_THAT(photoLists, ::testing::ElementsAre(0, 1));
}

// ---- The tab bar.

class Tabs : public ShellTest {
 protected:
  void amend(shell::Features& features) override {
    features.redDots = {{"news", [this] { return hasNews; }},
                        {"more news", [this] { return hasMoreNews; }}};
    features.startSteps.push_back([this] {
      routes::add<route::BackupSettings>(
          [this](ui::ViewController&, const auto&) { events.push_back("backup settings"); });
    });
  }
  bool hasNews = false;
  bool hasMoreNews = false;
};

TEST_F(Tabs, AreRememberedAndTellTheirPageOfARepeatedTap) {
  EXPECT_TRUE(driver().sees("recent page"));
  driver().tap(driver().frameOf("照片").center(), 2);
  EXPECT_TRUE(events.empty()) << "a double click";
  driver().tap("照片");
  EXPECT_EQ(takeEvents(), Events{"again"});
  restart();
  EXPECT_TRUE(driver().sees("photos page"));

  EXPECT_TRUE(open("zelvar://action/other"));
  EXPECT_TRUE(driver().sees("photos page"));
  EXPECT_TRUE(open("zelvar://action/recentfeeds"));
  EXPECT_TRUE(driver().sees("recent page"));
  EXPECT_EQ(events, Events{"newest"});
}

TEST_F(Tabs, TheRedDotStaysWhileAnyNewsAreUnread) {
  const auto announce = [this](const char* notification, bool& news, bool isUnread) {
    news = isUnread;
    onPhone([=](auto&) { platform::NotificationCenter::shared()->post(notification); });
    return phone->get([] { return ui::Screen::main().picture(); });
  };
  const QImage plain = announce("news", hasNews, false);
  const QImage dotted = announce("news", hasNews, true);
  EXPECT_NE(dotted, plain);
  phone->screenshot("tabs");
  EXPECT_EQ(announce("more news", hasMoreNews, false), dotted);
  EXPECT_EQ(announce("news", hasNews, false), plain);
}

TEST_F(Tabs, TheBackupGuideComesOnceAndOnlyWhereTheBackupWasOn) {
  const auto isBackupOn = [] { return CloudSettingManager::sharedManager()->isAutoBackup(); };
  const auto switchOn = [] { CloudSettingManager::sharedManager()->setBackupAssetType(1); };
  phone->run(switchOn);
  restart();
  EXPECT_FALSE(driver().sees("照片自动备份"));
  EXPECT_TRUE(phone->get(isBackupOn));

  phone->run([] { CloudUserDefaultsUtils::removeObjectForUserKey("SystemBackupGuideV37"); });
  restart();
  phone->screenshot("backup-guide");
  EXPECT_FALSE(phone->get(isBackupOn));
  driver().tap("去设置");
  EXPECT_EQ(events, Events{"backup settings"});
  EXPECT_TRUE(driver().sees("recent page"));
}

TEST_F(ShellTest, DownloadsChooseTheServersOfTheCarrier) {
  phone->run([] {
    platform::NetworkFacts::set({platform::NetworkFacts::cellular, "LTE", "460", "01", "Two"});
  });
  driver().wait(1);
  EXPECT_EQ(phone->get([] {
    return TZDownloadStrategyManager::shareInstance()->getStrategyWithUrl("http://a.test/")->apn;
  }),
            2);
}

TEST_F(ShellTest, DownloadsGoWhereTheSettingsOfTheLinkSendThem) {
  world.home.access().setConfig("PhotoSvrList", "DownloadDirectIP",
                                R"({"^cdn\\.": [{"ip": "10.0.0.5", "port": "80"}]})");
  restart();
  EXPECT_EQ(phone->get([] {
    const auto& servers = TZDownloadStrategyManager::shareInstance();
    return servers->getStrategyWithUrl("http://cdn.test/")->address();
  }),
            "10.0.0.5:80");
}

template <class... Routes>
void expectHandlers() {
  const auto expect = [](bool has, const std::type_info& route) {
    EXPECT_TRUE(has) << route.name();
  };
  (expect(routes::has<Routes>(), typeid(Routes)), ...);
}

/// Opening one without a handler aborts the app.
TEST_F(ShellTest, EveryRouteHasAHandler) {
  phone->run(expectHandlers<route::BackupSettings, route::Clipboard, route::FileInfo, route::Folder,
                            route::Link, route::Note, route::Photos, route::PlaceEditor,
                            route::Search, route::Security, route::SeparatePassword,
                            route::SharedFolders, route::SharedFolderBelow>);
}

}  // namespace
}  // namespace app::testing
