#pragma once

#include "app/features/lock/screen/PinEntryView.h"
#include "app/shared/screens/settings/ZVSettingBaseViewController.h"

/// Replaces the PIN. The page that opens it has asked for the current one. Main thread.
class ZVModifyScreenLockViewController final : public ZVSettingBaseViewController {
 public:
  ZVModifyScreenLockViewController();

  void viewDidLoad() override;

 private:
  void take(const QString& pin);
  void replace(const QString& pin);

  std::shared_ptr<lock::PinEntryView> entry_;
  lock::NewPin newPin_;
};
