#include "app/shared/screens/cells/ZVCollectionResuableFooterView.h"

#include <algorithm>

#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"

namespace {

constexpr double kFooterSpinnerSide = 20;
constexpr double kFooterSpinnerGap = 4;

}  // namespace

ZVCollectionResuableFooterView::ZVCollectionResuableFooterView()
    : label_(contentView()->add(
          std::make_shared<ui::Label>(QString(), ui::systemFont(13), ui::rgb(0x8B8B8B)))),
      spinner_(contentView()->add(std::make_shared<XKActivityIndicatorView>())) {
  label_->setAlignment(Qt::AlignHCenter);
  // The picture is white, made for dark ground.
  spinner_->setImage(ui::Image::named("loading_content.png").tinted(label_->textColor()));
}

void ZVCollectionResuableFooterView::setText(const QString& text) {
  label_->setText(text);
  setNeedsLayout();
}

void ZVCollectionResuableFooterView::layout() {
  CollectionCell::layout();
  const double textWidth = std::min(label_->sizeThatFits({}).width(), std::max(width() - 15, 0.0));
  const double left = (width() - textWidth) / 2;
  label_->setFrame(QRectF(left, 0, textWidth, height()));
  spinner_->setFrame(QRectF(left - kFooterSpinnerGap - kFooterSpinnerSide,
                            (height() - kFooterSpinnerSide) / 2, kFooterSpinnerSide,
                            kFooterSpinnerSide));
}
