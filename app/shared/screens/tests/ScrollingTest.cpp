#include <gtest/gtest.h>

#include "app/routes/Routes.h"
#include "app/routes/Search.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/screens/tests/TestScreen.h"
#include "app/shared/views/controls/ZVSlider.h"
#include "base/testing/TempFolder.h"
#include "samples/Photo.h"

namespace {

class Scrolling : public ::testing::Test, public OnScreen {
 protected:
  int columns() {
    int count = 0;
    phone.run([&] { count = screen->currentLayout()->columnCount(); });
    return count;
  }
  void scrollTo(ui::IndexPath path) {
    phone.run([&] {
      screen->collectionView()->layoutNow();
      screen->collectionView()->scrollTo(path, ui::CollectionView::Position::center, false);
    });
    phone.driver.settle();
  }
  QPointF handle() {
    QPointF middle;
    phone.run([&] {
      const ZVSlider& slider = *screen->indicatorSlider();
      middle = slider.convert(slider.contentView()->center(), nullptr);
    });
    return middle;
  }
};

TEST_F(Scrolling, APinchKeepsThePhotoUnderTheFingers) {
  show(std::vector(100, 1'000), [](TestScreen& screen) { screen.shouldUseZoomPinch = true; });
  scrollTo({70, 493});
  const ui::IndexPath photo{70, 501};  // two rows below the middle of the screen
  const QPointF fingers = middleOf(photo);
  for (const int expected : {7, 10, 10, 7, 4, 4}) {
    const bool spreads = expected < columns() || expected == 4;
    phone.driver.pinch(fingers, spreads ? 60 : 160, spreads ? 160 : 60);
    phone.driver.settle();
    EXPECT_EQ(columns(), expected);
    EXPECT_NEAR(middleOf(photo).y(), fingers.y(), 1) << expected;
  }
}

TEST_F(Scrolling, APinchThatTurnsBackChangesNothingAndATapZoomsIn) {
  show({500}, [](TestScreen& screen) { screen.shouldUseZoomPinch = true; });
  phone.run([] { ui::Screen::main().touches().down(1, {300, 400}); });
  touch({100, 400});
  for (const double x : {120, 140, 160, 150, 140, 130}) slideTo({x, 400});
  phone.run([] { ui::Screen::main().touches().up(1, {300, 400}); });
  lift({130, 400});
  EXPECT_EQ(columns(), 4);

  phone.driver.pinch({187, 300}, 160, 60);
  phone.driver.settle();
  ASSERT_EQ(columns(), 7);
  const QPointF tapped = middleOf({0, 50});
  phone.driver.tap(tapped);
  phone.driver.settle();
  EXPECT_EQ(columns(), 4);
  EXPECT_NEAR(middleOf({0, 50}).y(), tapped.y(), 1);
}

TEST_F(Scrolling, ThumbnailsStayDuringAZoomAndAreSharpAfterIt) {
  const base::testing::TempFolder folder;
  const QString path = QString::fromStdString((folder.path() / "photo.png").string());
  ASSERT_TRUE((samples::Photo{0, {256, 256}}.image().save(path)));
  show({500}, [](TestScreen& screen) { screen.shouldUseZoomPinch = true; });
  phone.run([&] {
    TZImageConfig::config();
    for (const ListItem& item : screen->itemArray()) {
      item.as<ZelvarFile>()->setThumbUrl("file://" + path + "?");
      item.as<ZelvarFile>()->setSha("digest");
    }
    screen->currentLayout()->setColumnCount(7);
    screen->reloadThumbData();
  });
  phone.driver.wait(1);
  const auto pixels = [&] {
    const auto cell = screen->collectionView()->cellAt({0, 0});
    return static_cast<ZVCollectionViewCell&>(*cell).imageView()->image().pixels().width();
  };
  int fewest = INT_MAX;
  phone.driver.tap(middleOf({0, 0}));
  EXPECT_TRUE(phone.driver.waitUntil([&] {
    fewest = std::min(fewest, pixels());
    return pixels() >= 2 * 93;
  }));
  EXPECT_GT(fewest, 0);
}

TEST_F(Scrolling, AShortListDoesNotMoveUnderTheFirstTap) {
  show({3}, [](TestScreen& screen) { screen.shouldUseSearchHeader = true; });
  edit();
  const QPointF cell = middleOf({1, 0});
  phone.driver.tap(cell);
  phone.driver.settle();
  EXPECT_EQ(middleOf({1, 0}), cell);
}

TEST_F(Scrolling, TheHandleCrossesAHundredThousandItemsAndSelectsNone) {
  show(std::vector(100, 1'000), [](TestScreen& screen) {
    screen.indicatorSliderStyle = IndicatorSliderStyle::withText;
    screen.shouldUseSlideSelect = true;
  });
  edit();
  phone.driver.drag({100, 400}, {100, 300});
  phone.driver.settle(1);
  screen->sliderTexts.clear();

  const QPointF top = handle();
  phone.driver.drag(top, {top.x() - 80, 667}, 1, true);
  phone.driver.wait(0.2);
  phone.run([&] {
    EXPECT_TRUE(screen->isScrolledFast());
    EXPECT_EQ(screen->collectionView()->visiblePaths().back(), (ui::IndexPath{99, 999}));
  });
  phone.driver.drop();
  EXPECT_EQ(screen->sliderTexts.last(), "99/0");
  EXPECT_LE(screen->sliderTexts.size(), 12);
  EXPECT_TRUE(selected().isEmpty());

  const double bottom = handle().y();
  scrollTo({50, 0});
  EXPECT_NEAR(handle().y(), (top.y() + bottom) / 2, 2);
}

TEST_F(Scrolling, TheSearchOpensOverTheDelegatesPage) {
  struct Host : ui::ViewController, ZVCollectionViewControllerDelegate {
    ui::ViewController* searchParentViewController() override { return this; }
    void searchControllerDidShow() override { events += "shown "; }
    void searchControllerDidHide() override { events += "hidden"; }
    std::string events;
  };
  show({3}, [](TestScreen& screen) { screen.shouldUseSearchHeader = true; });
  std::shared_ptr<Host> host;
  phone.run([&] {
    host = std::make_shared<Host>();
    screen->setSearchDelegate(host);
    routes::add<route::Search>([&](ui::ViewController& from, const route::Search& search) {
      EXPECT_EQ(&from, host.get());
      search.didShow();
      search.didHide();
    });
  });
  phone.driver.settle();
  phone.driver.tap(QPointF(187, 64 + 22));
  EXPECT_EQ(host->events, "shown hidden");
  phone.run([&] { host.reset(); });
}

}  // namespace
