#pragma once

#include "app/services/account/ZVLoginManager.h"
#include "platform/ui/view/Window.h"

namespace shell {

/// Switches the window between the login scene and the main scene, and tells the per-user services
/// of each sign-in and sign-out. Until the automatic login has answered, the window shows the
/// launch page. On the main thread.
class Scenes final : public ZVLoginManagerDelegate, public std::enable_shared_from_this<Scenes> {
 public:
  explicit Scenes(ui::Window& window);

  /// Once, at start.
  void doAutoLogin();
  void doSeparatePwdVerification(std::function<void()> completion) override;

 private:
  void loginSuccessedNotification(const platform::Notification& notification);
  void logoutFinishedNotification();
  void doLogin();
  void doMain();

  ui::Window& window_;
  platform::Observer observer_{this};
};

}  // namespace shell
