#pragma once

#include "app/features/lock/password/CurrentPasswordPage.h"

/// Turns the separate password off, once the current one has been given. Main thread.
class ZVCloseSeparatePasswordViewController final : public lock::CurrentPasswordPage {
 public:
  ZVCloseSeparatePasswordViewController();

 private:
  void verified(const QByteArray& digest) override;
  void didDelete(const platform::Error& error);
};
