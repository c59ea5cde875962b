#pragma once

#include <QImage>
#include <QRegion>
#include <QWidget>

#include "platform/desk/StatusBar.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/view/FrameScaler.h"
#include "platform/ui/view/Screen.h"

namespace desk {

/// Shows the phone's screen in a widget, with the status bar over it, and brings it mouse, wheel,
/// fingers, keys and input methods. Keeps its shape; a larger widget shows everything larger.
class PhoneScreen : public QWidget, public ui::Host {
 public:
  explicit PhoneScreen(double zoom = 1, QSizeF points = {375, 667});
  ~PhoneScreen() override;

  QSize sizeHint() const override;
  int heightForWidth(int width) const override;
  QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;
  /// Where a part of the phone's screen lies on the desk's display.
  QRectF toDisplay(const QRectF& points) const;
  /// Of the mouse button and of keys, since the start. Whoever sends some can wait for their end.
  int releases() const { return releases_; }

  void needsPaint(const QRectF& part) override;
  bool hasKeyboard() const override { return hasFocus(); }
  QString clipboardText() override;
  void setClipboardText(const QString& text) override;
  void endComposition() override;
  void focusChanged() override;
  void inputStateChanged() override;

 protected:
  bool event(QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void keyReleaseEvent(QKeyEvent* event) override;
  void inputMethodEvent(QInputMethodEvent* event) override;
  void focusInEvent(QFocusEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;

 private:
  QPointF toPoints(QPointF at) const { return (at - origin_) / zoom_; }
  QRectF fromPoints(const QRectF& part) const {
    return {part.topLeft() * zoom_ + origin_, part.size() * zoom_};
  }
  void down(int finger, QPointF at, Qt::KeyboardModifiers held);
  void touched(const class QTouchEvent& event);
  QRectF statusStrip() const;
  void updatePoints(const QRectF& part);

  QSizeF points_;
  ui::FrameScaler frame_;
  QRectF due_;  // what has changed of it, in points
  QPointF origin_;
  double zoom_;
  int releases_ = 0;
  QString proposal_;  // what an input method composes
  QString ended_;     // what it was composing, until it tells something else
  StatusBar statusBar_{[this] { updatePoints(statusStrip()); }};
  platform::Observer observer_{this};
};

}  // namespace desk
