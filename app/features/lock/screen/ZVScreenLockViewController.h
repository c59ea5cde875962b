#pragma once

#include "app/features/lock/screen/PinEntryView.h"
#include "app/shared/screens/settings/ZVSettingBaseViewController.h"

/// Turns the screen lock on: takes a PIN twice, then offers the fingerprint. Main thread.
class ZVScreenLockViewController final : public ZVSettingBaseViewController {
 public:
  ZVScreenLockViewController();

  void viewDidLoad() override;

 private:
  void take(const QString& pin);
  void turnOn(const QString& pin);
  void offerFingerprint();
  void openFingerpoint(bool on);

  std::shared_ptr<lock::PinEntryView> entry_;
  lock::NewPin newPin_;
};
