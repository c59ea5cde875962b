#pragma once

#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/view/View.h"

/// The row of dots that fill as the digits of a PIN are typed. Main thread.
class ZVScreenLockIndicateDotView final : public ui::View {
 public:
  explicit ZVScreenLockIndicateDotView(int dotCount);

  void setFilledCount(qsizetype count);
  /// All dots are red meanwhile.
  void showFailStatusInTimeInterval(double seconds);

  void layout() override;

 private:
  void updateDots();

  qsizetype filledCount_ = 0;
  bool showsFailure_ = false;
  platform::DelayedCalls calls_;
};
