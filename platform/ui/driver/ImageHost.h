#pragma once

#include "platform/ui/view/Screen.h"

namespace ui {

/// Hosts the screen without a display, for tests and screenshots. Main thread.
class ImageHost : public Host {
 public:
  explicit ImageHost(QSizeF size = {375, 667}, double scale = 2);
  ~ImageHost() override;

  /// What a person would see now.
  QImage picture() const { return Screen::main().picture(); }
  bool save(const QString& path) const { return picture().save(path); }

  void needsPaint(const QRectF& part) override { painted_ |= part; }
  QString clipboardText() override { return clipboard_; }
  void setClipboardText(const QString& text) override { clipboard_ = text; }
  /// What changed since the last call.
  QRectF takePainted() { return std::exchange(painted_, QRectF()); }

 private:
  QString clipboard_;
  QRectF painted_;
};

}  // namespace ui
