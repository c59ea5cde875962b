#pragma once

#include "platform/ui/view/View.h"

namespace ui {

/// A bar that fills from the left. Subclasses may paint it otherwise.
class ProgressView : public View {
 public:
  ProgressView() { setFrame(QRectF(0, 0, 100, 2)); }

  double progress() const { return progress_; }
  void setProgress(double progress, bool animated = false);
  void setColors(const QColor& done, const QColor& left);

  void paint(QPainter& painter, const QRectF& rect) override;
  QSizeF intrinsicSize() const override { return {-1, 2}; }

 protected:
  /// What is seen now, on its way to progress().
  double shownProgress() const;

 private:
  double progress_ = 0;
  double from_ = 0;
  double start_ = -1;
  QColor done_;
  QColor left_;
  std::shared_ptr<void> clock_;
};

}  // namespace ui
