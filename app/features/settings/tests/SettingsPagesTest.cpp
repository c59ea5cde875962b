#include <QDir>
#include <QDirIterator>

#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/features/settings/debug/TZDebugViewController.h"
#include "app/features/settings/debug/TZLogViewController.h"
#include "app/features/settings/pages/ZVSettingFeedbackViewController.h"
#include "app/features/settings/tests/MeTabTest.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "base/Files.h"
#include "platform/desk/Outbox.h"
#include "platform/events/Application.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/HttpClient.h"
#include "platform/photos/PhotoLibrary.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "sdk/cloud/protocol/activity.pb.h"

namespace {

using platform::Application;
using platform::photos::Authorization;
using testing::HasSubstr;
namespace files = platform::files;

class SettingsPages : public MeTabTest {
 protected:
  void setPhotoAccess(Authorization access) {
    phone.run([&] { platform::photos::PhotoLibrary::shared()->setAuthorization(access); });
  }
  /// The switch at the right of a title.
  void flip(const char* title) {
    driver.tap(QPointF(335, driver.frameOf(title).center().y()));
    rest();
  }
  /// Asset type, then a letter for each flag that is set.
  std::string backupSettings() {
    return phone.get([] {
      const CloudSettingManager& settings = *CloudSettingManager::sharedManager();
      return std::to_string(settings.backupAssetType()) + (settings.autoBackupAllNet() ? "N" : "") +
             (settings.intelligentFilter() ? "F" : "") +
             (settings.backupEnableWhenLowBattery() ? "B" : "") +
             (settings.compressVideoBackup() ? "C" : "");
    });
  }
  std::vector<std::string> feedbackSent() {
    std::vector<std::string> texts;
    for (const service::SeenRequest& seen : faults().requests()) {
      zelvar::ZelvarActFeedBackMsgReq request;
      if (!seen.command.ends_with("17003")) continue;
      if (zelvar::unpackRequest(seen.body, 17003, nullptr, request))
        texts.push_back(request.text());
    }
    return texts;
  }
  int logsAtService() {
    const auto folder = QString::fromStdString(world.home.folder() / "logs");
    int count = 0;
    for (QDirIterator log(folder, QDir::Files, QDirIterator::Subdirectories); log.hasNext();) {
      count += log.nextFileInfo().size() > 0;
    }
    return count;
  }
  /// All that was sent by mail or text message.
  std::string outbox() {
    return phone.get([] {
      QByteArray all;
      const QString folder = desk::Outbox::folder();
      for (const QString& name : files::list(folder)) all += *files::read(folder + '/' + name);
      return all.toStdString();
    });
  }
};

TEST_F(SettingsPages, BackupSwitchesWriteTheirSettingsAndDimEachOther) {
  setPhotoAccess(Authorization::denied);
  open({"设置", "备份设置"});
  EXPECT_TRUE(driver.sees("需要您开启照片访问权限"));
  EXPECT_FALSE(driver.sees("自动备份照片"));
  phone.screenshot("backup-denied");

  phone.run([] { ZVAlbumsManager::sharedInstance(); });
  setPhotoAccess(Authorization::authorized);
  driver.waitFor("自动备份照片");
  const std::pair<const char*, const char*> steps[] = {
      {"仅在WIFI环境下自动备份", "0"},
      {"高清", "0"},
      {"自动备份视频", "2"},
      {"自动备份时智能过滤照片", "2"},
      {"仅在WIFI环境下自动备份", "2N"},
      {"高清", "2NC"},
      {"高清", "2NC"},
      {"自动备份照片", "3NC"},
      {"自动备份时智能过滤照片", "3NFC"},
      {"原画", "3NF"},
      {"自动备份视频", "1NF"},
      {"高清", "1NF"},
      {"电量低于15%暂停自动备份", "1NFB"},
  };
  for (const auto& [title, stored] : steps) {
    flip(title);
    EXPECT_EQ(backupSettings(), stored) << "after " << title;
  }
  phone.screenshot("backup");
}

TEST_F(SettingsPages, TheCacheIsClearedAfterAConfirmation) {
  const QString file = phone.get([] { return platform::temporaryFolder() + "cached"; });
  phone.run([&] { files::replace(file, QByteArray(3 << 20, 'x')); });
  open({"设置"});
  EXPECT_FALSE(driver.sees("调试"));
  phone.screenshot("settings");
  tap("3MB");
  phone.screenshot("settings-cache");
  tap("取消");
  EXPECT_TRUE(QFile::exists(file));

  tap("清空本地缓存");
  tap("确定");
  EXPECT_FALSE(QFile::exists(file));
  EXPECT_TRUE(driver.sees("0B"));
}

TEST_F(SettingsPages, SignsOutAfterAConfirmation) {
  open({"设置", "退出当前账号", "取消"});
  EXPECT_TRUE(phone.isSignedIn());
  tap("退出当前账号");
  tap("确定");
  EXPECT_FALSE(phone.isSignedIn());
}

TEST_F(SettingsPages, FeedbackArrivesOnceAndWithTheLog) {
  open({"设置", "帮助与反馈", "反馈"});
  phone.screenshot("feedback");
  driver.tap("发送");
  rest();
  EXPECT_THAT(feedbackSent(), testing::IsEmpty()) << "there is nothing to thank for";

  driver.type("sharelog.");
  driver.pressReturn();
  driver.type("Thanks");
  world.refuse("17003");
  driver.tap("发送");
  driver.waitFor("发送失败");
  rest();
  const int logs = logsAtService();

  const auto kept = phone.get(
      [] { return CloudUserDefaultsUtils::objectForUserKey("__unsentFeedback").toString(); });
  EXPECT_EQ(kept, "sharelog.\nThanks") << "the window may be closed at any moment";

  back();
  tap("反馈");
  driver.waitFor("sharelog.\nThanks");
  tap("请填写联系方式方便我们快速联系您");
  driver.type("me@a.test");
  faults().add({.kind = Fault::Kind::late, .value = 3000, .command = "17003"});
  driver.tap("发送");
  driver.tap("发送");
  driver.waitFor("发送成功，感谢您的反馈");
  rest();
  EXPECT_THAT(feedbackSent(), testing::ElementsAre("sharelog.\nThanks\n联系方式:",
                                                   "sharelog.\nThanks\n联系方式:me@a.test"));
  EXPECT_GT(logsAtService(), logs);
  tap("确定");
  driver.waitFor("请填写您的意见和建议");
  back();
  tap("反馈");
  driver.waitFor("me@a.test");
}

TEST_F(SettingsPages, TheWordSharelogOffersTheLogAndSendsNothing) {
  QString offered;
  phone.run([&] {
    Application::shared()->urlOpener().install(
        "file", [&](const platform::Url& url) { offered = url.toQUrl().toLocalFile(); });
    platform::logInfo({}, "the last line");
  });
  show<ZVSettingFeedbackViewController>();
  driver.type(" Share LOG ");
  tap("发送");
  tap("用桌面程序打开");
  EXPECT_TRUE(offered.endsWith(".log.txt"));
  EXPECT_THAT(base::readFile(offered.toStdString()).value_or(""), HasSubstr("the last line"));
  EXPECT_TRUE(feedbackSent().empty());
}

TEST_F(SettingsPages, TheHelpPageTellsOnlyOfRealFailures) {
  const struct {
    platform::Error error;
    bool tells;
    bool showsAddress;
  } cases[] = {
      {{"http", platform::httpCancelled, {}, {}}, false, false},
      {{"WebKitErrorDomain", 102, {}, {}}, false, false},
      {{"http", platform::httpBadScheme, {}, {}}, false, true},
      {{"http", 102, {}, {}}, true, false},
  };
  for (const auto& each : cases) {
    open({"设置", "帮助与反馈"});
    EXPECT_TRUE(browser->calls.last().endsWith("/help"));
    phone.run([&] { browser->events.failed(each.error); });
    driver.wait(0.5);
    EXPECT_EQ(driver.sees("加载帮助文档失败"), each.tells) << each.error.code;
    EXPECT_EQ(browser->calls.last().startsWith("html "), each.showsAddress) << each.error.code;
  }
}

TEST_F(SettingsPages, AnInvitationCarriesBothDownloadLinks) {
  open({"设置", "关于Zelvar"});
  phone.screenshot("about");
  back();
  tap("邀请好友使用");
  phone.screenshot("invite");
  tap("发送短信");
  driver.tap(QPointF(250, driver.frameOf("收件人：").center().y()));
  driver.type("13800000000");
  tap("发送");
  EXPECT_THAT(outbox(), testing::ContainsRegex(
                            "Android 版：http.*/d\\?t=android \n  iOS 版：http.*/d\\?t=apple"));

  phone.run([] { desk::Outbox::shared().setCanSend(desk::Message::Kind::mail, false); });
  driver.tap("发送电子邮件");
  driver.waitFor("无法发送邮件,请确认邮箱帐号是否设置");
}

class DebugPanel : public SettingsPages {
 protected:
  DebugPanel() { show<TZDebugViewController>(); }

  std::string stored(const char* key) {
    return phone.get([&] { return CloudUserDefaultsUtils::objectForKey(key).toString(); })
        .toStdString();
  }
  void search(const QString& text) {
    driver.tap(QPointF(250, 655));
    driver.erase(20);
    driver.type(text);
    driver.pressReturn();
    rest();
  }
};

TEST(LogLines, AreTheNewestThatAreNotEmpty) {
  const auto newest = [](const char* log) {
    return TZLogViewController::newestLines(log, 3).join(',');
  };
  EXPECT_EQ(newest("a\nb\n\nc\nd\n"), "d,c,b");
  EXPECT_EQ(newest("\na\n\nb"), "b,a");
  EXPECT_EQ(newest(""), "");
}

TEST_F(DebugPanel, ATypedServerIsStoredAndAnEmptyOneIsNot) {
  phone.screenshot("debug");
  tap("QEL服务器设置");
  tap("自定义环境");
  tap("确定");
  EXPECT_EQ(stored("ServerIPv1"), "");

  tap("自定义环境");
  driver.type("127.0.0.9");
  EXPECT_TRUE(driver.sees("127.0.0.9"));
  phone.screenshot("debug-custom");
  tap("确定");
  rest();
  EXPECT_EQ(stored("QelIPv2") + ' ' + stored("TestQelIP"), "127.0.0.9 127.0.0.9");
  EXPECT_EQ(stored("ServerIPv1"), "自定义环境");
  phone.screenshot("debug-servers");

  tap(ui::containing("外网环境("));
  EXPECT_EQ(stored("ServerIPv1"), "外网环境(" + stored("QelIPv2") + ')');
}

TEST_F(DebugPanel, TheLogIsSearchedMailedAndUploaded) {
  tap("上报LOG");
  EXPECT_EQ(logsAtService(), 1);
  phone.run([] {
    for (int i = 0; i < 2500; ++i) {
      platform::logInfo({}, QString(i % 600 ? "line %1." : "Fault %1.").arg(i));
    }
  });
  tap("查看LOG");
  EXPECT_TRUE(driver.sees(ui::containing("line 2499.")));
  phone.screenshot("log");

  search("grep fault");
  EXPECT_EQ(driver.texts().filter("> ").size(), 2) << "only those of the newest thousand lines";
  search("LINE 1900.");
  EXPECT_THAT(driver.texts().filter("> ").mid(0, 2).join(' ').toStdString(),
              HasSubstr("line 1900."));
  search("show all");
  EXPECT_TRUE(driver.sees(ui::containing("line 2499.")));

  tap(ui::picture("log_settings"));
  tap("清除日志");
  EXPECT_TRUE(driver.texts().filter("> ").isEmpty());
  tap(ui::picture("log_settings"));
  tap("发送日志");
  phone.screenshot("log-files");
  tap("发送");
  tap("发送");
  EXPECT_TRUE(driver.sees("邮件已经发送"));
  EXPECT_THAT(outbox(), HasSubstr("700100@mail.test"));
  EXPECT_THAT(outbox(), HasSubstr("text/txt"));
}

TEST_F(DebugPanel, MakesAsManyPhotosAsAskedFor) {
  setPhotoAccess(Authorization::authorized);
  tap("生成随机照片");
  driver.type("2");
  tap("确定");
  EXPECT_EQ(QDir(phone.get(platform::photosFolder)).entryList({"*.jp*g", "*.png"}).size(), 2);
}

}  // namespace
