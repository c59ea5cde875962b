#include <gtest/gtest.h>

#include <random>

#include "app/shared/screens/tests/TestScreen.h"
#include "base/testing/Seeds.h"
#include "platform/ui/pages/TabBarController.h"

namespace {

class Selection : public ::testing::Test, public OnScreen {};

TEST_F(Selection, TapsMarksAndHeaders) {
  show({3, 2, 40});
  phone.driver.tap(middleOf({0, 1}));
  EXPECT_EQ(selected(), QStringList()) << "not outside of edit mode";
  edit();
  phone.driver.tap(middleOf({0, 1}));
  phone.driver.tap(middleOf({2, 0}));
  EXPECT_EQ(selected(), QStringList({"0/1", "2/0"}));
  EXPECT_TRUE(phone.driver.sees("选中2项"));

  const QPointF mark(22, phone.driver.frameOf("第1组").center().y());
  phone.driver.tap(mark);
  EXPECT_EQ(selected(), QStringList({"0/1", "1/0", "1/1", "2/0"}));
  phone.driver.tap(mark);
  EXPECT_EQ(selected(), QStringList({"0/1", "2/0"}));
  phone.driver.tap(middleOf({0, 1}));
  EXPECT_EQ(selected(), QStringList("2/0"));

  phone.run([&] { screen->setBottomToolBarItems({ui::BarItem::text("下载")}); });
  EXPECT_TRUE(phone.driver.sees("下载"));
  phone.driver.tap("取消");
  EXPECT_EQ(selected(), QStringList());
  EXPECT_FALSE(phone.driver.sees("下载"));
  EXPECT_TRUE(phone.driver.sees("全部"));
}

TEST_F(Selection, OnlyTheMarkWhereATapOpensTheItem) {
  show({9}, [](TestScreen& screen) {
    screen.selectedUseCheckButton = true;
    screen.longPressToEditingEnabled = true;
  });
  phone.driver.press(middleOf({0, 0}), 1.2);
  phone.driver.settle();
  EXPECT_TRUE(phone.driver.sees("取消")) << "a long press begins to choose";
  phone.driver.tap(middleOf({0, 1}) + QPointF(0, 40));
  EXPECT_EQ(selected(), QStringList());
  phone.driver.tap(middleOf({0, 1}) + QPointF(30, -30));
  EXPECT_EQ(selected(), QStringList("0/1"));
}

/// Tiles have no texts, and each load makes new records.
TEST_F(Selection, ATapOnATileOutlivesAReload) {
  show({9});
  edit();
  const auto tapDuringReloadTo = [&](std::vector<int> counts, const char* first) {
    touch(middleOf({0, 1}));
    phone.run([&] {
      ListSections sections = sectionsOf(counts);
      if (first) sections[0].insert(sections[0].begin(), entry(first));
      screen->show(sections);
    });
    lift(middleOf({0, 1}));
    return selected();
  };
  EXPECT_EQ(tapDuringReloadTo({9, 2}, nullptr), QStringList("0/1"));
  EXPECT_EQ(tapDuringReloadTo({9}, "new"), QStringList("0/1")) << "another one lies there now";
}

TEST_F(Selection, AMarkTakesItsOwnSectionWhileThatMovesUp) {
  show({2, 3, 4});
  edit();
  phone.run([&] {
    ItemSet gone;
    gone.addAll(screen->sectionArray()[0]);
    screen->deleteItemInSet(gone, true);
  });
  phone.driver.tap(QPointF(22, phone.driver.frameOf("第1组").center().y()));
  EXPECT_EQ(selected(), QStringList({"1/0", "1/1", "1/2"}));
}

TEST_F(Selection, TheEndOfTheListStaysInPlaceWhenTheToolBarReplacesTheTabBar) {
  phone.show([&] {
    screen = std::make_shared<TestScreen>(std::vector{40});
    const auto tabs = std::make_shared<ui::TabBarController>();
    tabs->setPages({std::make_shared<ui::NavigationController>(screen)});
    return tabs;
  });
  phone.driver.drag({200, 600}, {200, 100});
  phone.driver.drag({200, 600}, {200, 100});
  phone.driver.settle();
  const QPointF last = middleOf({0, 39});
  phone.run([&] {
    screen->setEditing(true);
    screen->setBottomToolBarItems({ui::BarItem::text("下载")});
    screen->tabBarController()->setTabBarHidden(true);
  });
  phone.driver.settle();
  phone.driver.tap(last);
  EXPECT_EQ(selected(), QStringList("0/39"));
  EXPECT_EQ(middleOf({0, 39}), last);
}

TEST_F(Selection, SlidesOverThreeSectionsAndScrolls) {
  show({6, 5, 200}, [](TestScreen& screen) { screen.shouldUseSlideSelect = true; });
  edit();
  const QPointF start = middleOf({0, 2});
  touch(start);
  slideTo(start + QPointF(20, 0));
  slideTo(middleOf({2, 1}));
  EXPECT_EQ(selected().size(), 4 + 5 + 2);
  slideTo(middleOf({1, 0}));
  EXPECT_EQ(selected(), QStringList({"0/2", "0/3", "0/4", "0/5", "1/0"}));

  slideTo({200, 650});
  phone.driver.wait(0.5);
  const auto count = selected().size();
  EXPECT_GT(count, 11 + 20) << "a finger at the edge scrolls";
  slideTo({200, 300});
  const double far = offset();
  phone.driver.wait(0.5);
  EXPECT_EQ(offset(), far) << "and stops when it leaves";
  EXPECT_LT(selected().size(), count);

  slideTo({350, 650});
  phone.driver.wait(5);
  EXPECT_EQ(selected().size(), 4 + 5 + 200) << "up to the end";
  slideTo({20, 70});
  phone.driver.wait(5);
  EXPECT_EQ(offset(), -64);
  EXPECT_EQ(selected(), QStringList({"0/0", "0/1", "0/2"}));
  lift({20, 70});
  EXPECT_TRUE(phone.driver.sees("选中3项"));

  touch(middleOf({0, 1}));
  slideTo(middleOf({0, 2}));
  slideTo(middleOf({0, 3}));
  lift(middleOf({0, 3}));
  EXPECT_EQ(selected(), QStringList({"0/0"})) << "from a marked cell it takes marks away";

  phone.driver.drag({200, 500}, {200, 300});
  EXPECT_GT(offset(), 0) << "along the list, a finger still scrolls";
}

TEST_F(Selection, ASlideForgetsItsRangeWhenTheListChanges) {
  show({8}, [](TestScreen& screen) { screen.shouldUseSlideSelect = true; });
  edit();
  touch(middleOf({0, 0}));
  slideTo(middleOf({0, 1}));
  phone.run([&] {
    ListSections sections = sectionsOf({8});
    sections[0].insert(sections[0].begin(), entry("new"));
    screen->show(sections);
  });
  slideTo(middleOf({0, 3}));
  lift(middleOf({0, 3}));
  EXPECT_EQ(selected(), QStringList({"0/0", "0/1"}));
}

/// The range is worked out from what changes; it must end as if each step took everything back and
/// began anew.
TEST_F(Selection, EveryWayOfAFingerSelectsItsRange) {
  base::testing::forSeeds(20, [&](uint64_t seed) {
    std::mt19937 random(seed);
    const auto pick = [&](int below) { return static_cast<int>(random() % below); };
    phone.run([&] {
      ListSections sections;
      for (int section = 0; section < 5; ++section) {
        ListSection& items = sections.emplace_back();
        for (int item = pick(9); item > 0; --item)
          items.push_back(entry(QString::number(pick(30))));
      }
      sections.push_back({entry("last")});
      const auto list = std::make_shared<ui::CollectionView>(
          std::make_shared<ZVCollectionViewFlowLayout>(), QRectF(0, 0, 375, 2000));
      struct Source final : ui::Object, ui::CollectionDataSource {
        explicit Source(const ListSections& sections) : sections(sections) {}
        int numberOfSections(ui::CollectionView&) override { return int(sections.size()); }
        int numberOfItemsInSection(ui::CollectionView&, int section) override {
          return int(sections[section].size());
        }
        ui::CellPtr cellForItemAtIndexPath(ui::CollectionView&, ui::IndexPath) override {
          return std::make_shared<ui::CollectionCell>();
        }
        const ListSections& sections;
      };
      const auto source = std::make_shared<Source>(sections);
      list->setDataSource(source.get());
      list->layoutNow();

      ItemSet selected;
      ItemSet expected;
      for (int i = 0; i < 10; ++i) {
        const ListItem item = entry(QString::number(pick(30)));
        selected.add(item);
        expected.add(item);
      }
      const auto slide = std::make_shared<SlideSelection>(*list, sections, selected);
      slide->setChanged([] {});
      const QPointF start(pick(375), pick(900));
      if (!slide->begin(start)) return;
      const ui::IndexPath first = list->pathAt(start);
      const bool selects = !expected.contains(sections[first.section][first.item]);
      ItemSet range;
      for (int step = 0; step < 30; ++step) {
        const QPointF finger = step == 0 ? start : QPointF(pick(500) - 50, pick(1200) - 100);
        slide->move(finger, 0);
        const ui::IndexPath to = slide->itemAt(finger, finger.y() <= list->frameOf(first).top());
        ASSERT_TRUE(to.isValid());
        for (const ListItem& item : range.items()) expected.remove(item);
        range.clear();
        for (int section = 0; section < int(sections.size()); ++section) {
          for (int item = 0; item < int(sections[section].size()); ++item) {
            const ui::IndexPath path{section, item};
            if (path < std::min(first, to) || path > std::max(first, to)) continue;
            range.add(sections[section][item]);
          }
        }
        for (const ListItem& item : range.items()) {
          selects ? expected.add(item) : expected.remove(item);
        }
        ASSERT_EQ(selected.size(), expected.size()) << "step " << step;
        for (const ListItem& item : expected.items()) ASSERT_TRUE(selected.contains(item));
      }
    });
  });
}

TEST_F(Selection, AFingerBesideTheCellsMeansTheNearest) {
  show({6, 0, 3});
  phone.run([&] {
    ui::CollectionView& list = *screen->collectionView();
    ItemSet selected;
    const auto slide = std::make_shared<SlideSelection>(list, screen->sectionArray(), selected);
    const QRectF last = list.frameOf({0, 5});
    const QRectF next = list.frameOf({2, 0});
    const struct {
      QPointF point;
      ui::IndexPath down;
      ui::IndexPath up;
    } cases[] = {{last.center(), {0, 5}, {0, 5}},
                 {{370, last.center().y()}, {0, 5}, {0, 5}},  // right of an incomplete line
                 {{93.5, 60}, {0, 0}, {0, 1}},                // between two cells
                 {{100, list.frameOf({0, 1}).bottom() + 0.5}, {0, 1}, {0, 5}},  // between two lines
                 {{100, next.top() - 10}, {0, 5}, {2, 0}},                      // in a header
                 {{100, -50}, {0, 0}, {0, 0}},
                 {{100, 5000}, {2, 2}, {2, 2}}};
    for (const auto& [point, down, up] : cases) {
      EXPECT_EQ(slide->itemAt(point, false), down) << point.x() << " " << point.y();
      EXPECT_EQ(slide->itemAt(point, true), up) << point.x() << " " << point.y();
    }
  });
}

}  // namespace
