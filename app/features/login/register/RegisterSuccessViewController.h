#pragma once

#include "app/features/login/LoginPage.h"
#include "platform/foundation/NotificationCenter.h"

/// The end of a registration: shows the new account number, keeps a picture of it in the photo
/// album where that is allowed, and signs the user in. Main thread.
class RegisterSuccessViewController final : public login::LoginPage {
 public:
  RegisterSuccessViewController(QString phoneNumber, QString account, QString password);

  void viewDidLoad() override;
  void viewDidAppear(bool animated) override;
  void viewDidDisappear(bool animated) override;
  bool mayGoBack() override { return false; }

 private:
  void addControls();
  void takeScreenshot();
  void saveScreenshot();
  void startAction();
  void askToSaveScreenshot();
  void signIn();

  const QString phoneNumber_;
  const QString account_;
  const QString password_;
  ui::ViewPtr startButton_;
  /// Until it is saved.
  ui::Image screenshot_;
  bool hasAppeared_ = false;
  platform::Observer observer_{this};
};
