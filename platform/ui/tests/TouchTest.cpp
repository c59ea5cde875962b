#include <gtest/gtest.h>

#include "base/Wait.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/testing/Phone.h"
#include "platform/ui/touch/LongPressGesture.h"
#include "platform/ui/touch/TapGesture.h"
#include "platform/ui/touch/TouchRouter.h"

namespace ui {
namespace {

using testing::Phone;

struct Touching : ::testing::Test {
  std::string log;
  Phone phone;
  std::shared_ptr<ScrollView> list;
  std::shared_ptr<Button> button;

  void SetUp() override {
    phone.run([this] {
      list = phone.window().add(std::make_shared<ScrollView>(QRectF(0, 0, 375, 600)));
      list->setContentSize({375, 2000});
      button = list->add(std::make_shared<Button>("按钮"));
      button->setFrame(QRectF(100, 100, 100, 50));
      button->on(ControlEvent::upInside, [this](Control&) { log += "press "; });
      button->on(ControlEvent::cancel, [this](Control&) { log += "cancel "; });
    });
  }
  void TearDown() override {
    phone.run([this] {
      list->removeFromParent();
      list.reset();
      button.reset();
    });
  }
  template <class G>
  void watch(View& view, const std::shared_ptr<G>& gesture, const std::string& name) {
    gesture->addTarget([this, name](Gesture& which) {
      const char* states[] = {"?", "began", "", "ended", "cancelled", "failed"};
      const std::string state = states[static_cast<int>(which.state())];
      if (!state.empty()) log += name + "-" + state + " ";
    });
    view.addGesture(gesture);
  }
};

TEST_F(Touching, ADragThatScrollsCancelsTheButton) {
  phone.driver.tap(QPointF(150, 125));
  EXPECT_EQ(log, "press ");
  log.clear();
  phone.driver.drag({150, 125}, {150, 40});
  phone.driver.settle();
  EXPECT_EQ(log, "cancel ");
  phone.run([this] { EXPECT_GT(list->offset().y(), 50); });
}

TEST_F(Touching, SidewaysGoesToTheOneThatCanFollow) {
  phone.run([this] { watch(*list->parent(), std::make_shared<PanGesture>(), "outer"); });
  phone.driver.drag({150, 300}, {50, 300});
  phone.driver.settle();
  EXPECT_EQ(log, "outer-began outer-ended ");
  log.clear();
  phone.driver.drag({150, 300}, {150, 200});
  phone.driver.settle();
  EXPECT_EQ(log, "") << "an upright drag is the list's";
}

TEST_F(Touching, ASingleTapWaitsForTheDoubleOneAndForControls) {
  phone.run([this] {
    const auto once = std::make_shared<TapGesture>();
    const auto twice = std::make_shared<TapGesture>(2);
    once->waitFor(twice);
    watch(*list, once, "one");
    watch(*list, twice, "two");
  });
  phone.driver.tap(QPointF(300, 300));
  EXPECT_EQ(log, "");
  phone.driver.wait(0.5);
  EXPECT_EQ(log, "one-ended ");
  phone.driver.press(QPointF(300, 300), 0.1);
  phone.driver.wait(0.25);
  phone.driver.press(QPointF(300, 300), 0.1);
  phone.driver.wait(0.5);
  EXPECT_EQ(log, "one-ended two-ended ") << "as slow as a double click may be elsewhere";
  phone.driver.tap(QPointF(300, 300));
  phone.driver.wait(0.5);
  EXPECT_EQ(log, "one-ended two-ended one-ended ") << "both are ready again";
  log.clear();
  phone.driver.tap("按钮");
  phone.driver.wait(0.5);
  EXPECT_EQ(log, "press ");
}

TEST_F(Touching, ALongPressBeginsWhileTheFingerIsDown) {
  phone.run([this] { watch(*list, std::make_shared<LongPressGesture>(0.5), "long"); });
  phone.driver.press(QPointF(300, 300), 0.3);
  EXPECT_EQ(log, "");
  phone.driver.press("按钮", 0.8);
  EXPECT_EQ(log, "cancel long-began long-ended ");
  log.clear();
  phone.run([] {
    Screen::main().touches().down(0, {300, 300});
    base::pause(base::Millis(700));
  });
  phone.run([] { Screen::main().touches().up(0, {300, 300}); });
  phone.driver.settle();
  EXPECT_EQ(log, "") << "the program stood still, not the finger";
}

TEST_F(Touching, HiddenCoveredAndOutsideViewsGetNothing) {
  phone.run([this] {
    auto cover = phone.window().add(std::make_shared<View>(QRectF(0, 0, 375, 200)));
    cover->setTakesTouches(false);
    cover->setTag(7);
  });
  phone.driver.tap("按钮");
  phone.run([this] { phone.window().findTag(7)->setTakesTouches(true); });
  EXPECT_FALSE(phone.driver.sees("按钮"));
  phone.driver.tap(QPointF(150, 125));
  EXPECT_EQ(log, "press ");
  phone.run([this] {
    phone.window().findTag(7)->removeFromParent();
    button->setHitInsets({-20, -20, -20, -20});
  });
  phone.driver.tap(QPointF(90, 90));
  EXPECT_EQ(log, "press press ");
}

TEST_F(Touching, WhatHasGoneFromUnderAFingerDoesNothing) {
  phone.run([this] { watch(*list, std::make_shared<TapGesture>(), "tap"); });
  for (const QPointF at : {QPointF(150, 125), QPointF(150, 400)}) {
    phone.run([&] {
      Screen::main().touches().down(1, at);
      list->removeFromParent();
      Screen::main().touches().up(1, at);
      phone.window().add(list);
    });
  }
  EXPECT_EQ(log, "cancel ");
}

TEST_F(Touching, AListMayGoWhileAFingerIsOnIt) {
  phone.driver.drag({150, 400}, {150, 300}, 0.1, true);
  phone.run([this] {
    list->removeFromParent();
    button.reset();
    list = std::make_shared<ScrollView>();
    phone.window().add(list);
  });
  phone.driver.drop();
  phone.driver.tap(QPointF(150, 300));
  EXPECT_EQ(log, "");
}

TEST(Alert, TellsWhatWasPressedAndOnceThatItIsGone) {
  std::string log;
  Phone phone;
  phone.show([] { return std::make_shared<ViewController>(); });
  const auto show = [&](const QString& title) {
    std::shared_ptr<Alert> alert;
    phone.run([&] {
      alert = Alert::make(title);
      alert->addCancel("取消", [&] { log += "run0 "; });
      alert->addButton("确定", AlertButton::normal, [&] { log += "run1 "; });
      alert->setPressed([&](int index) { log += "pressed" + std::to_string(index) + " "; });
      alert->setGone([&](int index) { log += "gone" + std::to_string(index) + " "; });
      alert->show();
    });
    phone.driver.settle();
    return alert;
  };
  show("甲");
  phone.driver.tap("确定");
  phone.driver.settle();
  EXPECT_EQ(log, "pressed1 run1 gone1 ");

  log.clear();
  auto first = show("甲");
  show("乙");
  EXPECT_FALSE(phone.driver.sees("甲")) << "the second one lies on top";
  phone.run([&] { first->close(); });
  phone.driver.settle();
  EXPECT_EQ(log, "gone0 ") << "closed by code: nothing was pressed";
  EXPECT_TRUE(phone.driver.sees("乙")) << "the other one stays";
  phone.driver.pressAlert(0);
  phone.driver.settle();
  EXPECT_EQ(log, "gone0 pressed0 run0 gone0 ");
  phone.run([&] { first.reset(); });
}

}  // namespace
}  // namespace ui
