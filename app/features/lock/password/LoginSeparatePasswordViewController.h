#pragma once

#include "app/features/lock/password/PasswordPage.h"
#include "platform/ui/controls/Spinner.h"

/// Stands between a login and the main screen of an account that has a separate password. The
/// third wrong one ends the login. Main thread.
class LoginSeparatePasswordViewController final : public lock::PasswordPage {
 public:
  /// The completion finishes the login.
  explicit LoginSeparatePasswordViewController(std::function<void()> completion);

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewDidDisappear(bool animated) override;

 private:
  void confirmAction() override;
  void passwordIsOff() override { completion_(); }
  void showBusy(bool busy) override { busy ? loadingView_->start() : loadingView_->stop(); }
  void didVerify(const platform::Error& error);
  void countWrongPassword(const platform::Error& error);

  const std::function<void()> completion_;
  const std::shared_ptr<ui::Spinner> loadingView_ = std::make_shared<ui::Spinner>(Qt::white);
  int inputCount_ = 0;
};
