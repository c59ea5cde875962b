#include <gtest/gtest.h>

#include "platform/ui/controls/Button.h"
#include "platform/ui/pages/BarItem.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/pages/PageController.h"
#include "platform/ui/testing/Phone.h"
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

TEST(Transition, ADoubleClickOnBackPressesNothingOnThePageBelow) {
  Phone phone;
  std::shared_ptr<NavigationController> stack;
  int pressed = 0;
  phone.show([&] {
    const auto root = std::make_shared<ViewController>();
    root->navigationItem()->setLeftItem(BarItem::text("menu", [&](BarItem&) { ++pressed; }));
    return stack = std::make_shared<NavigationController>(root);
  });
  phone.run([&] { stack->push(std::make_shared<ViewController>(), false); });
  const auto click = [&] {
    phone.run([] { Screen::main().touches().down(0, {25, 42}); });
    phone.run([] { Screen::main().touches().up(0, {25, 42}); });
    phone.driver.wait(0.1);
  };
  click();
  click();
  phone.driver.settle();
  EXPECT_EQ(stack->pages().size(), 1U);
  EXPECT_EQ(pressed, 0);
  click();
  EXPECT_EQ(pressed, 1);
  phone.run([&] { stack.reset(); });
}

TEST(Transition, ADoubleClickPressesNothingOnThePageThatItOpens) {
  Phone phone;
  std::shared_ptr<NavigationController> stack;
  int pressed = 0;
  const auto pageWith = [](std::function<void()> action) {
    const auto page = std::make_shared<ViewController>();
    const auto button = std::make_shared<Button>("open", [action](Control&) { action(); });
    page->view()->add(button)->setFrame({0, 100, 300, 300});
    return page;
  };
  phone.show([&] {
    const auto open = [&] { stack->push(pageWith([&] { ++pressed; }), true); };
    return stack = std::make_shared<NavigationController>(pageWith(open));
  });
  const auto click = [&](bool isSecondOfTwo = false) {
    phone.run([=] { Screen::main().touches().down(0, {150, 250}, isSecondOfTwo); });
    phone.run([] { Screen::main().touches().up(0, {150, 250}); });
  };
  for (const bool isPageSlow : {false, true}) {
    phone.run([&] { stack->popToRoot(false); });
    phone.driver.wait(1);
    click();
    phone.driver.wait(isPageSlow ? 1 : 0.1);
    click(isPageSlow);
    phone.driver.settle();
    EXPECT_EQ(pressed, 0);
  }
  phone.driver.wait(1);
  EXPECT_EQ(stack->pages().size(), 2U);
  click();
  EXPECT_EQ(pressed, 1);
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
