#include "platform/ui/motion/KeyAnimations.h"

#include <algorithm>
#include <cmath>

#include "base/Executor.h"
#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/view/View.h"

namespace ui {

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
    const KeyAnimation& a = track->animation;
    double share = (now - track->start) / std::max(a.seconds, 1e-6);
    if (share < 0) continue;
    if (share >= a.repeats) {
      share = 1;
    } else {
      const double round = std::floor(share);
      share -= round;
      if (a.reverses && std::fmod(round, 2) == 1) share = 1 - share;
    }
    share = a.curve.at(share, a.seconds);
    if (a.what == KeyAnimation::What::position) {
      const double u = 1 - share;
      look.position = a.path[0] * u * u + a.path[1] * 2 * u * share + a.path[2] * share * share;
      continue;
    }
    if (a.keys.empty()) continue;
    size_t next = 0;
    while (next + 1 < a.keys.size() && a.keys[next].time < share) ++next;
    const auto& to = a.keys[next];
    const auto& from = a.keys[next > 0 ? next - 1 : 0];
    const double gap = to.time - from.time;
    const double part = gap > 0 ? std::clamp((share - from.time) / gap, 0.0, 1.0) : 1;
    const double value = from.value + (to.value - from.value) * part;
    switch (a.what) {
      case KeyAnimation::What::scale:
        look.transform = QTransform::fromScale(value, value) * look.transform;
        break;
      case KeyAnimation::What::rotation:
        look.transform = QTransform().rotate(value) * look.transform;
        break;
      case KeyAnimation::What::opacity:
        look.alpha = value;
        break;
      case KeyAnimation::What::color: {
        const auto mix = [&](float x, float y) { return x + (y - x) * static_cast<float>(part); };
        look.background = QColor::fromRgbF(
            mix(from.color.redF(), to.color.redF()), mix(from.color.greenF(), to.color.greenF()),
            mix(from.color.blueF(), to.color.blueF()), mix(from.color.alphaF(), to.color.alphaF()));
        break;
      }
      case KeyAnimation::What::position:
        break;
    }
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
