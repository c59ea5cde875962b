#include <gtest/gtest.h>

#include "app/shared/views/bars/PathRow.h"
#include "app/shared/views/bars/ZVCustomNavigationBar.h"
#include "app/shared/views/bars/ZVNavigationItem.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/shared/views/controls/SegmentedView.h"
#include "app/shared/views/controls/ZVSlider.h"
#include "app/shared/views/controls/ZVTitleChouseView.h"
#include "app/shared/views/drawing/ImageBlurGlass.h"
#include "app/shared/views/drawing/ImageColor.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "app/shared/views/drawing/ViewFrame.h"
#include "app/shared/views/drawing/ViewSugar.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "platform/ui/controls/SegmentedControl.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/testing/Phone.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Drawing.h"

using ui::Image;
using ui::View;

namespace {

class Views : public ::testing::Test {
 protected:
  ~Views() override {
    phone.run([this] { view.reset(); });
  }
  template <class T, class... Values>
  std::shared_ptr<T> add(Values... values) {
    std::shared_ptr<T> added;
    phone.run([&] { view = added = phone.window().add(std::make_shared<T>(values...)); });
    phone.driver.settle();
    return added;
  }
  QStringList log;  // outlives the views
  ui::testing::Phone phone;
  ui::ViewPtr view;
};

TEST_F(Views, TabsTellWhenTheyChange) {
  const auto tabs = add<SegmentedView>(QRectF(0, 0, 320, 44));
  phone.run([&] {
    tabs->setAction([this](SegmentedView& tabs) { log << QString::number(tabs.selectedIndex()); });
    tabs->setSectionTitles({"a", "b", "c", "d", "e", "f"});
  });
  phone.driver.tap("b");
  phone.driver.settle();
  phone.driver.tap("b");
  phone.driver.settle();
  EXPECT_EQ(log, QStringList("1"));
  phone.run([&] {
    tabs->setSelectedIndex(1);
    tabs->removeFromParent();
    tabs->setSelectedIndex(0);
  });
  EXPECT_EQ(log, QStringList({"1", "1"}));
}

TEST_F(Views, LowControlsTakeTheTouchesOfTheirWholeBar) {
  const auto bar = add<View>(QRectF(0, 0, 375, 44));
  phone.run([&] {
    const PathRow row(*bar, "b", 5);
    row.leftButton->onTap([&](ui::Control&) { log << "folder"; });
    row.actionButton->onTap([&](ui::Control&) { log << "action"; });
  });
  for (const double y : {2, 42}) {
    phone.driver.tap(QPointF(100, y));
    phone.driver.tap(QPointF(320, y));
  }
  EXPECT_EQ(log, QStringList({"folder", "action", "folder", "action"}));
  log.clear();
  phone.run([&] {
    bar->removeChildren();
    const auto titles = std::make_shared<ui::SegmentedControl>(QStringList{"a", "b"});
    titles->on(ui::ControlEvent::valueChanged, [&, titles = titles.get()](ui::Control&) {
      log << titles->titles()[titles->selectedIndex()];
    });
    bar->add(titles)->setFrame(QRectF(100, 7.5, 100, 29));
  });
  phone.driver.tap(QPointF(175, 2));
  phone.driver.tap(QPointF(125, 42));
  EXPECT_EQ(log, QStringList({"b", "a"}));
}

struct ChooserPage final : ui::ViewController, ZVTitleChouseViewDelegate {
  explicit ChooserPage(QStringList& log) : log(log) {}
  void willDismissWithSelectedObject(ZVTitleChouseView&, const ZVTCbjectPtr& object) override {
    log << (object ? object->text : "none");
  }
  QStringList& log;
};

TEST_F(Views, AChooserKeepsOneChoiceInEachGroup) {
  std::shared_ptr<ChooserPage> page;
  phone.show([&] { return page = std::make_shared<ChooserPage>(log); });
  const auto entry = [](const QString& text, bool selected, bool enable = true) {
    return std::make_shared<ZVTCbject>(ZVTCbject{text, 0, selected, enable});
  };
  const ZVTitleChouseView::Groups groups{{entry("time", true), entry("name", false)},
                                         {entry("list", true), entry("grid", false, false)}};
  const auto open = [&] {
    phone.run([&] { ZVTitleChouseView::showInViewController(*page, groups); });
    phone.driver.settle();
  };
  const auto isChosen = [&](int group, int row) {
    const auto button = groups[group][row]->button.lock();
    return button && button->isSelected();
  };
  open();
  phone.driver.tap(phone.driver.frameOf("grid").center());
  EXPECT_TRUE(log.isEmpty()) << "it is disabled";
  phone.driver.tap("name");
  EXPECT_TRUE(!isChosen(0, 0) && isChosen(0, 1) && isChosen(1, 0));
  phone.driver.settle();
  EXPECT_FALSE(phone.driver.sees("time"));
  open();
  phone.driver.tap({200, 600}, 2);
  EXPECT_EQ(log, QStringList({"name", "none"})) << "once, however often it is tapped";
  phone.driver.settle();
  phone.run([&] { page.reset(); });
}

TEST_F(Views, ASliderIsDraggedOnlyByItsBubble) {
  const auto slider = add<ZVSlider>(QRectF(199, 100, 176, 337), true);
  phone.run([&] {
    slider->on(ui::ControlEvent::valueChanged, [&](ui::Control&) { log << "moved"; });
    slider->on(ui::ControlEvent::cancel, [&](ui::Control&) { log << "end"; });
    slider->on(ui::ControlEvent::upInside, [&](ui::Control&) { log << "up"; });
  });
  phone.driver.drag({350, 115}, {350, 200});
  EXPECT_TRUE(log.isEmpty()) << "it is hidden";
  phone.run([&] { slider->showContentView(); });
  phone.driver.drag({250, 115}, {250, 200});
  EXPECT_TRUE(log.isEmpty()) << "beside the bubble";
  phone.driver.drag({350, 115}, {350, 265}, 0.3, true);
  EXPECT_NEAR(slider->value(), 0.5, 0.01);
  EXPECT_FALSE(slider->dayAndYearLabel()->isHidden());
  phone.driver.settle();
  EXPECT_EQ(slider->contentView()->width(), 176);
  phone.run([&] { ui::Screen::main().touches().move(0, {100, 900}); });
  EXPECT_EQ(slider->value(), 1) << "far away it still holds";
  phone.run([&] { ui::Screen::main().touches().up(0, {100, 900}); });
  log.removeDuplicates();
  EXPECT_EQ(log, QStringList({"moved", "end"}));
  phone.driver.wait(1.9);
  EXPECT_FALSE(slider->contentView()->isHidden());
  phone.driver.wait(0.5);
  EXPECT_TRUE(slider->contentView()->isHidden());
  phone.run([&] { slider->setValue(-3); });
  EXPECT_EQ(slider->value(), 0);
}

TEST_F(Views, LongTitlesAreCutAndCustomItemsMoveToTheEdge) {
  phone.run([&] {
    ZVNavigationItem item;
    item.setTitle("照片");
    EXPECT_EQ(item.title(), "照片");
    const QString length = QString("很长的文件夹名").repeated(6);
    item.setTitle(length);
    EXPECT_TRUE(item.title().endsWith("...") && length.startsWith(item.title().chopped(3)));
    EXPECT_EQ(item.completeTitle(), length);
    item.setTitle(QString::fromUtf8("😀").repeated(60));
    EXPECT_FALSE(item.title().chopped(3).back().isHighSurrogate()) << "half a letter";

    const auto custom = uploadBarButtonItemWithTaget({});
    item.setLeftItem(custom);
    EXPECT_EQ(item.leftItems().size(), 2u);
    EXPECT_EQ(item.leftItems().front()->width(), -8);
    EXPECT_EQ(item.leftItem(), custom);
    item.setLeftItems({custom, ui::BarItem::text("x")});
    EXPECT_EQ(item.leftItems().size(), 2u);
    item.setLeftItem(nullptr);
    EXPECT_TRUE(item.leftItems().empty()) << "the back button comes again";
  });
}

TEST_F(Views, APromptMakesTheBarHigher) {
  const auto bar = add<ZVCustomNavigationBar>();
  phone.run([&] {
    const auto label = std::make_shared<ui::Label>("prompt");
    bar->setPromptLabel(label);
    EXPECT_EQ(bar->sizeThatFits({375, 0}).height(), 44 + 9 + label->sizeThatFits({}).height());
  });
}

TEST_F(Views, OnlyTheUsualEmptyViewLetsTouchesThrough) {
  phone.run([&] {
    const QPointF middle(187, 333);
    EXPECT_FALSE(ZVEmptyView::initWithEmptyImage({}, "a", "b")->hitTest(middle));
    EXPECT_TRUE(ZVEmptyView::initWithEmptyText("a")->hitTest(middle));
    const auto plain = ZVEmptyView::initWithFullText("nothing here", {}, "link", {});
    EXPECT_EQ(views::firstViewOfClass<ui::Label>(*plain)->text(), "nothing here");
  });
  phone.run([&] {
    view = phone.window().add(
        ZVEmptyView::initWithFullText("see all files", {}, "all", [this] { log << "tapped"; }));
  });
  phone.driver.settle();
  phone.driver.tap(QPointF(180, 333));
  phone.driver.tap(QPointF(150, 333));
  EXPECT_EQ(log, QStringList("tapped"));
}

TEST_F(Views, AreFoundAndPlaced) {
  phone.run([&] {
    const auto root = std::make_shared<View>(QRectF(10, 20, 300, 300));
    const auto scroll = root->add(std::make_shared<ui::ScrollView>(QRectF(0, 30, 300, 200)));
    const auto inner = scroll->add(std::make_shared<View>(QRectF(5, 500, 40, 10)));
    const auto button = inner->add(std::make_shared<ui::Button>("ok"));
    scroll->setOffset({0, 200});
    EXPECT_EQ(views::screenFrame(*inner), QRectF(15, 350, 40, 10));
    EXPECT_EQ(views::screenPosition(*inner), QPointF(15, 550));
    EXPECT_EQ(views::offsetFromView(*inner, root.get()), QPointF(5, 530));
    EXPECT_EQ(views::findFirstScrollView(*root), scroll.get());
    EXPECT_EQ(views::firstParentOfClass<ui::ScrollView>(*button), scroll.get());
    EXPECT_EQ(views::findChildWithDescendant(*root, button.get()), scroll.get());
    EXPECT_EQ(views::findChildWithDescendant(*root, root.get()), nullptr);
    EXPECT_EQ(views::findSubview(*root, "Button"), button.get());
    EXPECT_EQ(views::findSubview(*root, "Button", false), nullptr);
    EXPECT_EQ(views::findSubview(*root, "Button", QString("ok")), button.get());
    setRight(*inner, 100);
    setBottom(*inner, 100);
    EXPECT_EQ(inner->frame(), QRectF(60, 90, 40, 10));
    setWidth(*inner, 20);
    setCenterY(*inner, 50);
    EXPECT_EQ(inner->frame(), QRectF(60, 45, 20, 10));
  });
}

TEST_F(Views, PicturesStretchAndChangeColour) {
  phone.run([&] {
    const auto sized = [](int width, int height) {
      return Image(QImage(width, height, QImage::Format_RGB32));
    };
    EXPECT_EQ(autoResizableImage(sized(21, 20)).capInsets(), QMarginsF(10, 9, 10, 9));
    EXPECT_EQ(autoResizableImageInSize(sized(21, 20), {10, 100}).capInsets(),
              QMarginsF(5, 9, 5, 9));
    EXPECT_EQ(stretchableImageByCenter(sized(21, 20)).capInsets(), QMarginsF(10, 9, 10, 10));

    const Image lined = imageWithSizeBottomBorderColor({4, 4}, Qt::white, Qt::red);
    EXPECT_EQ(lined.pixels().pixelColor(0, 7), QColor(Qt::red));
    EXPECT_EQ(lined.pixels().pixelColor(0, 6), QColor(Qt::white)) << "one pixel, not more";

    // The blur shows only where the mask is opaque.
    const Image halves = addImage(imageWithSize({40, 40}, Qt::white),
                                  imageWithSize({20, 40}, Qt::black), QRectF(0, 0, 20, 40));
    const Image mask = imageWithSize({40, 40}, Qt::black, {0, 20, 0, 0});
    const QImage glass = imgBluredWithRadius(halves, 5, {}, 1, mask).pixels();
    EXPECT_EQ(glass.pixelColor(38, 10), QColor(Qt::black));
    EXPECT_GT(glass.pixelColor(38, 70).lightness(), 50);
  });
}

}  // namespace
