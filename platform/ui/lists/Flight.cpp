#include "platform/ui/lists/Flight.h"

#include <algorithm>
#include <cmath>

namespace ui {
namespace {

constexpr double kSlowest = 15;    // points a second that nobody sees any more
constexpr double kStiffness = 11;  // of the edge
constexpr double kSwingSeconds = 0.75;
constexpr double kSecondsByCode = 0.3;
constexpr double kNear = 0.2;  // seen as there

}  // namespace

Flight::Flight(double from, double speed, double target, double lowest, double highest,
               bool natural)
    : from_(from) {
  if (from < lowest || from > highest) {  // let go beyond the edge
    edge_ = from < lowest ? lowest : highest;
    away_ = from - edge_;
    edgeTime_ = 0;
    // A throw back into the content does not fly past the edge.
    edgeSpeed_ = speed * away_ > 0 ? speed : 0;
    seconds_ = kSwingSeconds;
    return;
  }
  if (natural) {
    way_ = speed * kReach;
    const double fast = std::abs(speed);
    slowSeconds_ = fast > kSlowest ? kReach * std::log(fast / kSlowest) : 0;
    const double end = from + way_;
    if (end < lowest || end > highest) {
      edge_ = end < lowest ? lowest : highest;
      const double share = std::clamp((edge_ - from) / way_, 0.0, 0.9999);
      edgeTime_ = -kReach * std::log(1 - share);
      edgeSpeed_ = speed * (1 - share);
      seconds_ = edgeTime_ + kSwingSeconds;
      return;
    }
    seconds_ = slowSeconds_;
    return;
  }
  way_ = target - from;
  if (std::abs(way_) < 0.01) return;
  // As fast as the finger when it goes the same way, else a quick, soft move.
  const double wanted = speed * way_ > 0 ? std::abs(way_ / speed) : 0.12;
  fade_ = std::clamp(wanted, 0.07, kReach);
  slowSeconds_ = seconds_ = fade_ * fadings();
}

Flight::Flight(double from, double target) : from_(from), way_(target - from) {
  slowSeconds_ = seconds_ = kSecondsByCode;
  fade_ = seconds_ / fadings();
}

double Flight::fadings() const {
  return std::log(std::max(std::abs(way_) / kNear, 2.0));
}

double Flight::slowed(double seconds) const {
  if (slowSeconds_ <= 0) return from_ + way_;
  return from_ + way_ * (1 - std::exp(-seconds / fade_));
}

double Flight::swung(double seconds, double edge, double away, double speed) const {
  return edge + (away + (speed + kStiffness * away) * seconds) * std::exp(-kStiffness * seconds);
}

double Flight::at(double seconds) const {
  if (edgeTime_ >= 0 && seconds >= edgeTime_) {
    if (seconds >= seconds_) return edge_;
    return swung(seconds - edgeTime_, edge_, away_, edgeSpeed_);
  }
  return slowed(std::min(seconds, seconds_));
}

double stretched(double way, double room) {
  if (room <= 0) return 0;
  const double sign = way < 0 ? -1 : 1;
  return sign * (1 - 1 / (std::abs(way) * 0.55 / room + 1)) * room;
}

}  // namespace ui
