#include "app/shared/views/transitions/PullDownTransition.h"

#include "app/common/LogModules.h"
#include "app/common/text/UWCategory.h"
#include "app/shared/views/transitions/ZVTransitionAnimation.h"
#include "app/shared/views/transitions/ZVZoomTransitionAnimating.h"
#include "app/shared/views/transitions/ZoomTransition.h"
#include "platform/foundation/Log.h"

namespace {

QString describe(const QRectF& r) {
  return QString("{{%1, %2}, {%3, %4}}").arg(r.x()).arg(r.y()).arg(r.width()).arg(r.height());
}

}  // namespace

PullDownTransition::PullDownTransition(std::shared_ptr<ui::ImageView> picture)
    : picture_(std::move(picture)),
      startFrame_(picture_->frame()),
      startTransform_(picture_->transform()) {}

double PullDownTransition::duration() const {
  return ZVTransitionAnimation::kDuration;
}

std::vector<ui::ViewPtr> PullDownTransition::controlsOf(const ui::View& page) const {
  std::vector<ui::ViewPtr> controls = page.children();
  std::erase_if(controls, [&](const ui::ViewPtr& view) { return picture_->isInside(view.get()); });
  return controls;
}

void PullDownTransition::animate(const std::shared_ptr<ui::TransitionContext>& context) {
  destination_ = &context->to();
  picture_->setTransform({});
  picture_->setFrame(startFrame_);

  const ui::ViewPtr page = context->from().view();
  context->container().insertBelow(context->to().view(), page.get());
  const ui::ViewPtr tabBar = tabBarBetween(context->to(), context->from());
  if (tabBar) tabBar->setHidden(true);
  const QColor background = page->backgroundColor();
  page->setBackgroundColor(changeAlpha(background, 0.6));
  std::vector<std::pair<ui::ViewPtr, double>> controls;
  for (const ui::ViewPtr& control : controlsOf(*page)) {
    controls.emplace_back(control, control->alpha());
  }
  const auto fade = [&] {
    page->setBackgroundColor(changeAlpha(background, 0));
    for (const auto& [control, alpha] : controls) control->setAlpha(0);
  };
  ui::animate({.seconds = duration(), .curve = ui::kLinear}, fade, [=](bool) {
    page->setBackgroundColor(background);
    for (const auto& [control, alpha] : controls) control->setAlpha(alpha);
    if (tabBar) tabBar->setHidden(false);
    context->complete(!context->isCancelled());
  });
}

void PullDownTransition::follow(QPointF translation, double pageHeight) {
  const double progress = 0.5 * std::abs(translation.y()) / pageHeight;
  const double scale = startTransform_.isScaling() ? 1 : 1.01 - progress;
  picture_->setFrame({startFrame_.topLeft() * scale + translation, startFrame_.size() * scale});
  interaction_->update(std::min(progress, 0.5));
}

void PullDownTransition::finish() {
  const auto destination =
      std::dynamic_pointer_cast<ZVZoomTransitionAnimating>(destination_.lock());
  if (destination && picture_->parent()) {
    const QRectF target =
        rectFromScreen(*picture_->parent(), destination->transitionDestinationImageViewFrame());
    ui::animate((1 - interaction_->percent()) * duration(), [&] { picture_->setFrame(target); },
                [picture = picture_, target](bool) {
                  platform::logInfo(kModuleView,
                                    QString("ZVTransitionAnimation pop结束 %1  to: %2")
                                        .arg(describe(picture->frame()), describe(target)));
                });
  }
  interaction_->finish();
}

void PullDownTransition::cancel() {
  const ui::Movement spring{.seconds = interaction_->percent() * duration(),
                            .curve = ui::Curve::spring(0.7, 0.1)};
  ui::animate(spring, [&] {
    picture_->setTransform(startTransform_);
    picture_->setFrame(startFrame_);
  });
  interaction_->cancel();
}
