#pragma once

#include "app/features/lock/MenuPage.h"
#include "platform/foundation/NotificationCenter.h"

/// Leads to changing the separate password and to turning it off. Main thread.
class ZVSeparatePasswordSettingViewController final : public lock::MenuPage {
 public:
  ZVSeparatePasswordSettingViewController();

 private:
  std::vector<Row> makeRows() override;

  platform::Observer observer_{this};
};
