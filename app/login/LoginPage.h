#pragma once

#include <QColor>

#include "platform/ui/pages/ViewController.h"

namespace ui {
class BarItem;
}
namespace platform {
struct Notification;
}

namespace login {

/// The base of the login and registration pages: a plain background below the navigation bar, where
/// a tap ends editing. Main thread.
class LoginPage : public ui::ViewController {
 public:
  void viewWillAppear(bool animated) override;
  void touchesEnded(const ui::Touch& touch) override;

 protected:
  LoginPage(const QString& title, const QColor& background);

  ui::ViewPtr makeView() override;

  /// The bold button at the right of the bar, disabled at first.
  std::shared_ptr<ui::BarItem> addDoneButton(const QString& title, std::function<void()> action);

  /// Both do nothing unless this page is on top, so that a late response moves no other page.
  void push(ui::PagePtr page);
  void pop();

  /// True while a login runs or stands.
  static bool isLoginUnderWay();
  /// Tells the user when there is no network.
  static bool checkNetwork();
  /// Shows the error of a kLoginFailedNotification.
  static void showLoginFailure(const platform::Notification& failure);

 private:
  bool isOnTop() const;

  const QColor background_;
};

}  // namespace login
