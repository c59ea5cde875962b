#include "app/features/lock/screen/ZVScreenLockButtonPanelView.h"

#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

namespace {

using Delegate = ZVScreenLockButtonPanelViewDelegate;
using ui::ButtonState;

constexpr int kColumns = 3;
constexpr int kRows = 4;
constexpr double kColumnGap = 20;
constexpr QColor kKeyColor(43, 130, 218);

QSizeF keySize() {
  const QSizeF size = ui::Image::named("bg_number_nor.png").size();
  return ui::Screen::main().size().height() <= 480 ? size - QSizeF(10, 10) : size;
}

}  // namespace

ZVScreenLockButtonPanelView::ZVScreenLockButtonPanelView(double verticalSpace,
                                                         ui::Weak<Delegate> delegate)
    : verticalSpace_(verticalSpace), delegate_(std::move(delegate)), keySize_(keySize()) {
  // The children are in reading order, which layout() relies on.
  for (int digit = 1; digit <= 9; ++digit) numberButtons_.push_back(addDigitKey(digit));
  cancelKey_ = addOperationKey("取消", &Delegate::cancelButtonAction);
  numberButtons_.push_back(addDigitKey(0));
  addOperationKey("清除", &Delegate::deleteButtonAction);
  setFrame({0, 0, ui::Screen::main().size().width(),
            kRows * keySize_.height() + (kRows - 1) * verticalSpace_});
}

std::shared_ptr<ui::Button> ZVScreenLockButtonPanelView::addDigitKey(int digit) {
  auto key = add(std::make_shared<ui::Button>(QString::number(digit)));
  key->onTap([delegate = delegate_, digit](ui::Control&) {
    if (const auto receiver = delegate.lock()) receiver->numButtonAction(digit);
  });
  key->setFont(ui::lightFont(36));
  key->setTitleInsets({0, 0, 0, 4});  // digits need no room below their line
  const std::tuple<ButtonState, QColor, const char*> looks[] = {
      {ButtonState::normal, kKeyColor, "bg_number_nor.png"},
      {ButtonState::highlighted, Qt::white, "bg_number_pressed.png"},
      {ButtonState::disabled, Qt::red, "bg_number_fail.png"},
  };
  for (const auto& [state, color, background] : looks) {
    key->setTitleColor(color, state);
    key->setBackgroundImage(ui::Image::named(background), state);
  }
  return key;
}

std::shared_ptr<ui::Button> ZVScreenLockButtonPanelView::addOperationKey(
    const QString& title, void (Delegate::*action)()) {
  auto key = add(std::make_shared<ui::Button>(title));
  key->onTap([delegate = delegate_, action](ui::Control&) {
    if (const auto receiver = delegate.lock()) (*receiver.*action)();
  });
  key->setFont(ui::systemFont(16));
  key->setTitleColor(kKeyColor);
  key->setTitleColor(QColor(23, 97, 172), ButtonState::highlighted);
  return key;
}

void ZVScreenLockButtonPanelView::layout() {
  const QSizeF step = keySize_ + QSizeF(kColumnGap, verticalSpace_);
  const double left = (width() + kColumnGap - kColumns * step.width()) / 2;
  for (int index = 0; const ui::ViewPtr& key : children()) {
    const int row = index / kColumns;
    const int column = index++ % kColumns;
    key->setFrame({QPointF(left + column * step.width(), row * step.height()), keySize_});
  }
}

void ZVScreenLockButtonPanelView::showFailStatusInTimeInterval(double seconds) {
  setDigitsEnabled(false);
  calls_.later("enable", seconds, [this] { setDigitsEnabled(true); });
}

void ZVScreenLockButtonPanelView::setDigitsEnabled(bool enabled) {
  for (const auto& key : numberButtons_) key->setEnabled(enabled);
}
