// The viewers in the whole app: reached by links, from shared folders and from each other.
#include <QDir>
#include <QRegularExpression>

#include "app/features/preview/archive/ArchiveWebView.h"
#include "app/features/preview/media/ZVPreviewAudioPlayerViewController.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/shell/testing/RealAppTest.h"
#include "base/Text.h"
#include "companions/OfficeApp.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/CookieJar.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/view/Window.h"
#include "samples/Documents.h"
#include "samples/Photo.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "service/account/AlbumCaller.h"

namespace app::testing {
namespace {

using platform::Application;

/// Null when there is none below this view.
const ui::View* archiveListIn(const ui::View& view) {
  if (dynamic_cast<const ArchiveWebView*>(&view)) return &view;
  for (const ui::ViewPtr& child : view.children()) {
    if (const ui::View* found = archiveListIn(*child)) return found;
  }
  return nullptr;
}

class Viewers : public RealAppTest {
 protected:
  Viewers()
      : RealAppTest({}, [] {
          platform::photos::PhotoLibrary::shared()->setAuthorization(
              platform::photos::Authorization::denied);
        }) {
    phone.run([&] { desk::testing::WebRecorder::install(page); });
    driver.wait(4);
  }

  void tap(std::initializer_list<ui::Target> targets) {
    for (const ui::Target& target : targets) {
      driver.waitFor(target);
      driver.settle();
      driver.tap(target);
      driver.wait(3);
    }
  }
  void openLink(const QString& link) {
    phone.run([&] { Application::shared()->openUrl(platform::Url(link)); });
    driver.wait(1);
  }

  /// Opens the document in the office app, which the user authorises for it.
  void editInOfficeApp(const ui::Target& document) {
    if (!std::exchange(hasOfficeApp, true)) {
      phone.run([] { companions::CompanionApp::install<companions::OfficeApp>(); });
    }
    tap({"文件", document, "编辑"});
    driver.waitUntil([&] { return page->calls.join(' ').contains("authorize.html"); });
    // What the web engine would do with the page.
    const QString address = page->calls.filter("authorize.html").value(0).section(' ', 1);
    const QByteArray cookies =
        phone.get([&] { return platform::CookieJar::shared()->headerFor(QUrl(address)); });
    std::string html;
    world.home.run([&] {
      html = world.home.web()
                 .answer({"GET",
                          '/' + address.section('/', 3).toStdString(),
                          {{"Cookie", cookies.toStdString()}}})
                 .body;
    });
    const QString code = QString::fromStdString(html).section("code = '", 1).section('\'', 0, 0);
    ASSERT_FALSE(code.isEmpty()) << html;
    phone.run([&] {
      page->address = address;
      page->events.said("getCode", QVariantMap{{"code", code}});
    });
    driver.waitFor("编辑文档");
  }

  /// The computer's own program, and a person who saves at once.
  void installProgram() {
    phone.run([this] {
      Application::shared()->urlOpener().install("file", [this](const platform::Url& document) {
        copy = document.path();
        save("new");
      });
    });
  }
  void save(const char* text) { platform::files::replace(copy, text); }

  /// From this device, or with a suffix from another.
  void openAgain(const QString& suffix = {}) {
    phone.run([&] {
      platform::UrlOpener& opener = Application::shared()->urlOpener();
      const QList<platform::Url> opened = opener.opened();
      for (const platform::Url& url : opened) {
        if (url.scheme() == "ms-word") opener.open(platform::Url(url.text() + suffix));
      }
    });
  }
  void editAgain(const QString& suffix = {}) {
    openAgain(suffix);
    driver.waitFor("编辑文档");
  }

  std::string digestOf(const std::string& id) {
    zelvar::DiskFileBatchQueryMsgReq request;
    request.add_files()->set_file_id(id);
    std::string digest;
    world.inCloud([&](service::CloudCaller& cloud) {
      digest = cloud.ask<zelvar::DiskFileBatchQueryMsgRsp>(2206, request).files(0).sha();
    });
    return digest;
  }

  bool areCopiesGone() {
    const QDir copies(phone.get([] { return platform::rootFolder() + "/office"; }));
    return copies.exists() && copies.isEmpty();
  }

  desk::testing::WebRecorder* page = nullptr;
  bool hasOfficeApp = false;
  QString copy;  // that the program edits
};

TEST_F(Viewers, TheOfficeAppsReturnLinkOpensTheFileAlsoAfterAKill) {
  world.addFile("plan.docx", "content");
  QString code;
  phone.run([&] {
    for (const char* scheme : {"ms-word", "ms-word-wopi-support-1605"}) {
      Application::shared()->urlOpener().install(scheme, [&](const platform::Url& url) {
        code = platform::percentDecoded(url.text()).section('|', -1);
      });
    }
  });
  tap({"文件", "plan.docx", "编辑"});
  ASSERT_FALSE(code.isEmpty());

  phone.restart();
  phone.run([&] { desk::testing::WebRecorder::install(page = nullptr); });
  driver.wait(4);
  openLink("zelvaroffice:ofe%7Cc%7C0" + code + "%7Cz%7C1");
  EXPECT_FALSE(driver.sees("关闭"));
  openLink("zelvaroffice:ofe%7Cc%7C" + code + "%7Cz%7C1");
  EXPECT_TRUE(driver.waitUntil([&] { return page != nullptr; }));
  EXPECT_TRUE(driver.sees("plan.docx"));
  phone.screenshot("return-link");
  tap({"关闭"});
  EXPECT_FALSE(driver.sees("关闭"));
}

TEST_F(Viewers, AnAuthorisedOfficeAppWritesAChangedDocumentBack) {
  const std::string id = world.addFile("plan.docx", "old");
  installProgram();
  editInOfficeApp("plan.docx");
  phone.screenshot("office-app");
  driver.tap("同意");
  driver.settle();
  EXPECT_FALSE(driver.sees("编辑")) << "another edit would share the copy";
  const auto arrives = [&](const char* text) {
    for (int i = 0; i < 200 && digestOf(id) != base::sha1(text); ++i) driver.wait(0.05);
    return digestOf(id) == base::sha1(text);
  };
  EXPECT_TRUE(arrives("new"));
  phone.run([&] { save("once more"); });  // before the answer is here
  EXPECT_TRUE(arrives("once more"));
  driver.wait(2);
  EXPECT_TRUE(areCopiesGone());
}

TEST_F(Viewers, TheOfficeAppWritesBackAfterAnOutageUnlessAnotherHasWrittenMeanwhile) {
  const std::string id = world.addFile("plan.docx", "old");
  installProgram();
  const auto writeElsewhere = [&](const std::string& text) {
    world.home.run([&] {
      world.home.cloud().replaceContent(World::kUser, id, world.home.content().add(text),
                                        std::ssize(text));
    });
  };
  editInOfficeApp("plan.docx");
  world.setOnline(false);
  tap({"同意"});
  driver.waitFor("重试");
  phone.screenshot("office-app-failure");
  driver.wait(31 * 60);  // the lock of the document ends
  world.setOnline(true);
  writeElsewhere("theirs");
  tap({"重试"});
  phone.screenshot("office-app-conflict");
  EXPECT_EQ(digestOf(id), base::sha1("theirs"));
  writeElsewhere("old");
  tap({"重试"});
  EXPECT_EQ(digestOf(id), base::sha1("new"));
  EXPECT_TRUE(areCopiesGone());
}

TEST_F(Viewers, TheOfficeAppKnowsItsOwnTextAgainThoughTheAnswerWasLost) {
  const std::string id = world.addFile("plan.docx", "old");
  installProgram();
  editInOfficeApp("plan.docx");
  driver.tap("同意");
  for (const auto& [arrived, next] : {std::pair("new", "newer"), std::pair("newer", "old")}) {
    ASSERT_TRUE(world.machine.runUntil(
        [&] { return world.home.content().read(base::sha1(arrived)).has_value(); },
        std::chrono::seconds(10)));
    world.setOnline(false);
    driver.waitFor("重试");
    phone.run([&] { save(next); });
    world.setOnline(true);
    driver.tap("重试");
  }
  driver.wait(5);
  EXPECT_EQ(digestOf(id), base::sha1("old"));
  EXPECT_TRUE(areCopiesGone());
}

TEST_F(Viewers, TheOfficeAppIsAuthorisedAnewForTheDocumentOfAnotherAccount) {
  phone.run([] { Application::shared()->urlOpener().install("file", [](const auto&) {}); });
  for (const uint64_t user : {World::kUser, World::kOtherUser}) {
    if (user == World::kOtherUser) {
      phone.signOut();
      phone.signIn(user);
      tap({"最近"});
    }
    world.addFile("plan.docx", "old", {}, user);
    editInOfficeApp("plan.docx");
    tap({"拒绝"});
  }
  EXPECT_TRUE(areCopiesGone()) << "nobody has changed them";
}

TEST_F(Viewers, TheOfficeAppGoesOnWithAChangeThatIsNotInTheCloud) {
  const std::string id = world.addFile("plan.docx", "old");
  std::optional<QByteArray> text;
  phone.run([&] {
    Application::shared()->urlOpener().install("file", [&](const platform::Url& document) {
      copy = document.path();
      text = platform::files::read(copy);
    });
  });
  editInOfficeApp("plan.docx");
  phone.run([&] { platform::files::remove(copy); });
  tap({"同意"});
  driver.waitFor("没有写回云端，无法读取\n" + copy);
  tap({"知道了"});

  phone.run([&] {
    platform::files::replace(copy, "new");
    CloudSettingManager::sharedManager()->clearFileCache();
  });
  driver.wait(1);
  editAgain();
  EXPECT_EQ(text, "new");
  phone.screenshot("office-app-again");
  tap({"同意"});
  EXPECT_EQ(digestOf(id), base::sha1("new"));
}

TEST_F(Viewers, TheOfficeAppLeavesADocumentToOthersWhenItsUserGivesUpWritingBack) {
  world.addFile("plan.docx", "old");
  phone.run([] {
    Application::shared()->urlOpener().install(
        "file", [](const platform::Url& document) { platform::files::remove(document.path()); });
  });
  editInOfficeApp("plan.docx");
  tap({"同意", "知道了"});
  editAgain("2");
}

TEST_F(Viewers, TheOfficeAppLeavesADocumentToOthersThatItCannotOpen) {
  world.addFile("plan.docx", "old");
  phone.run([] { Application::shared()->urlOpener().install("file", [](const auto&) {}); });
  editInOfficeApp("plan.docx");
  tap({"拒绝"});
  openAgain();
  driver.wait(0.05);
  world.setOnline(false);  // it has the lock, and waits for the text
  driver.waitFor("文档无法打开");
  world.setOnline(true);
  tap({"知道了"});
  editAgain("2");
}

TEST_F(Viewers, TheOfficeAppTellsWhereAChangeLiesThatItDoesNotWriteBack) {
  world.addFile("plan.docx", "old");
  QString folder;
  QString savedName;
  phone.run([&] {
    Application::shared()->urlOpener().install("file", [&](const platform::Url& document) {
      folder = document.path().section('/', 0, -2);
      platform::files::replace(folder + '/' + savedName, "new");
    });
  });
  savedName = "plan.docx";
  editInOfficeApp("plan.docx");
  tap({"拒绝"});
  EXPECT_TRUE(driver.sees("修改没有写回云端，仍保存在\n" + folder + "/plan.docx"));
  tap({"删除"});
  EXPECT_TRUE(areCopiesGone());
  savedName = "plan.odt";
  editAgain();
  tap({"同意"});
  EXPECT_TRUE(driver.sees("修改没有写回云端，仍保存在\n" + folder));
  EXPECT_EQ(phone.get([&] { return platform::files::read(folder + "/plan.odt"); }), "new");
}

TEST_F(Viewers, TheOfficeAppHeedsNoLinkThatLeadsElsewhere) {
  phone.run([] { companions::CompanionApp::install<companions::OfficeApp>(); });
  const QString cloud = phone.get([] { return platform::deploymentText("web.origin"); });
  const auto follow = [&](const QString& link) {
    phone.run([&] { Application::shared()->urlOpener().open(platform::Url(link)); });
    driver.wait(1);
  };
  for (const QString& link : {QString("ms-word:ofe|u|http://other.test/wopi/files/a|n|a.docx"),
                              "ms-word:ofe|u|" + cloud + ".other.test/wopi/files/a|n|a.docx",
                              "ms-word:ofe|u|" + cloud + "/wopi/files/a|n|a.html"}) {
    follow(link);
    EXPECT_TRUE(driver.sees("这个链接不是云端的文档")) << qPrintable(link);
    tap({"知道了"});
  }
  follow("ms-word-tp:code=1&tk=http://other.test/token");
  EXPECT_FALSE(driver.sees("没有得到授权")) << "nobody had asked for it";
  EXPECT_FALSE(page);
}

TEST_F(Viewers, AMemberPreviewsAFriendsDocumentOnline) {
  QString invitation;
  world.home.run([&] {
    service::AlbumCaller other(world.home.cloud(), World::kOtherUser);
    const std::string album = other.makeAlbum("Trip");
    world.home.content().add("plan.txt");
    other.post(album, service::AlbumCaller::fileNamed("plan.txt"));
    invitation = QString::fromStdString(other.invite(album));
  });
  openLink(invitation);
  tap({"加入", "Trip", "plan.txt"});
  ASSERT_TRUE(page);
  const QString script = phone.get([&] {
    page->address = page->calls.filter("load ").value(0).mid(5);
    page->events.finished();
    return page->calls.filter("'init'").value(0);
  });
  const auto given = QRegularExpression("downloadkey:'(.+)',cookie:'(.+)'").match(script);
  world.home.run([&] {
    const auto download =
        world.home.cloud().download(base::fromHex(given.captured(1).toStdString()).value_or(""),
                                    given.captured(2).toStdString());
    ASSERT_TRUE(download);
    EXPECT_EQ(download->sha, base::sha1("plan.txt"));
  });
}

TEST_F(Viewers, AnArchivesListLiesBetweenTheBarsAfterAFullScreenNeighbour) {
  world.addFile("a.jpg", samples::Photo{.size = {120, 90}}.jpeg());
  world.addFile("b.zip", "never read");
  tap({"文件", "a.jpg"});
  driver.tap({187, 333});
  driver.wait(2);
  ASSERT_FALSE(driver.sees(ui::picture("navbar_ic_back")));
  driver.drag({340, 330}, {30, 330});
  driver.wait(2);
  phone.screenshot("archive-after-full-screen");
  EXPECT_TRUE(driver.sees("b.zip") && driver.sees("全部解压"));
  phone.run([&] {
    const ui::View* const list = archiveListIn(phone.window());
    ASSERT_TRUE(list);
    EXPECT_EQ(list->convert(list->bounds(), nullptr), QRectF(0, 64, 375, 667 - 64 - 44));
  });
}

TEST_F(Viewers, ASongEndsWithItsUsersSession) {
  world.addFile("song.wav", samples::song(1, 90));
  std::string events;
  const auto observer = phone.get([] { return std::make_unique<platform::Observer>(); });
  observer->observe(kMusicDidStartNotification, [&](const auto&) { events += '>'; });
  observer->observe(kMusicDidStopNotification, [&](const auto&) { events += '|'; });
  tap({"文件", "song.wav"});
  ASSERT_EQ(events, ">");
  phone.signOut();
  driver.wait(3);
  EXPECT_EQ(events, ">|");
}

}  // namespace
}  // namespace app::testing
