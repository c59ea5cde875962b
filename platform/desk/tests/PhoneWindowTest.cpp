#include "platform/desk/PhoneWindow.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDragEnterEvent>
#include <QMimeData>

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

}  // namespace
}  // namespace desk
