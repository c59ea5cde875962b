#include "app/shared/views/transitions/ZVTransitionAnimation.h"

#include "app/shared/views/transitions/PullDownTransition.h"
#include "app/shared/views/transitions/ZVTransitionViewController.h"
#include "app/shared/views/transitions/ZVZoomTransitionAnimating.h"
#include "app/shared/views/transitions/ZoomTransition.h"
#include "base/Process.h"

namespace {

unsigned styleOf(const ui::ViewController& page) {
  const auto* styled = dynamic_cast<const ZVTransitionViewController*>(&page);
  return styled ? styled->zvTransitionAnimationStyle() : unsigned{kTransitionNone};
}

/// Replaces the page in place: fading over, or at once.
class ReplaceTransition final : public ui::Animator {
 public:
  explicit ReplaceTransition(bool fades) : fades_(fades) {}

  double duration() const override { return ZVTransitionAnimation::kDuration; }

  void animate(const std::shared_ptr<ui::TransitionContext>& context) override {
    const ui::ViewPtr from = context->from().view();
    const ui::ViewPtr to = context->container().add(context->to().view());
    if (!fades_) return context->complete(true);
    to->setAlpha(0);
    const auto fade = [&] {
      from->setAlpha(0);
      to->setAlpha(1);
    };
    ui::animate(duration(), fade, [context, from](bool) {
      from->setAlpha(1);
      context->complete(true);
    });
  }

 private:
  const bool fades_;
};

}  // namespace

const std::shared_ptr<ZVTransitionAnimation>& ZVTransitionAnimation::instance() {
  return base::shared<ZVTransitionAnimation>();
}

std::shared_ptr<ui::Animator> ZVTransitionAnimation::animatorFor(ui::NavigationController&,
                                                                 ui::NavigationOperation operation,
                                                                 ui::ViewController& from,
                                                                 ui::ViewController& to) {
  const bool goingForward = operation == ui::NavigationOperation::push;
  const unsigned style = styleOf(goingForward ? to : from);
  if (style == kTransitionNone) return nullptr;
  if (pull_ && !goingForward) return pull_;
  if (style & kTransitionZoom) return std::make_shared<ZoomTransition>(goingForward);
  return std::make_shared<ReplaceTransition>(style & kTransitionFade);
}

std::shared_ptr<ui::PercentDriven> ZVTransitionAnimation::interactionFor(ui::NavigationController&,
                                                                         ui::Animator& animator) {
  return &animator == pull_.get() ? pull_->interaction() : nullptr;
}

void ZVTransitionAnimation::didShowPage(ui::NavigationController& navigation, ui::ViewController&,
                                        bool) {
  const auto hasStyle = [](const ui::PagePtr& page) { return styleOf(*page) != kTransitionNone; };
  if (std::ranges::none_of(navigation.pages(), hasStyle)) navigation.setDelegate(nullptr);
}

void ZVTransitionAnimation::downPanGestureRecognizerDidClick(ui::ViewController& page,
                                                             ui::PanGesture& pan) {
  const ui::View* view = page.view().get();
  if (pan.state() == ui::GestureState::began) return beginPull(page);
  if (!pull_) return;
  if (pan.isRunning()) return pull_->follow(pan.translation(view), view->height());
  const auto pull = std::exchange(pull_, nullptr);
  const bool closes = pan.state() == ui::GestureState::ended && pan.velocity(view).y() > 0;
  closes ? pull->finish() : pull->cancel();
}

void ZVTransitionAnimation::beginPull(ui::ViewController& page) {
  auto* source = dynamic_cast<ZVZoomTransitionAnimating*>(&page);
  ui::NavigationController* navigation = page.navigationController();
  if (!source || !navigation || navigation->topPage() != &page) return;
  const auto picture = source->transitionSourceImageView();
  if (!picture || !picture->parent()) return;
  // The picture is only touched once the transition runs, so a dropped pop leaves it in place.
  pull_ = std::make_shared<PullDownTransition>(picture);
  if (!navigation->pop(true)) pull_ = nullptr;
}
