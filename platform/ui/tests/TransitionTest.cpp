#include <gtest/gtest.h>

#include "base/Wait.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/TableView.h"
#include "platform/ui/pages/BarItem.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/pages/PageController.h"
#include "platform/ui/pages/ToolBar.h"
#include "platform/ui/testing/Phone.h"
#include "platform/ui/touch/FingerPath.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Screen.h"

namespace ui {
namespace {

using testing::Phone;

/// A picture page that is pulled down to close it, as the client's preview is: its picture follows
/// the finger while the page's backdrop fades by the percentage.
struct PullDown final : Object, NavigationDelegate, Animator {
  std::shared_ptr<PercentDriven> interaction;
  std::string log;

  std::shared_ptr<Animator> animatorFor(NavigationController&, NavigationOperation, ViewController&,
                                        ViewController&) override {
    return {strong(this), this};
  }
  std::shared_ptr<PercentDriven> interactionFor(NavigationController&, Animator&) override {
    return interaction;
  }
  double duration() const override { return 0.4; }
  void animate(const std::shared_ptr<TransitionContext>& context) override {
    const ViewPtr from = context->from().view();
    const ViewPtr to = context->to().view();
    if (!context->isInteractive()) {
      context->container().add(to);
      log += "push ";
      return context->complete(true);
    }
    context->container().insertBelow(to, from.get());
    const QColor before = from->backgroundColor();
    ui::animate(
        0.4, [&] { from->setBackgroundColor(Qt::transparent); },
        [this, context, from, before](bool) {
          from->setBackgroundColor(before);
          log += context->isCancelled() ? "cancelled " : "done ";
          context->complete(!context->isCancelled());
        });
  }
};

TEST(Transition, AnInteractivePopFollowsThePercentage) {
  const auto pull = std::make_shared<PullDown>();
  Phone phone;
  std::shared_ptr<NavigationController> stack;
  phone.show([&] {
    return stack = std::make_shared<NavigationController>(std::make_shared<ViewController>());
  });
  phone.run([&] {
    stack->setDelegate(pull.get());
    stack->push(std::make_shared<ViewController>(), true);
  });
  phone.driver.settle();
  const auto begin = [&] {
    phone.run([&] {
      pull->interaction = std::make_shared<PercentDriven>();
      stack->pop(true);
      pull->interaction->update(0.5);
      EXPECT_DOUBLE_EQ(pull->interaction->duration(), 0.4);
      EXPECT_EQ(stack->pages().size(), 1U);
    });
    phone.driver.wait(1);  // the finger rests
  };
  begin();
  EXPECT_EQ(pull->log, "push ");
  phone.run([&] { pull->interaction->cancel(); });
  phone.driver.settle();
  phone.run([&] {
    EXPECT_EQ(stack->pages().size(), 2U);
    EXPECT_EQ(stack->topPage()->view()->backgroundColor(), QColor(Qt::white));
    EXPECT_TRUE(stack->topPage()->isVisible());
  });
  begin();
  phone.run([&] { pull->interaction->finish(); });
  phone.driver.settle();
  phone.run([&] {
    EXPECT_EQ(stack->pages().size(), 1U);
    EXPECT_TRUE(stack->topPage()->isVisible());
    stack.reset();
  });
  EXPECT_EQ(pull->log, "push cancelled done ");
}

TEST(Transition, APushDuringASwipeBackLeavesEverythingInPlace) {
  Phone phone;
  std::shared_ptr<NavigationController> stack;
  phone.show([&] {
    return stack = std::make_shared<NavigationController>(std::make_shared<ViewController>());
  });
  phone.run([&] { stack->push(std::make_shared<ViewController>(), false); });
  phone.driver.drag({5, 300}, {100, 300}, 0.2, true);
  const PagePtr urgent = std::make_shared<ViewController>();
  phone.run([&] { stack->push(urgent, false); });
  phone.driver.drop();
  phone.driver.settle();
  phone.run([&] {
    EXPECT_EQ(stack->topPage(), urgent.get());
    EXPECT_EQ(urgent->view()->frame(), stack->view()->bounds());
    EXPECT_TRUE(urgent->isVisible());
    stack->pop(false);
    EXPECT_EQ(stack->topPage()->view()->frame(), stack->view()->bounds());
    EXPECT_EQ(stack->topPage()->view()->seenFrame(), stack->view()->bounds());
    stack.reset();
  });
}

/// Its bar is opaque, so that it begins below it.
struct OpaquePage final : ViewController {
  void viewWillAppear(bool) override {
    BarLook look = navigationController()->bar().look();
    look.translucent = false;
    navigationController()->bar().setLook(look);
  }
};

TEST(Transition, APageWhoseBarChangesOnTheWayLiesBelowIt) {
  Phone phone;
  std::shared_ptr<NavigationController> stack;
  phone.show([&] {
    return stack = std::make_shared<NavigationController>(std::make_shared<ViewController>());
  });
  phone.run([&] {
    stack->push(std::make_shared<OpaquePage>(), true);
    stack->setBarInsets({0, 20, 0, 49});  // as a tab bar does that comes or goes
  });
  phone.driver.settle();
  phone.run([&] {
    const ViewController& page = *stack->topPage();
    EXPECT_EQ(stack->topPage()->view()->frame().top() + page.topGuideLength(),
              stack->bar().frame().bottom());
    stack.reset();
  });
}

TEST(Transition, ADoubleClickInTheBarPressesNothingThatTakesItsPlace) {
  for (const double pause : {0.1, 0.4}) {
    Phone phone;
    std::shared_ptr<NavigationController> stack;
    phone.show([&] {
      const auto root = std::make_shared<ViewController>();
      root->navigationItem()->setLeftItem(BarItem::text(
          "menu", [&](BarItem&) { stack->push(std::make_shared<ViewController>(), true); }));
      return stack = std::make_shared<NavigationController>(root);
    });
    const auto pagesAfter = [&](int clicks) {
      phone.driver.wait(1);
      for (int i = 0; i < clicks; ++i) {
        phone.driver.press({25, 42}, 0.05);
        phone.driver.wait(pause);
      }
      phone.driver.settle();
      return stack->pages().size();
    };
    EXPECT_EQ(pagesAfter(2), 2U) << pause << ": the menu's page stays";
    EXPECT_EQ(pagesAfter(2), 1U) << pause << ": the menu stays closed";
    phone.run([&] {
      for (int i = 0; i < 3; ++i) stack->push(std::make_shared<ViewController>(), false);
    });
    EXPECT_EQ(pagesAfter(2), 2U) << pause << ": whoever goes up quickly means each click";
    phone.run([&] { stack.reset(); });
  }
}

/// A list in which one button opens or does something.
PagePtr pageWith(const std::function<void()>& action) {
  const auto page = std::make_shared<ViewController>();
  const auto list = page->view()->add(std::make_shared<ScrollView>(page->view()->bounds()));
  list->setContentSize({375, 2000});
  list->add(std::make_shared<Button>("open", [action](Control&) { action(); }))
      ->setFrame({0, 100, 300, 300});
  return page;
}

TEST(Transition, WhatComesUpUnderAFingerTakesNoPressBeforeItIsSeen) {
  using Opening = std::function<void()>;
  const auto atOnce = [](const Opening& open) { open(); };
  const auto later = [](const Opening& open) { ui::later(1, open); };
  const auto block = [](const Opening& open) {
    base::pause(base::Millis(1000));
    open();
  };
  constexpr QPointF kButton(150, 250);
  struct Clicks {
    std::string what;
    std::function<void(const Opening&)> opens;
    std::vector<double> pauses;  // before each further click
    QPointF at;                  // of the last one
    int pressed;
  };
  const Clicks kClicks[] = {
      {"a double click", atOnce, {0.1}, kButton, 0},
      {"a slow one", atOnce, {0.4}, kButton, 0},
      {"a quick row", atOnce, {0.15, 0.15, 0.15, 0.15}, kButton, 0},
      {"a slow row, which goes on", atOnce, {0.4, 0.4}, kButton, 1},
      {"one more, since nothing had come yet", later, {1.1}, kButton, 0},
      {"one more while the program stood still", block, {0}, kButton, 0},
      {"one that means the new page", atOnce, {0.6}, kButton, 1},
      {"one that went there", atOnce, {0.2}, kButton + QPointF(0, 60), 1},
  };
  for (const Clicks& clicks : kClicks) {
    Phone phone;
    std::shared_ptr<NavigationController> stack;
    int pressed = 0;
    const auto open = [&] { stack->push(pageWith([&] { ++pressed; }), true); };
    phone.show([&] {
      return stack = std::make_shared<NavigationController>(pageWith([&] { clicks.opens(open); }));
    });
    phone.driver.press(kButton, 0.08);
    for (const double& pause : clicks.pauses) {
      if (pause > 0) phone.driver.wait(pause);
      phone.driver.press(&pause == &clicks.pauses.back() ? clicks.at : kButton, 0.08);
    }
    phone.driver.settle();
    EXPECT_EQ(pressed, clicks.pressed) << clicks.what;
    phone.run([&] { stack.reset(); });
  }
}

TEST(Transition, ADoubleClickPressesNothingInAToolBarThatItBringsUp) {
  Phone phone;
  int pressed = 0;
  phone.show([&] {
    const auto bar = std::make_shared<ToolBar>();
    bar->setFrame({0, 200, 300, 100});
    bar->setItems({BarItem::text("delete", [&](BarItem&) { ++pressed; })});
    bar->setHidden(true);
    const auto page = pageWith([bar] { bar->setHidden(false); });
    page->view()->add(bar);
    return page;
  });
  for (const double pause : {0.1, 1.0}) {
    const QPointF at(20, 250);
    phone.driver.press(at, 0.08);
    phone.driver.wait(pause);
  }
  EXPECT_EQ(pressed, 0);
  phone.driver.tap("delete");
  EXPECT_EQ(pressed, 1);
}

TEST(Transition, ANewPageScrollsAtOnce) {
  Phone phone;
  std::shared_ptr<NavigationController> stack;
  phone.show([&] {
    const auto open = [&] { stack->push(pageWith([] {}), true); };
    return stack = std::make_shared<NavigationController>(pageWith(open));
  });
  phone.driver.press({150, 250}, 0.08);
  phone.driver.wait(0.1);
  phone.driver.drag({150, 250}, {150, 100});
  phone.driver.settle();
  phone.run([&] {
    const auto& list = static_cast<ScrollView&>(*stack->topPage()->view()->children().front());
    EXPECT_GT(list.offset().y(), 100);
    stack.reset();
  });
}

TEST(Transition, ADragFromTheEdgeLeadsBackFromWhateverLiesThere) {
  struct Rows final : ViewController, TableDataSource, TableDelegate {
    void viewDidLoad() override {
      const auto table =
          view()->add(std::make_shared<TableView>(TableStyle::plain, view()->bounds()));
      table->registerCell("row", [] { return std::make_shared<TableCell>(TableCellStyle::value); });
      table->setDataSource(this);
      table->setDelegate(this);
      const auto strip = view()->add(std::make_shared<ScrollView>(QRectF(0, 400, 375, 100)));
      strip->setContentSize({1000, 100});
      strip->setOffset({300, 0});
    }
    int numberOfRowsInSection(TableView&, int) override { return 1; }
    CellPtr cellForRowAtIndexPath(TableView& table, IndexPath) override {
      return table.dequeue<TableCell>("row");
    }
    std::optional<QString> actionTitleForRowAtIndexPath(TableView&, IndexPath) override {
      return QStringLiteral("delete");
    }
  };
  Phone phone;
  std::shared_ptr<NavigationController> stack;
  phone.show([&] {
    return stack = std::make_shared<NavigationController>(std::make_shared<ViewController>());
  });
  for (const auto& [what, y] : {std::pair("a row", 80), {"no row", 300}, {"a strip", 450}}) {
    phone.run([&] { stack->push(std::make_shared<Rows>(), false); });
    phone.driver.drag({5, y + 0.0}, {300, y + 0.0});
    phone.driver.settle();
    EXPECT_EQ(stack->pages().size(), 1U) << what;
  }
  phone.run([&] { stack.reset(); });
}

TEST(Transition, BackWorksWhileThePageGetsItsTitle) {
  Phone phone;
  std::shared_ptr<NavigationController> stack;
  phone.show([&] {
    return stack = std::make_shared<NavigationController>(std::make_shared<ViewController>());
  });
  phone.run([&] { stack->push(std::make_shared<ViewController>(), false); });
  phone.run([] { Screen::main().touches().down(0, {25, 42}); });
  phone.run([&] { stack->topPage()->setTitle("A web page"); });
  phone.run([] { Screen::main().touches().up(0, {25, 42}); });
  phone.driver.settle();
  EXPECT_EQ(stack->pages().size(), 1U);
  phone.run([&] { stack.reset(); });
}

struct Numbers final : Object, PageSource {
  struct Page final : ViewController {
    explicit Page(int number, std::string& log) : number(number), log(log) {}
    int number;
    std::string& log;
    void viewDidAppear(bool) override { log += "+" + std::to_string(number) + " "; }
    void viewDidDisappear(bool) override { log += "-" + std::to_string(number) + " "; }
  };
  std::string log;
  PagePtr make(int number) {
    return number < 0 || number > 3 ? nullptr : std::make_shared<Page>(number, log);
  }
  PagePtr pageBefore(PageController&, ViewController& page) override {
    return make(static_cast<Page&>(page).number - 1);
  }
  PagePtr pageAfter(PageController&, ViewController& page) override {
    return make(static_cast<Page&>(page).number + 1);
  }
};

TEST(PageController, TurnsByFingerAndWheelAndKeepsItsEnds) {
  const auto source = std::make_shared<Numbers>();
  Phone phone;
  std::shared_ptr<PageController> pages;
  phone.show([&] {
    pages = std::make_shared<PageController>(false, 20);
    pages->setSource(source.get());
    pages->setPage(source->make(1));
    return pages;
  });
  const auto number = [&] {
    int number = -1;
    phone.run([&] { number = static_cast<Numbers::Page&>(*pages->page()).number; });
    return number;
  };
  phone.driver.drag({300, 300}, {100, 300}, 0.15);
  phone.driver.settle();
  EXPECT_EQ(number(), 2);
  phone.driver.drag({300, 300}, {280, 300}, 0.3);  // too little
  phone.driver.settle();
  EXPECT_EQ(number(), 2);
  phone.driver.wheel({200, 300}, {-60, 0});
  phone.driver.settle();
  EXPECT_EQ(number(), 3);
  phone.driver.drag({300, 300}, {50, 300}, 0.15);  // nothing there
  phone.driver.settle();
  EXPECT_EQ(number(), 3);
  for (int i = 0; i < 3; ++i) {
    phone.driver.drag({50, 300}, {300, 300}, 0.15);
    phone.driver.settle();
  }
  EXPECT_EQ(number(), 0);
  EXPECT_EQ(source->log, "+1 -1 +2 -3 +2 -2 +3 -3 +2 -2 +1 -1 +0 ");

  phone.driver.drag({300, 300}, {100, 300}, 0.15);
  phone.driver.press({200, 300}, 0.05);
  phone.driver.settle();
  phone.run([&] {
    const View& page = *pages->page()->view();
    EXPECT_EQ(page.convert(page.bounds(), nullptr).left(), 0) << "a tap does not stop it half-way";
  });
  phone.run([&] { pages.reset(); });
}

}  // namespace
}  // namespace ui
