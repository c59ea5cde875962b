#pragma once

#include "platform/ui/touch/Gesture.h"

namespace ui {

/// Two fingers that move apart or together; ctrl and wheel on a desk.
class PinchGesture : public Gesture {
 public:
  double scale() const { return scale_; }
  /// Scale a second.
  double velocity() const { return velocity_; }
  QPointF location(const View* view) const override;

  bool wheelBegan(QPointF onScreen);
  void wheelScaled(double factor);
  void wheelEnded();

 protected:
  void down(const Touch& touch) override;
  void moved(const Touch& touch) override;
  void up(const Touch& touch) override;
  void reset() override;

 private:
  double distance() const;
  void scaleTo(double scale);

  double startDistance_ = 0;
  double scale_ = 1;
  double velocity_ = 0;
  double lastTime_ = 0;
  QPointF center_;
};

}  // namespace ui
