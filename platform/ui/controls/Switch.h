#pragma once

#include "platform/ui/controls/Control.h"

namespace ui {

/// On or off. Setting it by code sends no event. Always 51 × 31 points.
class Switch : public Control {
 public:
  Switch();

  bool isOn() const { return on_; }
  void setOn(bool on, bool animated = false);

  void layout() override;
  QSizeF sizeThatFits(QSizeF) const override { return {51, 31}; }
  QSizeF intrinsicSize() const override { return {51, 31}; }

 protected:
  void endTracking(const Touch& touch) override;
  void stateChanged() override;

 private:
  void place();

  std::shared_ptr<View> track_;
  std::shared_ptr<View> knob_;
  bool on_ = false;
};

}  // namespace ui
