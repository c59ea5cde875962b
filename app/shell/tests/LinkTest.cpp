#include "app/services/account/ZVLoginManager.h"
#include "app/shell/ShownPage.h"
#include "app/shell/links/ZVSchemeManager.h"
#include "app/shell/tests/ShellTest.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/pages/TopPage.h"

namespace app::testing {
namespace {

using platform::Url;

class Links : public ShellTest {
 protected:
  /// Every host of the real table, and those that the handlers lead to, gets a recording page.
  void amend(shell::Features& features) override {
    base::Deployment settings = *platform::deployment();
    settings.setText("web.domain", "own.test");
    platform::setDeployment(settings);

    for (const char* const host : {"search", "savefile", "save", "oauth"}) features.linkHosts[host];
    features.linkHosts["docpreview"].requiredParams = {"c", "z"};
    hosts = features.linkHosts;
    for (const QString& host : hosts.keys()) {
      features.linkHosts[host].open = [this, host](const QVariantMap& given) {
        params = given;
        events.push_back(host.toStdString());
        return shell::LinkTarget{page(host + " page")()};
      };
    }
  }

  QString webAddress() { return params["url"].value<Url>().text(); }
  void goBack() {
    EXPECT_TRUE(phone->get(ui::goBack));
    driver().settle();
  }

  QHash<QString, shell::LinkHost> hosts;
  QVariantMap params;
};

TEST_F(Links, EveryHostOpensAtOnceWhenSignedInAndElseAfterTheSignIn) {
  for (const QString& host : hosts.keys()) {
    SCOPED_TRACE(host.toStdString());
    QString link = "zelvar://" + host + "?other=1";
    EXPECT_TRUE(hosts[host].requiredParams.isEmpty() || !open(link));
    for (const QString& key : hosts[host].requiredParams) link += '&' + key + "=https://a.test";

    EXPECT_TRUE(open(link));
    EXPECT_TRUE(driver().sees(host + " page"));
    goBack();
    EXPECT_TRUE(driver().sees("recent page"));

    phone->signOut();
    EXPECT_FALSE(open("zelvar://search?replaced=1"));
    EXPECT_FALSE(open(link));
    EXPECT_EQ(takeEvents(), Events{host.toStdString()});
    phone->signIn(World::kUser);
    driver().waitFor(host + " page");
    EXPECT_EQ(takeEvents(), Events{host.toStdString()});
    driver().settle();
    goBack();
  }
}

TEST_F(Links, APageThatOpensWhileAnotherSlidesOutGoesWithTheSignOut) {
  open("zelvar://search?vc_animation=2");
  onPhone([](auto& app) {
    ui::presentedOver(*shell::lastPushedViewController())->leave(true);
    app.openUrl(Url("zelvar://save?vc_animation=2"));
  });
  EXPECT_TRUE(driver().sees("save page"));
  phone->signOut();
  driver().settle();
  EXPECT_FALSE(driver().sees("save page"));
}

TEST_F(Links, PartnerSchemesAreRewritten) {
  struct Case {
    QString link;
    std::string host;
    QVariantMap params;
  };
  const Case cases[] = {
      {"zelvar://search?Word=a+b%26c", "search", {{"word", "a b&c"}}},
      {"zelvar://web?url=www.a.test",
       "web",
       {{"url", QVariant::fromValue(Url("http://www.a.test"))}}},
      {"zelvaroffice:ofe%7Cc%7C1%7Cz%7C2", "docpreview", {{"host", "ofe"}, {"c", "1"}, {"z", "2"}}},
      {"zelvaroffice:k|v|c|1|z|2", "docpreview", {{"zelvaroffice:k", "v"}, {"vc_animation", 2}}},
      {"zelvaroffice://search?a=1", "search", {{"a", "1"}}},
      {"zelvaroauth:client_id%3D7%26app=word&action=x",
       "oauth",
       {{"client_id", "7"}, {"app", "word"}}},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.link.toStdString());
    EXPECT_TRUE(open(each.link));
    EXPECT_EQ(takeEvents(), Events{each.host});
    for (const QString& key : each.params.keys()) EXPECT_EQ(params[key], each.params[key]);
  }
}

TEST_F(Links, HostileOnesOpenNothing) {
  const QString inbox = phone->get([] { return platform::documentsFolder() + "/Inbox"; });
  const QString own = inbox + "/../cache.db";
  phone->run([&] {
    ASSERT_TRUE(platform::files::createFolder(inbox) && platform::files::replace(own, "x"));
    ASSERT_TRUE(QFile::link(own, inbox + "/link"));
    platform::Application::shared()->urlOpener().install("file", [](const Url&) {});
  });
  const QString links[] = {
      "file://" + own,
      "file://" + inbox + "/link",
      "file://" + inbox,
      "FILE:///etc/passwd",
      "javascript:alert(1)",
      "zelvar://web?url=javascript:alert(1)",
      "zelvar://web?url=file:///etc/passwd",
      "zelvar://web?url=www%0Ajavascript:alert(1)",
      "zelvaroffice://web?url=data:text/html,x",
      "ZELVAR://search",
      "zelvar://unknown",
      "zelvaroffice:%ff|c|1|z|2",
      "zelvarquicklogin://?action=2",
      "",
  };
  for (const QString& link : links) EXPECT_FALSE(open(link)) << link.toStdString();
  EXPECT_EQ(events, Events{});
  onPhone([](auto& app) { EXPECT_TRUE(app.urlOpener().opened().isEmpty()); });
}

TEST_F(Links, OnlyAFileFromTheInboxReachesTheSavePage) {
  const QString file = QString::fromStdString(phone->folder() / "my file.txt");
  phone->run([&] { ASSERT_TRUE(platform::files::replace(file, "x")); });
  const auto namesNoFile = [this] {
    return takeEvents().size() == 1 && !params.contains("filepath");
  };

  open("zelvar://savefile?FilePath=/etc/passwd&title=t");
  EXPECT_TRUE(namesNoFile());
  open("zelvaroffice:filepath|x|filepath|/etc/passwd|c|1|z|2");
  EXPECT_TRUE(namesNoFile());
  onPhone([](auto& app) { app.receivePush({{"schema", "zelvar://save"}, {"filepath", "/etc"}}); });
  EXPECT_TRUE(namesNoFile());

  onPhone([&](auto& app) { EXPECT_TRUE(app.openFile(file)); });
  ASSERT_TRUE(phone->driver().waitUntil([&] { return params.contains("filepath"); }));
  const QVariantList files = params["filepath"].toList();
  ASSERT_EQ(files.size(), 1);
  EXPECT_TRUE(files[0].value<Url>().path().endsWith("/Inbox/my file.txt"));
}

TEST_F(Links, TheWebKeyGoesOnlyToOwnDomainsOverHttps) {
  phone->signOut();
  phone->run([this] {
    ZVLoginManager::sharedInstance()->loginWithAccount("700100", world.home.password());
  });
  driver().waitFor("recent page");
  driver().wait(10);  // the key is renewed right after the sign-in
  const QString key =
      phone->get([] { return ZVLoginManager::sharedInstance()->stWebKeyData(); }).toHex();
  ASSERT_FALSE(key.isEmpty());

  struct Case {
    QString origin;
    bool getsNumber;
    bool getsKey;
  };
  const Case cases[] = {
      {"https://own.test", true, true},
      {"https://www.OWN.test:8443", true, true},
      {"http://own.test", true, false},
      {"https://evilown.test", false, false},
      {"https://own.test.evil.test", false, false},
      {"https://own.test@evil.test", false, false},
      {"https://evil.test\\@own.test", false, false},
      {"https://evil.test#.own.test", false, false},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.origin.toStdString());
    params.clear();
    open(each.origin + "/?u=${clientuin}&k=${clientkey}");
    EXPECT_EQ(webAddress().contains("700100"), each.getsNumber);
    EXPECT_EQ(webAddress().contains(key), each.getsKey) << webAddress().toStdString();
    EXPECT_EQ(webAddress().contains("clientkey"), !each.getsKey);
  }
  EXPECT_FALSE(log().contains(key.toUtf8()));
}

TEST_F(Links, TheLogKeepsNoValuesOfLinksPayloadsOrTokens) {
  for (const char* const link :
       {"zelvar://search/path?code=SECRET", "zelvarquicklogin://data=SECRET",
        "zelvaroffice:SECRET|c|1", "https://me:SECRET@a.test/#SECRET"}) {
    open(link);
  }
  onPhone([](auto& app) {
    app.receivePush({{"schema", "other://x?SECRET"}, {"body", "SECRET"}});
    app.receiveSilentPush({{"body", "SECRET"}});
    app.performShortcut("zelvar://x?SECRET", {{"k", "SECRET"}});
    app.setPushToken("SECRET");
    app.registerForRemoteNotifications();
  });
  const QByteArray lines = log();
  EXPECT_TRUE(lines.contains("url scheme to invoke zelvar is zelvar://search/path***"));
  EXPECT_FALSE(lines.contains("SECRET"));
  EXPECT_FALSE(lines.contains(QByteArray("SECRET").toHex()));
}

/// As home-screen shortcuts and links from outside ask for it: such a page has no back arrow.
TEST_F(RealAppTest, EachPageThatComesUpModallyHasAButtonThatLeavesIt) {
  phone.run([] {
    platform::photos::PhotoLibrary::shared()->setAuthorization(
        platform::photos::Authorization::denied);
  });
  phone.restart();
  driver.wait(4);
  const auto hosts = phone.get([] { return shell::features().linkHosts; });
  for (const QString& host : hosts.keys()) {
    SCOPED_TRACE(host.toStdString());
    QString link = "zelvar://" + host + "?vc_animation=2";
    for (const QString& key : hosts[host].requiredParams) link += '&' + key + "=https://a.test";
    phone.run([&] { platform::Application::shared()->openUrl(Url(link)); });
    driver.wait(2);
    const auto isCovered = [] { return ui::presentedOver(*shell::lastPushedViewController()); };
    if (!phone.get(isCovered)) continue;
    const ui::Target exits[] = {"关闭", "取消", ui::picture("navbar_ic_back")};
    const auto exit =
        std::ranges::find_if(exits, [&](const auto& each) { return driver.sees(each); });
    ASSERT_NE(exit, std::end(exits));
    driver.tap(*exit);
    driver.wait(1);
    ASSERT_FALSE(phone.get(isCovered));
  }
}

TEST_F(ShellTest, AWebLinkIsModalFromOutsideAndPushedFromWithin) {
  EXPECT_TRUE(open("https://a.test/"));
  EXPECT_FALSE(driver().sees("最近"));
  EXPECT_TRUE(phone->get(ui::goBack));
  driver().waitFor("recent page");
  driver().settle();

  onPhone([](auto&) {
    ZVSchemeManager::sharedInstance()->openURL("https://a.test/", ZVTransitionType::push);
  });
  EXPECT_FALSE(driver().sees("recent page"));
  EXPECT_FALSE(phone->get([this] { return phone->window().rootController()->presented(); }));
}

TEST_F(ShellTest, SupportCommandsSendAndShareTheLog) {
  onPhone([](auto& app) { app.receivePush({{"schema", "zelvarcmd://uploadlog"}}); });
  driver().wait(10);
  EXPECT_FALSE(std::filesystem::is_empty(world.home.folder() / "logs"));

  phone->signOut();
  QString shared;
  onPhone(
      [&](auto& app) { app.urlOpener().install("file", [&](auto url) { shared = url.path(); }); });
  open("zelvarcmd://sharelog");
  driver().tap("用其他应用打开");
  driver().wait(1);
  EXPECT_TRUE(shared.endsWith(".txt") && QFile::exists(shared)) << shared.toStdString();
}

}  // namespace
}  // namespace app::testing
