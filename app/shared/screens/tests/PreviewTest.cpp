#include "app/common/items/CloudItems.h"
#include "app/services/local/ZVAssetInfo.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/pager/testing/PicturePage.h"
#include "app/shared/screens/ThemeConstant.h"
#include "app/shared/screens/tests/TestScreen.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/testing/AppTest.h"
#include "platform/ui/pages/TabBarController.h"
#include "samples/Photo.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

namespace {

using app::testing::PicturePage;
using ui::IndexPath;

constexpr QPointF kMiddle(187, 333);

/// A grid in a tab: a section with a folder, then the cloud's photos with a folder among them.
class Preview : public app::testing::AppTest {
 protected:
  static constexpr int kPhotos = 48;

  Preview() {
    for (int i = 0; i < kPhotos; ++i) {
      const samples::Photo photo{.number = i, .size = i % 3 ? QSize(480, 360) : QSize(360, 480)};
      world.addFile(nameOf(i).toStdString(), photo.jpeg());
    }
    auto [files] = phone.await<ZelvarFileList>([](auto done) {
      base::shared<ZelvarSDK>()->fetchDirFileList(
          rootZelvarDir()->dirkey(), [done](auto, ZelvarFileList all, bool finished, auto...) {
            if (finished) done(all);
          });
    });
    std::ranges::sort(files, {}, [](const ZelvarFilePtr& file) { return file->name(); });
    sections = {{std::make_shared<ZelvarDir>()}, {files.begin(), files.end()}};
    sections[1].insert(sections[1].begin() + 1, std::make_shared<ZelvarDir>());
    phone.run([&] { showGrid(); });
    driver.wait(2);
  }

  void showGrid() {
    applyAppearance();
    TZImageConfig::config();
    PicturePage::install();
    const auto screen = std::make_shared<TestScreen>(std::vector<int>());
    const auto stack = std::make_shared<ui::NavigationController>(screen);
    const auto tabs = std::make_shared<ui::TabBarController>();
    stack->tabBarItem()->setTitle("文件");
    tabs->setPages({stack});
    phone.window().setRootController(tabs);
    phone.window().makeKeyAndVisible();
    screen->previews = true;
    screen->view();
    screen->show(sections);
    grid = screen.get();
    navigation = stack.get();
  }

  static QString nameOf(int photo) { return QString("IMG_%1.jpg").arg(100 + photo); }
  static IndexPath pathOf(int photo) { return {1, photo == 0 ? 0 : photo + 1}; }

  QRectF cellFrame(IndexPath path) {
    return phone.get([&] {
      return grid->collectionView()->convert(grid->collectionView()->frameOf(path), nullptr);
    });
  }
  size_t depth() {
    return phone.get([&] { return navigation->pages().size(); });
  }
  ZVContainerViewController& container() {
    return dynamic_cast<ZVContainerViewController&>(*navigation->topPage());
  }
  std::shared_ptr<ui::ImageView> picture() {
    return container().currentPreviewViewController()->transitionImageView();
  }
  static QRectF onScreen(const ui::View& view) { return view.convert(view.bounds(), nullptr); }
  QRectF pictureFrame() {
    return phone.get([&] { return onScreen(*picture()); });
  }
  void open(int photo) {
    driver.tap(cellFrame(pathOf(photo)).center());
    driver.settle();
  }
  void turn(int pages) {
    for (int i = 0; i < std::abs(pages); ++i) {
      driver.drag({pages > 0 ? 300.0 : 80.0, 333}, {pages > 0 ? 80.0 : 300.0, 333});
      driver.settle();
    }
  }
  /// Lets go while moving down; gives the frame that the picture lands in.
  QRectF pullAndLetGo() {
    const auto pulled = phone.get([&] { return picture(); });
    driver.drag(kMiddle, kMiddle + QPointF(20, 200));
    const QRectF landing = phone.get([&] { return onScreen(*pulled); });
    driver.settle();
    return landing;
  }

  ListSections sections;
  TestScreen* grid = nullptr;
  ui::NavigationController* navigation = nullptr;
};

bool isNear(const QRectF& a, const QRectF& b) {
  return (a.topLeft() - b.topLeft()).manhattanLength() < 1 &&
         (a.bottomRight() - b.bottomRight()).manhattanLength() < 1;
}

TEST_F(Preview, ATapZoomsAPhotoOpenAndPagingSkipsFolders) {
  phone.screenshot("preview-0-grid");
  driver.tap(cellFrame({0, 0}).center());
  driver.settle();
  EXPECT_EQ(depth(), 1u) << "a folder has no preview";

  driver.tap(cellFrame(pathOf(1)).center(), 2);
  driver.settle();
  ASSERT_EQ(depth(), 2u) << "a double tap pushes once";
  EXPECT_TRUE(driver.sees(nameOf(1)));
  EXPECT_FALSE(driver.sees("文件"));
  EXPECT_NEAR(pictureFrame().width(), 375, 0.01);
  EXPECT_TRUE(driver.waitUntil([&] { return picture()->image().pixels().width() == 480; }));
  phone.run([&] {
    container().setBottomToolBarItems({shareBarButtonItemWithTaget({}),
                                       flexibleSpaceBarButtonItem(),
                                       deleteBarButtonItemWithTaget({})});
  });
  driver.settle();
  phone.screenshot("preview-2-open");

  turn(-2);
  EXPECT_TRUE(driver.sees(nameOf(0))) << "the first one is the end";
  driver.drag({300, 333}, {130, 333}, 0.25, true);
  phone.screenshot("preview-3-turning");
  driver.drop();
  driver.settle();
  turn(1);
  EXPECT_TRUE(driver.sees(nameOf(2)));
  EXPECT_EQ(phone.get([&] { return grid->collectionView()->selectedPath(); }), pathOf(2));
  EXPECT_EQ(phone.get([&] { return container().children().size(); }), 1u);

  phone.run([&] { navigation->pop(true); });
  driver.settle();
  EXPECT_TRUE(driver.sees("文件"));
  EXPECT_EQ(phone.get([&] { return navigation->bar().look().titleColor; }), QColor(Qt::white));
  EXPECT_EQ(phone.get([&] { return navigation->delegate(); }), nullptr);
}

TEST_F(Preview, AHalfPullSpringsBackAndAFullOneLandsOnItsCell) {
  open(2);
  const QRectF resting = pictureFrame();
  const auto pulled = phone.get([&] { return picture(); });
  driver.drag(kMiddle, kMiddle + QPointF(0, 180), 0.25, true);
  EXPECT_LT(phone.get([&] { return onScreen(*pulled).width(); }), 340);
  phone.screenshot("preview-5-pulled");
  driver.wait(0.3);
  driver.drop();
  driver.settle();
  ASSERT_EQ(depth(), 2u);
  EXPECT_TRUE(isNear(pictureFrame(), resting));
  EXPECT_TRUE(driver.sees(nameOf(2)));
  EXPECT_FALSE(driver.sees("文件"));
  phone.screenshot("preview-6-sprung-back");

  driver.drag(kMiddle, kMiddle - QPointF(0, 200));
  driver.settle();
  ASSERT_EQ(depth(), 2u) << "upward is no pull";

  turn(40);
  ASSERT_TRUE(driver.sees(nameOf(42)));
  phone.run([&] {  // the list reloads under the preview, and is somewhere else
    grid->reloadThumbData();
    grid->collectionView()->setOffset({0, 0});
  });
  const QRectF landing = pullAndLetGo();
  ASSERT_EQ(depth(), 1u);
  EXPECT_TRUE(isNear(landing, cellFrame(pathOf(42))));
  EXPECT_TRUE(QRectF(0, 64, 375, 554).contains(landing));
  EXPECT_TRUE(driver.sees("文件"));
  driver.wait(1);
  phone.screenshot("preview-7-landed");
}

TEST_F(Preview, APullWhosePopIsDroppedLeavesThePictureInPlace) {
  open(1);
  const QRectF resting = pictureFrame();
  phone.run([&] { container().setAnimating(true); });
  EXPECT_TRUE(isNear(pullAndLetGo(), resting));
  ASSERT_EQ(depth(), 2u);
  phone.run([&] { container().setAnimating(false); });
  pullAndLetGo();
  EXPECT_EQ(depth(), 1u);
}

TEST_F(Preview, ATapHidesTheBarsAndADoubleTapEnlarges) {
  open(2);
  turn(1);
  driver.tap(kMiddle, 2);
  driver.wait(1);
  EXPECT_NEAR(pictureFrame().width(), 750, 0.01);
  EXPECT_TRUE(driver.sees(nameOf(3)));
  driver.drag(kMiddle, kMiddle + QPointF(0, 400));
  driver.settle();
  ASSERT_EQ(depth(), 2u) << "an enlarged picture scrolls to its top first";

  driver.tap(kMiddle);
  driver.wait(1);
  EXPECT_FALSE(driver.sees(nameOf(3)));
  EXPECT_NEAR(pictureFrame().top(), 0, 0.5);
  phone.screenshot("preview-8-full-screen");
  const QRectF landing = pullAndLetGo();
  ASSERT_EQ(depth(), 1u);
  EXPECT_TRUE(isNear(landing, cellFrame(pathOf(3))));
  EXPECT_TRUE(driver.sees("全部")) << "the list has its bar again";
}

TEST_F(Preview, StaysOnItsItemWhenTheListChangesAndClosesWhenItIsEmpty) {
  const auto change = [&](ListSection items, bool reloads) {
    phone.run([&] {
      grid->show({std::move(items)});
      if (reloads) container().reloadData();
    });
    driver.settle();
  };
  const auto photo = [&](int number) { return sections[1][pathOf(number).item]; };
  open(1);
  change({photo(5), photo(6), photo(1), photo(7), entry("plain")}, false);
  turn(1);
  EXPECT_TRUE(driver.sees(nameOf(7)));
  change({photo(5), photo(6), photo(1), entry("plain")}, true);
  EXPECT_TRUE(driver.sees("无法预览此文件")) << "the next one takes a deleted one's place";
  phone.screenshot("preview-9-unknown");
  driver.drag(kMiddle, kMiddle + QPointF(0, 200));
  driver.settle();
  ASSERT_EQ(depth(), 2u) << "this viewer has no pull-down";
  change({}, true);
  EXPECT_EQ(depth(), 1u);
}

TEST_F(Preview, InEditModeOnlyScreensWithCheckButtonsOpenItAndShareTheirSelection) {
  const ListItem asset = std::make_shared<ZVAssetInfo>();
  phone.run([&] {
    grid->show({{}, {asset}});
    grid->setEditing(true);
  });
  driver.settle();
  open(0);
  ASSERT_EQ(depth(), 1u);
  phone.run([&] { grid->selectedUseCheckButton = true; });
  open(0);
  phone.screenshot("preview-10-check");
  driver.tap(ui::picture("upload_check_l_on"));
  EXPECT_TRUE(phone.get([&] { return grid->selectedSet().isEmpty(); }));
  driver.tap(ui::picture("preview_check_off"));
  EXPECT_TRUE(phone.get([&] { return grid->selectedSet().contains(asset); }));
}

TEST(PreviewItems, AFlatIndexCountsThroughTheSections) {
  const ListSections sections = sectionsOf({2, 0, 3});
  IndexPath path;
  EXPECT_EQ(ZVContainerViewController::itemObjectAtIndex(2, sections, &path), sections[2][0]);
  EXPECT_EQ(path, (IndexPath{2, 0}));
  EXPECT_FALSE(ZVContainerViewController::itemObjectAtIndex(5, sections));
  EXPECT_FALSE(ZVContainerViewController::itemObjectAtIndex(-1, sections));
}

}  // namespace
