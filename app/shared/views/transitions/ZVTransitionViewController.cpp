#include "app/shared/views/transitions/ZVTransitionViewController.h"

#include "app/shared/views/transitions/ZVTransitionAnimation.h"

namespace {

class DownwardPan final : public ui::PanGesture {
 public:
  bool follows(QPointF direction) const override { return direction.y() > std::abs(direction.x()); }
};

}  // namespace

void ZVTransitionViewController::setZvTransitionAnimationStyle(unsigned style) {
  style_ = style;
  applyStyle();
}

void ZVTransitionViewController::viewWillAppear(bool) {
  applyStyle();
}

void ZVTransitionViewController::applyStyle() {
  // A page inside another one only tells its container what it supports.
  auto* navigation = dynamic_cast<ui::NavigationController*>(parent());
  if (!navigation || !isViewLoaded()) return;
  if (style_ != kTransitionNone) navigation->setDelegate(ZVTransitionAnimation::instance());
  const bool pulls = style_ & kTransitionPullDown;
  if (pulls && !pull_) {
    pull_ = std::make_shared<DownwardPan>();
    pull_->addTarget(weakly([this](ui::Gesture&) {
      ZVTransitionAnimation::instance()->downPanGestureRecognizerDidClick(*this, *pull_);
    }));
    view()->addGesture(pull_);
  }
  if (pull_) pull_->setEnabled(pulls);
}
