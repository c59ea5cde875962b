#pragma once

#include "app/features/lock/password/PasswordPage.h"
#include "app/features/lock/password/ZVSeparatePasswordManager.h"

namespace lock {

/// A page that has the service verify the current separate password. The third wrong one in a row,
/// counted across visits and restarts, signs the user out. Main thread.
class CurrentPasswordPage : public PasswordPage {
 protected:
  CurrentPasswordPage(Form form, ZVSeparatePasswordManager::Counter counter);

  /// Gets the digest that was verified. The page is still busy.
  virtual void verified(const QByteArray& digest) = 0;

 private:
  void confirmAction() override;
  /// Back to the list.
  void passwordIsOff() override;
  void countWrongPassword();

  const ZVSeparatePasswordManager::Counter counter_;
};

}  // namespace lock
