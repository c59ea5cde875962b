#include "app/features/preview/text/ZVScrollIndicator.h"

ZVScrollIndicator::ZVScrollIndicator() {
  setTakesTouches(false);
  thumb_->setImage(ui::Image::named("scrollIndicator"));
}

void ZVScrollIndicator::layout() {
  thumb_->setHidden(count_ < 2);
  if (count_ < 2) return;
  const double length = std::max(height() / count_, 15.0);
  thumb_->setFrame({1, (height() - length) * index_ / (count_ - 1), width() - 2, length});
}
