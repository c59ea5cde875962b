#pragma once

#include "app/features/login/LoginPage.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Timer.h"
#include "platform/ui/text/TextField.h"

/// Takes the letters of the picture that the server asks for during a password login. A wrong code
/// brings another picture; a failed login closes the page. Main thread.
class LoginVerifyViewController final : public login::LoginPage, public ui::TextFieldDelegate {
 public:
  explicit LoginVerifyViewController(const ui::Image& verifyCodeImage);

  void viewDidLoad() override;
  void viewDidAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;
  void viewDidDisappear(bool animated) override;

 private:
  void refreshCodeAction();
  void submitAction();
  void refreshVerificationCode(const ui::Image& image);
  void codeRefused(const ui::Image& nextImage);
  void loginFailed(const platform::Notification& failure);
  void returnPressed(ui::TextField&) override { submitAction(); }

  const std::shared_ptr<ui::Button> codeButton_;
  const std::shared_ptr<ui::TextField> codeTextField_;
  platform::Timer closeTimer_;
  platform::Observer observer_{this};
};
