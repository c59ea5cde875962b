#include <gtest/gtest.h>

#include <random>

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/shared/screens/LoadingTitleView.h"
#include "app/shared/screens/tests/TestScreen.h"
#include "app/shared/views/controls/ScrollViewRefresh.h"
#include "app/shared/views/messages/LoadingTip.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/testing/Seeds.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/pages/Keys.h"

namespace {

class ListScreen : public ::testing::Test, public OnScreen {
 protected:
  void answer(bool hasMore, bool fails = false) {
    phone.run([&] {
      screen->endLoadData(hasMore, fails ? platform::Error{"Test", 1, {}, {}} : platform::Error());
    });
    phone.driver.wait(0.1);
  }
};

// --- Loading ---

TEST_F(ListScreen, AsksForTheNextPageWhenTheFirstIsShort) {
  show({3}, [](TestScreen& screen) { screen.refreshType = kRefreshBottom; });
  EXPECT_TRUE(phone.driver.sees("加载中"));
  EXPECT_EQ(std::exchange(screen->loads, {}), "more ");
  answer(true, true);
  EXPECT_EQ(screen->loads, "") << "not after an error";
  phone.run([&] {
    screen->collectionView()->layoutNow();
    EXPECT_FALSE(screen->isBottomRefreshing()) << "nothing is being loaded";
  });
  answer(true);
  EXPECT_EQ(screen->loads, "more ");
  phone.run([&] { screen->show(sectionsOf({60})); });
  answer(true);
  EXPECT_EQ(screen->loads, "more ") << "now there is something to scroll";
  phone.driver.drag({200, 500}, {200, 400});
  EXPECT_EQ(screen->loads, "more ");
  while (screen->loads == "more ") phone.driver.drag({200, 600}, {200, 300});
  EXPECT_EQ(screen->loads, "more more ");
  answer(false);
  EXPECT_FALSE(phone.driver.sees("加载中") && phone.driver.sees("第1组"));
  for (int i = 0; i < 3; ++i) phone.driver.drag({200, 600}, {200, 100});
  EXPECT_EQ(screen->loads, "more more ") << "nothing is left";
}

TEST_F(ListScreen, ItsEndLoadsTheNextPageHoweverItComesIntoSight) {
  show({60}, [](TestScreen& screen) { screen.refreshType = kRefreshBottom; });
  answer(true);
  EXPECT_EQ(screen->loads, "");
  phone.run([&] {
    ui::CollectionView& list = *screen->collectionView();
    list.setOffset(list.largestOffset());  // as when it follows a preview
  });
  phone.driver.wait(0.1);
  EXPECT_EQ(screen->loads, "more ");

  phone.run([&] { screen->show(sectionsOf({120})); });
  answer(true);
  EXPECT_EQ(screen->loads, "more ");
  phone.run([&] {
    ItemSet gone;
    for (int item = 3; item < 120; ++item) gone.add(screen->itemAt({0, item}));
    screen->deleteItemInSet(gone, false);
  });
  phone.driver.wait(0.1);
  EXPECT_EQ(screen->loads, "more more ");
}

TEST_F(ListScreen, TheEndKeyLeadsThroughAllPages) {
  show({60}, [](TestScreen& screen) { screen.refreshType = kRefreshBottom; });
  answer(true);
  EXPECT_EQ(screen->loads, "");
  phone.run([] { EXPECT_TRUE(ui::scroll(ui::ScrollKey::end)); });
  EXPECT_EQ(screen->loads, "more ");
  const auto addPage = [&](int count) {
    phone.run([&] { screen->show(sectionsOf({count})); });
    answer(true);
  };
  addPage(120);
  EXPECT_EQ(screen->loads, "more more ");
  phone.driver.drag({200, 300}, {200, 500});
  addPage(180);
  EXPECT_EQ(screen->loads, "more more ") << "the user has left the end";
}

TEST_F(ListScreen, PulledDownItLoadsAnew) {
  phone.run([&] { CloudDeviceManager::sharedManager(); });
  show({60}, [](TestScreen& screen) {
    screen.refreshType = kRefreshTop;
    screen.shouldUseLoadingTitleView = true;
  });
  const auto isTurning = [&] {
    bool turning = false;
    phone.run([&] { turning = screen->loadingTitleView()->titleLoadingView()->isAnimating(); });
    return turning;
  };
  phone.driver.drag({200, 200}, {200, 450});
  phone.driver.settle();
  EXPECT_EQ(screen->loads, "all ");
  EXPECT_TRUE(isTurning());
  answer(false);
  EXPECT_FALSE(isTurning());
  phone.driver.settle();
  EXPECT_EQ(offset(), -64);

  phone.run([] { platform::NetworkFacts::set({.status = platform::NetworkFacts::none}); });
  phone.driver.drag({200, 200}, {200, 450});
  phone.driver.settle();
  answer(false, true);
  EXPECT_TRUE(phone.driver.sees("加载中...")) << "a moment, so that it can be seen to end";
  phone.driver.wait(1.2);
  EXPECT_TRUE(phone.driver.sees("网络未连接，请检查网络后再试"));
  phone.driver.settle();
  EXPECT_EQ(offset(), -64);
}

// --- Data ---

TEST_F(ListScreen, TheTopIsScrolledAwayAndNeverLeftHalfInSight) {
  show({200}, [](TestScreen& screen) { screen.shouldUseSearchHeader = true; });
  EXPECT_EQ(offset(), -20) << "the search field is out of sight";
  EXPECT_EQ(screen->sectionArray().size(), 2u);
  EXPECT_EQ(screen->itemArray().size(), 200u);
  const struct {
    double from;
    double to;
    double rest;
  } cases[] = {{200, 235, -64}, {300, 275, -20}, {300, 335, -64}, {300, 200, 36}};
  for (const auto& [from, to, rest] : cases) {
    phone.driver.drag({200, from}, {200, to}, 0.3, true);
    phone.driver.wait(0.3);  // no speed
    phone.driver.drop();
    phone.driver.settle();
    EXPECT_NEAR(offset(), rest, 11) << from;
    if (rest < 0) {
      EXPECT_EQ(offset(), rest);
    }
  }
}

TEST_F(ListScreen, TheTopIsScrolledAwayInWhicheverPartsTheListComes) {
  const auto use = [](TestScreen& screen) { screen.shouldUseSearchHeader = true; };
  const auto grow = [&] {
    phone.run([&] { screen->show(sectionsOf({1, 200})); });
    phone.driver.wait(0.1);
    return offset();
  };
  show({1}, use);
  EXPECT_EQ(offset(), -64);
  EXPECT_EQ(grow(), -20);

  show({1}, use);
  answer(false);
  EXPECT_EQ(grow(), -64) << "the user has seen the whole list, and may be about to tap it";
}

TEST_F(ListScreen, DataMayComeBeforeTheView) {
  phone.run([] {
    const auto early = std::make_shared<TestScreen>(std::vector<int>());
    early->shouldUseSearchHeader = true;
    early->show(sectionsOf({3}));
    early->view();
    EXPECT_TRUE(early->hasData());
    EXPECT_EQ(early->sectionArray().size(), 2u);
    EXPECT_EQ(early->headersArray().size(), 2u);
    EXPECT_EQ(early->itemArray().size(), 3u);
  });
}

TEST_F(ListScreen, DeletingShowsWhatIsLeft) {
  base::testing::forSeeds(12, [&](uint64_t seed) {
    std::mt19937 random(seed);
    show({5, 1, 4, 3});
    ItemSet gone;
    QStringList left;
    phone.run([&] {
      for (const ListItem& item : screen->itemArray()) {
        if (random() % 4 < seed % 4u) {
          gone.add(item);
        } else {
          left << item.as<ZelvarFile>()->name();
        }
      }
      screen->deleteItemInSet(gone, seed % 2 == 0);
    });
    phone.driver.settle();
    phone.run([&] {
      QStringList shown;
      for (const ui::CellPtr& cell : screen->collectionView()->visibleCells()) {
        const auto& item = static_cast<const ZVCollectionViewCell&>(*cell).currentCellItem();
        shown << item.as<ZelvarFile>()->name();
      }
      EXPECT_EQ(shown, left);
      EXPECT_EQ(screen->sectionArray().size(), screen->headersArray().size());
    });
  });
}

TEST_F(ListScreen, ALinkFromOutsideEndsEditing) {
  show({3});
  edit();
  phone.run([] { ZVNotification::postNotificationName(kZVWillOpenUrlPage, {}); });
  phone.driver.settle();
  EXPECT_FALSE(screen->isEditing());
}

TEST_F(ListScreen, CellsThatFlyPastLoadNothing) {
  show({5000});
  const auto shareLoaded = [&] {
    double share = 0;
    phone.run([&] {
      const auto cells = screen->collectionView()->visibleCells();
      const auto loaded = std::ranges::count_if(cells, [](const auto& cell) {
        return bool(static_cast<ZVCollectionViewCell&>(*cell).imageView()->image());
      });
      share = static_cast<double>(loaded) / static_cast<double>(cells.size());
    });
    return share;
  };
  EXPECT_EQ(shareLoaded(), 1);
  phone.run([&] {
    screen->fast = true;
    for (int y = 0; y < 50'000; y += 500) {
      screen->collectionView()->setOffset({0, double(y)});
      screen->collectionView()->layoutNow();
    }
  });
  EXPECT_EQ(shareLoaded(), 0);
  phone.driver.wait(0.2);
  EXPECT_EQ(shareLoaded(), 1) << "who stays, loads";
}

// --- Rows ---

class SwipedRow : public ListScreen {
 protected:
  SwipedRow() {
    show({40}, [](TestScreen& screen) { screen.hasRows = true; });
  }
  void swipe(int row) {
    const double y = middleOf({0, row}).y();
    phone.driver.drag({250, y}, {150, y + 3});
    phone.driver.settle();
  }
  bool isOpen() { return phone.driver.sees("删除"); }
};

TEST_F(SwipedRow, ItsButtonsTellTheRowAndOtherTouchesOnlyCloseIt) {
  swipe(2);
  phone.driver.tap("重命名");
  EXPECT_EQ(screen->pressed, "4 0/2");
  EXPECT_TRUE(isOpen()) << "its owner closes it";
  phone.driver.tap(QPointF(100, 500));
  phone.driver.settle();
  EXPECT_FALSE(isOpen());
  phone.driver.drag({150, 300}, {250, 300});
  phone.driver.settle();
  EXPECT_FALSE(isOpen()) << "there is nothing on the other side";
  swipe(4);
  phone.driver.tap("删除");
  EXPECT_EQ(screen->pressed, "2 0/4");
}

TEST_F(SwipedRow, TheWheelClosesItAndScrolls) {
  swipe(4);
  const double before = offset();
  phone.driver.wheel({100, 500}, {0, -60});
  phone.driver.settle();
  EXPECT_FALSE(isOpen());
  EXPECT_NEAR(offset(), before + 60, 1);
}

TEST_F(ListScreen, EditingSectionsKeepsTheEmptyOnesOnTop) {
  show({2, 3}, [](TestScreen& screen) { screen.topEmptySectionCount = 2; });
  phone.run([&] {
    screen->setSectionArray(screen->sectionArray());
    screen->setHeadersArray(screen->headersArray());
    EXPECT_EQ(screen->headersArray().size(), 4u);
    screen->editSections([](ListSections& sections) { std::ranges::reverse(sections); });
    std::vector<size_t> sizes;
    for (const ListSection& section : screen->sectionArray()) sizes.push_back(section.size());
    EXPECT_EQ(sizes, (std::vector<size_t>{0, 0, 3, 2}));
  });
}

TEST_F(SwipedRow, OneAtMostIsOpen) {
  const QPointF first = middleOf({0, 1});
  const QPointF second = middleOf({0, 3});
  phone.driver.drag(first, first - QPointF(100, 0));
  phone.driver.drag(second, second - QPointF(100, 0), 0.05);  // the first one still moves
  phone.driver.settle();
  phone.run([&] {
    for (int row : {1, 3}) {
      const ui::CellPtr cell = screen->collectionView()->cellAt({0, row});
      EXPECT_EQ(cell->contentView()->transform().isIdentity(), row == 1);
    }
    EXPECT_EQ(screen->strip->indexPath(), (ui::IndexPath{0, 3}));
  });
}

TEST_F(SwipedRow, NeverGoesOnToAnotherItem) {
  swipe(1);
  EXPECT_TRUE(isOpen());
  phone.run([&] {
    ListSections sections = sectionsOf({40});
    sections[0].erase(sections[0].begin());
    screen->show(sections);
  });
  phone.driver.settle();
  EXPECT_FALSE(isOpen());
  swipe(1);
  EXPECT_TRUE(isOpen());
  edit();
  EXPECT_FALSE(isOpen());
  swipe(1);
  EXPECT_FALSE(isOpen());
}

// --- Messages ---

TEST_F(ListScreen, MessagesReplaceEachOtherInOrder) {
  show({40});
  const auto sees = [&](const QString& text) { return phone.driver.sees(text); };
  phone.run([] {
    ZVMessageTip::loading("正在删除", false);
    ZVMessageTip::loading("还在删除", false);
  });
  phone.driver.wait(10);
  EXPECT_TRUE(sees("还在删除"));
  EXPECT_FALSE(sees("正在删除"));
  EXPECT_FALSE(sees("第0组")) << "the screen below waits";

  phone.run([] { ZVMessageTip::success("删除成功"); });
  phone.driver.wait(1.5);
  EXPECT_TRUE(sees("第0组"));
  phone.run([] { ZVMessageTip::error("删除失败"); });
  phone.driver.wait(1.5);
  phone.run([] { EXPECT_EQ(ui::Screen::main().windows().size(), 2u); });
  phone.driver.wait(1);
  phone.run([] {
    EXPECT_EQ(ui::Screen::main().windows().size(), 1u) << "two seconds after the last one";
    ZVMessageTip::loading();
    ZVMessageTip::hide(true);
  });
  phone.driver.wait(1);
  phone.run([] { EXPECT_EQ(ui::Screen::main().windows().size(), 1u); });
}

TEST_F(ListScreen, ALoadingTipHidesNoOtherMessage) {
  show({40});
  phone.run([] { LoadingTip().show("正在加载"); });
  phone.driver.wait(1);
  phone.run([] { EXPECT_EQ(ui::Screen::main().windows().size(), 1u); });
  phone.run([] {
    LoadingTip tip;
    tip.show("正在加载");
    ZVMessageTip::success("已保存");
  });
  phone.driver.wait(1);
  EXPECT_TRUE(phone.driver.sees("已保存"));
}

}  // namespace
