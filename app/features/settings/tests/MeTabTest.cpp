#include "app/features/settings/tests/MeTabTest.h"

#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/ConfigKeys.h"
#include "app/features/settings/ZVFavouriteViewController.h"
#include "app/features/settings/me/AdvertiseInfo.h"
#include "app/features/settings/me/ToolBoxTableAccountCellView.h"
#include "app/routes/Note.h"
#include "app/routes/Routes.h"
#include "app/services/account/ZVConfigManager.h"
#include "app/services/notices/ZVActivityManager.h"
#include "app/shared/views/controls/ScrollViewRefresh.h"
#include "platform/events/Application.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "sdk/cloud/protocol/note.pb.h"

namespace {

using namespace std::chrono_literals;
using Defaults = CloudUserDefaultsUtils;
using platform::Application;
using testing::EndsWith;

const ui::Target kActivity = ui::picture("navbar_ic_activity");

class MeTab : public MeTabTest {
 protected:
  std::string lastLoad() { return browser->calls.filter("load ").last().toStdString(); }
  /// What the service answers at the address that was loaded last.
  int statusOfLastLoad() {
    base::HttpRequest request;
    request.target = lastLoad().substr(lastLoad().find('/', lastLoad().find("//") + 2));
    return world.home.web().answer(request).status;
  }
  QStringList openedElsewhere() {
    return phone.get([] {
      QStringList links;
      for (const auto& url : Application::shared()->urlOpener().opened()) links << url.text();
      return links;
    });
  }
};

TEST(Advertisements, GiveTheShareLinksPageAndPairsOfTitleAndAddress) {
  const struct {
    const char* text;
    const char* shareLinks;
    std::vector<AdvertiseInfo::Banner> banners;
  } cases[] = {
      {"m|u|{A}a|{B}b", "u", {{"A", "a"}, {"B", "b"}}},
      {"m||{A}a|{B", "", {{"A", "a"}}},
      {"m|u||{A}a", "u", {}},
      {"", "", {}},
  };
  for (const auto& each : cases) {
    const AdvertiseInfo info = AdvertiseInfo::parse(each.text);
    EXPECT_EQ(info.shareLinksManagerURL, each.shareLinks) << each.text;
    EXPECT_EQ(info.banners, each.banners) << each.text;
  }
}

TEST(StorageBar, ShowsWhateverIsUsed) {
  const auto progress = ToolBoxTableAccountCellView::storageProgress;
  EXPECT_EQ(progress(0, 10ULL << 30), 0);
  EXPECT_EQ(progress(1 << 20, 10ULL << 30), 0.02);
  EXPECT_EQ(progress(5ULL << 30, 10ULL << 30), 0.5);
}

TEST_F(MeTab, ShowsTheAccountAndRefreshesItWheneverItAppears) {
  open();
  EXPECT_TRUE(driver.sees("700100"));
  EXPECT_TRUE(driver.sees(ui::containing("0.0B/")));
  tap("设置");
  world.addFile("a.txt", std::string(3 << 19, 'a'));
  back();
  EXPECT_TRUE(driver.sees(ui::containing("1.5MB/")));
  phone.screenshot("me");
}

TEST_F(MeTab, TheBannerOpensTheEntryThatItShows) {
  open();
  driver.waitFor("常见问题解答");
  driver.wait(1);
  tap("活动详情");
  EXPECT_THAT(lastLoad(), EndsWith("/help"));
  back();
  tap("分享链接");
  EXPECT_THAT(lastLoad(), EndsWith("/share-links/"));

  phone.run([] { Defaults::setObject("m||", kAdvertiseInfo); });
  open();
  EXPECT_FALSE(driver.sees("活动详情") || driver.sees("分享链接"));
}

TEST_F(MeTab, ShowsWhatTheServiceOffersAlsoWhenItIsToldBehindAnotherPage) {
  rest();  // until the configuration of the sign-in has come
  phone.run([] { Defaults::setObject("m||", kAdvertiseInfo); });
  open();
  EXPECT_FALSE(driver.sees("分享链接"));
  tap("设置");
  phone.run([] { ZVConfigManager::sharedInstance()->willLogin(); });
  rest();
  back();
  EXPECT_TRUE(driver.sees("分享链接"));
}

TEST_F(MeTab, TheContactsAppOpensOnlyAfterItsGuide) {
  open({"通讯录"});
  EXPECT_THAT(lastLoad(), EndsWith("/?from=3040&app_install=0"));
  EXPECT_EQ(statusOfLastLoad(), 200);
  phone.run([] { Application::shared()->urlOpener().install("dozoz", [](const auto&) {}); });
  open({"通讯录"});
  EXPECT_EQ(openedElsewhere(), QStringList{"dozoz://sync_view?from=mvcloud"});
}

TEST_F(MeTab, TheActivityButtonClearsItsDotAtTheServiceAndThePageKeepsToTheWeb) {
  phone.run([] {
    ZVActivityManager::sharedManager()->willLogin();
    Defaults::setUserBool(true, kUserDefaultsActivityRedDotKey);
    for (const char* scheme : {"file", "other"}) {
      Application::shared()->urlOpener().install(scheme, [](const auto&) {});
    }
  });
  open();
  EXPECT_TRUE(driver.sees(ui::picture("ic_reddot")));
  tap(kActivity);
  EXPECT_EQ(statusOfLastLoad(), 200);
  EXPECT_EQ(faults().count("17011"), 1u);

  const auto refresh = [&] {
    phone.run(
        [] { platform::NotificationCenter::shared()->post(kTopActivityDidRefreshNotification); });
  };
  refresh();
  EXPECT_EQ(browser->calls.filter("load ").size(), 1);
  phone.run(
      [] { Defaults::setUserObject("http://a.test/new", kUserDefaultsActivityUrlNoPxsignKey); });
  refresh();
  EXPECT_EQ(lastLoad(), "load http://a.test/new");

  phone.run([&] {
    const auto click = desk::WebNavigation::linkClicked;
    EXPECT_TRUE(browser->events.mayStart("https://a.test/", click));
    EXPECT_FALSE(browser->events.mayStart("other://x", click));
    EXPECT_FALSE(browser->events.mayStart("FILE:///bin/sh", click));
  });
  refresh();
  EXPECT_EQ(browser->calls.filter("load ").size(), 2) << "taken away from the link's page";
  EXPECT_EQ(openedElsewhere(), QStringList{"other://x"});
  back();
  EXPECT_FALSE(driver.sees(ui::picture("ic_reddot")));
}

class Favourites : public MeTabTest {
 protected:
  void starFile(const std::string& name) {
    skip(1min);
    zelvar::DiskFileStarSetMsgReq request;
    request.add_files()->set_file_id(world.addFile(name, name));
    request.set_star(true);
    world.inCloud(
        [&](auto& cloud) { cloud.template ask<zelvar::DiskFileStarSetMsgRsp>(2625, request); });
  }
  void starNote(const std::string& title) {
    skip(1min);
    world.inCloud([&](service::CloudCaller& cloud) {
      zelvar::NoteAddMsgReq note;
      note.set_title(title);
      zelvar::NoteStarMsgReq star;
      star.set_note_id(cloud.ask<zelvar::NoteAddMsgRsp>(14001, note).note_id());
      star.set_star(1);
      cloud.ask<zelvar::NoteStarMsgRsp>(14009, star);
    });
  }
  void pull() {
    driver.drag({180, 260}, {180, 560}, 0.6);
    rest();
  }
};

TEST_F(Favourites, ListFilesAndNotesByTheTimeOfTheirStar) {
  open({"收藏夹"});
  EXPECT_TRUE(driver.sees("收藏为空"));
  EXPECT_FALSE(driver.sees("关闭"));
  phone.screenshot("favourites-empty");

  starFile("a.txt");
  starNote("note.txt");
  starFile("b.txt");
  world.addFile("plain.txt", "plain");
  pull();
  EXPECT_EQ(shownFiles(), "b.txt note.txt a.txt");
  EXPECT_FALSE(driver.sees(ui::picture("index_more")));
  phone.screenshot("favourites");

  QString opened;
  phone.run([&] {
    routes::add<route::Note>([&](auto&, const route::Note& route) { opened = route.note->name(); });
  });
  tap("note.txt");
  EXPECT_EQ(opened, "note.txt");
}

TEST_F(Favourites, AreNotCalledEmptyWhenTheyCouldNotBeRead) {
  world.refuse("14040");
  world.refuse("26113");
  open({"收藏夹"});
  EXPECT_FALSE(driver.sees("收藏为空"));
  EXPECT_TRUE(driver.sees("读取列表失败"));
  pull();
  EXPECT_TRUE(driver.sees("收藏为空"));
}

TEST_F(Favourites, AFailedListKeepsItsItemsWhileTheOtherIsRenewed) {
  starNote("note.txt");
  show<ZVFavouriteViewController>();
  EXPECT_TRUE(driver.sees("关闭"));
  starFile("a.txt");
  world.refuse("14040");
  pull();
  EXPECT_EQ(shownFiles(), "a.txt note.txt");

  starNote("later.txt");
  world.refuse("26113");
  faults().add({.value = 500, .command = "14040"});
  driver.drag({180, 260}, {180, 560}, 0.6);
  EXPECT_TRUE(driver.waitUntil([&] {
    const auto& page = dynamic_cast<ZVFavouriteViewController&>(*stack->pages().back());
    return refreshView(*page.collectionView())->status() == UWRefreshView::failed;
  })) << "the notes came after the failure";
  rest();
  EXPECT_EQ(shownFiles(), "later.txt a.txt note.txt");
}

}  // namespace
