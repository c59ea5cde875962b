#pragma once

#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/view/Window.h"

namespace desk {

/// What the phone shows over the app while the user is elsewhere: its home screen, or a call. Takes
/// all touches, and a tap leads back to the app. Main thread.
class AwayWindow {
 public:
  AwayWindow();
  ~AwayWindow();

 private:
  void update();

  const std::shared_ptr<ui::Window> window_ = std::make_shared<ui::Window>();
  bool isCalling_ = false;
  bool isAppAway_ = false;
  platform::Observer observer_{this};
};

/// A call takes the app's place in front, and its sound.
void setInCall(bool isInCall);

}  // namespace desk
