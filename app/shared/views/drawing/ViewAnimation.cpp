#include "app/shared/views/drawing/ViewAnimation.h"

#include "platform/ui/motion/KeyAnimations.h"
#include "platform/ui/view/View.h"

namespace {

struct Bounce {
  double scale[4];
  double opacity[4];
};
constexpr Bounce kBounces[] = {{{2, 3, 2, 1}, {0.5, 0, 0.5, 1}},
                               {{0.5, 1.2, 0.9, 1}, {0.4, 0.7, 0.9, 1}},
                               {{1, 0.85, 1.05, 1}, {1, 1, 1, 1}},
                               {{1.5, 2, 1.5, 1}, {0.5, 0, 0.5, 1}}};

ui::KeyAnimation track(ui::KeyAnimation::What what, const double (&values)[4]) {
  ui::KeyAnimation animation{.what = what, .keys = {}, .seconds = 0.5};
  for (int i = 0; i < 4; ++i) animation.keys.push_back({i / 3.0, values[i]});
  return animation;
}

}  // namespace

void animationWithType(ui::View& view, int type) {
  const Bounce& bounce = kBounces[type >= 0 && type < 3 ? type : 3];
  ui::play(view, "ZVAnimation", track(ui::KeyAnimation::What::scale, bounce.scale));
  ui::play(view, "ZVAnimationOpacity", track(ui::KeyAnimation::What::opacity, bounce.opacity));
}
