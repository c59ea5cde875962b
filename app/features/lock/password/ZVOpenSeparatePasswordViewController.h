#pragma once

#include "app/features/lock/password/PasswordPage.h"

/// Turns the separate password on. Main thread.
class ZVOpenSeparatePasswordViewController final : public lock::PasswordPage {
 public:
  ZVOpenSeparatePasswordViewController();

 private:
  void confirmAction() override;
  void returnPressed(ui::TextField& field) override;
  void didAdd(const platform::Error& error);
};
