#pragma once

#include "app/features/lock/MenuPage.h"
#include "app/features/lock/screen/PinCheck.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/DelayedCalls.h"

/// Changes the PIN, turns the lock off and switches the fingerprint. A keypad covers the rows until
/// the current PIN has been typed. Main thread.
class ZVScreenLockManageViewController final : public lock::MenuPage {
 public:
  ZVScreenLockManageViewController();

  void viewDidLoad() override;
  void viewDidAppear(bool animated) override;

 private:
  std::vector<Row> makeRows() override;
  void verifyTheOriginalPassword(const QString& pin);
  void closeScreenLock();

  lock::PinCheck check_;
  std::shared_ptr<lock::PinEntryView> gate_;
  platform::DelayedCalls calls_;
  platform::Observer observer_{this};
};
