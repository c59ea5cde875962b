#pragma once

#include <QImage>
#include <QProcess>
#include <memory>

namespace tour {

/// An X server without a monitor, of 1920 × 1080, with a mouse and a keyboard that programs cannot
/// tell from real ones. Ends with the object.
class Display {
 public:
  /// Throws std::runtime_error when there is none to be had.
  Display();
  ~Display();

  /// For the environment variable DISPLAY.
  QString name() const { return name_; }

  void moveMouse(QPointF to);
  /// Down and up in one go: if any program stood still in between, it would be a long press.
  void click();
  void turnWheelDown(int steps);
  /// Letters, digits and signs of the US keyboard. Gives the number of keys, Shift among them.
  int type(const QString& text);
  /// A key by its X name, such as "Return".
  void pressKey(const char* name);
  QImage picture(const QRectF& part) const;

 private:
  struct Connection;
  int pressKeyOf(unsigned long symbol);

  QProcess server_;
  QString name_;
  std::unique_ptr<Connection> connection_;
};

}  // namespace tour
