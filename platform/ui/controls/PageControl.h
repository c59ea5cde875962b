#pragma once

#include "platform/ui/view/View.h"

namespace ui {

/// Dots that tell which of a few pages is shown.
class PageControl : public View {
 public:
  void setPages(int count, int current);

  void paint(QPainter& painter, const QRectF& rect) override;

 private:
  int count_ = 0;
  int current_ = 0;
};

}  // namespace ui
