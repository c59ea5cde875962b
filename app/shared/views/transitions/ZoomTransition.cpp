#include "app/shared/views/transitions/ZoomTransition.h"

#include "app/shared/views/transitions/ZVTransitionAnimation.h"
#include "app/shared/views/transitions/ZVZoomTransitionAnimating.h"
#include "platform/ui/pages/TabBarController.h"

namespace {

/// What moves during one zoom.
struct Scene {
  std::shared_ptr<ui::TransitionContext> context;
  ui::ViewPtr backdrop;
  std::shared_ptr<ui::ImageView> picture;
  ui::ViewPtr tabBar;
  QRectF target;

  void moveTabBar(bool aside) const {
    if (tabBar) tabBar->setTransform(QTransform::fromTranslate(aside ? tabBar->width() : 0, 0));
  }

  void complete() const {
    dynamic_cast<ZVZoomTransitionAnimating&>(context->to()).didCompleteTransition(true, *picture);
    context->complete(true);
    backdrop->removeFromParent();
    picture->removeFromParent();
  }
};

ui::Movement easeOut(double seconds) {
  return {.seconds = seconds, .curve = ui::kEaseOut};
}

/// A copy flies, so that the page keeps its own view.
std::shared_ptr<ui::ImageView> flyingCopy(const ui::ImageView* source, const ui::View& container) {
  const auto copy = std::make_shared<ui::ImageView>();
  if (!source) return copy;
  const ui::View* parent = source->parent();
  copy->setImage(source->image());
  copy->setContentMode(ui::ContentMode::fill);
  copy->setClips(true);
  copy->setFrame(parent ? parent->convert(source->frame(), &container)
                        : rectFromScreen(container, source->frame()));
  return copy;
}

void zoomOpen(const Scene& scene) {
  const auto grow = [&] {
    scene.picture->setFrame(scene.target);
    scene.moveTabBar(true);
  };
  ui::animate(easeOut(0.3), grow, [scene](bool) {
    if (scene.tabBar) scene.tabBar->setHidden(true);
    scene.moveTabBar(false);
    ui::animate(
        easeOut(0.1), [&] { scene.backdrop->setAlpha(0); }, [scene](bool) { scene.complete(); });
  });
}

void zoomClosed(const Scene& scene) {
  scene.moveTabBar(true);
  const auto shrink = [&] {
    scene.picture->setFrame(scene.target);
    scene.backdrop->setAlpha(0);
  };
  ui::animate(easeOut(0.25), shrink, [scene](bool) {
    scene.moveTabBar(false);
    ui::animate(
        easeOut(0.15), [&] { scene.picture->setAlpha(0); }, [scene](bool) { scene.complete(); });
  });
}

}  // namespace

ui::ViewPtr tabBarBetween(ui::ViewController& lower, const ui::ViewController& upper) {
  ui::TabBarController* tabs = lower.tabBarController();
  if (!tabs || tabs->tabBar().isHidden() || !upper.hidesBottomBarWhenPushed()) return nullptr;
  return ui::strong(&tabs->tabBar());
}

QRectF rectFromScreen(const ui::View& view, const QRectF& rect) {
  return {view.fromScreen(rect.topLeft()), view.fromScreen(rect.bottomRight())};
}

double ZoomTransition::duration() const {
  return ZVTransitionAnimation::kDuration;
}

void ZoomTransition::animate(const std::shared_ptr<ui::TransitionContext>& context) {
  ui::ViewController& from = context->from();
  ui::ViewController& to = context->to();
  ui::View& container = context->container();
  container.add(to.view())->layoutNow();
  auto* source = dynamic_cast<ZVZoomTransitionAnimating*>(&from);
  auto* destination = dynamic_cast<ZVZoomTransitionAnimating*>(&to);
  if (!source || !destination) return context->complete(true);

  const Scene scene{
      .context = context,
      .backdrop = container.add(std::make_shared<ui::View>(context->finalFrame())),
      .picture = container.add(flyingCopy(source->transitionSourceImageView().get(), container)),
      .tabBar = goingForward_ ? tabBarBetween(from, to) : tabBarBetween(to, from),
      .target = rectFromScreen(container, destination->transitionDestinationImageViewFrame())};
  scene.backdrop->setBackgroundColor(source->transitionSourceBackgroundColor());
  from.view()->removeFromParent();  // covered from now on, and costly to paint
  goingForward_ ? zoomOpen(scene) : zoomClosed(scene);
}
