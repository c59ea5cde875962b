#include "platform/desk/PhoneWindow.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDragEnterEvent>
#include <QKeyEvent>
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

TEST(PhoneWindow, AltLeadsToTheMenuOnlyWhileNothingIsTyped) {
  PhoneWindow window("Zelvar");
  const auto page = std::make_shared<ui::Window>();
  const auto field = page->add(std::make_shared<ui::TextField>());
  page->makeKeyAndVisible();
  window.show();
  const auto pressAlt = [&] {
    for (const auto type : {QEvent::ShortcutOverride, QEvent::KeyPress, QEvent::KeyRelease}) {
      QKeyEvent key(type, Qt::Key_Alt, Qt::AltModifier);
      QApplication::sendEvent(&window.screen(), &key);
    }
    return window.menuBar()->activeAction() != nullptr;
  };
  field->becomeFocus();
  EXPECT_FALSE(pressAlt());
  field->resignFocus();
  EXPECT_TRUE(pressAlt());
  page->setHidden(true);
}

}  // namespace
}  // namespace desk
