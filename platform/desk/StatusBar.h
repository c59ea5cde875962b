#pragma once

#include <QPainter>

#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Timer.h"

namespace desk {

/// Network, time and battery in the free strip at the top of the phone's screen. Main thread.
class StatusBar {
 public:
  /// `changed` asks for another paint().
  explicit StatusBar(std::function<void()> changed);

  /// Into this strip of a painter in points. Each part is black or white, as reads better on what
  /// the app shows below it: `screen`, with `scale` pixels to a point.
  void paint(QPainter& painter, const QRectF& strip, const QImage& screen, double scale) const;

 private:
  void showNextMinute();

  const std::function<void()> changed_;
  platform::Timer minute_;
  platform::Observer observer_{this};
};

}  // namespace desk
