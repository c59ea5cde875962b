#pragma once

#include "app/features/lock/screen/ZVScreenLockButtonPanelView.h"

class ZVScreenLockIndicateDotView;

namespace lock {

/// Takes a PIN: a prompt, four dots and the keypad, over the whole of its parent. After the fourth
/// digit it takes no more until it is reopened. Main thread.
class PinEntryView final : public ui::View, public ZVScreenLockButtonPanelViewDelegate {
 public:
  struct Options {
    QString prompt;
    QColor promptColor = Qt::black;
    double promptTop = 18;
    double dotsGap = 18;
    double rowSpace = 13;
    /// The keypad is centred between the dots and this much room at the bottom.
    double bottomRoom = 0;

    std::function<void(const QString& pin)> completed;
    /// Without these there is no cancel key, and no button "忘记密码".
    std::function<void()> cancelled{};
    std::function<void()> forgotten{};
  };

  static std::shared_ptr<PinEntryView> addTo(ui::View& parent, Options options);
  explicit PinEntryView(Options options);

  /// Empties the dots and takes digits again, after a moment. A null prompt keeps the one shown.
  void reopen(const QString& prompt = {});
  void block();
  /// The digit keys stay off for longer than reopen() takes.
  void showFailure();
  void hideForgetButton() { forgetPwdButton_->setHidden(true); }

  void numButtonAction(int digit) override;
  void cancelButtonAction() override { options_.cancelled(); }
  void deleteButtonAction() override;
  void layout() override;

 private:
  void setDigits(const QString& digits);

  const Options options_;
  const std::shared_ptr<ui::Label> indicateTitle_;
  const std::shared_ptr<ZVScreenLockIndicateDotView> indicateDotView_;
  const std::shared_ptr<ZVScreenLockButtonPanelView> buttonPanelView_;
  const std::shared_ptr<ui::Button> forgetPwdButton_;
  QString digits_;
  bool isBlocked_ = false;
  platform::DelayedCalls calls_;
};

/// Collects a new PIN, which has to be typed twice.
class NewPin {
 public:
  enum class Result { needsRepeat, confirmed, mismatch };

  /// After a mismatch it begins anew.
  Result take(const QString& pin);

 private:
  QString first_;
};

}  // namespace lock
