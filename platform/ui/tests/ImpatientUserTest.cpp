#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <random>

#include "base/testing/Seeds.h"
#include "platform/ui/lists/TableView.h"
#include "platform/ui/lists/TransitionLayout.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/PageController.h"
#include "platform/ui/pages/TabBarController.h"
#include "platform/ui/testing/Phone.h"

namespace ui {
namespace {

/// Pages to turn over, each of which can be made larger with two fingers.
class TurnedPictures final : public PageController, public PageSource {
 public:
  TurnedPictures() : PageController(false, 20) {
    setHidesBottomBarWhenPushed(true);
    setSource(this);
    setPage(std::make_shared<Picture>());
  }
  PagePtr pageBefore(PageController&, ViewController&) override {
    return std::make_shared<Picture>();
  }
  PagePtr pageAfter(PageController&, ViewController&) override {
    return std::make_shared<Picture>();
  }

 private:
  class Picture final : public ViewController, public ScrollDelegate {
   public:
    void viewDidLoad() override {
      setAdjustsScrollInsets(false);
      scroll_ = view()->add(std::make_shared<ScrollView>());
      scroll_->setDelegate(this);
      scroll_->setZoomRange(1, 4);
      picture_ = scroll_->add(std::make_shared<View>(QRectF(0, 0, 375, 375)));
    }
    void viewDidLayoutSubviews() override {
      if (scroll_->frame() == view()->bounds()) return;
      scroll_->setFrame(view()->bounds());
      scroll_->setZoom(1);
    }
    View* viewForZooming(ScrollView&) override { return picture_.get(); }

   private:
    std::shared_ptr<ScrollView> scroll_;
    ViewPtr picture_;
  };
};

/// A grid that a pinch makes denser; a tap opens pictures.
class PinchedGrid final : public ViewController,
                          public CollectionDataSource,
                          public CollectionDelegate {
 public:
  void viewDidLoad() override {
    list_ = view()->add(std::make_shared<CollectionView>(layout(columns_), view()->bounds()));
    list_->setResizing(kFills);
    list_->registerCell<CollectionCell>("cell");
    list_->setDataSource(this);
    list_->setDelegate(this);
    const auto pinch = std::make_shared<PinchGesture>();
    pinch->addTarget(
        weakly([this](Gesture& gesture) { pinched(static_cast<PinchGesture&>(gesture)); }));
    list_->addGesture(pinch);
  }
  int numberOfItemsInSection(CollectionView&, int) override { return 5'000; }
  CellPtr cellForItemAtIndexPath(CollectionView& list, IndexPath) override {
    return list.dequeue<CollectionCell>("cell");
  }
  void didSelectItemAtIndexPath(CollectionView&, IndexPath) override {
    navigationController()->push(std::make_shared<TurnedPictures>(), true);
  }

 private:
  static std::shared_ptr<FlowLayout> layout(int columns) {
    auto grid = std::make_shared<FlowLayout>();
    const double side = std::floor(375.0 / columns) - 1;
    grid->setItemSize({side, side});
    grid->setItemSpacing(1);
    grid->setLineSpacing(1);
    return grid;
  }
  void pinched(PinchGesture& pinch) {
    if (pinch.state() == GestureState::changed && !transition_) {
      const int from = std::exchange(columns_, columns_ == 4 ? 7 : 4);
      transition_ = list_->startTransition(layout(columns_), weakly([this, from](bool finished) {
                                             transition_ = nullptr;
                                             if (!finished) columns_ = from;
                                           }));
    }
    if (!transition_) return;
    const double progress = std::min(std::abs(std::log2(pinch.scale())), 1.0);
    if (pinch.isRunning()) return transition_->setProgress(progress);
    progress > 0.4 ? list_->finishTransition() : list_->cancelTransition();
  }

  std::shared_ptr<CollectionView> list_;
  std::shared_ptr<TransitionLayout> transition_;
  int columns_ = 4;
};

/// Rows that can be swiped away; a tap asks, and the answer opens a page.
class SwipedRows final : public ViewController, public TableDataSource, public TableDelegate {
 public:
  void viewDidLoad() override {
    const auto table =
        view()->add(std::make_shared<TableView>(TableStyle::plain, view()->bounds()));
    table->setResizing(kFills);
    table->registerCell("row", [] { return std::make_shared<TableCell>(TableCellStyle::value); });
    table->setRowHeight(55);
    table->setDataSource(this);
    table->setDelegate(this);
  }
  int numberOfRowsInSection(TableView&, int) override { return rows_; }
  CellPtr cellForRowAtIndexPath(TableView& table, IndexPath) override {
    return table.dequeue<TableCell>("row");
  }
  std::optional<QString> actionTitleForRowAtIndexPath(TableView&, IndexPath) override {
    return QStringLiteral("delete");
  }
  void commitDeleteForRowAtIndexPath(TableView& table, IndexPath path) override {
    --rows_;
    table.deleteRow(path);
  }
  void didSelectRowAtIndexPath(TableView& table, IndexPath) override {
    table.deselect(true);
    const auto sheet = Alert::make("row", {}, AlertStyle::sheet);
    sheet->addButton("open", AlertButton::normal, weakly([this] {
                       navigationController()->push(std::make_shared<SwipedRows>(), true);
                     }));
    sheet->addButton("ask", AlertButton::destructive, weakly([this] {
                       const auto alert = Alert::make("sure?", "really");
                       alert->addCancel("no");
                       alert->show(this);
                     }));
    sheet->addCancel("no");
    sheet->show(this);
  }

 private:
  int rows_ = 60;
};

/// No page may appear without being told that it will, or disappear when it was not there.
struct PageOrder final : PageWatcher {
  enum class State { away, coming, shown };
  std::map<const ViewController*, State> states;
  std::string mistakes;

  void willLoad(ViewController& page) override { states[&page] = State::away; }
  void willAppear(ViewController& page) override { states[&page] = State::coming; }
  void didAppear(ViewController& page) override {
    if (states[&page] != State::coming) mistakes += page.className() + " appeared unannounced ";
    states[&page] = State::shown;
  }
  void didDisappear(ViewController& page) override {
    if (states[&page] == State::away) mistakes += page.className() + " disappeared twice ";
    states[&page] = State::away;
  }
};

/// Somebody plays with the phone: taps, flicks, swipes back half-way, pinches and turns the wheel
/// without waiting for anything. Afterwards everything must stand as if he had been patient.
TEST(Pages, SurviveAnImpatientUser) {
  base::testing::forSeeds(6, [](uint64_t seed) {
    const auto order = std::make_shared<PageOrder>();
    testing::Phone phone(seed);
    phone.run([&] { ViewController::setWatcher(order); });
    phone.show([] {
      const auto tabs = std::make_shared<TabBarController>();
      tabs->setPages({std::make_shared<NavigationController>(std::make_shared<SwipedRows>()),
                      std::make_shared<NavigationController>(std::make_shared<PinchedGrid>())});
      return tabs;
    });
    std::mt19937 random(seed);
    const auto pick = [&](int most) { return static_cast<int>(random() % most); };
    const auto point = [&] { return QPointF(pick(375), pick(667)); };
    for (int step = 0; step < 150; ++step) {
      const QPointF at = point();
      switch (pick(8)) {
        case 0:
          phone.driver.drag(at, at + QPointF(0, pick(600) - 300), 0.05 + pick(3) * 0.1);
          break;
        case 1:
          phone.driver.drag(at, at + QPointF(pick(400) - 200, 0), 0.05 + pick(3) * 0.1);
          break;
        case 2:
          phone.driver.drag({4, at.y()}, {40.0 + pick(300), at.y()}, 0.1 + pick(3) * 0.1);
          break;
        case 3:
          phone.driver.wheel(at, QPointF(0, pick(400) - 200));
          break;
        case 4:
          phone.driver.pinch({187, 300}, 80 + pick(200), 80 + pick(200), 0.1);
          break;
        case 5:
          phone.driver.tap(QPointF(pick(375), 640));
          break;
        default:
          phone.driver.tap(at);
      }
      if (pick(3) == 0) phone.driver.wait(pick(10) * 0.05);
    }
    phone.driver.settle();
    phone.run([&] {
      while (!Alert::open().empty()) Alert::open().back()->close(false);
      EXPECT_EQ(order->mistakes, "");
      auto& tabs = static_cast<TabBarController&>(*phone.window().rootController());
      auto& stack = static_cast<NavigationController&>(*tabs.selectedPage());
      EXPECT_TRUE(stack.topPage()->isVisible());
      EXPECT_FALSE(stack.topPage()->isAnimating());
      EXPECT_EQ(stack.topPage()->view()->frame(), tabs.view()->bounds());
      int visible = 0;
      for (const auto& page : stack.pages()) visible += page->isVisible();
      EXPECT_EQ(visible, 1);
    });
  });
}

}  // namespace
}  // namespace ui
