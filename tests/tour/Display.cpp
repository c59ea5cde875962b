#include "tests/tour/Display.h"

#include <stdexcept>

// Last: these headers define macros with everyday names.
#include <X11/XKBlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>

namespace tour {
namespace {

constexpr int kStartMs = 60'000;

}  // namespace

struct Display::Connection {
  ::Display* x = nullptr;
};

Display::Display() : connection_(std::make_unique<Connection>()) {
  // The server picks a free number and tells it when it is ready.
  server_.start("Xvfb", {"-displayfd", "1", "-screen", "0", "1920x1080x24", "-nolisten", "tcp"});
  QByteArray number;
  while (!number.endsWith('\n')) {
    if (!server_.waitForReadyRead(kStartMs)) throw std::runtime_error("Xvfb does not start");
    number += server_.readAllStandardOutput();
  }
  name_ = ":" + number.trimmed();
  connection_->x = XOpenDisplay(qPrintable(name_));
  if (!connection_->x) throw std::runtime_error("Xvfb does not answer");
}

Display::~Display() {
  if (connection_->x) XCloseDisplay(connection_->x);
  server_.terminate();
  server_.waitForFinished();
}

void Display::moveMouse(QPointF to) {
  XTestFakeMotionEvent(connection_->x, -1, qRound(to.x()), qRound(to.y()), 0);
  XFlush(connection_->x);
}
void Display::click() {
  XTestFakeButtonEvent(connection_->x, Button1, True, 0);
  XTestFakeButtonEvent(connection_->x, Button1, False, 0);
  XFlush(connection_->x);
}

void Display::turnWheelDown(int steps) {
  for (int i = 0; i < steps; ++i) {
    XTestFakeButtonEvent(connection_->x, Button5, True, 0);
    XTestFakeButtonEvent(connection_->x, Button5, False, 0);
  }
  XFlush(connection_->x);
}

int Display::type(const QString& text) {
  int keys = 0;
  for (const QChar letter : text) keys += pressKeyOf(letter.unicode());
  return keys;
}
void Display::pressKey(const char* name) {
  pressKeyOf(XStringToKeysym(name));
}

int Display::pressKeyOf(unsigned long symbol) {
  ::Display* const x = connection_->x;
  const KeyCode key = XKeysymToKeycode(x, symbol);
  if (key == 0) throw std::runtime_error("the keyboard lacks key " + std::to_string(symbol));
  const KeyCode shift = XKeysymToKeycode(x, XK_Shift_L);
  const bool isShifted = XkbKeycodeToKeysym(x, key, 0, 0) != symbol;
  if (isShifted) XTestFakeKeyEvent(x, shift, True, 0);
  XTestFakeKeyEvent(x, key, True, 0);
  XTestFakeKeyEvent(x, key, False, 0);
  if (isShifted) XTestFakeKeyEvent(x, shift, False, 0);
  XFlush(x);
  return isShifted ? 2 : 1;
}

QImage Display::picture(const QRectF& part) const {
  const QRect pixels = part.toAlignedRect() & QRect(0, 0, 1920, 1080);
  XImage* const image = XGetImage(connection_->x, DefaultRootWindow(connection_->x), pixels.x(),
                                  pixels.y(), static_cast<unsigned>(pixels.width()),
                                  static_cast<unsigned>(pixels.height()), AllPlanes, ZPixmap);
  if (!image) return {};
  const QImage copy = QImage(reinterpret_cast<const uchar*>(image->data), image->width,
                             image->height, image->bytes_per_line, QImage::Format_RGB32)
                          .copy();
  XDestroyImage(image);
  return copy;
}

}  // namespace tour
