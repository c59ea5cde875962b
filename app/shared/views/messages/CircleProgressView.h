#pragma once

#include "platform/ui/view/Label.h"

/// A ring of progress that grows clockwise from the top, with a percentage badge if wanted. Main
/// thread.
class CircleProgressView final : public ui::View {
 public:
  explicit CircleProgressView(const QRectF& frame = {});

  double progress() const { return progress_; }
  /// The arc shows at least 1%, also for what is not a number.
  void setProgress(double progress);
  void setStrokeWidth(double width) { repaint(strokeWidth_, width); }
  void setStrokeColor(const QColor& color) { repaint(strokeColor_, color); }
  void setTrackColor(const QColor& color) { repaint(trackColor_, color); }
  void setShowPercentSign(bool shows) { percentLabel()->setHidden(!shows); }
  const std::shared_ptr<ui::Label>& percentLabel();

  void layout() override;
  void paint(QPainter& painter, const QRectF& rect) override;

 private:
  double progress_ = 0;
  double strokeWidth_;
  QColor strokeColor_ = Qt::white;
  QColor trackColor_{0, 0, 0, 153};
  std::shared_ptr<ui::Label> percentLabel_;
};
