#include "platform/desk/PhoneWindow.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDragEnterEvent>
#include <QKeyEvent>
#include <QMenu>
#include <QMenuBar>
#include <QMimeData>

#include "platform/desk/PhoneScreen.h"
#include "platform/ui/text/TextField.h"
#include "platform/ui/view/Window.h"

namespace desk {
namespace {

TEST(PhoneWindow, TakesADraggedFileAsACopy) {
  PhoneWindow window("Zelvar");
  QMimeData file;
  file.setUrls({QUrl::fromLocalFile(QApplication::applicationFilePath())});
  const auto answerTo = [&](Qt::DropActions offered) {
    QDragEnterEvent drag({100, 100}, offered, &file, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(&window, &drag);
    return drag.isAccepted() ? drag.dropAction() : Qt::IgnoreAction;
  };
  EXPECT_EQ(answerTo(Qt::MoveAction | Qt::CopyAction), Qt::CopyAction);
  EXPECT_EQ(answerTo(Qt::MoveAction), Qt::IgnoreAction) << "the source would delete its file";
}

TEST(PhoneWindow, TheMenuBarTakesTheKeyboardOnlyWhileNothingIsTyped) {
  PhoneWindow window("Zelvar");
  const auto page = std::make_shared<ui::Window>();
  const auto field = page->add(std::make_shared<ui::TextField>());
  page->makeKeyAndVisible();
  window.show();
  QMenuBar& bar = *window.menuBar();
  const auto press = [](QObject* receiver, Qt::Key code) {
    for (const auto type : {QEvent::ShortcutOverride, QEvent::KeyPress, QEvent::KeyRelease}) {
      QKeyEvent key(type, code, code == Qt::Key_Alt ? Qt::AltModifier : Qt::NoModifier);
      QApplication::sendEvent(receiver, &key);
    }
  };
  for (const bool isTyping : {true, false}) {
    isTyping ? void(field->becomeFocus()) : field->resignFocus();
    press(&window.screen(), Qt::Key_Alt);
    EXPECT_EQ(bar.activeAction() == nullptr, isTyping);
    bar.setActiveAction(bar.actions()[0]);
    ASSERT_TRUE(bar.actions()[0]->menu()->isVisible());
    press(bar.actions()[0]->menu(), Qt::Key_Escape);
    EXPECT_EQ(bar.activeAction() == nullptr, isTyping);
  }
  page->setHidden(true);
}

}  // namespace
}  // namespace desk
