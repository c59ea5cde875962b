#pragma once

#include "app/features/login/LoginPage.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Timer.h"
#include "sdk/cloud/model/ModelTypes.h"

namespace ui {
class Button;
}
namespace login {
class LoginForm;
}

/// Posted when the login SDK's last account was set from outside a login.
inline const QString kLastUserDidChangeNotification =
    QStringLiteral("__kLastUserDidChangeNotification__");

/// The login by account and password. It shows failures and opens the picture code page; after a
/// success the shell replaces the whole scene. Main thread.
class LoginViewController final : public login::LoginPage {
 public:
  explicit LoginViewController(const QString& title);

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewDidAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;

 private:
  ui::ViewPtr addHeading();
  void addForm(const ui::View& heading);
  void addLinks();
  void openResetPage();

  void loadAccount();
  void forgetAccount(const ZelvarUserPtr& user);
  /// The button, which also cancels.
  void loginAction();
  void logIn();
  void cancelLoginLeftBehind();
  void showLoggingIn(bool isLoggingIn);
  void loginFailed(const platform::Notification& failure);
  void needVerification(const platform::Notification& request);

  std::shared_ptr<login::LoginForm> form_;
  std::shared_ptr<ui::Button> loginButton_;
  QString loadedAccount_;
  /// From the start of a login, for the second click of a double click.
  platform::Timer startedJustNow_;
  bool hasAppeared_ = false;
  /// The user comes back from a page that this login is still waiting for.
  bool isLoginLeftBehind_ = false;
  bool isAwayForPictureCode_ = false;
  platform::Observer observer_{this};
};
