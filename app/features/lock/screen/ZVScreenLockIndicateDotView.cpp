#include "app/features/lock/screen/ZVScreenLockIndicateDotView.h"

#include "platform/ui/view/ImageView.h"

namespace {

constexpr auto kEmptyDot = "bg_canceldele_nor.png";
constexpr auto kFilledDot = "bg_canceldele_pressed.png";
constexpr auto kFailedDot = "input_fail.png";
constexpr double kGap = 14;

}  // namespace

ZVScreenLockIndicateDotView::ZVScreenLockIndicateDotView(int dotCount) {
  for (int dot = 0; dot < dotCount; ++dot) add(std::make_shared<ui::ImageView>());
  updateDots();
}

void ZVScreenLockIndicateDotView::setFilledCount(qsizetype count) {
  filledCount_ = count;
  updateDots();
}

void ZVScreenLockIndicateDotView::showFailStatusInTimeInterval(double seconds) {
  showsFailure_ = true;
  updateDots();
  calls_.later("restore", seconds, [this] {
    showsFailure_ = false;
    updateDots();
  });
}

void ZVScreenLockIndicateDotView::updateDots() {
  for (qsizetype index = 0; const ui::ViewPtr& dot : children()) {
    const char* const name = index++ < filledCount_ ? kFilledDot : kEmptyDot;
    static_cast<ui::ImageView&>(*dot).setImage(ui::Image::named(showsFailure_ ? kFailedDot : name));
  }
}

void ZVScreenLockIndicateDotView::layout() {
  const QSizeF size = ui::Image::named(kEmptyDot).size();
  const double step = size.width() + kGap;
  double x = (width() + kGap - static_cast<double>(children().size()) * step) / 2;
  for (const ui::ViewPtr& dot : children()) {
    dot->setFrame({QPointF(x, 0), size});
    x += step;
  }
}
