#pragma once

#include "platform/ui/view/Image.h"
#include "platform/ui/view/View.h"

namespace ui {

/// Turns while something loads; hidden when stopped.
class Spinner : public View {
 public:
  explicit Spinner(const QColor& color = {}, double size = 20);

  void start();
  void stop();
  bool isTurning() const { return turning_; }
  /// Turns this picture instead of the spokes.
  void setImage(const Image& image) { repaint(image_, image); }

  void paint(QPainter& painter, const QRectF& rect) override;
  void didMoveToWindow() override;
  QSizeF sizeThatFits(QSizeF) const override;
  QSizeF intrinsicSize() const override { return sizeThatFits({}); }

 private:
  void refresh();

  Image image_;
  const QColor color_;
  const double size_;
  bool turning_ = false;
  std::shared_ptr<void> clock_;
};

}  // namespace ui
