#pragma once

#include "app/features/login/LoginPage.h"
#include "platform/foundation/NotificationCenter.h"

/// Offers the one-tap logins through the partner apps, and the way to the password page. Main
/// thread.
class QuickLoginViewController final : public login::LoginPage {
 public:
  QuickLoginViewController();

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewDidAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;

 private:
  void KXLoginButtonPressed();
  void GabbloLoginButtonPressed();
  void otherAccountLoginButtonPressed();
  /// False when there was none.
  static bool cancelRunningLogin();

  platform::Observer observer_{this};
  bool hasAppeared_ = false;
};
