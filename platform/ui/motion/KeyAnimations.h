#pragma once

#include <QColor>
#include <QPointF>
#include <QTransform>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/ui/motion/Animate.h"

namespace ui {

class View;

/// Plays values along a track without changing the view's properties: a turning spinner, a pulse, a
/// flight along a curve.
struct KeyAnimation {
  enum class What { scale, rotation, opacity, color, position };
  struct Key {
    double time;  // share of the duration
    double value = 0;
    QColor color = {};
  };

  What what = What::opacity;
  std::vector<Key> keys;
  double seconds = 0.25;
  double delay = 0;
  double repeats = 1;  // kForever: until removed
  bool reverses = false;
  bool staysAtEnd = false;
  Curve curve = kLinear;
  /// For position: a quadratic curve from the first point to the last, in the parent's coordinates.
  QPointF path[3];
  Finished finished = {};

  static constexpr double kForever = 1e18;

  static KeyAnimation fromTo(What what, double from, double to, double seconds);
  /// Full turns; without end when not told otherwise.
  static KeyAnimation turning(double secondsPerTurn, double turns = kForever);
  static KeyAnimation flight(QPointF from, QPointF bend, QPointF to, double seconds);
};

/// Starts one under a name; another under the same name replaces it.
void play(View& view, const std::string& name, KeyAnimation animation);
void stopPlaying(View& view, const std::string& name);
bool isPlaying(const View& view, const std::string& name);

/// The keyed animations of one view.
class KeyAnimations {
 public:
  struct Look {
    QPointF position;
    double alpha;
    QColor background;
    QTransform transform;
  };

  void apply(Look& look) const;
  void stopAll();

 private:
  friend void play(View& view, const std::string& name, KeyAnimation animation);
  friend void stopPlaying(View& view, const std::string& name);
  friend bool isPlaying(const View& view, const std::string& name);

  struct Track {
    std::string name;
    KeyAnimation animation;
    double start;
    std::shared_ptr<void> clock;
    bool held = false;
  };

  void remove(const std::string& name, bool finished);

  std::vector<std::shared_ptr<Track>> tracks_;
};

}  // namespace ui
