#include "platform/ui/motion/Curve.h"

#include <algorithm>
#include <cmath>

namespace ui {
namespace {

/// A cubic through (0,0), (x1,y1), (x2,y2), (1,1), solved for y at x.
double bezier(double x1, double y1, double x2, double y2, double x) {
  const auto value = [](double a, double b, double t) {
    const double u = 1 - t;
    return 3 * u * u * t * a + 3 * u * t * t * b + t * t * t;
  };
  double low = 0;
  double high = 1;
  for (int i = 0; i < 20; ++i) {
    const double middle = (low + high) / 2;
    (value(x1, x2, middle) < x ? low : high) = middle;
  }
  return value(y1, y2, (low + high) / 2);
}

double sprung(double damping, double velocity, double share, double duration) {
  // Stiff enough to have settled to a thousandth when the duration is over.
  const double d = std::clamp(damping, 0.05, 1.0);
  const double omega = 7.0 / d;
  const double t = share;
  const double v = velocity * duration;
  if (d >= 1) return 1 - std::exp(-omega * t) * (1 + (omega - v) * t);
  const double swing = omega * std::sqrt(1 - d * d);
  const double a = (d * omega - v) / swing;
  return 1 - std::exp(-d * omega * t) * (std::cos(swing * t) + a * std::sin(swing * t));
}

}  // namespace

double Curve::at(double share, double duration) const {
  if (share <= 0) return 0;
  if (share >= 1) return 1;
  switch (kind) {
    case Kind::linear:
      return share;
    case Kind::easeIn:
      return bezier(0.42, 0, 1, 1, share);
    case Kind::easeOut:
      return bezier(0, 0, 0.58, 1, share);
    case Kind::easeInOut:
      return bezier(0.42, 0, 0.58, 1, share);
    case Kind::spring:
      return sprung(damping, initialVelocity, share, duration);
  }
  return share;
}

}  // namespace ui
