#pragma once

#include "platform/ui/view/View.h"

class GuideGradientView;

class GuideGradientViewDelegate {
 public:
  virtual ~GuideGradientViewDelegate() = default;
  virtual void guideGradientViewDidClicked(GuideGradientView&) {}
};

/// A radial gradient whose end colour fills all beyond its circle. Takes every touch and reports
/// its end. Main thread. The app does not use it yet.
class GuideGradientView final : public ui::View {
 public:
  // Set before it is shown.
  QColor startColor;
  QColor endColor;
  QPointF centerPoint;
  double radius = 0;
  ui::Weak<GuideGradientViewDelegate> delegate;

  void paint(QPainter& painter, const QRectF& rect) override;
  void touchesBegan(const ui::Touch&) override {}
  void touchesMoved(const ui::Touch&) override {}
  void touchesCancelled(const ui::Touch&) override {}
  void touchesEnded(const ui::Touch&) override;
};
