#include "app/shared/views/bars/ZVCustomNavigationBar.h"

namespace {

constexpr double kPromptTop = 9;

}  // namespace

void ZVCustomNavigationBar::setPromptLabel(std::shared_ptr<ui::Label> label) {
  if (promptLabel_) promptLabel_->removeFromParent();
  promptLabel_ = std::move(label);
  if (promptLabel_) add(promptLabel_);
  intrinsicSizeChanged();
  setNeedsLayout();
}

QSizeF ZVCustomNavigationBar::sizeThatFits(QSizeF available) const {
  QSizeF size = NavigationBar::sizeThatFits(available);
  if (promptLabel_) {
    size.rheight() += promptLabel_->sizeThatFits({available.width(), 0}).height() + kPromptTop;
  }
  return size;
}

void ZVCustomNavigationBar::layout() {
  NavigationBar::layout();
  if (promptLabel_) {
    const double height = promptLabel_->sizeThatFits({width(), 0}).height();
    promptLabel_->setFrame(QRectF(0, kPromptTop, width(), height));
  }
  const ui::ViewPtr title = item() ? item()->titleView() : nullptr;
  if (title && !adaptiveTitleView_) title->setCenter({width() / 2, title->center().y()});
}
