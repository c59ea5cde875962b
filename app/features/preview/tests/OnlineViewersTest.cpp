#include <QRegularExpression>
#include <QUrl>

#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/ConfigKeys.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/preview/office/ZVPreviewDocumentFileViewController.h"
#include "app/features/preview/tests/PreviewTest.h"
#include "app/routes/Folder.h"
#include "app/routes/Routes.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/testing/CloudListing.h"
#include "base/Log.h"
#include "base/Wait.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/events/Application.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/HttpClient.h"
#include "platform/ui/view/Window.h"
#include "service/access/AccessServer.h"
#include "service/account/CloudCaller.h"
#include "service/home/Archive.h"

namespace {

using app::testing::cloudListing;
using DocumentViewer = ZVPreviewDocumentFileViewController;
namespace files = platform::files;

constexpr const char* kFallingBack = "在线预览错误,将尝试下载到本地预览";
const QString kMorePages = "script qpreview.onClientResponse('addMorePage',{})";

/// The test speaks as the server's page.
class OnlineViewer : public PreviewTest {
 protected:
  OnlineViewer() {
    phone.run([&] { desk::testing::WebRecorder::install(page); });
  }

  /// What the browser was told to load or run since the last call.
  QStringList calls() {
    return phone.get([&] {
      return std::exchange(page->calls, {}).filter(QRegularExpression("^(load|script) "));
    });
  }
  QStringList finishLoading(const QString& address) {
    phone.run([&] {
      page->address = address;
      page->events.finished();
    });
    return calls();
  }
  QStringList finishLoading() { return finishLoading(calls().value(0).mid(5)); }
  QStringList say(const QString& command, const QString& json = "{}") {
    phone.run([&] {
      page->events.mayStart("jsbridge://q/" + command + "?p=" + QUrl::toPercentEncoding(json),
                            desk::WebNavigation::other);
    });
    return calls();
  }

  desk::testing::WebRecorder* page = nullptr;
};

// --- Documents ---

using DocumentPage = OnlineViewer;

TEST_F(DocumentPage, GivesTheFileToTheServersPageAloneAndAsksForMoreNearTheEnd) {
  world.addFile("plan.docx", "content");
  open("plan.docx");
  const QString address = calls().value(0).mid(5);
  EXPECT_TRUE(address.endsWith("/vlt_doc_previewer/preview.html"));
  QUrl otherPort(address);
  otherPort.setPort(1);
  for (const QString& stranger : {QString("http://hotel.test/"), otherPort.toString()}) {
    EXPECT_EQ(finishLoading(stranger), QStringList());
    say("loadFinish", R"({"hasMore": 1})");
    EXPECT_EQ(say("updatePage"), QStringList());
  }

  const QStringList start = finishLoading(address);
  ASSERT_EQ(start.size(), 2);
  EXPECT_TRUE(start[0].contains(QRegularExpression(
      R"(\('init',\{domain:'[\d.]+',port:'\d+',fileType:'docx',downloadkey:'[\da-f]+',cookie:'.+',\}\)$)")));
  EXPECT_EQ(start[1], kMorePages);
  EXPECT_EQ(finishLoading(address), QStringList());

  for (const auto& [hasMore, length, asks] :
       {std::tuple{1, 5000, false}, {1, 1200, true}, {0, 1200, false}}) {
    phone.run([&, length = length] { page->events.sized(QSizeF(375, length)); });
    say("loadFinish", QString(R"({"hasMore": "%1"})").arg(hasMore));
    EXPECT_EQ(say("updatePage").contains(kMorePages), asks) << hasMore << ' ' << length;
  }
  for (const bool isUpward : {true, false}) {
    driver.drag({180, 330}, {180, isUpward ? 200.0 : 460.0});
    driver.settle();
    EXPECT_EQ(driver.sees("plan.docx"), !isUpward);
  }
}

TEST_F(DocumentPage, KeepsKeyAndCookieOutOfTheLog) {
  const auto log = std::make_shared<QString>();
  phone.run([&] {
    base::setLogLevel(base::LogLevel::debug);
    base::setLogHook([log](const base::LogLine& line) { *log += std::string(line.text).c_str(); });
  });
  world.addFile("plan.docx", "content");
  open("plan.docx");
  const auto secrets =
      QRegularExpression("downloadkey:'(.+)',cookie:'(.+)'").match(finishLoading().value(0));
  phone.run([] {
    base::setLogHook({});
    base::setLogLevel(base::LogLevel::warning);
  });
  EXPECT_TRUE(log->contains("js:qpreview") && log->contains("当前的信息是"));
  EXPECT_FALSE(log->contains(secrets.captured(1)) || log->contains(secrets.captured(2)));
}

TEST_F(DocumentPage, DownloadsWhatCannotBeShownOnline) {
  enum Failure { refused, broken, silent };
  for (const Failure failure : {refused, broken, silent}) {
    SCOPED_TRACE(failure);
    const QString name = QString::number(failure) + ".txt";
    world.addFile(name.toStdString(), "the text of " + name.toStdString());
    if (failure == refused) world.refuse("2414", 1020);
    open(name);
    if (failure == broken) {
      phone.run([&] { page->events.failed({platform::kHttpErrorDomain, platform::httpRefused}); });
    }
    driver.waitFor(kFallingBack, 12);
    driver.waitFor("the text of " + name);
    close();
  }
}

TEST_F(OnlineViewer, ShowsThatItWaitsForTheServer) {
  // The spinner has a window of its own.
  const auto showsSpinner = [&] {
    return phone.get([] { return ui::Screen::main().windows().size() > 1; });
  };
  for (const char* name : {"far.docx", "far.zip"}) {
    SCOPED_TRACE(name);
    world.addFile(name, "content");
    fileNamed(name);
    world.home.faults().add({.kind = service::AccessFault::Kind::never, .command = "2414"});
    open(name);
    driver.wait(1);
    EXPECT_TRUE(showsSpinner());
    close();
    EXPECT_FALSE(showsSpinner());
  }
}

TEST_F(OnlineViewer, LoadsAgainWhenTheNetworkIsBack) {
  for (const char* name : {"far.docx", "far.zip"}) {
    SCOPED_TRACE(name);
    world.addFile(name, "content");
    fileNamed(name);
    world.setOnline(false);
    open(name);
    driver.waitFor("无法预览此文件", 60);
    world.setOnline(true);
    driver.wait(5);
    ASSERT_FALSE(driver.sees("无法预览此文件"));
    EXPECT_FALSE(driver.sees(ui::containing("网络未连接")));
    EXPECT_EQ(calls().size(), 1) << "the server's page";
    close();
  }
}

TEST_F(DocumentPage, ConvertsALocalCopyAndCallsADamagedOneDamaged) {
  world.addFile("report.docx", contentOf(OFFICE_FILES "/report.docx"));
  download("report.docx");
  open("report.docx");
  EXPECT_EQ(colorAt({187, 333}), Qt::red);
  EXPECT_EQ(page, nullptr);
  phone.screenshot("office-local");

  // The server has no page for the second kind, so it is downloaded.
  for (const auto& [name, content] : {std::pair{"empty.xlsx", ""}, {"text.wps", "plain text"}}) {
    world.addFile(name, content);
    if (!*content) download(name);
    open(name);
    EXPECT_TRUE(driver.waitForText("文件已损坏或格式不支持")) << name;
  }
  phone.screenshot("office-damaged");

  world.addFile("locked.xls", contentOf(OFFICE_FILES "/locked.xls"));
  download("locked.xls");
  open("locked.xls");
  EXPECT_TRUE(driver.waitForText("文档已加密，可以用其他应用打开"));
  phone.screenshot("office-locked");
}

class Editing : public OnlineViewer {
 protected:
  Editing() {
    fid = QString::fromStdString(world.addFile(kName, "first version"));
    fileNamed(kName);
    phone.run([&] {
      CloudUserDefaultsUtils::setUserObject("docx", kUserDefaultsOfficeSupportEditFormat);
      for (const char* scheme : {"ms-word", "ms-word-wopi-support-1605"}) {
        platform::Application::shared()->urlOpener().install(scheme, [&](const platform::Url& url) {
          launched = platform::percentDecoded(url.text()).split('|');
        });
      }
    });
  }
  void edit() {
    open(kName);
    finishLoading();
    say("loadFinish");
    driver.wait(1);
    phone.screenshot("office-edit");
    driver.tap("编辑");
    driver.wait(1);
  }
  /// True when the link has brought a page of its own.
  bool comeBack(const QString& code) {
    return phone.get([&] {
      const ui::PagePtr made =
          DocumentViewer::viewControllerWithUserInfos({{"c", code}, {"z", "1"}});
      if (made) {
        phone.window().rootController()->present(std::make_shared<ui::NavigationController>(made),
                                                 false);
      }
      return made != nullptr;
    });
  }
  size_t asked(const char* command) { return world.home.faults().count(command); }

  static constexpr const char* kName = "100% 计划.docx";
  QString fid;
  QStringList launched;
};

TEST_F(Editing, LeavesForTheOfficeAppAndComesBackToTheNewVersion) {
  open(kName);
  phone.run([&] { container->currentPreviewItem().as<ZelvarFile>()->setName("a|u|b 计划.docx"); });
  driver.tap("编辑");
  driver.wait(1);
  ASSERT_EQ(launched.size(), 15);
  EXPECT_EQ(launched[0], "ms-word:ofe");
  EXPECT_TRUE(launched[2].contains("/wopi/files/") && launched[2].endsWith('_' + fid));
  EXPECT_EQ(launched[8], "a u b 计划.docx");

  size_t previews = asked("2414");
  EXPECT_FALSE(comeBack(launched[14]));
  driver.waitFor("加载中...");
  driver.wait(4);
  EXPECT_EQ(asked("2414"), previews) << "the content is the same";
  EXPECT_FALSE(driver.sees("加载中..."));

  phone.run([&] { container->currentPreviewItem().as<ZelvarFile>()->setSha("an older version"); });
  comeBack(launched[14]);
  driver.wait(4);
  EXPECT_EQ(asked("2414"), ++previews);

  close();
  EXPECT_TRUE(comeBack(launched[14]));
  driver.waitFor(kName);
  driver.wait(1);
  EXPECT_EQ(asked("2414"), ++previews);
  phone.screenshot("office-link");
  driver.tap("关闭");
  driver.settle();
  EXPECT_FALSE(driver.sees(kName));
}

TEST_F(Editing, GivesUpAfterTwoRequests) {
  edit();
  world.refuse("218047", 1020, 9);
  comeBack(launched.value(14));
  driver.waitFor("拉取最新文件失败，请稍后重试");
  EXPECT_EQ(asked("218047"), 2u);
}

TEST_F(Editing, OnlyItsOwnReturnLinkDeletesAndOnlyTheDownload) {
  edit();
  const QString code = launched.value(14);
  const QString otherFid = QString::fromStdString(world.addFile("other.docx", "never edited"));
  download(kName);
  const ZelvarFilePtr file = fileNamed(kName);
  const QString source = phone.get([&] {
    const QString path = platform::documentsFolder() + "/original.docx";
    files::replace(path, "first version");
    ZVLocalFileManager::saveLink(*file, platform::Url::fromFile(path));
    return path;
  });
  const auto hasDownload = [&] {
    return phone.get([&] { return ZVLocalFileManager::hasDownloadFile(*file); });
  };

  for (const QString& forged : {QString("a_b"), "other-device_" + code.section('_', 1),
                                QString(code).replace(fid, otherFid), code + '9'}) {
    EXPECT_FALSE(comeBack(forged));
    driver.wait(0.5);
    EXPECT_TRUE(hasDownload()) << forged.toStdString();
  }
  EXPECT_TRUE(driver.sees("请确认office登录的账号是当前账号"));
  comeBack(code);
  EXPECT_FALSE(hasDownload());
  EXPECT_TRUE(files::isFile(source));
}

// --- Archives ---

class ArchivePage : public OnlineViewer {
 protected:
  ArchivePage() {
    world.inCloud([&](service::CloudCaller&) {
      world.home.cloud().setUnpack([&](const std::string& sha) {
        base::pause(unpackTime);
        return service::unpackArchive(world.home.content(), sha);
      });
    });
    world.addFile("trip.zip", contentOf(PREVIEW_FILES "/trip.zip"));
    phone.run([&] { routes::add<route::Folder>([&](auto&, auto& to) { opened = to.dirkey; }); });
  }
  void openListed(const char* name) {
    open(name);
    finishLoading();
    say("loadFinish", R"({"stage": 0})");
    driver.wait(1);
  }

  base::Millis unpackTime{5'000};
  QByteArray opened;
};

TEST_F(ArchivePage, LoadsThePageAgainForAFolderWhoseNameStaysText) {
  openListed("trip.zip");
  EXPECT_EQ(say("openFile", R"({"isFolder": 0, "path": "a.txt"})"), QStringList());
  const QStringList load = say("openFile", R"({"isFolder": 1, "path": "it's\\\n<loadFinish/"})");
  ASSERT_EQ(load.size(), 1);
  const QStringList start = finishLoading(load[0].mid(5));
  EXPECT_TRUE(start.value(0).endsWith(R"(', path:'it\u0027s\u005c\u000a\u003cloadFinish/'}))"));
  EXPECT_TRUE(start.value(1).contains("showFileList"));

  openListed("trip.zip");
  say("loadFinish", R"({"stage": 1})");
  EXPECT_EQ(finishLoading(say("openFile", R"({"isFolder": 1})").value(0).mid(5)), QStringList());
}

TEST_F(ArchivePage, ExtractsIntoTheChosenFolderAndOpensIt) {
  const std::string folder = world.addFolder("旅行");
  unpackTime = base::Millis(40'000);
  openListed("trip.zip");
  phone.screenshot("archive-choice");
  driver.tap(ui::containing("解压目录:"));
  driver.waitFor("旅行");
  driver.settle();
  driver.tap("旅行");
  driver.settle();
  driver.tap("确定");
  driver.settle();
  driver.waitFor("解压目录: Zelvar/旅行");
  driver.tap("全部解压");
  driver.waitFor("正在解压...");
  close();

  openListed("trip.zip");
  EXPECT_TRUE(driver.sees("正在解压..."));
  phone.screenshot("archive-progress");
  driver.waitFor("查看已解压文件", 60);
  phone.screenshot("archive-result");
  driver.tap("查看已解压文件");
  EXPECT_EQ(opened.toStdString(), folder);
  EXPECT_EQ(cloudListing(world, folder), "it's loadFinish/ 照片/ 说明.txt");
  const size_t queries = world.home.faults().count("2224");
  driver.wait(10);
  EXPECT_EQ(world.home.faults().count("2224"), queries);
}

/// Who is offered to extract it again has everything twice.
TEST_F(ArchivePage, FollowsTheExtractionThroughLostAnswersAndAnOutage) {
  unpackTime = base::Millis(50'000);
  openListed("trip.zip");
  const auto loseAnswerTo = [&](const char* command) {
    world.home.faults().add(
        {.kind = service::AccessFault::Kind::never, .times = 2, .command = command});
  };
  loseAnswerTo("2626");
  driver.tap("全部解压");
  driver.waitFor("网络繁忙，请稍后再试", 60);
  world.home.faults().clear();
  driver.tap("全部解压");
  driver.waitFor("正在解压...");
  loseAnswerTo("2224");
  driver.wait(10);
  world.setOnline(false);
  driver.wait(5);
  EXPECT_TRUE(driver.sees("正在解压..."));
  world.setOnline(true);
  driver.waitFor("查看已解压文件", 120);
  driver.wait(40);
  EXPECT_TRUE(driver.sees("查看已解压文件"));
  EXPECT_FALSE(driver.sees(ui::containing("网络")));
  EXPECT_EQ(cloudListing(world), "it's loadFinish/ trip.zip 照片/ 说明.txt");
}

TEST_F(ArchivePage, AFailureToAskForTheStateIsNoFailureToExtract) {
  world.refuse("2224");
  openListed("trip.zip");
  EXPECT_FALSE(driver.sees("解压失败"));
}

TEST_F(ArchivePage, TellsWhyItCannotListOrExtract) {
  world.addFile("cut.zip", contentOf(PREVIEW_FILES "/trip.zip").substr(0, 200));
  openListed("cut.zip");
  world.refuse("2626", 10606);
  driver.tap("全部解压");
  driver.waitFor(ZelvarErrorMessage::errorMessgeForCode(10606), 20);
  phone.screenshot("archive-error");
  // Of a damaged archive the service has a code that the app has no text for.
  driver.tap("全部解压");
  driver.waitFor("解压失败", 20);
  EXPECT_TRUE(driver.sees("全部解压"));
  world.refuse("2626", 101);  // it runs already: the user learns how that ends
  driver.tap("全部解压");
  driver.waitFor("正在解压...", 20);
  driver.waitFor("解压失败", 20);

  world.refuse("2414", 1020);
  open("trip.zip");
  EXPECT_TRUE(driver.sees("在线预览错误, 请尝试下载后本地查看"));
  EXPECT_TRUE(driver.sees("无法预览此文件"));

  world.refuse("245232", 1064);
  phone.run([&] {
    container->currentPreviewItem().as<ZelvarFile>()->setIsShare(true);
    container->reloadData();
  });
  driver.waitFor("解析中,请稍后重试");
  EXPECT_FALSE(driver.sees("全部解压"));
  world.refuse("245232", 9'999);
  phone.run([&] { container->reloadData(); });
  driver.waitFor("在线预览错误, 请尝试下载后本地查看");
}

}  // namespace
