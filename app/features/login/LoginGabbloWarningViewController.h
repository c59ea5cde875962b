#pragma once

#include "app/features/login/LoginPage.h"

class LoginGabbloWarningViewController;

class LoginGabbloWarningViewControllerDelegate {
 public:
  virtual ~LoginGabbloWarningViewControllerDelegate() = default;
  /// The delegate removes the page.
  virtual void loginGabbloWarningViewControllerDidClose(LoginGabbloWarningViewController&) {}
};

/// Tells that a login through the chat app needs a KX number, and where to bind one. Main thread.
/// The app does not use it yet.
class LoginGabbloWarningViewController final : public login::LoginPage {
 public:
  LoginGabbloWarningViewController();

  ui::Weak<LoginGabbloWarningViewControllerDelegate> delegate;

  void viewDidLoad() override;

 private:
  void closeAction();
};
