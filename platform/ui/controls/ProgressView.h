#pragma once

#include "platform/ui/view/View.h"

namespace ui {

/// A bar that fills from the left. Subclasses may paint it otherwise.
class ProgressView : public View {
 public:
  ProgressView() { setFrame(QRectF(0, 0, 100, 2)); }

  double progress() const { return progress_; }
  void setProgress(double progress);
  void setColors(const QColor& done, const QColor& left);

  void paint(QPainter& painter, const QRectF& rect) override;
  QSizeF intrinsicSize() const override { return {-1, 2}; }

 private:
  double progress_ = 0;
  QColor done_;
  QColor left_;
};

}  // namespace ui
