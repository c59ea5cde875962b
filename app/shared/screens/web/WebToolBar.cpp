#include "app/shared/screens/web/WebToolBar.h"

#include "app/shared/views/drawing/ImageResize.h"

namespace {

std::shared_ptr<ui::Button> makeButton(const QString& picture) {
  const auto button = std::make_shared<ui::Button>(ui::Image::named(picture));
  button->setImage(ui::Image::named(picture + "_dis"), ui::ButtonState::disabled);
  button->setHitInsets({-13, -13, -13, -13});
  return button;
}

}  // namespace

WebToolBar::WebToolBar()
    : ImageView(autoResizableImage(ui::Image::named("ac_tab_bg"))),
      backwardButton(add(makeButton("h5_ic_left"))),
      forwardButton(add(makeButton("h5_ic_right"))),
      refreshButton(add(makeButton("h5_ic_refresh"))),
      loadingView_(add(std::make_shared<ui::Spinner>(Qt::gray))) {
  setTakesTouches(true);
}

void WebToolBar::setLoading(bool loading) {
  loading ? loadingView_->start() : loadingView_->stop();
  refreshButton->setHidden(loading);
}

void WebToolBar::layout() {
  constexpr double kSide = 24;
  constexpr double kMargin = 15;
  constexpr double kGap = 30;
  const double top = (kHeight - kSide) / 2;
  backwardButton->setFrame({kMargin, top, kSide, kSide});
  forwardButton->setFrame({kMargin + kSide + kGap, top, kSide, kSide});
  refreshButton->setFrame({width() - kMargin - kSide, top, kSide, kSide});
  loadingView_->setCenter(refreshButton->center());
}
