#pragma once

#include "app/features/login/LoginPage.h"
#include "platform/foundation/Error.h"

class RegisterContext;

class RegisterErrorViewControllerDelegate {
 public:
  virtual ~RegisterErrorViewControllerDelegate() = default;
  virtual void registerErrorViewControllerDidClickLogin() = 0;
  virtual void registerErrorViewControllerDidClickReregister() = 0;
};

/// Tells why a phone number cannot be registered, and offers to sign in with it or to try again.
/// Main thread.
class RegisterErrorViewController final : public login::LoginPage {
 public:
  RegisterErrorViewController(std::shared_ptr<const RegisterContext> context, platform::Error error,
                              ui::Weak<RegisterErrorViewControllerDelegate> delegate);

  void viewDidLoad() override;

 private:
  void loginAction();
  void registerAction();

  const std::shared_ptr<const RegisterContext> context_;
  const platform::Error error_;
  const ui::Weak<RegisterErrorViewControllerDelegate> delegate_;
};
