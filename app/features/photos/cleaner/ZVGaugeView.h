#pragma once

#include "platform/ui/view/ShapeView.h"

/// A square dial for a value from 0 to 100: a ring of ticks that fills clockwise around a disc.
/// When an animated value reaches 100, the disc bounces and turns green inside a turning ring of
/// dots. Main thread.
class ZVGaugeView : public ui::View {
 public:
  explicit ZVGaugeView(const QRectF& frame);

  unsigned progress() const { return progress_; }
  /// Each animated change takes four seconds, whatever its span; a lower value shows at once.
  void setProgress(unsigned progress, bool animated = false);
  /// The value on display.
  double animationProgress() const { return animationProgress_; }
  QColor discColor() const { return disc_->backgroundColor(); }

  void paint(QPainter& painter, const QRectF& rect) override;

 protected:
  /// Once on the way to 100, when the value passes 70.
  virtual void progressAnimationWillFinished() {}
  virtual void progressAnimationFinished();
  /// The disc has begun to grow.
  virtual void willFinishAnimattion();

 private:
  QPainterPath tickPath(int lastTick, double innerRadius) const;
  bool animateProgress(double now);
  void scaleDisc(double scale, double seconds, std::function<void()> next);
  void showDots(bool shows);

  const double scale_;
  const double radius_;
  const double tickLength_;
  const double lineWidth_;
  const int tickCount_;
  const ui::ViewPtr disc_;
  const std::shared_ptr<ui::ShapeView> dots_;
  unsigned progress_ = 0;
  double animationProgress_ = 0;
  double animationFrom_ = 0;
  double animationStart_ = 0;
  bool isNotified_ = false;
  std::shared_ptr<void> clock_;
};
