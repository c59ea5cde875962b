#include "platform/ui/pages/Keys.h"

#include <gtest/gtest.h>

#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/testing/Phone.h"
#include "platform/ui/text/TextField.h"

namespace ui {
namespace {

class Keys : public ::testing::Test {
 protected:
  Keys() {
    phone.show([this] {
      const auto made = std::make_shared<NavigationController>(std::make_shared<ViewController>());
      stack = made.get();
      return made;
    });
  }
  bool press(const std::function<bool()>& key) {
    bool isUsed = false;
    phone.run([&] { isUsed = key(); });
    phone.driver.settle();
    return isUsed;
  }

  testing::Phone phone;
  NavigationController* stack = nullptr;
};

TEST_F(Keys, EscapeTakesOneLayerAtATimeAndPrefersThePagesOwnButton) {
  std::string trail;
  phone.run([&] {
    const auto editor = std::make_shared<ViewController>();
    editor->navigationItem()->setLeftItem(BarItem::text("返回", [&](BarItem&) {
      trail += "saved ";
      stack->pop(true);
    }));
    stack->push(std::make_shared<ViewController>(), false);
    stack->push(editor, false);
    const auto part = std::make_shared<ViewController>();
    editor->addChild(part);
    part->present(std::make_shared<ViewController>(), false);
    const auto alert = Alert::make("删除？");
    alert->addCancel("取消", [&] { trail += "cancelled "; });
    alert->addButton("删除", AlertButton::destructive, [&] { trail += "deleted "; });
    alert->show(part.get());
  });
  phone.driver.settle();

  for (const size_t pagesLeft : {3u, 3u, 2u, 1u}) {
    EXPECT_TRUE(press(goBack));
    EXPECT_EQ(stack->pages().size(), pagesLeft);
  }
  EXPECT_FALSE(press(goBack));
  EXPECT_EQ(trail, "cancelled saved ");
}

TEST_F(Keys, EscapeGivesNoAnswerToAQuestionAndLeavesWhatHasToBePressed) {
  std::string trail;
  for (const QStringList& buttons : {QStringList{"否", "是"}, {"升级"}}) {
    phone.run([&] {
      const auto alert = Alert::make("问题");
      for (const QString& title : buttons) {
        alert->addButton(title, AlertButton::normal, [&] { trail += "pressed "; });
      }
      alert->setGone([&](int index) { trail += std::to_string(index); });
      alert->show();
    });
    phone.driver.settle();
    EXPECT_EQ(press(goBack), buttons.size() == 2);
  }
  phone.driver.tap("升级");
  phone.driver.settle();
  EXPECT_EQ(trail, "-1pressed 0");
}

TEST_F(Keys, EscapeClosesAPageThatHasItsWayOutAtTheRight) {
  std::string trail;
  phone.run([&] {
    const auto page = std::make_shared<ViewController>();
    page->navigationItem()->setLeftItem(BarItem::text("全选", [&](BarItem&) { trail += "all "; }));
    page->navigationItem()->setRightItem(
        BarItem::text("关闭", [&](BarItem&) { trail += "closed "; }));
    stack->present(std::make_shared<NavigationController>(page), false);
  });
  phone.driver.settle();
  EXPECT_TRUE(press(goBack));
  EXPECT_EQ(trail, "closed ");
}

TEST_F(Keys, EscapeClosesAPopupBeforeThePageBelow) {
  struct Menu : View, Popup {
    void dismissPopup() override { removeFromParent(); }
  };
  phone.run([&] {
    const auto page = std::make_shared<ViewController>();
    stack->push(page, false);
    const auto menu = page->view()->add(std::make_shared<Menu>());
    menu->setFrame(page->view()->bounds());
    menu->add(std::make_shared<View>(menu->bounds()));
  });
  EXPECT_TRUE(press(goBack));
  EXPECT_EQ(stack->pages().size(), 2u);
  EXPECT_TRUE(press(goBack));
  EXPECT_EQ(stack->pages().size(), 1u);
}

TEST_F(Keys, DigitsPressTheKeypadAndNoOtherButtonThatSaysANumber) {
  QString typed;
  const auto addKey = [&](int digit) {
    phone.run([&] {
      const auto key = std::make_shared<Button>(
          QString::number(digit), [&typed, digit](Control&) { typed += QString::number(digit); });
      stack->topPage()->view()->add(key)->setFrame(QRectF(20, 100 + 50 * digit, 40, 40));
    });
  };
  addKey(7);
  EXPECT_FALSE(press([] { return pressKeypad("7"); }));
  for (const int digit : {0, 1, 2, 3, 4, 5, 6, 8, 9}) addKey(digit);
  for (const char* const key : {"4", "x", "7"}) {
    EXPECT_EQ(press([&] { return pressKeypad(key); }), *key != 'x');
  }
  EXPECT_EQ(typed, "47");

  const auto pressWhile = [&](bool isEnabled, const char* key) {
    phone.run([&] {
      for (const auto& each : stack->topPage()->view()->children()) {
        static_cast<Button&>(*each).setEnabled(isEnabled);
      }
    });
    return press([&] { return pressKeypad(key); });
  };
  EXPECT_FALSE(pressWhile(false, "1"));
  EXPECT_FALSE(pressWhile(true, "2")) << "of a code that has lost its first digit";
  phone.driver.wait(1);
  EXPECT_TRUE(pressWhile(true, "3"));
}

TEST_F(Keys, ReturnConfirmsOnlyWhereThereIsOneChoiceAndNothingIsLost) {
  int pressed = -1;
  const auto ask = [&](const QStringList& choices, bool hasCancel = true,
                       AlertButton kind = AlertButton::normal) {
    phone.run([&] {
      const auto alert = Alert::make("问题");
      if (hasCancel) alert->addCancel("取消");
      for (const QString& choice : choices) alert->addButton(choice, kind);
      alert->setPressed([&](int index) { pressed = index; });
      alert->show();
    });
    phone.driver.settle();
    return press(confirm);
  };
  EXPECT_TRUE(ask({"好"}));
  EXPECT_EQ(std::exchange(pressed, -1), 1);
  EXPECT_TRUE(ask({"否", "是"}, false));
  EXPECT_EQ(std::exchange(pressed, -1), 1);
  EXPECT_FALSE(ask({"保留", "覆盖"}));
  EXPECT_FALSE(ask({"删除"}, true, AlertButton::destructive));
  EXPECT_EQ(pressed, -1);
}

TEST_F(Keys, WhoeverTypesConfirmsNothingThatHasJustComeUp) {
  phone.run([&] {
    const auto text = stack->topPage()->view()->add(std::make_shared<TextField>());
    text->becomeFocus();
    const auto alert = Alert::make("使用移动网络？");
    alert->addCancel("取消");
    alert->addButton("继续");
    alert->show();
  });
  phone.driver.wait(0.3);
  EXPECT_FALSE(press(confirm)) << "it is a line end of the text";
  phone.driver.wait(0.3);
  EXPECT_TRUE(press(confirm));
}

TEST_F(Keys, ArrowsAndPageKeysMoveTheListInFront) {
  std::shared_ptr<ScrollView> list;
  phone.run([&] {
    list = stack->topPage()->view()->add(std::make_shared<ScrollView>());
    list->setFrame(stack->topPage()->view()->bounds());
    list->setContentSize({375, 4000});
  });
  phone.driver.settle();
  const double top = list->smallestOffset().y();
  const double seen = 667 + top;
  const double last = list->largestOffset().y();
  using enum ScrollKey;
  const std::pair<ScrollKey, double> kSteps[] = {
      {up, top},   {down, top + 60}, {pageDown, top + seen}, {pageUp, top + 60},
      {end, last}, {pageDown, last}, {up, last - 60},        {home, top}};
  for (const auto& [key, offset] : kSteps) {
    EXPECT_TRUE(press([&, pressed = key] { return scroll(pressed); }));
    EXPECT_NEAR(list->offset().y(), offset, 0.6) << static_cast<int>(key);
  }
  EXPECT_FALSE(press([] { return scroll(right); })) << "nothing lies at the side";

  phone.run([] { Alert::make("问题")->show(); });
  phone.driver.settle();
  EXPECT_FALSE(press([] { return scroll(down); })) << "an alert covers the list";
  phone.run([&] { list.reset(); });
}

TEST_F(Keys, EachPressTurnsOnePageHoweverQuickly) {
  std::shared_ptr<ScrollView> pages;
  phone.run([&] {
    stack->topPage()->setAdjustsScrollInsets(false);
    pages = stack->topPage()->view()->add(std::make_shared<ScrollView>());
    pages->setFrame({0, 64, 375, 600});
    pages->setContentSize({375 * 5, 600});
    pages->setPaging(true);
  });
  using enum ScrollKey;
  for (const auto& [key, page] : {std::pair{right, 3}, {left, 0}, {pageDown, 3}}) {
    for (int times = 0; times < 3; ++times) {
      phone.run([&, pressed = key] { EXPECT_TRUE(scroll(pressed)); });
      phone.driver.wait(0.03);
    }
    phone.driver.settle();
    EXPECT_EQ(pages->offset().x(), 375 * page);
  }
  phone.driver.wheel({200, 300}, {0, -2000});
  phone.driver.settle();
  EXPECT_EQ(pages->offset().x(), 375 * 4) << "one roll of the wheel is one page";
  phone.run([] { EXPECT_TRUE(scroll(right)); });
  phone.driver.settle();
  EXPECT_EQ(pages->offset().x(), 375 * 4) << "the last page stays";
  phone.run([&] { pages.reset(); });
}

TEST_F(Keys, TabGoesRoundTheVisibleFieldsFromTopToBottom) {
  std::map<int, View*> fieldAt;
  phone.run([&] {
    for (const int top : {300, 100, 250, 200}) {
      fieldAt[top] = stack->topPage()->view()->add(std::make_shared<TextField>()).get();
      fieldAt[top]->setFrame(QRectF(20, top, 300, 40));
    }
    fieldAt[250]->setHidden(true);
  });
  for (const auto& [backwards, top] :
       {std::pair{false, 100}, {false, 200}, {false, 300}, {false, 100}, {true, 300}}) {
    EXPECT_TRUE(press([&, back = backwards] { return focusNextField(back); }));
    phone.run([&, at = top] { EXPECT_EQ(Screen::main().focus(), fieldAt[at]) << at; });
  }
}

}  // namespace
}  // namespace ui
