#include "platform/ui/pages/PageController.h"

#include <cmath>

namespace ui {

PageController::PageController(bool upright, double gap)
    : scroll_(std::make_shared<ScrollView>()), upright_(upright), gap_(gap) {
  scroll_->setPaging(true);
  scroll_->setShowsIndicators(false);
  scroll_->setDelegate(this);
  scroll_->setAlwaysBounceHorizontal(!upright);
  scroll_->setAlwaysBounceVertical(upright);
}

void PageController::viewDidLoad() {
  setAdjustsScrollInsets(false);
  view()->add(scroll_);
  arrange();
}

double PageController::length() const {
  return upright_ ? scroll_->height() : scroll_->width();
}
double PageController::position() const {
  return upright_ ? scroll_->offset().y() : scroll_->offset().x();
}

/// The gap lies outside of the view, so that a resting page fills it.
void PageController::viewDidLayoutSubviews() {
  QRectF area = view()->bounds();
  upright_ ? area.setHeight(area.height() + gap_) : area.setWidth(area.width() + gap_);
  if (scroll_->frame() == area) return;
  scroll_->setFrame(area);
  arrange();
}

void PageController::put(const PagePtr& page, int place) {
  if (!page) return;
  const QSizeF size = view()->size();
  const double at = place * length();
  const ViewPtr pageView = page->view();
  pageView->setFrame(QRectF(upright_ ? QPointF(0, at) : QPointF(at, 0), size));
  if (pageView->parent() != scroll_.get()) scroll_->add(pageView);
}

/// The page that is read lies after the one before it, if there is one.
void PageController::arrange() {
  if (!isViewLoaded() || !current_ || length() <= 0) return;
  arranging_ = true;
  const int first = before_ ? 1 : 0;
  put(before_, 0);
  put(current_, first);
  put(after_, first + 1);
  const double all = length() * (first + 1 + (after_ ? 1 : 0));
  scroll_->setContentSize(upright_ ? QSizeF(scroll_->width(), all)
                                   : QSizeF(all, scroll_->height()));
  const double at = first * length();
  scroll_->setOffset(upright_ ? QPointF(0, at) : QPointF(at, 0));
  arranging_ = false;
}

void PageController::drop(PagePtr& page) {
  if (const PagePtr old = std::exchange(page, nullptr)) old->removeFromParent();
}

void PageController::setPage(PagePtr page) {
  if (!page || page == current_) return;
  if (coming_) settle();
  const PagePtr old = current_;
  addChild(page);
  drop(before_);
  drop(after_);
  const bool visible = isVisible();
  if (old && visible) old->beginAppearance(false, false);
  current_ = page;
  if (visible) page->beginAppearance(true, false);
  arrange();
  if (old) {
    old->endAppearance();
    old->removeFromParent();
  }
  page->endAppearance();
}

bool PageController::turnToEnd(bool first) {
  if (coming_) settle();
  const auto source = source_.lock();
  const PagePtr old = current_;
  const PagePtr page = source && old ? source->pageAtEnd(*this, first) : nullptr;
  if (!page) return false;
  setPage(page);
  source->didTurn(*this, *old);
  return true;
}

void PageController::willBeginDragging(ScrollView&) {
  const auto source = source_.lock();
  if (!source || !current_ || coming_) return;
  const auto known = std::pair(before_, after_);
  if (!before_ && (before_ = source->pageBefore(*this, *current_))) addChild(before_);
  if (!after_ && (after_ = source->pageAfter(*this, *current_))) addChild(after_);
  if (known == std::pair(before_, after_)) return;
  arrange();
  scroll_->pan().setTranslation({}, scroll_.get());
  scroll_->restartDrag();
}

void PageController::didScroll(ScrollView&) {
  if (arranging_ || !current_ || !isVisible()) return;
  const double home = before_ ? length() : 0;
  const double moved = position() - home;
  const PagePtr seen = moved > 0.5 ? after_ : moved < -0.5 ? before_ : nullptr;
  if (!seen || seen == coming_) return;
  if (coming_) {  // changed its mind and went the other way
    coming_->beginAppearance(false, true);
    coming_->endAppearance();
  } else {
    current_->beginAppearance(false, true);
  }
  coming_ = seen;
  coming_->beginAppearance(true, true);
}

void PageController::didEndDragging(ScrollView&, bool decelerates) {
  if (!decelerates) settle();
}

void PageController::settle() {
  const PagePtr coming = std::exchange(coming_, nullptr);
  if (!coming) return;
  const double home = before_ ? length() : 0;
  const bool turned = std::abs(position() - home) > length() / 2;
  if (!turned) {
    coming->beginAppearance(false, true);
    current_->beginAppearance(true, true);
    coming->endAppearance();
    current_->endAppearance();
    return;
  }
  const PagePtr old = std::exchange(current_, coming);
  const bool forward = coming == after_;
  drop(forward ? before_ : after_);
  (forward ? before_ : after_) = old;
  (forward ? after_ : before_) = nullptr;
  arrange();
  old->endAppearance();
  current_->endAppearance();
  if (const auto source = source_.lock()) source->didTurn(*this, *old);
}

void PageController::viewWillAppear(bool animated) {
  if (current_) current_->beginAppearance(true, animated);
}
void PageController::viewDidAppear(bool) {
  if (current_) current_->endAppearance();
}
void PageController::viewWillDisappear(bool animated) {
  if (current_) current_->beginAppearance(false, animated);
}
void PageController::viewDidDisappear(bool) {
  if (current_) current_->endAppearance();
}

}  // namespace ui
