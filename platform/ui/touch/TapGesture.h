#pragma once

#include "platform/ui/touch/Gesture.h"

namespace ui {

/// One quick tap or two. Ends at once with `ended`. A control under the finger wins over it.
class TapGesture : public Gesture {
 public:
  explicit TapGesture(int taps = 1) : taps_(taps) {}

  QPointF location(const View* view) const override;

 protected:
  void down(const Touch& touch) override;
  void moved(const Touch& touch) override;
  void up(const Touch& touch) override;
  void reset() override;
  bool startsOn(const Touch& touch) const override;

 private:
  int taps_;
  int round_ = 0;
  Touch first_;
};

}  // namespace ui
