#pragma once

#include "platform/ui/text/TextField.h"

/// The line for a note's title, above the editor. Main thread.
class ZVNoteTitleField final : public ui::TextField {
 public:
  ZVNoteTitleField();

  /// The next field is a web page, which takes the keyboard as Return gives it.
  bool tabPressed() override;
  void paint(QPainter& painter, const QRectF& rect) override;

 protected:
  void endTracking(const ui::Touch& touch) override;
};
