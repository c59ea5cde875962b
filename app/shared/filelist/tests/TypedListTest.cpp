#include <QRegularExpression>

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/items/CloudItems.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/notices/ZVYellowBarManager.h"
#include "app/services/tasks/TaskStartup.h"
#include "app/shared/filelist/ZVBaseTypeViewController.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/pager/testing/PicturePage.h"
#include "app/shared/screens/ThemeConstant.h"
#include "app/testing/AppTest.h"
#include "app/testing/CloudListing.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationController.h"
#include "samples/Photo.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

using app::testing::cloudListing;

const ui::Target kDelete = ui::picture("bottombar_ic_dele");

/// The user's root: folders, then files.
class Root final : public ZVBaseTypeViewController {
 public:
  Root() {
    navigationItem()->setRightItem(defaultEditButtonItem());
    shouldUseYellowBar = true;
  }
  bool offersSelectAll() const override { return true; }
  void beginLoadData(bool refresh) override {
    ZVBaseTypeViewController::beginLoadData(refresh);
    ++loads;
    const auto show = [this](ZelvarDirList dirs, ZelvarFileList files, bool, ZelvarDataFrom,
                             const platform::Error& error) {
      if (error) return endLoadData(false, error);
      ListSections sections{{dirs.begin(), dirs.end()}, {files.begin(), files.end()}};
      std::vector<ListHeader> headers{QString("文件夹"), QString("全部文件")};
      if (files.isEmpty()) sections.pop_back();
      if (dirs.isEmpty()) sections.erase(sections.begin()), headers.erase(headers.begin());
      headers.resize(sections.size());
      showSections(sections, headers);
    };
    base::shared<ZelvarSDK>()->fetchDirFileList(rootZelvarDir()->dirkey(),
                                                platform::onMain(weakly(show)));
  }
  CloudLists shownLists() const override {
    return {.folders = {rootZelvarDir()->dirkey().toStdString()}};
  }
  ZVEmptyView::Ptr makeEmptyView() override { return ZVEmptyView::initWithEmptyText("空"); }

  int loads = 0;
};

class TypedList : public app::testing::AppTest {
 protected:
  TypedList()
      : AppTest({.services = tasks::services, .launched = [] {
                   tasks::startTransfers();
                   applyAppearance();
                   TZImageConfig::config();
                 }}) {
    folder = world.addFolder("旅行");
    for (const char* name : {"10.txt", "张三.pdf", "2.txt", "阿姨.doc"}) {
      driver.wait(2);
      world.addFile(name, name);
    }
    open();
  }
  void open() {
    driver.waitUntil([] { return rootZelvarDir() != nullptr; });
    list = &phone.show<Root>();
    driver.waitFor("2.txt");
    driver.wait(1);
  }
  /// The files on the screen, from the top.
  std::string shown() {
    return driver.texts().filter(QRegularExpression("\\.[a-z]{3}$")).join(' ').toStdString();
  }
  void select(const std::vector<const char*>& names) {
    phone.run([&] { list->setEditing(true); });
    driver.settle();
    for (const char* name : names) driver.tap(name);
  }
  void act(void (FileActionsViewController::*action)()) {
    phone.run([&page = *list, action] { (page.*action)(); });
    driver.settle();
  }
  ZelvarFilePtr fileAt(int row) {
    return phone.get([&] { return list->itemAt({2, row}).as<ZelvarFile>(); });
  }

  std::string folder;
  Root* list = nullptr;
};

TEST_F(TypedList, RemembersOrderAndViewTypeOverARestart) {
  EXPECT_EQ(shown(), "阿姨.doc 2.txt 张三.pdf 10.txt");
  EXPECT_TRUE(driver.sees("5个文件"));
  phone.run([&] { list->setOrder(ItemOrder::nameAToZ); });
  driver.settle();
  EXPECT_EQ(shown(), "2.txt 10.txt 阿姨.doc 张三.pdf");

  for (int number = 0; number < 5; ++number) {
    const samples::Photo photo{number, {320, 240}};
    world.addFile(photo.fileName(), photo.jpeg());
  }
  phone.run([&] { list->beginLoadData(true); });
  driver.waitFor("IMG_0.JPG");
  driver.wait(2);
  phone.screenshot("typed-list");
  phone.run([&] { list->setViewType(ListViewType::thumbnails); });
  driver.wait(2);
  phone.screenshot("typed-grid");

  phone.restart();
  open();
  EXPECT_EQ(driver.frameOf("2.txt").top(), driver.frameOf("10.txt").top());
  EXPECT_LT(driver.frameOf("2.txt").left(), driver.frameOf("10.txt").left());
  select({"2.txt"});
  driver.settle();
  phone.screenshot("typed-grid-editing");
}

TEST_F(TypedList, AFailedDeleteBringsTheRowsBack) {
  select({});
  EXPECT_FALSE(driver.isEnabled(kDelete));
  driver.tap("2.txt");
  driver.tap("10.txt");
  driver.settle();
  phone.screenshot("typed-editing");
  world.refuse("2509");
  driver.tap(kDelete);
  driver.settle();
  phone.screenshot("typed-delete");
  driver.tap("删除2个文件");
  driver.waitFor("删除失败");
  driver.wait(3);
  EXPECT_EQ(shown(), "阿姨.doc 2.txt 张三.pdf 10.txt");

  select({"全选"});
  EXPECT_TRUE(driver.sees("取消全选"));
  driver.tap("2.txt");
  EXPECT_TRUE(driver.sees("全选"));
  driver.tap(kDelete);
  driver.settle();
  driver.tap("删除4项");
  driver.waitFor("删除成功");
  driver.wait(3);
  EXPECT_EQ(shown(), "2.txt");
  EXPECT_EQ(cloudListing(world), "2.txt");

  const QPointF row = driver.frameOf("2.txt").center();
  driver.drag(row + QPointF(100, 0), row - QPointF(100, 0));
  driver.settle();
  phone.screenshot("typed-row-actions");
  driver.tap("删除");
  driver.settle();
  driver.tap("删除1个文件");
  driver.waitFor("空");
  driver.wait(3);
  EXPECT_EQ(cloudListing(world), "");
  EXPECT_FALSE(phone.get([&] { return list->defaultEditButtonItem()->isEnabled(); }));
}

TEST_F(TypedList, MovesTheSelectionUnlessTheChooserIsCancelled) {
  select({"2.txt"});
  act(&Root::moveItemAction);
  driver.tap("取消");
  driver.settle();
  EXPECT_FALSE(list->isEditing());

  select({"2.txt", "张三.pdf"});
  act(&Root::moveItemAction);
  driver.tap("移动");
  driver.waitFor("无法移动，源目录与目的目录相同");
  driver.tap("旅行");
  driver.settle();
  driver.tap("移动");
  driver.waitFor("移动成功");
  driver.wait(3);
  EXPECT_FALSE(driver.sees("新建文件夹"));
  EXPECT_EQ(shown(), "阿姨.doc 10.txt");
  EXPECT_EQ(cloudListing(world, folder), "2.txt 张三.pdf");
}

TEST_F(TypedList, StarsShowWhatTheCloudHas) {
  const auto star = [&](const std::vector<const char*>& names, const QString& message) {
    select(names);
    phone.run([&] { list->favoriteItemAction(); });
    driver.waitFor(message);
    driver.wait(3);
  };
  star({"2.txt"}, "收藏成功");
  star({"2.txt", "10.txt", "旅行"}, "收藏成功");
  EXPECT_EQ(cloudListing(world), "10.txt* 2.txt* 张三.pdf 旅行/ 阿姨.doc");
  star({"10.txt"}, "取消收藏成功");
  EXPECT_EQ(cloudListing(world), "10.txt 2.txt* 张三.pdf 旅行/ 阿姨.doc");

  const ZelvarFilePtr plain = fileAt(0);
  const ZelvarFilePtr starred = fileAt(1);
  world.refuse("2625");
  star({"阿姨.doc", "2.txt"}, "收藏失败");
  EXPECT_FALSE(plain->isStared());
  EXPECT_TRUE(starred->isStared());
  world.setOnline(false);
  driver.wait(1);
  star({"阿姨.doc"}, CloudNetworkUtils::noNetworkErrorDescription());
  EXPECT_FALSE(fileAt(0)->isStared());
}

TEST_F(TypedList, ARowsMenuActsOnThatRowAlone) {
  const auto choose = [&](int row, const char* entry) {
    driver.tap(ui::picture("index_more").nth(row));
    driver.wait(1);
    phone.screenshot("typed-menu");
    driver.tap(ui::picture(entry));
    driver.settle();
  };
  choose(2, "more_ic_move");
  driver.tap("旅行");
  driver.settle();
  driver.tap("移动");
  driver.waitFor("移动成功");
  driver.wait(3);
  EXPECT_EQ(cloudListing(world, folder), "2.txt");

  choose(1, "more_ic_dele");
  driver.tap("删除1个文件");
  driver.waitFor("删除成功");
  driver.wait(3);
  EXPECT_EQ(shown(), "张三.pdf 10.txt");
  EXPECT_EQ(cloudListing(world), "10.txt 张三.pdf 旅行/");
  EXPECT_TRUE(list->selectedSet().isEmpty());
}

TEST_F(TypedList, SharingEndsEditModeAndOpeningElsewhereDownloadsFirst) {
  select({"2.txt", "10.txt"});
  driver.tap(ui::picture("bottombar_ic_share"));
  driver.wait(1);
  driver.tap("复制链接");
  EXPECT_TRUE(driver.waitUntil([&] { return !list->isEditing(); }));
  driver.wait(3);

  const ZelvarFilePtr file = fileAt(1);
  select({"2.txt"});
  act(&Root::openInAction);
  driver.tap("下载");
  EXPECT_TRUE(driver.waitUntil([&] { return ZVLocalFileManager::hasLocalFile(*file); }));
  EXPECT_FALSE(list->isEditing());
}

TEST_F(TypedList, FollowsChangesMadeOnOtherScreens) {
  const int loads = list->loads;
  select({"旅行"});
  phone.run([&] {
    const auto gone = std::make_shared<ZelvarItemList>(list->selectedItems());
    ZVNotification::postNotificationName(kFileRemovedNotification, gone);
    base::shared<ZelvarSDK>()->listsChanged(list->shownLists());
    EXPECT_TRUE(list->selectedSet().isEmpty());
  });
  driver.settle();
  EXPECT_FALSE(driver.sees("文件夹"));
  EXPECT_EQ(list->loads, loads);

  phone.run([&] { list->setEditing(false); });
  EXPECT_EQ(list->loads, loads + 1);
  phone.run([&] {
    const auto above = std::make_shared<Root>();
    list->navigationController()->push(above, false);
    above->setOrder(ItemOrder::nameZToA);
    list->navigationController()->pop(false);
  });
  driver.wait(1);
  EXPECT_EQ(list->loads, loads + 1);
  EXPECT_EQ(shown(), "张三.pdf 阿姨.doc 10.txt 2.txt");
}

TEST_F(TypedList, AChangeIsShownThoughItComesDuringALoadAndNotUnderAnOpenRow) {
  const auto change = [&] { base::shared<ZelvarSDK>()->listsChanged(list->shownLists()); };
  int loads = list->loads;
  phone.run([&] {
    list->startLoad(true);
    change();
  });
  driver.wait(3);
  EXPECT_EQ(list->loads, loads + 2);

  loads = list->loads;
  const double row = driver.frameOf("2.txt").center().y();
  driver.drag({300, row}, {60, row});
  driver.waitFor("重命名");
  phone.run(change);
  driver.wait(3);
  EXPECT_TRUE(driver.sees("重命名"));
  EXPECT_EQ(list->loads, loads);
  driver.tap(QPointF(30, row));
  driver.wait(1);
  EXPECT_FALSE(driver.sees("重命名"));
  EXPECT_EQ(list->loads, loads + 1);
}

TEST_F(TypedList, ANoticePushesTheListDownUntilItIsClosed) {
  const double top = driver.frameOf("2.txt").top();
  phone.run([] {
    for (const char* text : {"较早的通知", "空间快满了"}) {
      ZVYellowBarManager::share()->addYellowBarObj({.showText = text});
    }
  });
  for (const char* text : {"空间快满了", "较早的通知"}) {
    driver.waitFor(text);
    phone.screenshot("typed-notice");
    EXPECT_EQ(driver.frameOf("2.txt").top(), top + 44);
    driver.tap(ui::picture("ico_login_delete"));
  }
  driver.wait(1);
  EXPECT_EQ(driver.frameOf("2.txt").top(), top);
}

/// The least that the Files tab does for a list.
struct Host final : ui::ViewController, TabHost {
  Host() { addChild(list); }
  void viewDidLoad() override { view()->add(list->view()); }
  bool isEditing() const override { return editing; }
  void setEditing(bool on) override { list->setEditing(editing = on); }
  bool checkAllCheckedAndLeftBarTitle() override { return list->areAllItemsSelected(); }
  XKActivityIndicatorView* titleLoadingView() const override { return nullptr; }
  void setNoticeBarHeight(double) override {}

  const std::shared_ptr<Root> list = std::make_shared<Root>();
  bool editing = false;
};

TEST_F(TypedList, AsATabItEditsThroughItsHost) {
  const Host& host = phone.show<Host>();
  driver.waitFor("2.txt");
  driver.wait(1);
  EXPECT_NEAR(driver.frameOf("搜索").center().y(), 64 + kSegmentViewHeight + 22, 2);
  driver.press("2.txt");
  driver.settle();
  EXPECT_TRUE(host.editing);
  driver.tap("10.txt");
  driver.waitFor("选中1项");
  driver.tap(ui::picture("navbar_ic_more_cd"));
  driver.settle();
  driver.tap("重命名");
  driver.settle();
  driver.type("100");
  driver.tap("确定");
  driver.waitFor("100.txt");
  EXPECT_FALSE(host.editing);
  EXPECT_FALSE(host.list->isEditing());
}

TEST_F(TypedList, ComesBackFromThePreviewToTheRightCell) {
  for (int number = 0; number < 30; ++number) {
    const samples::Photo photo{number, {160, 120}};
    world.addFile(QString("p%1.jpg").arg(number).toStdString(), photo.jpeg());
  }
  phone.run([&] {
    app::testing::PicturePage::install();
    list->setOrder(ItemOrder::nameAToZ);
    list->setViewType(ListViewType::thumbnails);
    list->beginLoadData(true);
  });
  driver.waitFor("p0.jpg");
  driver.wait(1);
  driver.tap("p0.jpg");
  for (int page = 0; page < 12; ++page) {
    driver.wait(1);
    driver.drag({330, 330}, {40, 330});
  }
  driver.wait(1);
  phone.run([&] { list->navigationController()->pop(true); });
  driver.settle();
  EXPECT_TRUE(phone.get([&] { return list->collectionView()->cellAt({2, 4 + 12}) != nullptr; }));
  EXPECT_EQ(list->collectionView()->selectedPath(), (ui::IndexPath{2, 4 + 12}));
}

ListItem file(const QString& name, uint64_t mtime, uint64_t starTime = 0) {
  const auto made = std::make_shared<ZelvarFile>();
  made->setFid(name);
  made->setName(name);
  made->setMtime(mtime);
  made->setStarTime(starTime);
  return made;
}

TEST_F(TypedList, ABackgroundSortNeverUndoesANewerChange) {
  const auto files = [](const QString& prefix) {
    ListSection items;
    for (int i = 0; i < 5'000; ++i) items.push_back(file(prefix + QString::number(i), i));
    return ListSections{items};
  };
  const auto first = [&] {
    driver.wait(1);
    return phone.get([&] { return list->itemAt({1, 0}).as<ZelvarFile>()->name().toStdString(); });
  };
  phone.run([&] {
    list->showSections(files("old"));
    list->showSections(files("new"));
  });
  EXPECT_EQ(first(), "new4999");
  phone.run([&] {
    list->setOrder(ItemOrder::nameAToZ);
    list->removeWithRemoveObjects({file("new0", 0)});
  });
  EXPECT_EQ(first(), "new1");
  phone.run([&] {
    list->showSections(files("late"));
    list->setOrder(ItemOrder::nameZToA);
  });
  EXPECT_EQ(first(), "late4999");
}

TEST(ItemOrder, GoesByNameWhereTimesAreEqualAndSurvivesAMixedRule) {
  const ListSection items{file("b10", 5, 1), file("B2", 9, 3), file("a", 5, 2)};
  const std::pair<ItemOrder, const char*> cases[] = {
      {ItemOrder::newestFirst, "B2 a b10 "}, {ItemOrder::newestStarFirst, "B2 a b10 "},
      {ItemOrder::nameAToZ, "a B2 b10 "},    {ItemOrder::nameZToA, "b10 B2 a "},
      {ItemOrder{99}, "a B2 b10 "},
  };
  for (const auto& [order, expected] : cases) {
    ListSection sorted = items;
    sortItems(sorted, order);
    QString names;
    for (const ListItem& item : sorted) names += item.as<ZelvarItem>()->name() + " ";
    EXPECT_EQ(names.toStdString(), expected);
  }

  ListSection mixed;
  for (int i = 0; i < 999; i += 3) {
    const auto dir = std::make_shared<ZelvarDir>();
    dir->setName(QString::number(i * 7 % 100));
    mixed.insert(mixed.end(), {dir, file(QString::number(i), 0, i * 13 % 50),
                               std::make_shared<platform::Model>()});
  }
  ListSection sorted = mixed;
  sortItems(sorted, ItemOrder::newestStarFirst);
  EXPECT_TRUE(std::ranges::is_permutation(sorted, mixed));
}

}  // namespace
