#include "app/features/settings/me/ToolBoxNormalTableViewCell.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"

namespace {

constexpr double kTextLeft = 57;

}  // namespace

ToolBoxNormalTableViewCell::ToolBoxNormalTableViewCell()
    : SettingsBaseTableViewCell(ui::TableCellStyle::value),
      redDotImageView_(
          contentView()->add(std::make_shared<ui::ImageView>(ui::Image::named("ic_reddot")))) {
  redDotImageView_->sizeToFit();
  detailLabel()->setFont(ui::systemFont(14));
  detailLabel()->setTextColor(colors::detail);
  setSeparatorInset(kTextLeft);
  showArrow();
}

void ToolBoxNormalTableViewCell::setShowsRedDot(bool shows) {
  redDotImageView_->setHidden(!shows);
}

void ToolBoxNormalTableViewCell::setAdView(const ui::ViewPtr& view) {
  // The one banner may have moved on to another cell.
  if (adView_ && adView_ != view && adView_->isInside(this)) adView_->removeFromParent();
  adView_ = view ? contentView()->add(view) : nullptr;
  setNeedsLayout();
}

void ToolBoxNormalTableViewCell::layout() {
  SettingsBaseTableViewCell::layout();
  redDotImageView_->setCenter({textLabel()->frame().right() + 12, height() / 2});
  if (!adView_) return;
  adView_->setFrame({kTextLeft, 0, detailLabel()->frame().left() - kTextLeft - 8, height()});
}
