#pragma once

#include "platform/ui/text/TextField.h"

/// A text field that keeps its text away from its edges. Main thread.
class PaddingTextField final : public ui::TextField {
 public:
  double leftPadding = 0;
  double rightPadding = 0;
  double topPadding = 0;
  double bottomPadding = 0;

  QRectF textRect(const QRectF& bounds) const override {
    return TextField::textRect(bounds).adjusted(leftPadding, topPadding, -rightPadding,
                                                -bottomPadding);
  }
};
