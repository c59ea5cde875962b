#pragma once

namespace ui {

/// How a movement runs between 0 and 1.
struct Curve {
  enum class Kind { easeInOut, easeIn, easeOut, linear, spring };

  Kind kind = Kind::easeInOut;
  double damping = 1;          // springs: 1 does not swing over
  double initialVelocity = 0;  // springs: in whole distances a second

  static Curve spring(double damping, double velocity = 0) {
    return {Kind::spring, damping, velocity};
  }

  /// The progress at a share of the duration; a spring may pass 1 on its way.
  double at(double share, double duration) const;
};

inline constexpr Curve kEaseInOut{};
inline constexpr Curve kEaseIn{Curve::Kind::easeIn};
inline constexpr Curve kEaseOut{Curve::Kind::easeOut};
inline constexpr Curve kLinear{Curve::Kind::linear};

}  // namespace ui
