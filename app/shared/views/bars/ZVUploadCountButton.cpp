#include "app/shared/views/bars/ZVUploadCountButton.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/view/Fonts.h"

namespace {

constexpr double kBadgeHeight = 18;
constexpr double kWidestBadge = 60;

}  // namespace

ZVUploadCountButton::ZVUploadCountButton()
    : countLabel_(add(std::make_shared<ui::Label>(QString(), ui::systemFont(14), Qt::white))) {
  countLabel_->setAlignment(Qt::AlignHCenter);
  countLabel_->setTruncation(ui::Truncation::clip);
  countLabel_->setHidden(true);
}

void ZVUploadCountButton::layout() {
  Button::layout();
  countLabel_->setHidden(countString_.toLongLong() <= 0);
  if (countLabel_->isHidden()) return;
  countLabel_->setText("(" + countString_ + ")");
  const double badge =
      std::clamp(std::trunc(countLabel_->intrinsicSize().width()) + 8, kBadgeHeight, kWidestBadge);
  QRectF title = titleLabel()->frame();
  title.moveLeft((width() - title.width() - 4 - badge) / 2);
  titleLabel()->setFrame(title);
  countLabel_->setFrame(QRectF(title.right(), (height() - kBadgeHeight) / 2, badge, kBadgeHeight));
}
