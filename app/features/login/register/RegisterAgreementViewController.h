#pragma once

#include "app/features/login/LoginPage.h"

/// Shows the user agreement. Main thread.
class RegisterAgreementViewController final : public login::LoginPage {
 public:
  RegisterAgreementViewController() : LoginPage("用户协议", Qt::white) {}

  void viewDidLoad() override;
};
