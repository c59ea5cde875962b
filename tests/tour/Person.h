#pragma once

#include <vector>

#include "platform/ui/driver/Target.h"
#include "tests/tour/Display.h"

namespace tour {

/// Somebody in front of the program's window: reads what it shows, and has a mouse and a keyboard.
/// Waits for what it needs; what never appears throws std::runtime_error, which ends the test.
class Person {
 public:
  /// The program runs on the display and describes its screen at the socket. Pictures are saved in
  /// the folder.
  Person(Display& display, QString socket, QString pictures);

  void waitFor(const ui::Target& target);
  void waitUntilGone(const ui::Target& target);
  /// The whole of a text that is found by a part.
  QString read(const ui::Target& target);

  void tap(const ui::Target& target);
  /// What is beside it on the right edge of the screen: a row's switch or field.
  void tapEndOfRow(const ui::Target& target);
  /// To the end of the list in the middle of the screen.
  void scrollDown();
  /// Into the field that was tapped last.
  void type(const QString& text);
  /// Until the condition holds for what the window shows, which the hope tells in words.
  void waitUntil(const std::function<bool(const QImage&)>& condition, const QString& hope);
  /// Saves what the window shows. Wait first for something that belongs to the picture.
  void savePicture(const QString& name);

 private:
  struct Item {
    ui::Target what;
    bool isEnabled = true;
    QRectF frame;
  };
  struct View {
    std::vector<Item> items;
    QRectF frame;
    bool isMoving = true;
    bool hasKeyboard = false;
    int releases = 0;

    const Item* find(const ui::Target& target) const;
  };
  View look() const;
  void tap(const ui::Target& target,
           const std::function<QPointF(QRectF target, QRectF screen)>& at);
  /// Until the program has taken what was sent: the next look must not see the screen before.
  void waitForReleases(int number);
  /// The first view for which the condition holds.
  View lookUntil(const std::function<bool(const View&)>& condition, const QString& hope);

  Display& display_;
  const QString socket_;
  const QString pictures_;
  int pictureCount_ = 0;
};

}  // namespace tour
