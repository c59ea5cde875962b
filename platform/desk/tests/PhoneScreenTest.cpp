#include "platform/desk/PhoneScreen.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QContextMenuEvent>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QMenu>
#include <QMouseEvent>
#include <QWheelEvent>

#include "platform/desk/AwayWindow.h"
#include "platform/desk/WebView.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/events/Application.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/text/KeyTarget.h"
#include "platform/ui/text/TextField.h"
#include "platform/ui/view/Theme.h"
#include "platform/ui/view/Window.h"

namespace desk {
namespace {

/// The widget with a field and a long list on it, shown one and a half times as large.
struct Desk : ::testing::Test {
  PhoneScreen widget{1.5};
  const ui::Driver driver;
  std::shared_ptr<ui::Window> window = std::make_shared<ui::Window>();
  std::shared_ptr<ui::TextField> field = window->add(std::make_shared<ui::TextField>());
  std::shared_ptr<ui::ScrollView> list = window->add(std::make_shared<ui::ScrollView>());

  void SetUp() override {
    field->setFrame(QRectF(20, 40, 300, 40));
    list->setFrame(QRectF(0, 200, 375, 400));
    list->setContentSize({375, 4000});
    window->setBackgroundColor(Qt::white);
    window->makeKeyAndVisible();
    widget.resize(widget.sizeHint());
    widget.show();
    driver.settle();
  }
  void TearDown() override { window->setHidden(true); }

  void mouse(QEvent::Type type, QPointF points, Qt::KeyboardModifiers modifiers = {}) {
    const QPointF at = points * 1.5;
    QMouseEvent event(type, at, at, Qt::LeftButton, Qt::LeftButton, modifiers);
    QApplication::sendEvent(&widget, &event);
  }
  void key(int code, Qt::KeyboardModifiers modifiers = {}, const QString& text = {}) {
    QKeyEvent event(QEvent::KeyPress, code, modifiers, text);
    QApplication::sendEvent(&widget, &event);
  }
};

TEST_F(Desk, MouseKeysAndInputMethodReachTheField) {
  mouse(QEvent::MouseButtonPress, {100, 60});
  mouse(QEvent::MouseButtonRelease, {100, 60});
  ASSERT_TRUE(field->isFocused());
  EXPECT_TRUE(widget.testAttribute(Qt::WA_InputMethodEnabled));
  key(Qt::Key_A, {}, "a");
  QInputMethodEvent composing("ni", {{QInputMethodEvent::Cursor, 1, 1, {}}});
  QApplication::sendEvent(&widget, &composing);
  EXPECT_EQ(field->text(), "ani");
  EXPECT_TRUE(field->editor().isComposing());
  QInputMethodEvent commit;
  commit.setCommitString("你");
  QApplication::sendEvent(&widget, &commit);
  EXPECT_EQ(field->text(), "a你");
  EXPECT_EQ(widget.inputMethodQuery(Qt::ImSurroundingText).toString(), "a你");
  const QRectF caret = widget.inputMethodQuery(Qt::ImCursorRectangle).toRectF();
  EXPECT_TRUE(QRectF(30, 60, 450, 60).contains(caret)) << "where the field is in the widget";
  key(Qt::Key_A, Qt::ControlModifier);
  key(Qt::Key_X, Qt::ControlModifier);
  EXPECT_EQ(field->text(), "");
  for (const auto redo : {Qt::CTRL | Qt::SHIFT | Qt::Key_Z, Qt::CTRL | Qt::Key_Y}) {
    key(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(field->text(), "a你");
    key(redo.key(), redo.keyboardModifiers());
    EXPECT_EQ(field->text(), "");
  }
  key(Qt::Key_V, Qt::ControlModifier);
  key(Qt::Key_Backspace);
  EXPECT_EQ(field->text(), "a");
  key(Qt::Key_unknown, {}, "🎄");
  EXPECT_EQ(field->text(), "a🎄") << "typed by a program that picks emoji";
  for (const char* part : {"👩", "\u200d", "👧"}) key(Qt::Key_unknown, {}, part);
  EXPECT_EQ(field->text(), "a🎄👩\u200d👧") << "one that is joined from two";
  key(Qt::Key_Home);
  key(Qt::Key_Delete);
  EXPECT_EQ(field->text(), "🎄👩\u200d👧");
  key(Qt::Key_End, Qt::ShiftModifier);
  key(Qt::Key_Delete);
  EXPECT_EQ(field->text(), "");
}

TEST_F(Desk, KeysThatAreHeldDecideWhatIsTyped) {
  field->becomeFocus();
  const std::tuple<Qt::KeyboardModifiers, const char*, const char*> kKeys[] = {
      {Qt::ControlModifier, "1", ""},
      {Qt::ControlModifier | Qt::ShiftModifier, "+", ""},
      {Qt::ControlModifier | Qt::KeypadModifier, "0", ""},
      {Qt::ShiftModifier, "A", "A"},
      {Qt::GroupSwitchModifier, "@", "@"},
      {Qt::ControlModifier | Qt::AltModifier, "€", "€"}};
  for (const auto& [held, sign, typed] : kKeys) {
    field->setText({});
    key(Qt::Key_unknown, held, sign);
    EXPECT_EQ(field->text(), typed) << sign;
  }
}

TEST_F(Desk, ShiftAndAClickExtendTheSelection) {
  field->setText("one two three");
  field->becomeFocus();
  key(Qt::Key_Home);
  mouse(QEvent::MouseButtonPress, {300, 60}, Qt::ShiftModifier);
  mouse(QEvent::MouseButtonRelease, {300, 60}, Qt::ShiftModifier);
  EXPECT_EQ(field->editor().selectedText(), "one two three");
}

/// A web page, which tells the caret's place in points.
struct Page final : ui::View, ui::KeyTarget {
  void becomeFocus() override { take(*this); }
  void keyEvent(QKeyEvent& event) override { keys += event.key(); }
  void inputMethodEvent(QInputMethodEvent& event) override { text += event.commitString(); }
  QVariant inputMethodQuery(Qt::InputMethodQuery) override {
    return convert(QRectF(10, 100, 1, 20), nullptr);
  }

  QString text;
  QList<int> keys;
};

TEST_F(Desk, AShownTextIsCopiedWithoutATapOnIt) {
  const auto screen = std::make_shared<ui::ViewController>();
  const auto page = screen->view()->add(std::make_shared<Page>());
  page->setFrame(screen->view()->bounds());
  window->setRootController(screen);
  list->setHidden(true);
  driver.settle();
  key(Qt::Key_B, Qt::ControlModifier);
  key(Qt::Key_A, Qt::ControlModifier);
  key(Qt::Key_C, Qt::ControlModifier);
  EXPECT_EQ(page->keys, QList<int>({Qt::Key_A, Qt::Key_C}));
}

TEST_F(Desk, AnInputMethodOpensAtTheCaretOfAPage) {
  const auto page = window->add(std::make_shared<Page>());
  page->setFrame({0, 200, 375, 400});
  page->becomeFocus();
  const QPointF caret = widget.inputMethodQuery(Qt::ImCursorRectangle).toRectF().bottomLeft();
  EXPECT_LT((caret - QPointF(15, 480)).manhattanLength(), 2);
}

TEST_F(Desk, AnInputMethodFollowsTheCaretOfAPage) {
  testing::WebRecorder* page = nullptr;
  testing::WebRecorder::install(page);
  const auto view = window->add(std::make_shared<WebView>());
  view->loadUrl("https://Zelvar.example");
  view->becomeFocus();
  widget.activateWindow();
  widget.setFocus();
  bool isTold = false;
  const QObject untilTheEnd;
  QObject::connect(QGuiApplication::inputMethod(), &QInputMethod::cursorRectangleChanged,
                   &untilTheEnd, [&] { isTold = true; });
  page->events.repainted();
  EXPECT_TRUE(isTold);
}

/// What is typed while it blinks is meant for it.
TEST_F(Desk, APageShowsItsCaretOnlyWhileTheWindowHasTheKeyboard) {
  testing::WebRecorder* page = nullptr;
  testing::WebRecorder::install(page);
  const auto view = window->add(std::make_shared<WebView>());
  view->loadUrl("https://Zelvar.example");
  view->becomeFocus();
  QMenu menu;
  menu.popup({});
  EXPECT_EQ(page->calls.back(), "focus");
  menu.close();
  QWidget other;
  other.show();
  other.activateWindow();
  driver.settle();
  EXPECT_EQ(page->calls.back(), "blur");
  view->becomeFocus();
  EXPECT_EQ(page->calls.back(), "blur") << "it had still been loading";
  widget.activateWindow();
  driver.settle();
  EXPECT_EQ(page->calls.back(), "focus");
}

/// Else a button that saves the text would read it too early, and what is typed after a tap on
/// another line would go on in the first.
TEST_F(Desk, ATapEndsWhatIsBeingComposed) {
  const auto page = window->add(std::make_shared<Page>());
  page->setFrame({0, 200, 375, 400});
  page->becomeFocus();
  QInputMethodEvent composing("wan le", {});
  QApplication::sendEvent(&widget, &composing);
  EXPECT_EQ(page->text, "");
  mouse(QEvent::MouseButtonPress, {100, 500});
  EXPECT_EQ(page->text, "wan le");
  mouse(QEvent::MouseButtonRelease, {100, 500});
  field->becomeFocus();
  EXPECT_EQ(page->text, "wan le") << "once";
}

/// An input method for Wubi writes its letters a moment after it was told to drop them.
TEST_F(Desk, WhatATapHasEndedIsWrittenOnce) {
  field->becomeFocus();
  const auto compose = [&](const QString& letters, const QString& written) {
    QInputMethodEvent event(letters, {});
    event.setCommitString(written);
    QApplication::sendEvent(&widget, &event);
  };
  compose("tr", {});
  mouse(QEvent::MouseButtonPress, {100, 500});
  mouse(QEvent::MouseButtonRelease, {100, 500});
  field->becomeFocus();
  compose({}, "tr");
  EXPECT_EQ(field->text(), "tr");
  compose("t", {});
  compose({}, "tr");
  EXPECT_EQ(field->text(), "trtr") << "it was typed again";
}

/// Else the input method goes on with a word that the page has ended, and writes it once more.
TEST_F(Desk, AKeyThatIsNoneOfTheInputMethodsEndsWhatIsBeingComposed) {
  field->becomeFocus();
  QInputMethodEvent composing("wan le", {});
  QApplication::sendEvent(&widget, &composing);
  key(Qt::Key_Control, Qt::ControlModifier);
  EXPECT_TRUE(field->editor().isComposing()) << "the next one may be the input method's";
  key(Qt::Key_A, Qt::ControlModifier);
  EXPECT_FALSE(field->editor().isComposing());
  EXPECT_EQ(field->editor().selectedText(), "wan le");

  const auto page = window->add(std::make_shared<Page>());
  page->becomeFocus();
  QApplication::sendEvent(&widget, &composing);
  key(Qt::Key_V, Qt::ControlModifier);
  EXPECT_EQ(page->text, "wan le");
}

TEST_F(Desk, ARightClickOffersTheClipboard) {
  const auto choose = [&](const QString& title) {
    const QPoint at(150, 90);
    QContextMenuEvent click(QContextMenuEvent::Mouse, at, widget.mapToGlobal(at));
    QApplication::sendEvent(&widget, &click);
    QStringList offered;
    for (QAction* const action : widget.findChildren<QMenu*>().back()->actions()) {
      offered << action->text();
      if (action->text() == title) action->trigger();
    }
    return offered;
  };
  field->setText("text");
  EXPECT_EQ(choose({}), QStringList("粘贴")) << "nothing is selected";
  key(Qt::Key_A, Qt::ControlModifier);
  choose("剪切");
  EXPECT_EQ(field->text(), "");
  choose("粘贴");
  EXPECT_EQ(field->text(), "text");
  field->editor().select({0, 2});
  choose("粘贴");
  EXPECT_EQ(field->text(), "texttext") << "where one clicked";
}

TEST_F(Desk, TheWheelScrollsAndWithShiftSideways) {
  list->setContentSize({1000, 4000});
  const auto turn = [&](int angle, Qt::KeyboardModifiers modifiers) {
    QWheelEvent event(QPointF(150, 600), QPointF(150, 600), QPoint(), QPoint(0, angle),
                      Qt::NoButton, modifiers, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&widget, &event);
    driver.settle();
  };
  turn(-240, {});
  EXPECT_NEAR(list->offset().y(), 120, 1);
  turn(-240, Qt::ControlModifier);
  EXPECT_NEAR(list->offset().y(), 120, 1) << "it zooms";
  turn(-240, Qt::ShiftModifier);
  EXPECT_NEAR(list->offset().x(), 120, 1);
  EXPECT_NEAR(list->offset().y(), 120, 1);
}

TEST_F(Desk, KeysScrollOnlyWhileNothingIsTyped) {
  key(Qt::Key_PageDown);
  driver.settle();
  const double offset = list->offset().y();
  EXPECT_GT(offset, 300);
  field->becomeFocus();
  for (const int code : {Qt::Key_PageDown, Qt::Key_Down, Qt::Key_Home, Qt::Key_Up}) key(code);
  key(Qt::Key_Space, {}, " ");
  driver.settle();
  EXPECT_EQ(list->offset().y(), offset);
  EXPECT_EQ(field->text(), " ");
}

TEST_F(Desk, TheStatusBarReadsOnWhatLiesBelowIt) {
  const auto strip = [&] {
    driver.settle();
    return widget.grab({0, 0, widget.width(), 30}).toImage();
  };
  const auto count = [&](const QColor& color) {
    const QImage shown = strip();
    int pixels = 0;
    for (int y = 0; y < shown.height(); ++y) {
      for (int x = 0; x < shown.width(); ++x) pixels += shown.pixelColor(x, y) == color;
    }
    return pixels;
  };
  const std::pair<QColor, QColor> kPages[] = {
      {Qt::white, Qt::black},
      {ui::Theme::tint, Qt::white},
      {ui::rgb(0x4FB2FC), Qt::white},  // of the photo cleaner
      {ui::rgb(0x9B9B9B), Qt::black},  // white below a sheet
      {Qt::black, Qt::white}};
  for (const auto& [page, text] : kPages) {
    window->setBackgroundColor(page);
    EXPECT_GT(count(text), 50) << page.name().toStdString();
  }

  const QImage before = strip();
  platform::DeviceFacts facts;
  facts.batteryLevel = 0.1;
  platform::Application::shared()->changeDevice(facts);
  EXPECT_NE(strip(), before);
  EXPECT_GT(count(ui::Theme::destructive), 5) << "the battery is low";
  platform::Application::shared()->changeDevice({});

  struct Film final : ui::ViewController {
    bool hidesStatusBar() const override { return true; }
  };
  window->setRootController(std::make_shared<Film>());
  EXPECT_EQ(count(Qt::white), widget.width() * 30);
}

TEST_F(Desk, TheHomeScreenAndACallTakeTapsAndKeysUntilOneReturns) {
  const AwayWindow away;
  platform::Application& phone = *platform::Application::shared();
  phone.launch();
  const std::tuple<std::function<void()>, QString, platform::Application::State> kWays[] = {
      {[&] { phone.enterBackground(); }, "点按重新打开", platform::Application::State::background},
      {[] { setInCall(true); }, "点按挂断", platform::Application::State::inactive}};
  for (const auto& [leave, hint, state] : kWays) {
    field->becomeFocus();
    leave();
    driver.waitFor(hint);
    EXPECT_EQ(phone.state(), state);
    key(Qt::Key_A, {}, "a");
    driver.tap(QPointF(100, 60));
    EXPECT_TRUE(field->isFocused()) << "for the next key";
    EXPECT_EQ(field->text(), "");
    EXPECT_EQ(phone.state(), platform::Application::State::active);
    driver.settle();
    EXPECT_FALSE(driver.sees(hint));
  }
}

TEST_F(Desk, ShowsWhatChanges) {
  field->setBackgroundColor(Qt::red);
  driver.settle();
  const QImage shown = widget.grab().toImage();
  EXPECT_EQ(shown.pixelColor(450, 90), QColor(Qt::red));
  EXPECT_EQ(shown.pixelColor(450, 30), QColor(Qt::white));
}

}  // namespace
}  // namespace desk
