#pragma once

#include "platform/foundation/queues/Timer.h"
#include "platform/ui/view/Image.h"
#include "platform/ui/view/View.h"

/// The SDK's toast: a dark box with an icon and one line of text. The caller adds, places and
/// removes it. Main thread. The app does not use it yet.
class UINotifyView : public ui::View {
 public:
  UINotifyView(const ui::Image& image, const QString& text);

  /// Fades in over `speed` seconds, stays for `duration`, fades out and calls the completion.
  void presentWithDuration(double duration, double speed, std::function<void()> completion = {});

 private:
  platform::Timer timer_;
};
