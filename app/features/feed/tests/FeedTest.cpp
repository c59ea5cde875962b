#include <QRegularExpression>

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/features/feed/ZVFeedListViewController.h"
#include "app/routes/Folder.h"
#include "app/routes/Note.h"
#include "app/routes/Routes.h"
#include "app/routes/SharedFolders.h"
#include "app/services/tasks/TaskStartup.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/screens/ThemeConstant.h"
#include "app/testing/AppTest.h"
#include "app/testing/CloudListing.h"
#include "base/Process.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/text/Dates.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Screen.h"
#include "samples/Photo.h"
#include "sdk/cloud/model/ShareAlbumRecentOp.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarFeed.h"
#include "sdk/cloud/model/ZelvarHtml.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "service/account/AlbumCaller.h"

namespace {

using platform::Error;
using Style = ZVFeedModel::Style;

const ui::Target kMenu = ui::picture("index_more");
const ui::Target kNews = "动态有更新";
constexpr const char* kList = "27001";

/// A base of the fixture, since the app is launched before the fixture's own members exist.
struct OtherScreens {
  void recordRoutes() {
    routes::add<route::Folder>([this](auto&, const auto& to) { opened << "folder " + to.name; });
    routes::add<route::Note>(
        [this](auto&, const auto& to) { opened << "note " + to.note->name(); });
    routes::add<route::SharedFolders>([this](auto&, const auto&) { opened << "shared"; });
  }

  QStringList opened;
};

class FeedTest : public OtherScreens, public app::testing::AppTest {
 protected:
  FeedTest()
      : AppTest({.services = tasks::services,
                 .launched = [&others = static_cast<OtherScreens&>(*this)] {
                   tasks::startTransfers();
                   applyAppearance();
                   TZImageConfig::config();
                   others.recordRoutes();
                 }}) {}

  void open() {
    feed = &phone.show<ZVFeedListViewController>();
    rest();
  }
  /// Until answers have come and toasts have gone.
  void rest() { driver.wait(4); }
  void tap(const ui::Target& target) {
    driver.tap(target);
    rest();
  }
  void back() {
    phone.run([&] { feed->navigationController()->pop(true); });
    rest();
  }
  void pull() {
    phone.run([&] { feed->collectionView()->setOffset(feed->collectionView()->smallestOffset()); });
    driver.drag({180, 260}, {180, 560}, 0.6);
    rest();
  }
  void scrollToEnd() {
    for (int drag = 0; drag < 12; ++drag) {
      driver.drag({180, 600}, {180, 150}, 0.3);
      driver.wait(2);
    }
  }
  /// The actions lie in a strip that is wider than the screen.
  void chooseInMenu(const char* action) {
    const double row = driver.frameOf("取消").top() - 60;
    if (!driver.sees(action)) driver.drag({340, row}, {10, row}, 0.2);
    driver.wait(2);
    tap(action);
  }

  /// The service joins what happens within ten minutes.
  void endEntry() { driver.wait(601); }
  void addFiles(const std::vector<std::string>& names, const std::string& folder = {}) {
    for (const std::string& name : names) world.addFile(name, name, folder);
  }
  /// One entry each, "1.txt" the oldest: uploads to different folders are not joined.
  void addEntries(int count) {
    for (int number = 1; number <= count; ++number) {
      addFiles({std::to_string(number) + ".txt"}, number % 2 ? "" : otherFolder());
    }
  }
  const std::string& otherFolder() {
    if (otherFolder_.empty()) otherFolder_ = world.addFolder("Other");
    return otherFolder_;
  }
  void addPhotos(int first, int count) {
    for (int number = first; number < first + count; ++number) {
      const samples::Photo photo{.number = number, .size = {400, 300}};
      world.addFile(photo.fileName(), photo.jpeg());
    }
  }
  void addNote(const QString& title) {
    const auto note = std::make_shared<ZelvarNote>();
    note->setName(title);
    note->setNoteType(2);
    note->setHtmlText(std::make_shared<ZelvarHtml>());
    const auto [added, error] = phone.await<ZelvarNotePtr, Error>(
        [&](auto done) { base::shared<ZelvarSDK>()->addNote(note, done); });
    ASSERT_FALSE(error);
  }

  /// How many items each section carries: "3 1".
  std::string sections() {
    return phone.get([&] {
      QStringList counts;
      for (const ListSection& items : feed->sectionArray()) counts << QString::number(items.size());
      return counts.mid(1).join(' ').toStdString();
    });
  }
  /// The file names on the screen, sorted.
  std::string shown() {
    QStringList names = driver.texts().filter(QRegularExpression("\\.[a-z]+$"));
    names.sort();
    return names.join(' ').toStdString();
  }
  ui::ViewController* topPage() {
    return phone.get([&] { return feed->navigationController()->topPage(); });
  }

  ZVFeedListViewController* feed = nullptr;

 private:
  std::string otherFolder_;
};

// --- The model ---

ZelvarFeedPtr entryOf(const QStringList& names, uint32_t total) {
  ZelvarFileList files;
  for (const QString& name : names) {
    files << std::make_shared<ZelvarFile>();
    files.last()->setName(name);
  }
  const auto entry = std::make_shared<ZelvarFeed>();
  entry->setFeedDetail(std::make_shared<ZelvarFeedDetail>());
  entry->feedDetail()->setFileList(files);
  entry->setFileTotalNum(total);
  return entry;
}

TEST_F(FeedTest, TheFirstItemAndTheCountChooseTheLayout) {
  const std::tuple<QString, uint32_t, Style, uint64_t> cases[] = {
      {"a.jpg", 1, Style::onePicture, 0},
      {"a.mp4 b.txt", 2, Style::twoColumns, 0},
      {"a.jpg b.jpg c.jpg", 5, Style::threeColumns, 2},
      {"a.jpg b.jpg c.jpg d.jpg", 4, Style::twoColumns, 0},
      {"a.txt b.jpg", 0, Style::list, 0},  // a total that is too small
  };
  phone.run([&] {
    for (const auto& [names, total, style, more] : cases) {
      const auto model = ZVFeedModel::initWithFeed(entryOf(names.split(' '), total));
      EXPECT_EQ(model->sectionStyle(), style) << names.toStdString();
      EXPECT_EQ(model->numberOfMoreItems(), more) << names.toStdString();
    }
    EXPECT_FALSE(ZVFeedModel::initWithFeed(entryOf({}, 3)));
  });
}

TEST_F(FeedTest, TheDayIsNamedByTheCalendar) {
  phone.run([&] {
    const QDateTime midnight = platform::now().date().startOfDay();
    const QDate lastYear(midnight.date().year() - 1, 7, 5);
    EXPECT_EQ(ZVFeedModel::dateFormattedStringWithDate(midnight), "今天");
    EXPECT_EQ(ZVFeedModel::dateFormattedStringWithDate(midnight.addSecs(-1)), "昨天");
    EXPECT_EQ(ZVFeedModel::dateFormattedStringWithDate(lastYear.startOfDay()),
              QString("%1年7月5日").arg(lastYear.year() % 100));
  });
}

TEST(FeedModel, YesterdayMayHaveOnlyTwentyThreeHours) {
  base::Simulation machine(1);
  const auto now = QDateTime::fromString("2026-03-29T22:30:00Z", Qt::ISODate);
  machine.setWallMs(now.toMSecsSinceEpoch());
  machine.call(machine.start("phone"), [&] {
    platform::DeviceFacts device;
    device.timeZone = QTimeZone("Europe/Berlin");  // 00:30, the night after summer time began
    platform::DeviceFacts::set(device);
    EXPECT_EQ(ZVFeedModel::dateFormattedStringWithDate(now.addSecs(-3600)), "昨天");
    EXPECT_EQ(ZVFeedModel::dateFormattedStringWithDate(now.addSecs(-86'400)), "3月28日");
  });
}

TEST(FeedModel, TheSharedSectionTakesTheFirstFolderWithAnOperation) {
  const ZelvarDirList dirs{std::make_shared<ZelvarDir>(), std::make_shared<ZelvarDir>()};
  EXPECT_FALSE(ZVFeedModel::initWithShareDirs(dirs));

  ZelvarUserList members;
  for (const char* logo : {"A", "A", "", "B", "C", "D", "E"}) {
    members << std::make_shared<ZelvarUser>();
    members.last()->setLogo(logo);
  }
  dirs[1]->setUserList(members);
  dirs[1]->setRecentOp(std::make_shared<ShareAlbumRecentOp>());
  dirs[1]->recentOp()->setFeedDesc("uploaded");
  const auto model = ZVFeedModel::initWithShareDirs(dirs);
  EXPECT_EQ(model->shareDetail(), "uploaded");
  EXPECT_EQ(model->shareAvatarUrls(), (QStringList{"A", "B", "C", "D"}));
}

// --- Loading ---

TEST_F(FeedTest, AllPagesAreReachedAlsoFromTheCacheAfterARestart) {
  addEntries(24);  // and the entry of the folder
  for (const bool isCached : {false, true}) {
    if (isCached) phone.restart();
    open();
    EXPECT_EQ(sections(), "1 1 1 1 1 1 1 1 1 1");
    const size_t requests = world.home.faults().count(kList);
    scrollToEnd();
    EXPECT_TRUE(driver.sees("25个最近动态"));
    EXPECT_TRUE(driver.sees("1.txt"));
    EXPECT_EQ(world.home.faults().count(kList) - requests, isCached ? 0u : 2u);
  }
  addFiles({"late.txt"});
  pull();
  EXPECT_TRUE(driver.sees("late.txt"));
}

TEST_F(FeedTest, TheSignInsOwnFetchDoesNotDoubleCachedEntries) {
  addEntries(2);
  open();
  phone.restart();
  phone.show([&] {
    base::shared<ZelvarSDK>()->fetchFeedList(true, {});
    const auto page = std::make_shared<ZVFeedListViewController>();
    page->view();
    feed = page.get();
    return page;
  });
  rest();
  EXPECT_EQ(sections(), "1 1 1");
}

TEST_F(FeedTest, AFailedLoadKeepsWhatIsCachedAndAPullTriesAgain) {
  open();
  EXPECT_TRUE(driver.sees("最近没有动态"));
  phone.screenshot("feed-empty");
  addFiles({"a.txt"});
  pull();

  addFiles({"b.txt"});
  phone.restart();
  world.refuse(kList);
  feed = &phone.show<ZVFeedListViewController>();
  driver.waitFor("拉列表失败!");
  rest();
  EXPECT_EQ(shown(), "a.txt");
  pull();
  EXPECT_EQ(shown(), "a.txt b.txt");
}

TEST_F(FeedTest, AListThatCouldNotBeReadIsReadOnceThereIsANetwork) {
  addFiles({"a.txt"});
  world.setOnline(false);
  open();
  EXPECT_TRUE(driver.sees("读取列表失败"));
  world.setOnline(true);
  driver.waitFor("a.txt", 10);
}

TEST_F(FeedTest, AFailureDoesNotPassForTheEndOfTheList) {
  addEntries(14);  // and the entry of the folder
  open();
  world.refuse(kList);
  scrollToEnd();
  EXPECT_TRUE(driver.sees("15个最近动态")) << "the next page";

  phone.restart();
  world.refuse(kList);
  open();
  scrollToEnd();
  EXPECT_TRUE(driver.sees("15个最近动态")) << "the first page, with the rest in the cache";

  phone.restart();
  world.setOnline(false);
  phone.run([] { base::shared<ZelvarSDK>()->fetchFeedList(true, {}); });  // as a start does
  rest();
  open();
  scrollToEnd();
  EXPECT_TRUE(driver.sees("15个最近动态")) << "no network, with all in the cache";
}

TEST_F(FeedTest, TheButtonAnnouncesNewEntriesToWhoeverReadsFurtherDownAndReloadsOnce) {
  addEntries(40);
  open();
  scrollToEnd();
  addFiles({"b.txt"});
  EXPECT_FALSE(driver.sees(kNews));
  driver.waitFor(kNews, 62);
  phone.screenshot("feed-news");
  world.setOnline(false);
  rest();
  EXPECT_FALSE(driver.sees(kNews));
  world.setOnline(true);
  driver.waitFor(kNews);
  rest();

  const size_t requests = world.home.faults().count(kList);
  phone.run(
      [&] { feed->navigationController()->push(std::make_shared<ui::ViewController>(), false); });
  back();
  EXPECT_EQ(world.home.faults().count(kList), requests) << "the reader keeps the place";
  driver.tap(driver.frameOf(kNews).center(), 2);
  rest();
  EXPECT_EQ(world.home.faults().count(kList), requests + 1);
  EXPECT_TRUE(driver.sees("b.txt"));
  EXPECT_FALSE(driver.sees(kNews));
  EXPECT_EQ(phone.get([&] { return feed->collectionView()->offset(); }),
            phone.get([&] { return feed->collectionView()->smallestOffset(); }));
}

TEST_F(FeedTest, NewsThatComeAsAFlingBeginsLeaveTheListAlone) {
  addEntries(24);
  open();
  scrollToEnd();
  phone.run([&] { feed->collectionView()->setOffset(feed->collectionView()->smallestOffset()); });
  rest();
  const std::string before = sections();
  const auto touch = [&](void (ui::TouchRouter::*move)(int, QPointF), double y) {
    phone.run([&] { (ui::Screen::main().touches().*move)(0, {180, y}); });
    driver.wait(0.02);
  };
  phone.run([] { ui::Screen::main().touches().down(0, {180, 560}); });
  addFiles({"new.txt"});
  phone.run([] { base::shared<ZelvarSDK>()->listsChanged({.kinds = CloudLists::feed}); });
  driver.wait(0.5);
  for (double y = 520; y > 100; y -= 60) touch(&ui::TouchRouter::move, y);
  touch(&ui::TouchRouter::up, 100);
  rest();
  EXPECT_EQ(sections(), before);
  EXPECT_TRUE(driver.sees(kNews));
}

TEST_F(FeedTest, SharedFoldersThatComeDuringALoadLeaveTheListToTheFinger) {
  addEntries(8);
  open();
  const std::string before = sections();
  world.home.run([&] {
    service::AlbumCaller user(world.home.cloud(), app::testing::World::kUser);
    user.post(user.makeAlbum("Trip"), service::AlbumCaller::fileNamed("a.txt"), "a");
  });
  service::AccessFaults& faults = world.home.faults();
  faults.add({.value = 1000, .command = "245205"});
  faults.add({.value = 4000, .command = kList});
  phone.run([] { base::shared<ZelvarSDK>()->listsChanged({.kinds = CloudLists::feed}); });
  driver.wait(0.5);
  phone.run([] { ui::Screen::main().touches().down(0, {180, 560}); });
  for (int step = 1; step <= 30; ++step) {
    phone.run([&] { ui::Screen::main().touches().move(0, {180, 560.0 - 5 * step}); });
    driver.wait(0.1);
  }
  EXPECT_EQ(sections(), before);
  phone.run([] { ui::Screen::main().touches().up(0, {180, 410}); });
  rest();
  EXPECT_EQ(sections(), before + " 1");
}

TEST_F(FeedTest, NewsThatWaitForAFingerOutliveADeletion) {
  open();
  phone.run([] { ui::Screen::main().touches().down(0, {180, 560}); });
  addFiles({"new.txt"});
  phone.run([] {
    base::shared<ZelvarSDK>()->listsChanged({.kinds = CloudLists::feed});
    const ZelvarItemList gone{std::make_shared<ZelvarFile>()};
    ZVNotification::postNotificationName(kFileRemovedNotification,
                                         std::make_shared<ZelvarItemList>(gone));
  });
  driver.wait(0.5);
  phone.run([] { ui::Screen::main().touches().up(0, {180, 560}); });
  rest();
  EXPECT_EQ(shown(), "new.txt");
}

TEST_F(FeedTest, AnOwnUploadComesInByItselfUnlessTheUserHasScrolled) {
  const auto upload = [&](const char* name) {
    addFiles({name});
    phone.run([] { base::shared<ZelvarSDK>()->cloudChanged(); });
    rest();
  };
  addEntries(8);
  open();
  upload("first.txt");
  EXPECT_TRUE(driver.sees("first.txt"));
  scrollToEnd();
  const std::string before = sections();
  upload("second.txt");
  EXPECT_EQ(sections(), before);
  EXPECT_TRUE(driver.sees(kNews));
}

/// An editor saves as it closes. Rows that move later do so under the next tap.
TEST_F(FeedTest, WhatIsSavedWhileTheListComesBackIsInItAtOnce) {
  open();
  const std::pair<const char*, int> cases[] = {{"after-the-load.txt", 0},
                                               {"during-the-load.txt", 200}};
  for (const auto& [name, loadMs] : cases) {
    phone.run(
        [&] { feed->navigationController()->push(std::make_shared<ui::ViewController>(), false); });
    rest();
    world.home.faults().add({.value = loadMs, .command = kList});
    phone.run([&] { feed->navigationController()->pop(true); });
    driver.wait(0.1);
    addFiles({name});
    phone.run([] { base::shared<ZelvarSDK>()->cloudChanged(); });
    EXPECT_TRUE(driver.waitForText(name, 1.5)) << name;
  }
}

TEST_F(FeedTest, ManyOwnUploadsShareTheirReloads) {
  open();
  const auto requests = [&] { return world.home.faults().count(kList); };
  const size_t before = requests();
  for (int number = 0; number < 100; ++number) {
    addFiles({std::to_string(number) + ".txt"});
    phone.run([] { base::shared<ZelvarSDK>()->cloudChanged(); });
    driver.wait(0.05);
  }
  rest();
  EXPECT_LE(requests(), before + 6);
  EXPECT_TRUE(driver.sees(ui::containing("上传了100个文件")));
}

TEST_F(FeedTest, WhatIsBeingLoadedIsNotAnnounced) {
  open();
  phone.run(
      [&] { feed->navigationController()->push(std::make_shared<ui::ViewController>(), false); });
  addFiles({"a.txt"});
  phone.run([] { base::shared<ZelvarSDK>()->cloudChanged(); });
  rest();
  back();
  EXPECT_EQ(shown(), "a.txt");
  EXPECT_FALSE(driver.sees(kNews));
}

// --- Opening ---

TEST_F(FeedTest, EachKindOfItemOpensItsOwnScreen) {
  world.addFolder("Trip");
  addNote("Ideas");
  driver.wait(2);
  const auto [album, error] = phone.await<ZelvarDirPtr, Error>(
      [](auto done) { base::shared<ZelvarSDK>()->createShareAlbum("Family", {}, 0, done); });
  driver.wait(2);
  addFiles({"plan.docx"}, otherFolder());
  open();
  phone.screenshot("feed-rows");
  EXPECT_LT(driver.frameOf("plan.docx").top(), driver.frameOf("好友共享的动态").top());
  EXPECT_LT(driver.frameOf("好友共享的动态").top(), driver.frameOf("Ideas").top());

  tap("好友共享的动态");
  tap("Ideas");
  scrollToEnd();
  tap("Trip");
  EXPECT_EQ(opened, (QStringList{"shared", "note Ideas", "folder Trip"}));
  pull();
  tap("plan.docx");
  EXPECT_TRUE(dynamic_cast<ZVContainerViewController*>(topPage()));
}

TEST_F(FeedTest, AnEntryWithMoreItemsOpensAllOfThem) {
  otherFolder();
  addFiles({"1.txt", "2.pdf", "3.docx", "4.xlsx", "5.zip", "6.txt", "7.txt"}, otherFolder());
  addPhotos(1, 11);
  open();
  phone.screenshot("feed-grid");
  tap("+6");
  phone.screenshot("feed-entry-grid");
  EXPECT_EQ(phone.get([top = topPage()] {
    return static_cast<ZVCollectionViewController*>(top)->itemCount();
  }),
            11u);
  back();

  scrollToEnd();
  phone.screenshot("feed-show-all");
  tap("查看全部(7)");
  EXPECT_EQ(shown(), "1.txt 2.pdf 3.docx 4.xlsx 5.zip 6.txt 7.txt");
  phone.screenshot("feed-entry-rows");
}

TEST_F(FeedTest, AnEntryOfNotesOpensAgainFromTheCache) {
  addNote("Ideas");
  for (int run = 0; run < 2; ++run) {
    phone.restart();
    open();
    tap(ui::containing("新建了1条笔记"));
    ASSERT_NE(topPage(), feed);
    tap("Ideas");
  }
  EXPECT_EQ(opened, (QStringList{"note Ideas", "note Ideas"}));
}

TEST_F(FeedTest, ItemsOfAnEntryMoveFromTheFoldersThatTheyLieIn) {
  const std::string target = world.addFolder("Target");
  const std::string outer = otherFolder();
  endEntry();
  world.addFolder("A");
  world.addFolder("B", outer);
  open();
  tap(ui::containing("新建了2个文件夹"));
  tap(ui::picture("navbar_ic_check"));
  tap("全选");
  phone.screenshot("feed-entry-edit");
  tap(ui::picture("navbar_ic_more_cd"));
  tap("移动");
  tap("Target");
  tap("移动");
  EXPECT_EQ(app::testing::cloudListing(world, target), "A/ B/");
  EXPECT_EQ(app::testing::cloudListing(world, outer), "");
}

// --- Hiding and deleting ---

TEST_F(FeedTest, HidesAPictureOrAWholeEntryAndKeepsTheFiles) {
  addPhotos(1, 4);
  endEntry();
  addPhotos(5, 1);
  const std::string files = app::testing::cloudListing(world);
  open();
  phone.screenshot("feed-pictures");
  for (const char* left : {"4", ""}) {
    tap(kMenu);
    phone.screenshot(QString("feed-menu") + left);
    chooseInMenu("隐藏");
    tap("隐藏");
    EXPECT_EQ(sections(), left);
  }
  pull();
  EXPECT_TRUE(driver.sees("最近没有动态"));
  EXPECT_EQ(app::testing::cloudListing(world), files);
}

TEST_F(FeedTest, FourPicturesWithOneHiddenAreLaidOutAsThree) {
  addPhotos(1, 4);
  open();
  // The screen has no menu for one picture of several.
  phone.await<ZelvarFeedList, ZelvarItemList, Error>([&](auto done) {
    const auto entry = std::get<ListItem>(feed->headersArray()[1]).as<ZVFeedModel>();
    const ZelvarFileList hidden{entry->feedDatas()[2].as<ZelvarFile>()};
    base::shared<ZelvarSDK>()->deleteItemInFeed(entry->feed()->feedID(), hidden, {}, done);
  });
  open();
  for (const bool isReloaded : {false, true}) {
    if (isReloaded) pull();
    EXPECT_EQ(sections(), "3");
    EXPECT_EQ(phone.get([&] { return feed->collectionView()->frameOf({1, 2}).width(); }), 123);
  }
}

TEST_F(FeedTest, HidesTheChosenItemThoughTheListChangesUnderTheQuestion) {
  addFiles({"a.txt", "b.txt"});
  open();
  for (const bool isRefused : {true, false}) {
    if (isRefused) world.refuse("27072");
    tap(kMenu);  // of b.txt, the newer one
    chooseInMenu("隐藏");
    if (!isRefused) addFiles({"new.txt"}, otherFolder());
    phone.run([&] { feed->beginLoadData(true); });
    rest();
    driver.tap("隐藏");
    EXPECT_EQ(driver.waitForText("操作失败!", 2), isRefused);
    rest();
    EXPECT_EQ(shown(), isRefused ? "a.txt b.txt" : "a.txt new.txt");
  }
}

TEST_F(FeedTest, AFailedReloadDoesNotHideWhyADeletionHasFailed) {
  addFiles({"a.txt"});
  open();
  tap(kMenu);
  chooseInMenu("删除");
  world.refuse("2509");
  world.refuse(kList, 77777, 9);
  driver.tap("删除1个文件");
  driver.waitFor("删除失败");
  driver.wait(1);
  EXPECT_TRUE(driver.sees("删除失败"));
}

TEST_F(FeedTest, AnEntryCountsWhatADeletionHasLeft) {
  addFiles({"a.txt", "b.txt"});
  open();
  EXPECT_TRUE(driver.sees(ui::containing("上传了2个文件")));
  tap(kMenu);
  chooseInMenu("删除");
  tap("删除1个文件");
  EXPECT_TRUE(driver.sees(ui::containing("上传了1个文件")));
}

TEST_F(FeedTest, ADeletedFileDoesNotComeBackWithTheNextPage) {
  addEntries(14);
  open();
  tap(kMenu);
  chooseInMenu("删除");
  tap("删除1个文件");
  EXPECT_FALSE(driver.sees("14.txt"));
  scrollToEnd();
  EXPECT_TRUE(driver.sees("14个最近动态"));  // 13 files and the folder
}

TEST_F(FeedTest, WhatIsTakenOutDoesNotComeBackWithAnAnswerFromBefore) {
  addFiles({"a.txt", "b.txt"});
  open();
  const std::tuple<const char*, const char*, const char*, const char*> cases[] = {
      {"删除", "删除1个文件", "b.txt", "c.txt"},
      {"隐藏", "隐藏", "c.txt", "d.txt"},
  };
  for (const auto& [action, button, newest, next] : cases) {
    tap(kMenu);  // of the newest file
    chooseInMenu(action);
    addFiles({next});
    world.home.faults().add({service::AccessFault::Kind::late, 6000, 1, kList});
    phone.run([&] { feed->beginLoadData(true); });
    tap(button);
    EXPECT_EQ(shown(), "a.txt");
    driver.waitFor(next);
    EXPECT_FALSE(driver.waitForText(newest, 5)) << action;
  }
}

}  // namespace
