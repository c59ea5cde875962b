#include <QJsonArray>

#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVConfigManager.h"
#include "app/services/account/reports/TZCommDataReportManager.h"
#include "app/services/account/reports/UMLogger.h"
#include "app/services/account/reports/ZVBackupSizeManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/services/account/tests/AccountTest.h"
#include "base/Files.h"
#include "base/Inflate.h"
#include "base/testing/ResourceLimit.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Json.h"
#include "sdk/analytics/TallyoBaseInterface.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

namespace app::testing {
namespace {

using Defaults = CloudUserDefaultsUtils;

ZVConfigManager& config() {
  return *ZVConfigManager::sharedInstance();
}

CloudSettingManager& settings() {
  return *CloudSettingManager::sharedManager();
}

TEST(ServiceManager, ClosesTheDoorAndThenTheServicesInReverse) {
  struct Service : ZVServiceProtocol {
    Service(std::string& into, char letter) : calls(into), name(letter) {}
    void willLogin() override { calls += name; }
    void willLogout() override { calls += ZVServiceManager::doorClosed() ? name : '?'; }
    std::string& calls;
    const char name;
  };
  std::string calls;
  platform::Observer observer;
  observer.observe(kZVNotificationDoorClosed, [&](const auto&) { calls += '|'; });
  ZVServiceManager& manager = *ZVServiceManager::sharedInstance();
  manager.setServices(
      {std::make_shared<Service>(calls, 'a'), std::make_shared<Service>(calls, 'b')});
  manager.willLogin();
  manager.willLogout();
  manager.setServices({});
  EXPECT_EQ(calls, "ab|ba");
}

TEST_F(AccountTest, TheConfigurationIsStoredByItsRules) {
  pass();
  phone.run([] {
    Defaults::setUserObject("old", kUserDefaultsVideoCompressParam);
    Defaults::setUserObject("old", kUserDefaultsUnbackupPushAwakeTime);
    Defaults::setUserObject("50", kUserDefaultsRarCloudDecompressMaxSize);
    config().requestServerConfig();
  });
  pass();
  world.setOnline(false);
  phone.restart();
  phone.run([] {
    EXPECT_TRUE(config().videoCompressParam().isNull()) << "what the server leaves out goes";
    EXPECT_EQ(config().unbackupPushAwakeTime(), "old") << "or stays";
    EXPECT_EQ(config().zipCloudDecompressMaxSize(), "100");
    EXPECT_EQ(config().rarCloudDecompressMaxSize(), "100");
    EXPECT_EQ(config().cloudSectionDistance(), 1000);
    EXPECT_TRUE(config().filePreviewConfigDict().contains("FilePreview_support_ext"));
    EXPECT_FALSE(config().filePreviewConfigDict().contains("VideoPreview_support_ext"));
    EXPECT_EQ(config().cookieDomain(), QStringList{"10.0.0.1"});
    EXPECT_TRUE(config().cloudConfig()->zvShareToKXFlag());
  });
}

TEST_F(AccountTest, CookiesAndSettingsGoWithTheirUser) {
  pass();
  phone.run([] {
    EXPECT_EQ(cookies().keys(), (QByteArrayList{"access_token", "gx_login_ticket", "key_type",
                                                "openid", "refresh_token", "zv_uf"}));
    EXPECT_EQ(
        ZVUserManager::webURLByAppendingUserState("https://a/%20?u=${clientuin}\n&n=é").text(),
        "https://a/%20?u=700100&n=%C3%A9");
    settings().setBackupAssetType(1);
    settings().setScreenLockStr("4711");
    EXPECT_EQ(settings().screenLockStr(), "4711");
    EXPECT_NE(Defaults::objectForUserKey("USER_DEFAULTS_SCREEN_LOCK").toString(), "4711");
    ZVBackupSizeManager::addUploadImageSize(5);
    ZVConfigManager::setCookieDomain("page.test", "session", "of a page");
  });
  phone.signOut();
  EXPECT_EQ(phone.get(cookies).keys(), (QByteArrayList{"session", "zv_uf"}));

  phone.signIn(World::kOtherUser);
  phone.run([] {
    EXPECT_FALSE(cookies().contains("session"));
    EXPECT_FALSE(settings().isAutoBackup());
    EXPECT_EQ(ZVBackupSizeManager::uploadImageSize(), 0);
  });
  phone.signOut();
  phone.signIn(World::kUser);
  phone.run([] {
    EXPECT_TRUE(settings().isAutoBackup());
    EXPECT_TRUE(settings().screenLockStr().isNull());
    EXPECT_EQ(ZVBackupSizeManager::uploadImageSize(), 5);
  });
}

/// Any program of its host could read them.
TEST_F(AccountTest, PagesOfACloudOnLoopbackGetAShortTicketInPlaceOfCookies) {
  phone.signOut();
  phone.run([] {
    base::Deployment settings = *platform::deployment();
    settings.setText("web.origin", "http://127.0.0.1:4711");
    platform::setDeployment(settings);
  });
  phone.signIn(World::kUser);
  pass();
  EXPECT_FALSE(phone.get(cookies).contains("access_token"));

  const auto ticketFor = [this](const QString& path) {
    return std::get<0>(phone.await<QByteArray>([&](auto done) {
      platform::Queue::global().async(
          [=] { done(ZVConfigManager::webTicketFor(QUrl("http://127.0.0.1:4711" + path))); });
    }));
  };
  EXPECT_EQ(ticketFor("/avatar/1"), "");
  const std::string ticket = ticketFor("/share-links/").toStdString();
  const auto holder = [&] {
    std::optional<service::TicketLogin> found;
    world.home.run([&] {
      found = world.home.access().holderOfWebTicket(ticket.substr(ticket.find('=') + 1));
    });
    return found ? found->user : 0;
  };
  EXPECT_EQ(holder(), World::kUser);
  pass(2min);
  EXPECT_EQ(holder(), 0u);
}

QString lockCountsFile() {
  return platform::libraryFolder() + '/' + Defaults::getUserCfgKey("USER_SCREEN_LOCK_COUNTS");
}

TEST_F(AccountTest, ALockOfAnEarlierVersionKeepsItsCountsAlsoOnAFullDisk) {
  pass();
  phone.run([] {
    settings().setScreenLockStr("4711");
    platform::files::remove(lockCountsFile());
    Defaults::setUserInteger(3, "USER_SCREEN_LOCK_ENTER_APP_VERIFY_COUNT");
    Defaults::setUserBool(true, "USER_SCREEN_LOCK_LIMIT_REACHED");
  });
  phone.restart();
  pass();
  phone.run([] {
    EXPECT_EQ(settings().screenLockEnterAppVerifyCount(), 3);
    EXPECT_TRUE(settings().screenLockLimitReached());
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 5);
    EXPECT_TRUE(settings().setScreenLockEnterAppVerifyCount(4));
    EXPECT_EQ(settings().screenLockEnterAppVerifyCount(), 4);
  });
}

TEST_F(AccountTest, ALockThatWasRemovedOnAFullDiskStaysAway) {
  pass();
  phone.run([] {
    settings().setScreenLockStr("4711");
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 5);
    EXPECT_TRUE(settings().setScreenLockStr({}));
  });
  phone.restart();
  phone.run([] {
    EXPECT_TRUE(settings().screenLockStr().isNull());
    EXPECT_TRUE(settings().setScreenLockStr("1234"));
    EXPECT_EQ(settings().screenLockStr(), "1234");
  });
}

TEST_F(AccountTest, DamagedLockCountsNeitherStandStillNorSignOut) {
  pass();
  phone.run([] {
    for (const QByteArray& damaged :
         {QByteArray(), QByteArray("000"), QByteArray("0000000"), QByteArray(5, '\0')}) {
      platform::files::replace(lockCountsFile(), damaged);
      EXPECT_FALSE(settings().screenLockLimitReached());
      {
        const base::testing::ResourceLimit full(RLIMIT_FSIZE, 0);
        EXPECT_FALSE(settings().setScreenLockEnterAppVerifyCount(0)) << "no try goes uncounted";
      }
      EXPECT_TRUE(settings().setScreenLockEnterAppVerifyCount(2));
      EXPECT_EQ(settings().screenLockEnterAppVerifyCount(), 2);
    }
  });
}

TEST_F(AccountTest, AResetWipesOnlyAfterTheLogout) {
  struct Writer : ZVServiceProtocol {
    void willLogout() override {
      Defaults::setBool(true, "written at logout");
      platform::files::replace(platform::documentsFolder() + "/closed.db", "x");
    }
  };
  pass();
  faults().add({.kind = Fault::late, .value = 2000, .command = "qel.logoff"});
  phone.await<>([](auto done) {
    ZVServiceManager::sharedInstance()->setServices({std::make_shared<Writer>()});
    settings().resetApp(done);
  });
  pass();
  const auto log = phone.get([] {
    NewQelSdkHelper::sharedInstance()->flushLog();
    return platform::files::read(NewQelSdkHelper::sharedInstance()->showLogFile());
  });
  EXPECT_FALSE(log && log->contains("700100")) << log->toStdString();
  phone.restart();
  phone.run([] {
    EXPECT_FALSE(Defaults::boolForKey("written at logout"));
    EXPECT_FALSE(platform::files::exists(platform::documentsFolder() + "/closed.db"));
    EXPECT_TRUE(login().loginHistory().isEmpty());
  });
  EXPECT_EQ(events, (Events{"in 700100", "out 700100"}));
}

TEST_F(AccountTest, AResetOnAFullDiskLeavesNobodySignedIn) {
  pass();
  {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 0);
    phone.await<>([](auto done) { settings().resetApp(done); });
  }
  phone.restart();
  pass();
  EXPECT_EQ(state(), ZVLoginState::loggedOut);
}

TEST_F(AccountTest, AResetWaitsForItsOwnLogoutWhileAnEarlierOneEnds) {
  faults().add({.kind = Fault::code, .value = 1002, .command = "qel.logoff"});
  phone.signOut();
  phone.signIn(World::kOtherUser);
  faults().add({.kind = Fault::late, .value = 2000, .times = 2, .command = "qel.logoff"});
  const size_t sent = faults().count("qel.logoff");
  ASSERT_TRUE(world.machine.runUntil([&] { return faults().count("qel.logoff") > sent; }, 5min));
  pass(1s);
  phone.await<>([](auto done) { settings().resetApp(done); });
  pass();
  EXPECT_EQ(faults().count("qel.logoff"), sent + 2);
  const auto log = phone.get([] {
    NewQelSdkHelper::sharedInstance()->flushLog();
    return platform::files::read(NewQelSdkHelper::sharedInstance()->showLogFile());
  });
  EXPECT_FALSE(log && log->contains("700101")) << log->toStdString();
}

TEST_F(AccountTest, AfterAResetLoginsAreStoredAgainThoughTheKeychainWasDamaged) {
  phone.kill();
  for (const char* const name : {"keychain", "keychain.copy"}) {
    ASSERT_TRUE(base::replaceFile(phone.folder() / name, "damaged"));
  }
  phone.start();
  phone.signIn(World::kUser);
  phone.await<>([](auto done) { settings().resetApp(done); });
  phone.restart();
  phone.signIn(World::kUser);
  phone.restart();
  EXPECT_EQ(state(), ZVLoginState::loggedIn);
}

TEST_F(AccountTest, TheCacheIsCountedInTheBackgroundAndCleared) {
  const auto size = [&] { return phone.get([] { return settings().fileCacheSize(); }); };
  phone.run([] {
    platform::files::replace(platform::temporaryFolder() + "a", QByteArray(3 << 20, 'x'));
  });
  EXPECT_EQ(size(), "正在计算...");
  pass(1s);
  EXPECT_EQ(size(), "3MB");
  phone.run([] {
    settings().clearFileCache();
    EXPECT_FALSE(platform::files::exists(platform::temporaryFolder() + "a"));
    platform::files::replace(platform::temporaryFolder() + "b", QByteArray(5 << 20, 'x'));
  });
  skip(-365 * 24h);
  size();
  pass(1s);
  EXPECT_EQ(size(), "5MB");
}

TEST_F(AccountTest, StatisticsLeaveInBatchesAndFailedOnesGoAgainUntilTheLogout) {
  const auto tap = [&](int times) {
    phone.run([&] {
      while (times--) ZVStatisticsReportManager::sharedInstance()->reportTouchLevel1(31007);
    });
  };
  const auto sentWithin = [&](base::Millis time) {
    const size_t before = faults().count("15012");
    pass(time);
    return faults().count("15012") - before;
  };
  EXPECT_EQ(sentWithin(70s), 1u) << "the day's login and settings";
  tap(250);
  faults().add({.kind = Fault::businessCode, .value = 1013, .command = "15012"});
  EXPECT_EQ(sentWithin(1min), 3u);
  EXPECT_EQ(sentWithin(1min), 1u);
  EXPECT_EQ(sentWithin(1min), 0u);

  tap(1);
  phone.signOut();
  phone.signIn(World::kUser);
  EXPECT_EQ(sentWithin(2min), 0u);
  skip(24h);
  EXPECT_GE(sentWithin(1min), 1u);
}

TEST_F(AccountTest, ATapIsOneEventOfTheAnalytics) {
  qsizetype taps = 0;
  world.home.web().add("/analytics/upload", [&](const base::HttpRequest& request) {
    taps += bytesOf(base::inflate(request.body, 1 << 20).value()).count("31007");
    return base::HttpResponse{};
  });
  phone.run([] {
    TallyoBaseInterface::enableAnalytics("700100");
    ZVStatisticsReportManager::sharedInstance()->reportTouchLevel1(31007);
  });
  pass(2min);
  EXPECT_EQ(taps, 1);
}

TEST_F(AccountTest, ADownloadIsReportedToTheCollector) {
  std::vector<std::string> reports;
  world.home.web().add("/zelvar", [&](const base::HttpRequest& request) {
    reports.push_back(request.body);
    return base::HttpResponse{};
  });
  phone.run([] {
    UMLogger::reportlogV2({.uin = 0, .size = 7, .name = "IMG.JPG"});
    UMLogger::reportlogV2({.uin = 12345,
                           .errCode = 4'294'967'297,
                           .size = 5'000'000'000,
                           .name = "a,b.jpg",
                           .thumbSize = {200, 100}});
    EXPECT_EQ(ZVBackupSizeManager::uploadImageSize(), 7);
  });
  pass();
  ASSERT_EQ(reports.size(), 1u);
  const QJsonObject batch = platform::jsonObject(QByteArray::fromStdString(reports[0]));
  const QVariantMap record = batch["data"].toArray().first().toObject().toVariantMap();
  EXPECT_EQ(batch["count"], 1);
  const QVariantMap expected{{"t_err_code", 1},          {"t_file_size", 5'000'000'000LL},
                             {"t_file_name", "a;b.jpg"}, {"t_file_type", 2},
                             {"t_extend1", "100x200"},   {"t_url", QVariant()}};
  for (const QString& key : expected.keys())
    EXPECT_EQ(record[key], expected[key]) << qPrintable(key);
}

TEST_F(AccountTest, ARefusedBatchGoesToItsBackupAddressOnce) {
  std::vector<std::string> paths;
  world.home.web().add("/refusing/", [&](const base::HttpRequest& request) {
    paths.push_back(request.path());
    return base::HttpResponse{.status = 404};
  });
  phone.run([] {
    for (int record = 0; record < 3; ++record) {
      TZCommDataReportManager::sharedInstance()->startReportData(
          {.reportName = "pairs",
           .reportUrl = "https://cloud.test/refusing/first",
           .reportBackUrl = "https://cloud.test/refusing/backup",
           .reportBatchCnt = 2});
    }
  });
  pass();
  EXPECT_EQ(paths, (std::vector<std::string>{"/refusing/first", "/refusing/backup"}));
}

}  // namespace
}  // namespace app::testing
