#pragma once

#include "platform/ui/touch/Gesture.h"

namespace ui {

/// A finger that stays: reports that it began, each movement after that, and the end.
class LongPressGesture : public Gesture {
 public:
  explicit LongPressGesture(double seconds = 1) : seconds_(seconds) {}

 protected:
  void down(const Touch& touch) override;
  void moved(const Touch& touch) override;
  void up(const Touch& touch) override;
  void reset() override { ++round_; }

 private:
  double seconds_;
  int round_ = 0;
  Touch first_;
};

}  // namespace ui
