#pragma once

#include "platform/ui/controls/Spinner.h"

/// Turns a picture while something loads; spokes without one. Main thread.
class XKActivityIndicatorView final : public ui::Spinner {
 public:
  explicit XKActivityIndicatorView(const QRectF& frame = {});

  void setImage(const ui::Image& image);
  void setImageName(const QString& name) { setImage(ui::Image::named(name)); }
  /// Off: the picture keeps its own size, in the middle.
  void setFitFrame(bool fits) { repaint(fitFrame_, fits); }

  void startAnimating() { start(); }
  void stopAnimating() { stop(); }
  bool isAnimating() const { return isTurning(); }

  void paint(QPainter& painter, const QRectF& rect) override;

 private:
  QSizeF imageSize_;
  bool fitFrame_ = true;
};
