#pragma once

#include <QColor>

#include "app/shared/views/messages/LoadingTip.h"
#include "platform/foundation/queues/Timer.h"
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
  void viewWillDisappear(bool animated) override;
  void touchesEnded(const ui::Touch& touch) override;

 protected:
  LoginPage(const QString& title, const QColor& background);

  ui::ViewPtr makeView() override;

  /// The bold button at the right of the bar, disabled at first.
  std::shared_ptr<ui::BarItem> addDoneButton(const QString& title, std::function<void()> action);

  /// Shows a spinner when the response takes longer than a moment. Only while this page is on top.
  void beginWaiting();
  /// Leaving the page ends it, too.
  void endWaiting();

  /// True while a login runs or stands.
  static bool isLoginUnderWay();
  /// Tells the user when there is no network.
  static bool checkNetwork();
  /// Shows the error of a kLoginFailedNotification.
  static void showLoginFailure(const platform::Notification& failure);

 private:
  const QColor background_;
  platform::Timer waiting_;
  LoadingTip loadingTip_;
};

}  // namespace login
