#include <gtest/gtest.h>

#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TabBarController.h"
#include "platform/ui/testing/Phone.h"

namespace ui {
namespace {

using testing::Phone;

/// Writes down each call: "A(" will appear, "A" did appear, "A)" will disappear, "A." did
/// disappear. Inside will-disappear it also looks whether the stack has changed already.
class Page final : public ViewController {
 public:
  Page(char name, std::string& log) : name_(name), log_(log) {}
  void viewDidLoad() override { log_ += {name_, '!', ' '}; }
  void viewWillAppear(bool) override { log_ += isMovingToParent() ? note("(+") : note("("); }
  void viewDidAppear(bool) override { log_ += note(""); }
  void viewWillDisappear(bool) override {
    const NavigationController* stack = navigationController();
    if (stack && stack->topPage() == this) log_ += "still on top ";
    log_ += isMovingFromParent() ? note(")-") : note(")");
  }
  void viewDidDisappear(bool) override { log_ += note("."); }

 private:
  std::string note(const char* what) const { return name_ + std::string(what) + " "; }
  char name_;
  std::string& log_;
};

struct Appearance : ::testing::Test {
  std::string log;  // outlives the pages
  Phone phone;
  std::shared_ptr<NavigationController> stack;

  PagePtr page(char name) { return std::make_shared<Page>(name, log); }
  void begin() {
    phone.show([this] { return stack = std::make_shared<NavigationController>(page('A')); });
  }
  void TearDown() override {
    phone.run([this] { stack.reset(); });
  }
};

TEST_F(Appearance, CallsComeInOrder) {
  struct Case {
    const char* name;
    std::function<void(Appearance&)> act;
    const char* calls;
  };
  const Case cases[] = {
      {"push", [](auto& t) { t.stack->push(t.page('B'), true); }, "A) B! B(+ A. B "},
      {"push at once", [](auto& t) { t.stack->push(t.page('B'), false); }, "A) B! B(+ A. B "},
      {"push and pop at once",
       [](auto& t) {
         t.stack->push(t.page('B'), false);
         t.stack->pop(false);
       },
       "A) B! B(+ A. B B)- A( B. A "},
      {"two animated pushes: the second is dropped",
       [](auto& t) {
         t.stack->push(t.page('B'), true);
         t.stack->push(t.page('C'), true);
       },
       "A) B! B(+ A. B "},
      {"pages under the top are not loaded",
       [](auto& t) {
         t.stack->setPages({t.stack->pages()[0], t.page('B'), t.page('C')}, true);
       },
       "A) C! C(+ A. C "},
      {"a full page over it", [](auto& t) { t.stack->present(t.page('P'), true); },
       "still on top A) P! P( A. P "},
      {"a page over it that lets it be seen",
       [](auto& t) {
         const PagePtr over = t.page('P');
         over->setPresentationStyle(PresentationStyle::overFullScreen);
         t.stack->present(over, true);
       },
       "P! P( P "},
      {"a page whose view is put into the window by hand",
       [](auto& t) {
         const PagePtr hand = t.page('H');
         t.phone.window().add(hand->view());
         base::mainExecutor()->postAfter(base::Millis(50),
                                         [hand] { hand->view()->removeFromParent(); });
       },
       "H! H( H H) H. "},
      {"a child page",
       [](auto& t) {
         const PagePtr child = t.page('K');
         ViewController& top = *t.stack->topPage();
         top.addChild(child);
         top.view()->add(child->view());
         t.stack->push(t.page('B'), false);
       },
       "K! K(+ A) K) B! B(+ A. K. B "},
  };
  for (const Case& one : cases) {
    begin();
    EXPECT_EQ(log, "A! A(+ A ") << one.name;
    log.clear();
    phone.run([&] { one.act(*this); });
    phone.driver.settle();
    EXPECT_EQ(log, one.calls) << one.name;
    phone.run([this] {
      phone.window().setRootController(nullptr);
      stack.reset();
    });
    phone.driver.settle();
    log.clear();
  }
}

TEST_F(Appearance, ACancelledSwipeBackTellsBothThatNothingChanged) {
  begin();
  phone.run([this] { stack->push(page('B'), true); });
  phone.driver.settle();
  log.clear();
  phone.driver.drag({5, 300}, {90, 300}, 0.4, true);
  phone.driver.wait(0.3);
  phone.run([this] { EXPECT_EQ(stack->pages().size(), 1U); });
  phone.driver.drop();
  phone.driver.settle();
  EXPECT_EQ(log, "B)- A( A) B( A. B ");
  phone.run([this] {
    EXPECT_EQ(stack->pages().size(), 2U);
    EXPECT_FALSE(stack->topPage()->isAnimating()) << "or every later push would be dropped";
  });
  log.clear();
  phone.driver.drag({5, 300}, {320, 300}, 0.2);
  phone.driver.settle();
  EXPECT_EQ(log, "B)- A( B. A ");
}

TEST_F(Appearance, TabsLoadWhenTheyAreChosen) {
  std::shared_ptr<TabBarController> tabs;
  phone.show([&] {
    tabs = std::make_shared<TabBarController>();
    tabs->setPages({page('A'), page('B'), page('C')});
    for (int i = 0; i < 3; ++i) tabs->pages()[i]->tabBarItem()->setTitle(QString("标签%1").arg(i));
    return tabs;
  });
  EXPECT_EQ(log, "A! A(+ A ");
  log.clear();
  phone.driver.tap("标签2");
  phone.driver.settle();
  EXPECT_EQ(log, "A) C! C(+ A. C ");
  log.clear();
  phone.driver.tap("标签2");
  phone.driver.settle();
  EXPECT_EQ(log, "");
  phone.run([&] { tabs.reset(); });
}

TEST_F(Appearance, WhatAPoppedPagePresentedCanStillBeClosed) {
  begin();
  std::string answer;
  const auto popUnder = [&](const std::function<void(ViewController&)>& present) {
    phone.run([&] {
      // The presenter lies inside the page that goes.
      const PagePtr outer = page('B'), inner = page('C');
      outer->addChild(inner);
      outer->view()->add(inner->view());
      stack->push(outer, false);
      present(*inner);
    });
    phone.driver.settle();
    phone.run([&] { stack->pop(false); });
    phone.driver.settle();
  };
  popUnder([&](ViewController& presenter) {
    const auto alert = Alert::make("改名");
    alert->addCancel("取消", [&] { answer = "cancelled"; });
    alert->show(&presenter);
  });
  phone.driver.tap("取消");
  phone.driver.settle();
  EXPECT_EQ(answer, "cancelled");
  EXPECT_FALSE(phone.driver.sees("取消"));

  PagePtr full;
  popUnder([&](ViewController& presenter) { presenter.present(full = page('P'), false); });
  phone.run([&] { std::exchange(full, nullptr)->dismiss(false); });
  phone.run([&] { EXPECT_TRUE(stack->view()->window() && stack->pages()[0]->isVisible()); });
}

TEST_F(Appearance, PagesDieAfterTheyHaveLeft) {
  begin();
  std::weak_ptr<ViewController> gone;
  phone.run([&] {
    const PagePtr next = page('B');
    gone = next;
    stack->push(next, true);
  });
  phone.driver.settle();
  phone.run([&] { stack->pop(true); });
  phone.driver.settle();
  EXPECT_TRUE(gone.expired());
}

}  // namespace
}  // namespace ui
