#pragma once

namespace ui {

/// One axis of a scroll view after the finger has left: slows down towards its target, and swings
/// back when it runs over an edge.
class Flight {
 public:
  /// How far a finger's speed carries, in points for each point a second.
  static constexpr double kReach = 0.4995;

  Flight() = default;
  /// Speed in points a second, seen from the content. `natural` is false when the delegate chose
  /// the target: then it is reached exactly.
  Flight(double from, double speed, double target, double lowest, double highest, bool natural);
  /// By code: takes the same time however far it goes, so that others can count on it.
  Flight(double from, double target);

  double at(double seconds) const;
  double seconds() const { return seconds_; }

 private:
  /// How many time constants it takes until it is as good as there.
  double fadings() const;
  double slowed(double seconds) const;
  double swung(double seconds, double edge, double away, double speed) const;

  double from_ = 0;
  double way_ = 0;
  double fade_ = kReach;  // the time constant
  double slowSeconds_ = 0;
  double edge_ = 0;
  double edgeTime_ = -1;  // when it runs over the edge
  double edgeSpeed_ = 0;
  double away_ = 0;  // how far beyond the edge it starts
  double seconds_ = 0;
};

/// A pull beyond the edge gets harder.
double stretched(double way, double room);

}  // namespace ui
