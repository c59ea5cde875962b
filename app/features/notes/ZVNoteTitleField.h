#pragma once

#include "platform/ui/text/TextField.h"

/// The line for a note's title, above the editor. Main thread.
class ZVNoteTitleField final : public ui::TextField {
 public:
  ZVNoteTitleField();

  void paint(QPainter& painter, const QRectF& rect) override;
};
