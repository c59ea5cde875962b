#include "app/shared/picker/ZVUploadActionCell.h"

#include "platform/ui/view/Fonts.h"

namespace {

constexpr double kIconSide = 40;
constexpr double kIconTop = 30;
constexpr double kCaptionGap = 9;
constexpr double kBadgeHeight = 20;
constexpr double kBadgePadding = 11;

}  // namespace

ZVUploadActionCell::ZVUploadActionCell()
    : imageView_(contentView()->add(std::make_shared<ui::ImageView>())),
      textLabel_(contentView()->add(
          std::make_shared<ui::Label>(QString(), ui::systemFont(14), Qt::black))),
      badge_(contentView()->add(
          std::make_shared<ui::Label>(QString(), ui::systemFont(12), Qt::white))) {
  textLabel_->setAlignment(Qt::AlignHCenter);
  badge_->setAlignment(Qt::AlignHCenter);
  badge_->setBackgroundColor({147, 159, 236});
  badge_->setCornerRadius(kBadgeHeight / 2);
  badge_->setBorder(1.5, Qt::white);
}

void ZVUploadActionCell::setNItemNumber(size_t number) {
  badge_->setHidden(number == 0);
  badge_->setText(QString::number(number));
  setNeedsLayout();
}

void ZVUploadActionCell::layout() {
  CollectionCell::layout();
  const QRectF icon((width() - kIconSide) / 2, kIconTop, kIconSide, kIconSide);
  imageView_->setFrame(icon);
  textLabel_->setFrame({QPointF(0, icon.bottom() + kCaptionGap), bounds().bottomRight()});
  const double badgeWidth = badge_->sizeThatFits({}).width() + kBadgePadding;
  badge_->setBounds({0, 0, std::max(kBadgeHeight, badgeWidth), kBadgeHeight});
  badge_->setCenter(icon.topRight());
}
