#include "platform/ui/pages/PageTransition.h"

#include "platform/ui/pages/TabBarController.h"

namespace ui {

// --- The standard movement ---

void SlideAnimator::animate(const std::shared_ptr<TransitionContext>& context) {
  const ViewPtr from = context->from().view();
  const ViewPtr to = context->to().view();
  const QRectF full = context->finalFrame();
  const QRectF right = full.translated(full.width(), 0);
  const QRectF behind = full.translated(-full.width() * 0.3, 0);
  View& container = context->container();
  auto shade = std::make_shared<View>(full);
  shade->setBackgroundColor(Qt::black);
  withoutAnimation([&] {
    to->setFrame(forward_ ? right : behind);
    shade->setAlpha(forward_ ? 0 : 0.12);
    if (forward_) {
      container.add(shade);
      container.add(to);
    } else {
      container.insertBelow(to, from.get());
      container.insertBelow(shade, from.get());
    }
  });
  const Movement movement{.seconds = duration(),
                          .curve = context->isInteractive() ? kLinear : Curve::spring(1)};
  ui::animate(
      movement,
      [&] {
        from->setFrame(forward_ ? behind : right);
        to->setFrame(full);
        shade->setAlpha(forward_ ? 0.12 : 0);
      },
      [context, shade](bool) {
        shade->removeFromParent();
        context->complete(!context->isCancelled());
      });
}

// --- One transition ---

PageTransition::PageTransition(NavigationController& navigation, PagePtr from, PagePtr to,
                               std::vector<PagePtr> leaving, std::vector<PagePtr> before,
                               NavigationOperation operation)
    : navigation_(&navigation),
      container_(navigation.content_),
      from_(std::move(from)),
      to_(std::move(to)),
      leaving_(std::move(leaving)),
      before_(std::move(before)),
      operation_(operation),
      finalFrame_(to_->view()->frame()) {}

void PageTransition::run(std::shared_ptr<Animator> animator,
                         std::shared_ptr<PercentDriven> interaction) {
  const auto self = shared_from_this();
  animator_ = std::move(animator);
  interaction_ = std::move(interaction);
  if (!interaction_) {
    moveBars();
    return animator_->animate(self);
  }
  const auto timeline = makeTimeline([&] {
    withoutAnimation([&] {  // only what they animate themselves moves
      moveBars();
      animator_->animate(self);
    });
  });
  interaction_->start(timeline, animator_->duration(), [weak = weak_from_this()] {
    if (const auto transition = weak.lock()) transition->cancelled_ = true;
  });
}

/// The tab bar leaves and comes with the page that wants it.
void PageTransition::moveBars() {
  const auto navigation = navigation_.lock();
  TabBarController* tabs = navigation->tabBarController();
  const double duration = animator_->duration();
  navigation->showItem(*to_, true, operation_ == NavigationOperation::push);
  if (!tabs || tabs->isTabBarHidden()) return;
  const bool wanted = !navigation->hidesBottomBar(to_.get());
  View& bar = tabs->tabBar();
  const QRectF shown(0, tabs->view()->height() - bar.height(), bar.width(), bar.height());
  const QRectF gone = shown.translated(-shown.width(), 0);
  const bool isStandard = dynamic_cast<SlideAnimator*>(animator_.get()) != nullptr;
  const bool was = !bar.isHidden();
  if (!was && !wanted) return;
  withoutAnimation([&] {
    bar.setHidden(false);
    bar.setFrame(was || !isStandard ? shown : gone);
  });
  if (!isStandard || was == wanted) return;  // others move it themselves
  ui::animate(Movement{.seconds = duration, .curve = interaction_ ? kLinear : Curve::spring(1)},
              [&] { bar.setFrame(wanted ? shown : gone); });
}

void PageTransition::hurry() {
  if (over_) return;
  from_->view()->stopAnimations();
  to_->view()->stopAnimations();
  complete(!cancelled_);
}

void PageTransition::complete(bool finished) {
  if (std::exchange(over_, true)) return;
  const auto self = shared_from_this();
  const auto navigation = navigation_.lock();
  if (!navigation) return;
  if (navigation->transition_ == self) navigation->transition_ = nullptr;
  const ViewPtr from = from_->view();
  const ViewPtr to = to_->view();
  if (finished) {
    if (!to->parent()) container_->add(to);
    navigation->place(*to_);  // the bars may have changed on the way
    navigation->settle(from_, to_, leaving_, true);
    return;
  }
  for (const PagePtr& page : leaving_) page->movingOut_ = false;
  // The old page never left: both hear the opposite of what they were told.
  navigation->pages_ = before_;
  to_->beginAppearance(false, true);
  from_->beginAppearance(true, true);
  if (!from->parent()) container_->add(from);
  navigation->place(*from_);
  to->removeFromParent();
  navigation->showItem(*from_, false, true);
  navigation->placeBars();
  to_->endAppearance();
  from_->endAppearance();
}

}  // namespace ui
