#include "app/features/lock/screen/PinEntryView.h"

#include "app/features/lock/ForgetButton.h"
#include "app/features/lock/screen/ZVScreenLockIndicateDotView.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"

namespace lock {
namespace {

constexpr int kPinLength = 4;
constexpr double kReopenSeconds = 0.3;
constexpr double kFailureSeconds = 1;
constexpr double kDotsHeight = 20;
constexpr double kForgetButtonHeight = 36;
constexpr double kForgetButtonMargin = 4;

}  // namespace

std::shared_ptr<PinEntryView> PinEntryView::addTo(ui::View& parent, Options options) {
  auto entry = parent.add(std::make_shared<PinEntryView>(std::move(options)));
  entry->setFrame(parent.bounds());
  entry->setResizing(ui::kFills);
  return entry;
}

PinEntryView::PinEntryView(Options options)
    : options_(std::move(options)),
      indicateTitle_(add(
          std::make_shared<ui::Label>(options_.prompt, ui::boldFont(16), options_.promptColor))),
      indicateDotView_(add(std::make_shared<ZVScreenLockIndicateDotView>(kPinLength))),
      buttonPanelView_(add(std::make_shared<ZVScreenLockButtonPanelView>(options_.rowSpace, this))),
      forgetPwdButton_(add(makeForgetButton(options_.forgotten))) {
  indicateTitle_->setAlignment(Qt::AlignHCenter);
  buttonPanelView_->setHidesCancelKey(!options_.cancelled);
  forgetPwdButton_->setHidden(!options_.forgotten);
}

void PinEntryView::layout() {
  const double titleHeight = indicateTitle_->sizeThatFits({width(), 0}).height();
  indicateTitle_->setFrame({0, options_.promptTop, width(), titleHeight});
  const double dotsTop = options_.promptTop + titleHeight + options_.dotsGap;
  indicateDotView_->setFrame({0, dotsTop, width(), kDotsHeight});
  buttonPanelView_->setCenter(
      {width() / 2, (dotsTop + kDotsHeight + height() - options_.bottomRoom) / 2});
  forgetPwdButton_->setFrame({(width() - kForgetButtonWidth) / 2,
                              height() - kForgetButtonHeight - kForgetButtonMargin,
                              kForgetButtonWidth, kForgetButtonHeight});
}

void PinEntryView::numButtonAction(int digit) {
  if (isBlocked_) return;
  setDigits(digits_ + QString::number(digit));
  if (digits_.size() < kPinLength) return;
  block();
  options_.completed(digits_);
}

void PinEntryView::deleteButtonAction() {
  if (!isBlocked_ && !digits_.isEmpty()) setDigits(digits_.chopped(1));
}

void PinEntryView::setDigits(const QString& digits) {
  digits_ = digits;
  indicateDotView_->setFilledCount(digits_.size());
}

void PinEntryView::block() {
  isBlocked_ = true;
  calls_.cancel("reopen");
}

void PinEntryView::reopen(const QString& prompt) {
  block();
  calls_.later("reopen", kReopenSeconds, [this, prompt] {
    setDigits({});
    if (!prompt.isNull()) indicateTitle_->setText(prompt);
    isBlocked_ = false;
  });
}

void PinEntryView::showFailure() {
  buttonPanelView_->showFailStatusInTimeInterval(kFailureSeconds);
  indicateDotView_->showFailStatusInTimeInterval(kFailureSeconds);
}

NewPin::Result NewPin::take(const QString& pin) {
  if (first_.isNull()) {
    first_ = pin;
    return Result::needsRepeat;
  }
  return std::exchange(first_, {}) == pin ? Result::confirmed : Result::mismatch;
}

}  // namespace lock
