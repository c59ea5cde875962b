#include <gtest/gtest.h>

#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/TableView.h"
#include "platform/ui/lists/TransitionLayout.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/testing/Phone.h"
#include "platform/ui/touch/LongPressGesture.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Label.h"

namespace ui {
namespace {

using testing::Phone;

class NumberCell final : public CollectionCell {
 public:
  std::shared_ptr<Label> label = contentView()->add(std::make_shared<Label>());
  std::shared_ptr<Button> button = contentView()->add(std::make_shared<Button>());
  std::string* log = nullptr;
  void prepareForReuse() override { *log += "reuse "; }
  void layout() override {
    CollectionCell::layout();
    label->setFrame(contentView()->bounds());
    button->setFrame(QRectF(0, 0, 30, 30));
  }
};

/// A grid in a navigation controller that writes down what it is told.
class GridPage final : public ViewController,
                       public CollectionDataSource,
                       public CollectionDelegate {
 public:
  explicit GridPage(std::vector<int> counts) : counts(std::move(counts)) {}

  void viewDidLoad() override {
    auto layout = std::make_shared<FlowLayout>();
    layout->setItemSize({(375.0 - 3) / 4, 93});
    layout->setItemSpacing(1);
    layout->setLineSpacing(1);
    grid = view()->add(std::make_shared<CollectionView>(layout, view()->bounds()));
    grid->setResizing(kFills);
    grid->registerCell<NumberCell>("number");
    grid->registerCell<NumberCell>("header");
    grid->setDataSource(this);
    grid->setDelegate(this);
  }
  int numberOfSections(CollectionView&) override { return static_cast<int>(counts.size()); }
  int numberOfItemsInSection(CollectionView&, int section) override { return counts[section]; }
  CellPtr cellForItemAtIndexPath(CollectionView& list, IndexPath path) override {
    ++made;
    const CellPtr cell = list.dequeueCell("number");
    auto& number = static_cast<NumberCell&>(*cell);
    number.log = &cellLog;
    number.label->setText(QString("%1%2/%3").arg(prefix).arg(path.section).arg(path.item));
    number.button->offAll();
    number.button->onTap([this, &number](Control&) {
      log += "press" + std::to_string(number.indexPath().item) + " ";
    });
    return cell;
  }

  CellPtr viewForElement(CollectionView& list, ElementKind, IndexPath path) override {
    const CellPtr header = list.dequeueCell("header");
    auto& number = static_cast<NumberCell&>(*header);
    number.log = &cellLog;
    number.label->setText(QString("section %1").arg(path.section));
    return header;
  }

  void willBeginDragging(ScrollView&) override { log += "begin "; }
  void didScroll(ScrollView& view) override {
    if (!log.ends_with("scroll ")) log += "scroll ";
    last = view.offset().y();
  }
  void willEndDragging(ScrollView&, QPointF velocity, QPointF& target) override {
    log += velocity.y() < 0 ? "will-end(up) " : velocity.y() > 0 ? "will-end(down) " : "will-end ";
    if (aim) target.setY(*aim);
  }
  void didEndDragging(ScrollView&, bool decelerates) override {
    log += decelerates ? "end(rolls) " : "end ";
  }
  void didEndDecelerating(ScrollView&) override { log += "rest "; }
  void didSelectItemAtIndexPath(CollectionView&, IndexPath path) override {
    log += "select" + std::to_string(path.item) + " ";
  }

  std::vector<int> counts;
  std::shared_ptr<CollectionView> grid;
  std::string log;
  std::string cellLog;
  QString prefix;
  std::optional<double> aim;
  double last = 0;
  int made = 0;
};

struct Grid : ::testing::Test {
  Phone phone;
  std::shared_ptr<GridPage> page;

  void begin(std::vector<int> counts) {
    phone.show([&] {
      page = std::make_shared<GridPage>(std::move(counts));
      return std::make_shared<NavigationController>(page);
    });
    page->log.clear();
  }
  void TearDown() override {
    phone.run([this] { page.reset(); });
  }
  double offset() {
    double y = 0;
    phone.run([&] { y = page->grid->offset().y(); });
    return y;
  }
};

TEST_F(Grid, AFingerPlaysTheWholeDrag) {
  begin({1000});
  EXPECT_EQ(offset(), -64) << "a list at rest begins below the bars";
  phone.driver.drag({200, 500}, {200, 300}, 0.15);
  phone.driver.settle();
  EXPECT_EQ(page->log, "begin scroll will-end(up) end(rolls) scroll rest ");
  EXPECT_GT(offset(), 136 + 50);

  // A touch stops it, exactly one rest, and presses nothing. A quick next one does.
  page->log.clear();
  phone.driver.drag({200, 500}, {200, 200}, 0.1);
  phone.driver.wait(0.1);
  phone.driver.tap(QPointF(250, 300));
  EXPECT_EQ(page->log, "begin scroll will-end(up) end(rolls) scroll rest ");
  page->log.clear();
  phone.run([] { Screen::main().touches().down(1, {250, 300}); });
  phone.run([] { Screen::main().touches().up(1, {250, 300}); });
  EXPECT_TRUE(page->log.starts_with("select")) << page->log;

  // The callee may choose where it comes to rest.
  page->log.clear();
  page->aim = 1000;
  phone.driver.drag({200, 500}, {200, 400}, 0.15);
  phone.driver.settle();
  EXPECT_EQ(offset(), 1000);
}

TEST_F(Grid, TheWheelPlaysTheSameDrag) {
  begin({1000});
  phone.driver.wheel({200, 400}, {0, -120});
  phone.driver.settle();
  EXPECT_EQ(page->log, "begin scroll will-end end ");
  EXPECT_EQ(offset(), 56);

  // It has nothing to release, so it pulls nothing down.
  phone.driver.wheel({200, 400}, {0, 400});
  phone.driver.wait(0.05);
  EXPECT_EQ(offset(), -64);
}

TEST_F(Grid, OnlyWhatIsSeenExists) {
  begin({50'000, 0, 50'000});
  phone.run([this] {
    CollectionView& grid = *page->grid;
    EXPECT_EQ(grid.visiblePaths().size(), 28U) << "four columns fit, by a hair";
    EXPECT_EQ(grid.frameOf(IndexPath{0, 5}).topLeft(), QPointF(94, 94));
    page->made = 0;
    grid.scrollTo({2, 49'999}, CollectionView::Position::bottom, false);
    EXPECT_EQ(grid.visiblePaths().back(), (IndexPath{2, 49'999}));
    EXPECT_LE(page->made, 40);
    EXPECT_NE(page->cellLog, "") << "cells are used again";
    EXPECT_EQ(grid.cellAt({0, 0}), nullptr);
    EXPECT_EQ(grid.pathAt(grid.frameOf(IndexPath{2, 7}).center()), (IndexPath{2, 7}));
  });
}

TEST_F(Grid, APinnedHeaderCoversItsCellsWhateverElseIsInTheList) {
  begin({40, 40, 40});
  phone.run([this] {
    page->grid->insert(std::make_shared<View>(), 0);  // as a refresh control is
    auto layout = std::make_shared<FlowLayout>();
    layout->setItemSize({93, 93});
    layout->setHeaderSize({375, 36});
    layout->setPinsHeaders(true);
    page->grid->setLayout(layout, false);
  });
  for (const int section : {0, 1, 2}) {
    phone.run([&] { page->grid->scrollTo({section, 20}, CollectionView::Position::top, false); });
    phone.driver.settle();
    EXPECT_TRUE(phone.driver.sees(QString("section %1").arg(section))) << section;
  }
  const double top = phone.driver.frameOf("section 2").top();
  for (const double room : {50, -50}) {  // as a refresh makes it, also in the middle of the list
    phone.run([&] { page->grid->addToInset({0, room, 0, 0}); });
    phone.driver.settle();
    EXPECT_EQ(phone.driver.frameOf("section 2").top(), room > 0 ? top + room : top);
  }
}

TEST_F(Grid, EachTapSelectsAndTheSelectionOutlivesAPush) {
  begin({20});
  phone.driver.tap(phone.driver.frameOf("0/6").center(), 2);
  EXPECT_EQ(page->log, "select6 ") << "a double click";
  phone.driver.tap("0/6");
  EXPECT_EQ(page->log, "select6 select6 ");
  phone.run(
      [this] { page->navigationController()->push(std::make_shared<ViewController>(), true); });
  phone.driver.settle();
  phone.run([this] { page->navigationController()->pop(true); });
  phone.driver.settle();
  phone.run([this] {
    EXPECT_EQ(page->grid->selectedPath(), (IndexPath{0, 6}));
    EXPECT_TRUE(page->grid->cellAt({0, 6})->isSelected());
    page->grid->reload();
    EXPECT_FALSE(page->grid->selectedPath().isValid());
  });
}

/// On the cell itself, and on a button in it.
TEST_F(Grid, ATapOutlivesAChangeUnlessAnotherItemComesUnderTheFinger) {
  struct Change {
    const char* what;
    std::function<void(CollectionView&)> run;
    std::string onCell, onButton;
  };
  const auto remove = [this](CollectionView& grid, int item) {
    --page->counts[0];
    grid.update({.deletedItems = {{0, item}}, .deletedSections = {}, .layout = nullptr});
  };
  const Change changes[] = {
      {"reload", [](auto& grid) { grid.reload(); }, "select14 ", "press14 "},
      {"two reloads",
       [](auto& grid) {
         grid.reload();
         grid.layoutNow();
         grid.reload();
         grid.reload();
       },
       "select14 ", "press14 "},
      {"reload of some items",
       [](auto& grid) {
         grid.reloadItems({{0, 12}, {0, 14}, {0, 13}});
       },
       "select14 ", "press14 "},
      {"reload that begins with another row",
       [](auto& grid) {
         grid.reload();
         grid.setOffset({0, 100});
       },
       "select14 ", "press14 "},
      {"other items",
       [this](auto& grid) {
         page->prefix = "new ";
         grid.reload();
       },
       "", ""},
      {"fewer items",
       [this](auto& grid) {
         page->counts = {14};
         grid.reload();
       },
       "", ""},
      {"the item before it goes", [=](auto& grid) { remove(grid, 13); }, "select13 ", ""},
      {"the item goes", [=](auto& grid) { remove(grid, 14); }, "", ""},
      {"it is scrolled away",
       [](auto& grid) {
         grid.setOffset({0, 2000});
       },
       "", ""},
  };
  begin({400});
  for (const Change& change : changes) {
    const auto tapMeanwhile = [&](QPointF inCell) {
      phone.run([&] {
        page->counts = {400};
        page->prefix.clear();
        page->grid->reload();
        page->grid->layoutNow();
        page->grid->setOffset({0, 80});
      });
      phone.driver.settle();
      const QPointF at = phone.driver.frameOf("0/14").topLeft() + inCell;
      phone.run([&] {
        Screen::main().touches().down(1, at);
        page->log.clear();
        change.run(*page->grid);
        Screen::main().touches().up(1, at);
      });
      phone.driver.settle();
      return QString::fromStdString(page->log).remove("scroll ").toStdString();
    };
    EXPECT_EQ(tapMeanwhile({60, 60}), change.onCell) << change.what;
    EXPECT_EQ(tapMeanwhile({15, 15}), change.onButton) << change.what;
  }
}

TEST_F(Grid, AFingerThatMovesSidewaysOpensNothing) {
  begin({20});
  phone.driver.drag({200, 300}, {100, 300});
  phone.driver.settle();
  EXPECT_EQ(page->log, "");
}

/// Its place may be another item's by then.
TEST_F(Grid, ACellThatIsLeavingIsNotPressedAnyMore) {
  begin({400});
  const QPointF at = phone.driver.frameOf("0/14").center();
  phone.run([&] {
    const auto press = std::make_shared<LongPressGesture>(0.2);
    press->addTarget([&](Gesture&) { page->log += "held "; });
    page->grid->cellAt({0, 14})->addGesture(press);
    Screen::main().touches().down(0, at);
    auto column = std::make_shared<FlowLayout>();
    column->setItemSize({375, 93});
    page->grid->setLayout(column, true);
    page->grid->reload();
  });
  phone.driver.wait(0.25);
  phone.run([&] { Screen::main().touches().up(0, at); });
  phone.driver.settle();
  EXPECT_EQ(page->log, "");
}

/// Its new cells lay the page out in the middle of the change.
TEST_F(Grid, AListThatIsReloadedWhileABarGoesKeepsItsRoom) {
  begin({200});
  phone.run([&] {
    for (const bool isHidden : {true, false}) {
      page->grid->reload();
      page->grid->frameOf({0, 0});  // it knows their places, but has none yet
      page->view()->setNeedsLayout();
      page->navigationController()->setBarHidden(isHidden, false);
      EXPECT_EQ(page->grid->inset().top(), isHidden ? 20 : 64);
    }
  });
}

TEST_F(Grid, DeletedItemsLeaveAndOthersMoveUp) {
  begin({6, 3, 4});
  const CollectionCell* moving = nullptr;
  bool finished = false;
  phone.run([&] {
    moving = page->grid->cellAt({0, 5}).get();
    page->counts = {4, 4};
    page->grid->update(
        {.deletedItems = {{0, 0}, {0, 2}}, .deletedSections = {1}, .layout = nullptr},
        [&](bool whole) { finished = whole; });
    EXPECT_EQ(page->grid->cellAt({0, 3}).get(), moving) << "the same cell, under its new path";
    EXPECT_NE(moving->seenFrame(), moving->frame());
  });
  phone.driver.settle();
  EXPECT_TRUE(finished);
  phone.run([&] {
    EXPECT_EQ(page->grid->numberOfSections(), 2);
    EXPECT_EQ(page->grid->visiblePaths().size(), 8U);
  });
}

TEST_F(Grid, DeletingAtTheEndLeavesNoCellBehind) {
  begin({200});
  phone.run([&] {
    page->grid->setOffset(page->grid->largestOffset());
    page->grid->layoutNow();
    CollectionView::Batch batch;
    for (int item = 100; item < 200; ++item) batch.deletedItems.insert({0, item});
    page->counts = {100};
    page->grid->update(batch);
  });
  phone.driver.settle();
  phone.run([&] {
    const auto& children = page->grid->children();
    const auto cells = std::count_if(children.begin(), children.end(), [](const ViewPtr& child) {
      return !child->isHidden() && dynamic_cast<NumberCell*>(child.get());
    });
    EXPECT_EQ(cells, std::ssize(page->grid->visibleCells()));
  });
}

TEST_F(Grid, APinchMovesBetweenTwoLayouts) {
  begin({1000});
  std::shared_ptr<TransitionLayout> transition;
  std::string ends;
  const auto start = [&] {
    phone.run([&] {
      auto dense = std::make_shared<FlowLayout>();
      dense->setItemSize({51, 51});
      dense->setItemSpacing(3);
      dense->setLineSpacing(3);
      transition = page->grid->startTransition(dense, [&](bool done) { ends += done ? '+' : '-'; });
      transition->setProgress(0.5);
      page->grid->layoutNow();
      EXPECT_EQ(&page->grid->collectionLayout(), transition.get());
      EXPECT_NEAR(page->grid->cellAt({0, 0})->width(), 72, 0.6);
    });
  };
  start();
  phone.run([&] { page->grid->cancelTransition(); });
  phone.driver.settle();
  phone.run([&] { EXPECT_EQ(page->grid->cellAt({0, 0})->width(), 93); });
  start();
  phone.run([&] { page->grid->finishTransition(); });
  phone.driver.settle();
  phone.run([&] {
    EXPECT_EQ(page->grid->frameOf(IndexPath{0, 7}).top(), 54) << "seven columns";
    transition.reset();
  });
  EXPECT_EQ(ends, "-+");
}

struct Zooming final : Object, ScrollDelegate {
  ViewPtr picture = std::make_shared<View>(QRectF(0, 0, 300, 200));
  View* viewForZooming(ScrollView&) override { return picture.get(); }
};

TEST(Zoom, KeepsThePlaceUnderTheFingersAndGivesTheEdgeToThePageAround) {
  const auto zooming = std::make_shared<Zooming>();
  Phone phone;
  std::shared_ptr<ScrollView> pages;
  std::shared_ptr<ScrollView> inner;
  phone.run([&] {
    pages = phone.window().add(std::make_shared<ScrollView>(QRectF(0, 0, 300, 400)));
    pages->setPaging(true);
    pages->setContentSize({900, 400});
    inner = pages->add(std::make_shared<ScrollView>(QRectF(0, 0, 300, 400)));
    inner->setDelegate(zooming.get());
    inner->add(zooming->picture);
    inner->setZoomRange(1, 4);
    inner->setZoom(1);
    EXPECT_EQ(zooming->picture->frame(), QRectF(0, 100, 300, 200)) << "in the middle while small";
  });
  phone.driver.pinch({100, 200}, 100, 200);
  phone.driver.settle();
  phone.run([&] {
    EXPECT_NEAR(inner->zoom(), 2, 0.2);
    EXPECT_NEAR(zooming->picture->fromScreen({100, 200}).x(), 100, 8);
  });
  phone.driver.drag({200, 200}, {20, 200}, 0.3);
  phone.driver.settle();
  phone.driver.drag({200, 200}, {20, 200}, 0.3);
  phone.driver.settle();
  phone.run([&] {
    EXPECT_NEAR(inner->offset().x(), inner->largestOffset().x(), 0.5);
    EXPECT_EQ(pages->offset().x(), 300) << "at the edge the next drag turns the page";
    pages->removeFromParent();
    pages.reset();
    inner.reset();
    zooming->picture.reset();
  });
}

TEST(Paging, APageThatWasPushedSlowlyIsInItsPlaceSoon) {
  Phone phone;
  std::shared_ptr<ScrollView> pages;
  phone.run([&] {
    pages = phone.window().add(std::make_shared<ScrollView>(QRectF(0, 0, 300, 400)));
    pages->setPaging(true);
    pages->setContentSize({900, 400});
  });
  phone.driver.drag({220, 200}, {100, 200}, 0.4);
  phone.driver.wait(0.5);
  phone.run([&] {
    EXPECT_NEAR(pages->offset().x(), 300, 5);
    pages->removeFromParent();
    pages.reset();
  });
}

class Rows final : public ViewController, public TableDataSource, public TableDelegate {
 public:
  std::vector<QString> names{"一", "二", "三", "四"};
  std::shared_ptr<TableView> table;
  int hidden = -1;
  int selected = -1;

  void viewDidLoad() override {
    table = view()->add(std::make_shared<TableView>(TableStyle::plain, view()->bounds()));
    table->registerCell<TableCell>("row");
    table->setDataSource(this);
    table->setDelegate(this);
  }
  int numberOfRowsInSection(TableView&, int) override { return static_cast<int>(names.size()); }
  CellPtr cellForRowAtIndexPath(TableView& table, IndexPath path) override {
    const auto cell = table.dequeue<TableCell>("row");
    cell->textLabel()->setText(names[path.item]);
    return cell;
  }
  std::optional<double> heightForRowAtIndexPath(TableView&, IndexPath path) override {
    return path.item == hidden ? 0 : 50;
  }
  std::optional<QString> actionTitleForRowAtIndexPath(TableView&, IndexPath) override {
    return "删除";
  }
  void didSelectRowAtIndexPath(TableView&, IndexPath path) override { selected = path.item; }
  void commitDeleteForRowAtIndexPath(TableView& table, IndexPath path) override {
    names.erase(names.begin() + path.item);
    table.deleteRow(path);
  }
};

TEST(Table, IndexLettersLeadToTheirRowsAndGoWithIt) {
  struct Indexed final : Object, TableDataSource {
    int numberOfSections(TableView&) override { return 3; }
    int numberOfRowsInSection(TableView&, int) override { return 20; }
    CellPtr cellForRowAtIndexPath(TableView&, IndexPath path) override {
      const auto cell = std::make_shared<TableCell>();
      cell->textLabel()->setText(QString("row %1/%2").arg(path.section).arg(path.item));
      return cell;
    }
    QString titleForHeaderInSection(TableView& table, int section) override {
      return sectionIndexTitles(table)[section];
    }
    QStringList sectionIndexTitles(TableView&) override { return {"A", "B", "C"}; }
  };
  Phone phone;
  const auto source = std::make_shared<Indexed>();
  std::shared_ptr<TableView> table;
  phone.run([&] {
    Window& window = phone.window();
    table = window.add(std::make_shared<TableView>(TableStyle::plain, window.bounds()));
    table->setDataSource(source.get());
    window.layoutNow();
  });
  const QRectF screen = phone.window().bounds();
  phone.driver.tap(QPointF(screen.right() - 9, screen.center().y()));
  EXPECT_GT(phone.driver.frameOf("row 1/0").top(), phone.driver.frameOf("B").bottom());

  phone.run([&] {
    Window& window = phone.window();
    ASSERT_EQ(window.children().size(), 2u);
    table->setHidden(true);
    EXPECT_TRUE(window.children().back()->isHidden());
    table->removeFromParent();
    EXPECT_TRUE(window.children().empty());
  });
}

TEST(Wheel, StopsAtTheEdges) {
  struct Case {
    double start;
    std::vector<double> notches;
    double end;
  };
  const Case cases[] = {{100, {60, 60, 60, 60}, 0},
                        {1200, {-600, -600}, 1333},
                        {0, {-60, 60, 60, 60}, 0},
                        {0, {60, 60}, 0}};
  for (const Case& each : cases) {
    Phone phone;
    ScrollView* list = nullptr;
    phone.run([&] {
      list = phone.window().add(std::make_shared<ScrollView>(phone.window().bounds())).get();
      list->setContentSize({375, 2000});
      list->setOffset({0, each.start});
    });
    bool passed = false;
    for (const double notch : each.notches) {
      phone.driver.wheel({100, 300}, {0, notch});
      phone.driver.wait(0.1);
      passed = passed || list->offset().y() < 0 || list->offset().y() > 1333;
    }
    phone.driver.settle();
    EXPECT_FALSE(passed) << each.start << " " << each.notches[0];
    EXPECT_EQ(list->offset().y(), each.end);
  }
}

TEST(Table, TheHeaderViewsThatTheDelegateGivesComeBack) {
  struct Headed final : Object, TableDataSource, TableDelegate {
    std::vector<ViewPtr> headers;
    int numberOfSections(TableView&) override { return static_cast<int>(headers.size()); }
    int numberOfRowsInSection(TableView&, int section) override { return section == 2 ? 50 : 0; }
    CellPtr cellForRowAtIndexPath(TableView& table, IndexPath) override {
      return table.dequeueCell("row");
    }
    std::optional<double> heightForHeaderInSection(TableView&, int) override { return 40; }
    ViewPtr viewForHeaderInSection(TableView&, int section) override { return headers[section]; }
  };
  Phone phone;
  std::shared_ptr<Headed> source;
  std::shared_ptr<TableView> table;
  phone.run([&] {
    source = std::make_shared<Headed>();
    for (const char* title : {"A", "B", "C"}) {
      source->headers.push_back(std::make_shared<Button>(title));
    }
    table = phone.window().add(
        std::make_shared<TableView>(TableStyle::grouped, phone.window().bounds()));
    table->registerCell<TableCell>("row");
    table->setDataSource(source.get());
    table->setDelegate(source.get());
  });
  const auto expectAll = [&](const char* when) {
    phone.driver.settle();
    EXPECT_EQ(phone.driver.texts(), (QStringList{"A", "B", "C"})) << when;
  };
  expectAll("at first");
  phone.run([&] { table->reload(); });
  expectAll("after a reload");
  phone.run([&] {
    table->setOffset(table->largestOffset());
    table->setOffset({0, 0});
  });
  expectAll("after a look at the end");
  phone.run([&] { table->removeFromParent(), table.reset(), source.reset(); });
}

TEST(Table, ARowIsSwipedOpenAndDeleted) {
  Phone phone;
  std::shared_ptr<Rows> page;
  phone.show([&] { return page = std::make_shared<Rows>(); });
  phone.driver.drag({300, 95}, {200, 97}, 0.2);
  phone.driver.settle();
  phone.driver.tap("删除");
  phone.driver.settle();
  EXPECT_EQ(phone.driver.texts(), (QStringList{"一", "三", "四"}));
  phone.run([&] {
    page->hidden = 1;
    page->table->reload();
  });
  phone.driver.settle();
  EXPECT_EQ(phone.driver.texts(), (QStringList{"一", "四"}));
  phone.run([&] { page.reset(); });
}

TEST(Table, AReloadForgetsTheRowThatWasSwipedOpen) {
  Phone phone;
  std::shared_ptr<Rows> page;
  phone.show([&] { return page = std::make_shared<Rows>(); });
  phone.driver.drag({300, 95}, {200, 97}, 0.2);
  phone.driver.settle();
  phone.run([&] { page->table->reload(); });
  phone.driver.settle();
  phone.driver.tap("四");
  EXPECT_EQ(page->selected, 3) << "the tap closed what was closed already";
  phone.run([&] { page.reset(); });
}

}  // namespace
}  // namespace ui
