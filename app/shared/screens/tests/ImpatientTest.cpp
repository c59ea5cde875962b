#include <gtest/gtest.h>

#include <random>

#include "app/shared/screens/tests/TestScreen.h"
#include "base/testing/Seeds.h"

namespace {

/// Whatever happened, the list shows its data and the right marks, and one row at most is open.
void expectInOrder(TestScreen& screen) {
  int open = 0;
  for (const ui::CellPtr& shown : screen.collectionView()->visibleCells()) {
    auto& cell = static_cast<ZVCollectionViewCell&>(*shown);
    ASSERT_TRUE(cell.currentCellItem() == screen.itemAt(cell.indexPath()));
    ASSERT_EQ(cell.isEditing(), screen.isEditing());
    ASSERT_EQ(cell.isChecked(), screen.selectedSet().contains(cell.currentCellItem()));
    if (!cell.contentView()->transform().isIdentity()) {
      ++open;
      ASSERT_EQ(screen.strip->cell(), shown);
    }
  }
  const auto& children = screen.collectionView()->children();
  const auto cells = std::count_if(children.begin(), children.end(), [](const ui::ViewPtr& child) {
    return !child->isHidden() && dynamic_cast<ZVCollectionViewCell*>(child.get());
  });
  ASSERT_EQ(cells, std::ssize(screen.collectionView()->visibleCells())) << "left behind";
  ASSERT_EQ(open, screen.strip->isVisible() ? 1 : 0);
  if (!screen.isEditing()) {
    ASSERT_TRUE(screen.selectedSet().isEmpty());
  }
}

/// Somebody swipes, slides and taps without waiting, while the list changes under his fingers.
TEST(ImpatientUser, LeavesListsInOrder) {
  base::testing::forSeeds(20, [](uint64_t seed) {
    std::mt19937 random(seed);
    const auto pick = [&](int most) { return static_cast<int>(random() % most); };
    OnScreen on;
    on.show({pick(20), pick(5), 40}, [&](TestScreen& screen) {
      screen.hasRows = seed % 2 == 0;
      screen.shouldUseSlideSelect = screen.longPressToEditingEnabled = true;
      screen.shouldUseSearchHeader = seed % 3 == 0;
      screen.refreshType = kRefreshTop | kRefreshBottom;
    });
    for (int step = 0; step < 100; ++step) {
      const QPointF at(pick(375), 64 + pick(600));
      switch (pick(9)) {
        case 0:
        case 1:
          on.phone.driver.drag(at, at - QPointF(pick(300) - 50, 0), 0.05 + pick(2) * 0.1);
          break;
        case 2:
          on.phone.driver.drag(at, at + QPointF(0, pick(600) - 300), 0.1);
          break;
        case 3:
          on.touch(at);
          on.slideTo(at + QPointF(30, 0));
          on.slideTo(QPointF(pick(375), pick(667)));
          if (pick(2) == 0) on.phone.run([&] { on.screen->show(sectionsOf({pick(9), pick(50)})); });
          on.phone.driver.wait(0.1 * pick(4));
          on.phone.run([&] { ui::Screen::main().touches().up(0, at); });
          break;
        case 4:
          on.phone.run([&] { on.screen->setEditing(!on.screen->isEditing(), pick(2) == 0); });
          break;
        case 5:
          on.phone.run([&] {
            ItemSet gone;
            for (const ListItem& item : on.screen->itemArray()) {
              if (pick(5) == 0) gone.add(item);
            }
            on.screen->deleteItemInSet(gone, pick(3) > 0);
          });
          break;
        case 6:
          on.phone.run([&] { on.screen->endLoadData(pick(2) == 0, {}); });
          break;
        default:
          on.phone.driver.tap(at);
      }
    }
    on.phone.run([&] { on.screen->endLoadData(false, {}); });
    on.phone.driver.settle();
    on.phone.run([&] { expectInOrder(*on.screen); });
  });
}

}  // namespace
