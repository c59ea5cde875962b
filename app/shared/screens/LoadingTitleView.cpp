#include "app/shared/screens/LoadingTitleView.h"

#include <algorithm>

#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr double kBesides = 188;  // for the items of the bar
constexpr double kTitleSpinnerSide = 20;
constexpr double kTitleSpinnerGap = 4;
constexpr QSizeF kPicture(18, 24);

}  // namespace

LoadingTitleView::LoadingTitleView(const QString& title)
    : View(QRectF(0, 0, ui::Screen::main().size().width() - kBesides, 44)),
      titleButton_(add(std::make_shared<ui::Button>(title))),
      titleImageButton_(add(std::make_shared<ui::Button>())),
      titleLoadingView_(add(std::make_shared<XKActivityIndicatorView>())) {
  titleButton_->setFont(ui::systemFont(17));
  titleButton_->setTitleColor(Qt::white);
  for (const auto& button : {titleButton_, titleImageButton_}) {
    button->setDimsWhenPressed(false);
    button->setTakesDoubleClicks(false);  // they open and close a menu
  }
  titleLoadingView_->setImageName("loading_navbar.png");
}

void LoadingTitleView::setTitle(const QString& title) {
  titleButton_->setTitle(title);
  setNeedsLayout();
}

void LoadingTitleView::layout() {
  const double room = width() - (titleImageButton_->currentImage() ? 2 * kPicture.width() : 0);
  const double title = std::min(titleButton_->sizeThatFits({}).width(), room);
  const double left = (width() - title) / 2;
  titleButton_->setFrame(QRectF(left, 0, title, height()));
  titleLoadingView_->setFrame(QRectF(left - kTitleSpinnerGap - kTitleSpinnerSide,
                                     (height() - kTitleSpinnerSide) / 2, kTitleSpinnerSide,
                                     kTitleSpinnerSide));
  titleImageButton_->setFrame(
      QRectF(QPointF(left + title, (height() - kPicture.height()) / 2), kPicture));
}
