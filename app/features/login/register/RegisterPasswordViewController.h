#pragma once

#include "app/features/login/LoginPage.h"
#include "app/features/login/register/RegisterContext.h"
#include "platform/foundation/Error.h"
#include "platform/ui/text/TextField.h"

/// The third page of a registration: takes the password and receives the new account. Main thread.
class RegisterPasswordViewController final : public login::LoginPage,
                                             public RegisterContextDelegate,
                                             public ui::TextFieldDelegate {
 public:
  explicit RegisterPasswordViewController(std::shared_ptr<RegisterContext> context);

  static platform::Error checkPassword(const QString& password);

  void viewDidLoad() override;
  void viewDidAppear(bool) override { passwordTextField_->becomeFocus(); }

 private:
  void inputAction();
  void finishAction();
  void askForAnotherPassword(const QString& reason);

  void returnPressed(ui::TextField&) override { finishAction(); }
  void regGetAcctount_secc(const QString& kxAccount, const QString& password) override;
  void regFailed(int code, const QString& msg) override;

  const std::shared_ptr<RegisterContext> context_;
  std::shared_ptr<ui::TextField> passwordTextField_;
  std::shared_ptr<ui::BarItem> finishButton_;
  bool isSubmitting_ = false;
};
