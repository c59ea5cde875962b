#include <gtest/gtest.h>

#include "app/shared/views/transitions/CloudTransition.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TabBarController.h"
#include "platform/ui/testing/Phone.h"
#include "platform/ui/view/Label.h"

namespace {

using Style = CloudTransitionStyle;

/// Tabs with one stack; every page shows its name.
struct Transitions : ::testing::Test {
  Transitions() {
    phone.show([&] {
      const auto tabs = std::make_shared<ui::TabBarController>();
      tabs->setPages({std::make_shared<ui::NavigationController>(makePage("home"))});
      return tabs;
    });
  }
  ui::PagePtr makePage(const QString& name) {
    const auto page = std::make_shared<ui::ViewController>();
    page->view()
        ->add(std::make_shared<ui::Label>(name, QFont(), Qt::black))
        ->setFrame({0, 200, 200, 20});
    pages[name] = page;
    return page;
  }
  /// Runs the step on a page, and waits for its animation.
  void on(const QString& name, const std::function<void(ui::ViewController&)>& step) {
    phone.run([&] { step(*pages.at(name).lock()); });
    phone.driver.settle();
  }
  void display(const QString& from, const QString& name, Style style) {
    on(from, [&](auto& page) { displayViewController(page, makePage(name), style, true, count); });
  }
  void hide(const QString& name) {
    on(name, [&](auto& page) { hideViewControllerAnimated(page, true, count); });
  }
  std::string shown() const { return phone.driver.texts().join(' ').toStdString(); }

  ui::testing::Phone phone;
  std::map<QString, std::weak_ptr<ui::ViewController>> pages;
  int completions = 0;
  const TransitionCompletion count = [this] { ++completions; };
};

TEST_F(Transitions, APageClosesTheWayItCame) {
  for (const Style style :
       {Style::push, Style::present, Style::flipFromLeft, Style::flipFromRight, Style::plainPush}) {
    SCOPED_TRACE(static_cast<int>(style));
    completions = 0;
    display("home", "next", style);
    EXPECT_TRUE(phone.driver.sees("next"));
    hide("next");
    EXPECT_EQ(shown(), "home");
    EXPECT_EQ(completions, 2);
    EXPECT_TRUE(pages["next"].expired());
  }
}

TEST_F(Transitions, APageThatALinkHasPresentedCloses) {
  on("home", [&](auto& page) {
    page.present(std::make_shared<ui::NavigationController>(makePage("linked")), true);
  });
  hide("linked");
  EXPECT_EQ(shown(), "home");
  EXPECT_EQ(completions, 1);
}

TEST_F(Transitions, APresentedPageIsReplaced) {
  display("home", "first", Style::present);
  display("first", "second", Style::replacePresented);
  EXPECT_EQ(shown(), "second");
  hide("second");
  EXPECT_EQ(shown(), "home");
  EXPECT_EQ(completions, 3);
}

TEST_F(Transitions, TwoLevelsCloseAtOnce) {
  display("home", "first", Style::present);
  display("first", "second", Style::present);
  on("second", [&](auto& page) { dismissWithPresentingAnimated(page, true, count); });
  EXPECT_EQ(shown(), "home");
  EXPECT_EQ(completions, 3);
}

TEST_F(Transitions, AFlippedInStackStays) {
  display("home", "other", Style::flipReplace);
  hide("other");
  EXPECT_EQ(shown(), "other");
  EXPECT_EQ(completions, 0);
}

}  // namespace
