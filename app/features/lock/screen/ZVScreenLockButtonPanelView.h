#pragma once

#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/controls/Button.h"

class ZVScreenLockButtonPanelViewDelegate {
 public:
  virtual ~ZVScreenLockButtonPanelViewDelegate() = default;
  virtual void numButtonAction(int /*digit*/) {}
  virtual void cancelButtonAction() {}
  virtual void deleteButtonAction() {}
};

/// The keypad of the PIN pages: ten digits, cancel and clear. It is as wide as the screen and as
/// high as its four rows. Main thread.
class ZVScreenLockButtonPanelView final : public ui::View {
 public:
  ZVScreenLockButtonPanelView(double verticalSpace,
                              ui::Weak<ZVScreenLockButtonPanelViewDelegate> delegate);

  void setHidesCancelKey(bool hides) { cancelKey_->setHidden(hides); }
  /// The digits are red and take no touches meanwhile.
  void showFailStatusInTimeInterval(double seconds);

  void layout() override;

 private:
  std::shared_ptr<ui::Button> addDigitKey(int digit);
  std::shared_ptr<ui::Button> addOperationKey(
      const QString& title, void (ZVScreenLockButtonPanelViewDelegate::*action)());
  void setDigitsEnabled(bool enabled);

  const double verticalSpace_;
  const ui::Weak<ZVScreenLockButtonPanelViewDelegate> delegate_;
  const QSizeF keySize_;
  std::vector<std::shared_ptr<ui::Button>> numberButtons_;
  std::shared_ptr<ui::Button> cancelKey_;
  platform::DelayedCalls calls_;
};
