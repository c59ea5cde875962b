#include "platform/ui/motion/KeyAnimations.h"

#include <algorithm>
#include <cmath>

#include "base/Executor.h"
#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/view/View.h"

namespace ui {
namespace {

using What = KeyAnimation::What;

/// How far it has come on its way from 0 to 1, in the running repetition.
double shareAt(const KeyAnimation& animation, double passed) {
  double share = passed / std::max(animation.seconds, 1e-6);
  if (share >= animation.repeats) {
    share = 1;
  } else {
    const double round = std::floor(share);
    share -= round;
    if (animation.reverses && std::fmod(round, 2) == 1) share = 1 - share;
  }
  return animation.curve.at(share, animation.seconds);
}

template <class Number>
Number mixed(Number from, Number to, double part) {
  return from + (to - from) * static_cast<Number>(part);
}

QColor mixed(const QColor& from, const QColor& to, double part) {
  return QColor::fromRgbF(
      mixed(from.redF(), to.redF(), part), mixed(from.greenF(), to.greenF(), part),
      mixed(from.blueF(), to.blueF(), part), mixed(from.alphaF(), to.alphaF(), part));
}

QPointF pointOn(const QPointF (&path)[3], double share) {
  const double left = 1 - share;
  return path[0] * left * left + path[1] * 2 * left * share + path[2] * share * share;
}

void show(const KeyAnimation& animation, double share, KeyAnimations::Look& look) {
  if (animation.what == What::position) {
    look.position = pointOn(animation.path, share);
    return;
  }
  const auto& keys = animation.keys;
  if (keys.empty()) return;
  size_t next = 0;
  while (next + 1 < keys.size() && keys[next].time < share) ++next;
  const auto& to = keys[next];
  const auto& from = keys[next > 0 ? next - 1 : 0];
  const double gap = to.time - from.time;
  const double part = gap > 0 ? std::clamp((share - from.time) / gap, 0.0, 1.0) : 1;
  const double value = mixed(from.value, to.value, part);
  switch (animation.what) {
    case What::scale:
      look.transform = QTransform::fromScale(value, value) * look.transform;
      break;
    case What::rotation:
      look.transform = QTransform().rotate(value) * look.transform;
      break;
    case What::opacity:
      look.alpha = value;
      break;
    case What::color:
      look.background = mixed(from.color, to.color, part);
      break;
    case What::position:
      break;
  }
}

}  // namespace

KeyAnimation KeyAnimation::fromTo(What what, double from, double to, double seconds) {
  return {.what = what, .keys = {{0, from}, {1, to}}, .seconds = seconds};
}
KeyAnimation KeyAnimation::turning(double secondsPerTurn, double turns) {
  return {.what = What::rotation,
          .keys = {{0, 0}, {1, 360}},
          .seconds = secondsPerTurn,
          .repeats = turns};
}
KeyAnimation KeyAnimation::flight(QPointF from, QPointF bend, QPointF to, double seconds) {
  KeyAnimation animation{.what = What::position, .seconds = seconds, .curve = kEaseInOut};
  animation.path[0] = from;
  animation.path[1] = bend;
  animation.path[2] = to;
  return animation;
}

void KeyAnimations::apply(Look& look) const {
  const double now = FrameClock::shared().now();
  for (const auto& track : tracks_) {
    const double passed = now - track->start;
    if (passed >= 0) show(track->animation, shareAt(track->animation, passed), look);
  }
}

void KeyAnimations::remove(const std::string& name, bool finished) {
  const auto at = std::find_if(tracks_.begin(), tracks_.end(),
                               [&](const auto& track) { return track->name == name; });
  if (at == tracks_.end()) return;
  const auto track = *at;
  tracks_.erase(at);
  if (track->animation.finished && !track->held) {
    base::postToMain([done = track->animation.finished, finished] { done(finished); });
  }
}

void KeyAnimations::stopAll() {
  while (!tracks_.empty()) remove(std::string(tracks_.back()->name), false);
}

void play(View& view, const std::string& name, KeyAnimation animation) {
  if (!view.keyAnimations_) view.keyAnimations_ = std::make_unique<KeyAnimations>();
  view.keyAnimations_->remove(name, false);
  const auto track = std::make_shared<KeyAnimations::Track>();
  track->name = name;
  track->animation = std::move(animation);
  track->start = FrameClock::shared().now() + track->animation.delay;
  const std::weak_ptr<Object> weak = view.weak_from_this();
  const auto turn = [weak, raw = &view](double) {
    if (weak.expired()) return false;
    raw->setNeedsDisplay();
    return true;
  };
  const bool isEndless = track->animation.repeats >= KeyAnimation::kForever;
  track->clock = FrameClock::shared().start(turn, isEndless);
  view.keyAnimations_->tracks_.push_back(track);
  if (isEndless) return;
  const double total = track->animation.delay + track->animation.seconds * track->animation.repeats;
  base::mainExecutor()->postAfter(
      base::Millis(std::llround(total * 1000)), [weak, raw = &view, old = std::weak_ptr(track)] {
        const auto ended = old.lock();
        const auto kept = weak.lock();
        if (!ended || !kept || !raw->keyAnimations_) return;
        auto& tracks = raw->keyAnimations_->tracks_;
        if (std::find(tracks.begin(), tracks.end(), ended) == tracks.end()) return;
        const Finished done = ended->animation.finished;
        ended->held = true;  // told here, not again when it goes
        ended->clock.reset();
        if (!ended->animation.staysAtEnd) raw->keyAnimations_->remove(ended->name, true);
        raw->setNeedsDisplay();
        if (done) done(true);
      });
}

void stopPlaying(View& view, const std::string& name) {
  if (view.keyAnimations_) view.keyAnimations_->remove(name, false);
  view.setNeedsDisplay();
}

bool isPlaying(const View& view, const std::string& name) {
  if (!view.keyAnimations_) return false;
  const auto& tracks = view.keyAnimations_->tracks_;
  return std::any_of(tracks.begin(), tracks.end(),
                     [&](const auto& track) { return track->name == name; });
}

}  // namespace ui
