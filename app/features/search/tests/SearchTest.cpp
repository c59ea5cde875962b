#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/features/search/ZVSearchResultViewController.h"
#include "app/routes/Folder.h"
#include "app/routes/Note.h"
#include "app/routes/Photos.h"
#include "app/routes/Routes.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/screens/ThemeConstant.h"
#include "app/testing/AppTest.h"
#include "base/Process.h"
#include "platform/ui/pages/NavigationController.h"
#include "samples/Photo.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarHtml.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "service/account/CloudCaller.h"

namespace {

using platform::Error;
using Fault = service::AccessFault;

constexpr const char* kImageSearch = "243430";
const ui::Target kClear = "清空搜索记录";

/// A base of the fixture, since the app is launched before the fixture's own members exist.
struct OtherScreens {
  void recordRoutes() {
    ZVSearchResultViewController::addRoutes([this](const QString&) { return places; });
    routes::add<route::Folder>([this](auto&, const auto& to) { opened << "folder " + to.name; });
    routes::add<route::Note>(
        [this](auto&, const auto& to) { opened << "note " + to.note->name(); });
    routes::add<route::Photos>([this](auto&, const route::Photos& to) {
      opened << (to.source == route::Photos::Source::tag ? "tag " : "place ") + to.name;
    });
  }

  QStringList opened;
  std::optional<ListSections> places;
};

class SearchTest : public OtherScreens, public app::testing::AppTest {
 protected:
  SearchTest()
      : AppTest({.launched = [&others = static_cast<OtherScreens&>(*this)] {
          applyAppearance();
          TZImageConfig::config();
          others.recordRoutes();
        }}) {}

  /// Fills the cache, as the sign-in does, and presents the search over an empty page.
  void open() {
    world.inCloud([&](service::CloudCaller& cloud) { root_ = cloud.root(); });
    page = &phone.show<ui::ViewController>();
    phone.run([&] {
      base::shared<ZelvarSDK>()->fetchDirFileListRecursively(QByteArray::fromStdString(root_), {});
      base::shared<ZelvarSDK>()->fetchNoteList({});
      routes::open(*page, route::Search{});
    });
    rest();
  }
  void rest() { driver.wait(3); }
  void tap(const ui::Target& target) {
    driver.tap(target);
    rest();
  }
  void searchFor(const QString& text) {
    driver.erase(30);
    driver.type(text);
    rest();
  }
  void fault(Fault::Kind kind, int64_t value) {
    world.home.faults().add({.kind = kind, .value = value, .command = kImageSearch});
  }
  size_t imageSearches() { return world.home.faults().count(kImageSearch); }

  /// "NAME0.jpg" and on.
  void addPhotos(const std::string& name, int count) {
    for (int i = 0; i < count; ++i) {
      world.addFile(name + std::to_string(i) + ".jpg",
                    samples::Photo{.number = ++photos_, .size = {120, 90}}.jpeg());
    }
  }
  /// Without content, which is quicker.
  void addNames(const std::string& name, int count, const std::string& extension) {
    world.inCloud([&](service::CloudCaller& cloud) {
      const std::string root = cloud.root();
      for (int i = 0; i < count; ++i)
        cloud.addFile(root, name + std::to_string(i) + extension, "x");
    });
  }
  ListSection photosNamed(const QString& name) {
    const ZelvarFileList files = std::get<0>(phone.await<ZelvarFileList, bool, uint32_t, Error>(
        [&](auto done) { base::shared<ZelvarSDK>()->searchImageByFeature(name, 0, done); }));
    return {files.begin(), files.end()};
  }
  ZVContainerViewController* preview() {
    return dynamic_cast<ZVContainerViewController*>(
        phone.get([&] { return page->navigationController()->topPage(); }));
  }
  /// The tiles lie in one line below their header.
  void tapTile(const ui::Target& header, int index) {
    driver.tap({47.0 + 94 * index, driver.frameOf(header).bottom() + 50});
    rest();
  }
  QStringList history() { return phone.get(ZVSearchHistoryViewController::searchHistoryList); }

  ui::ViewController* page = nullptr;

 private:
  std::string root_;
  int photos_ = 0;
};

TEST_F(SearchTest, FindsFoldersFilesAndNotesByAnyPartOfTheirName) {
  world.addFile("My Trip Plan.docx", "a", world.addFolder("2016", world.addFolder("trips")));
  world.addFile("100%.txt", "b");
  world.addFile("一份很长很长很长的旅行计划书 for the trip 最终修改版本第二稿.pdf", "c");
  const auto note = std::make_shared<ZelvarNote>();
  note->setName("Trip ideas");
  note->setNoteType(2);
  note->setHtmlText(std::make_shared<ZelvarHtml>());
  const ZelvarNotePtr added = std::get<0>(phone.await<ZelvarNotePtr, Error>(
      [&](auto done) { base::shared<ZelvarSDK>()->addNote(note, done); }));
  open();

  searchFor("%");
  EXPECT_TRUE(driver.sees("100%.txt"));
  EXPECT_FALSE(driver.sees("trips"));
  searchFor("TRIP");
  phone.screenshot("search-rows");
  EXPECT_TRUE(driver.sees("My Trip Plan.docx"));
  EXPECT_TRUE(driver.sees("Zelvar/trips/2016"));
  tap("trips");
  tap("Trip ideas");
  EXPECT_EQ(opened, (QStringList{"folder trips", "note Trip ideas"}));
  EXPECT_EQ(history(), QStringList{"TRIP"});
  const ZelvarNotePtr renamed = copyOf(*added);
  renamed->setName("Trip plans");
  renamed->setHtmlText(std::make_shared<ZelvarHtml>());
  phone.await<uint64_t, QByteArray, Error>(
      [&](auto done) { base::shared<ZelvarSDK>()->modifyNote(renamed, done); });
  driver.waitFor("Trip plans");
}

TEST_F(SearchTest, FindsWhatHasComeAndNothingOfAFolderThatHasGoneSinceTheSignIn) {
  const std::string trip = world.addFolder("Trip");
  world.addFile("plan.txt", "a", trip);
  open();
  searchFor("plan");
  EXPECT_TRUE(driver.sees("plan.txt"));
  tap("取消");

  world.addFile("plan B.txt", "b", world.addFolder("Week"));
  world.inCloud([&](service::CloudCaller& cloud) {
    zelvar::DiskDirFileBatchDeleteExMsgReq request;
    request.add_dirs()->set_dirkey(trip);
    request.mutable_dirs(0)->set_parent_dirkey(cloud.root());
    cloud.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
  });
  phone.run([&] { routes::open(*page, route::Search{}); });
  rest();
  searchFor("plan");
  EXPECT_TRUE(driver.sees("plan B.txt"));
  EXPECT_FALSE(driver.sees("plan.txt"));
}

TEST_F(SearchTest, ALateAnswerForAnEarlierTextAddsNothing) {
  addPhotos("ab", 5);
  addPhotos("ac", 2);
  open();
  // The second time the earlier text is the current one again, and must not count twice.
  for (const bool goesBack : {false, true}) {
    searchFor("");
    fault(Fault::Kind::late, 2000);
    driver.type("a");
    driver.wait(0.5);
    driver.type("b");
    if (goesBack) driver.erase();
    rest();
    EXPECT_EQ(driver.sees("ac0.jpg"), goesBack);
    EXPECT_TRUE(driver.sees(goesBack ? "共7张 >" : "共5张 >"));
  }
}

TEST_F(SearchTest, APhotoOpensAtItsPlaceAmongAllResults) {
  world.addFolder("sea");
  addPhotos("sea", 2);
  addPhotos("beach", 5);
  const ListSection beach = photosNamed("beach");
  places = ListSections{{beach[0], beach[1]}, {beach[2], beach[3], beach[4]}};
  open();
  searchFor("sea");
  phone.screenshot("search-photos");
  tap("共5张 >");
  EXPECT_EQ(opened, QStringList{"place sea"});
  EXPECT_EQ(history(), QStringList());

  tapTile("照片中有sea", 1);
  ASSERT_TRUE(preview());
  EXPECT_EQ(preview()->currentPreviewItemIndex(), 8);
  EXPECT_EQ(preview()->currentPreviewItem(), photosNamed("sea")[1]);
  EXPECT_EQ(history(), QStringList{"sea"});

  const auto deleted = preview()->currentPreviewItem().as<ZelvarItem>();
  places->erase(places->begin());  // those photos have another place now
  phone.run([&] {
    ZVNotification::postNotificationName(kFileRemovedNotification,
                                         std::make_shared<ZelvarItemList>(1, deleted));
    page->navigationController()->pop(true);
  });
  rest();
  EXPECT_TRUE(driver.sees("照片中有sea"));
  EXPECT_FALSE(driver.sees(deleted->name()));
  EXPECT_FALSE(driver.sees("共5张 >"));
}

TEST_F(SearchTest, FetchesAsManyPhotosAsItShowsAndNoneAfterItHasClosed) {
  addNames("cat", 90, ".jpg");
  // The cache stays empty, so that the photos are not found by name as well.
  world.home.faults().add({.kind = Fault::Kind::businessCode, .value = 77777, .command = "2222"});
  page = &phone.show<ui::ViewController>();
  phone.run([&] { routes::open(*page, route::Search{}); });
  rest();
  driver.paste("cat");
  driver.waitFor("共90张 >");
  EXPECT_EQ(imageSearches(), 1u);
  tap("共90张 >");
  EXPECT_EQ(opened, QStringList{"tag cat"});

  fault(Fault::Kind::late, 2000);
  driver.erase();
  tap("取消");
  EXPECT_EQ(imageSearches(), 2u);
}

TEST_F(SearchTest, ThePreviewLeadsToAllPhotosThatWereFound) {
  addPhotos("cat", 90);
  world.home.faults().add({.kind = Fault::Kind::businessCode, .value = 77777, .command = "2222"});
  page = &phone.show<ui::ViewController>();
  phone.run([&] { routes::open(*page, route::Search{}); });
  rest();
  driver.paste("cat");
  driver.waitFor("共90张 >");
  tapTile("照片中有cat", 1);
  ZVContainerViewController* const pages = preview();
  ASSERT_TRUE(pages);
  for (const int last : {39, 79, 89}) {
    phone.run([&] { pages->setCurrentPreviewItemIndex(last); });
    rest();
    EXPECT_EQ(pages->currentPreviewItemIndex(), last);
  }
  EXPECT_EQ(imageSearches(), 3u);
}

TEST_F(SearchTest, PhotosThatArriveDuringATapDoNotCancelIt) {
  world.addFolder("cats");
  addNames("cat", 90, ".jpg");
  open();
  fault(Fault::Kind::late, 1500);
  driver.paste("cat");
  driver.wait(1);
  driver.press("cats", 1);
  EXPECT_EQ(imageSearches(), 1u);
  EXPECT_EQ(opened, QStringList{"folder cats"});
}

TEST_F(SearchTest, SaysThatNothingWasFoundOnlyWhenAllSearchesHaveEnded) {
  const ui::Target nothing = "没有搜索到包含\"x\"的文件或图片";
  open();
  fault(Fault::Kind::late, 2000);
  driver.type("x");
  driver.wait(1);
  EXPECT_FALSE(driver.sees(nothing));
  driver.waitFor(nothing);
  phone.screenshot("search-nothing");

  searchFor("");
  EXPECT_TRUE(driver.sees("没有搜索历史"));
  fault(Fault::Kind::businessCode, 77777);
  driver.type("x");
  driver.waitFor("没有名称包含\"x\"的文件\n未能搜索图片内容", 1);
}

TEST_F(SearchTest, QuickKeysCostTwoQueriesAndALongResultComesWhole) {
  addNames("report-no", 250, ".txt");
  open();
  std::vector<size_t> answers;
  const auto search = std::make_shared<LocalSearch>(
      [&](const ListSection& items, const Error&) { answers.push_back(items.size()); });
  phone.run([&] {
    for (int keys = 1; keys <= 9; ++keys) search->search(QString("report-no").left(keys));
  });
  ASSERT_TRUE(driver.waitUntil([&] { return !answers.empty(); }));
  EXPECT_EQ(search->queryCount(), 2);
  rest();
  EXPECT_EQ(answers, (std::vector<size_t>{200, 250}));
}

// --- The history ---

TEST_F(SearchTest, TheHistoryKeepsThirtyTextsOfEachUserAndShowsThreeRows) {
  phone.run([] {
    const auto panel = std::make_shared<ZVSearchHistoryViewController>(nullptr);
    for (int number = 1; number <= 31; ++number) panel->addSearchHistory(QString::number(number));
    panel->addSearchHistory("");
    panel->addSearchHistory("20");
  });
  phone.restart();
  EXPECT_EQ(history().size(), 30);
  EXPECT_EQ(history().mid(0, 2) + history().mid(29), (QStringList{"20", "31", "2"}));
  open();
  EXPECT_TRUE(driver.sees("17"));  // five in a row
  EXPECT_FALSE(driver.sees("16"));

  phone.signOut();
  phone.signIn(app::testing::World::kOtherUser);
  EXPECT_EQ(history(), QStringList());
}

TEST_F(SearchTest, AnEntryOfTheHistorySearchesAgainAndClearingAsksFirst) {
  world.addFile("plan.txt", "a");
  open();
  phone.screenshot("search-no-history");
  for (const char* text : {"plan", "a text that is much too long for a button", "旅行"}) {
    searchFor(text);
    driver.pressReturn();
    driver.tap(ui::picture("ico_login_clear"));
  }
  rest();
  phone.screenshot("search-history");
  tap("plan");
  EXPECT_TRUE(driver.sees("plan.txt"));
  EXPECT_EQ(history().last(), "plan");

  searchFor("");
  for (const bool confirms : {false, true}) {
    tap(kClear);
    tap(confirms ? kClear : "取消");
    EXPECT_EQ(driver.sees("没有搜索历史"), confirms);
    EXPECT_EQ(history().size(), confirms ? 0 : 3);
  }
}

}  // namespace
