#pragma once

#include "app/features/lock/password/CurrentPasswordPage.h"

/// The first step of changing the separate password: the current one. Main thread.
class ZVModifySeparatePasswordFirstViewController final : public lock::CurrentPasswordPage {
 public:
  ZVModifySeparatePasswordFirstViewController();

 private:
  void verified(const QByteArray& digest) override;
};
