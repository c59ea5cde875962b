#pragma once

#include "platform/ui/touch/Gesture.h"

namespace ui {

/// A drag by finger, or by the wheel where it scrolls. Down and right are positive.
class PanGesture : public Gesture {
 public:
  QPointF translation(const View* view) const;
  void setTranslation(QPointF translation, const View* view);
  /// Points a second.
  QPointF velocity(const View* view) const;
  QPointF location(const View* view) const override;
  bool isByWheel() const { return byWheel_; }

  /// Whether it responds to a drag in this direction at all.
  virtual bool follows(QPointF /*direction*/) const { return true; }

  /// Scroll views do.
  virtual bool takesWheel() const { return false; }
  // The wheel plays a whole drag. False when it may not begin.
  bool wheelBegan(QPointF onScreen, QPointF direction);
  void wheelMoved(QPointF delta);
  void wheelEnded(QPointF velocity);

 protected:
  void down(const Touch& touch) override;
  void moved(const Touch& touch) override;
  void up(const Touch& touch) override;
  void reset() override;
  /// Also called when a finger goes down before it is clear what it does.
  virtual void touchedDown() {}
  virtual void letGo() {}

 private:
  struct Sample {
    double time;
    QPointF at;
  };
  QPointF middle() const;
  void remember();

  QPointF start_;
  QPointF now_;
  std::vector<Sample> samples_;
  QPointF wheelVelocity_;
  bool byWheel_ = false;
};

}  // namespace ui
