#include "app/shared/screens/list/FastScroller.h"

namespace {

constexpr double kHandleWidth = 33;
constexpr double kTextSeconds = 0.1;
constexpr double kWidestGap = 13;  // between two rows

}  // namespace

FastScroller::FastScroller(std::shared_ptr<ui::CollectionView> list, const QMarginsF& barInsets,
                           SectionChanged sectionChanged)
    : list_(std::move(list)),
      topInset_(barInsets.top()),
      sectionChanged_(std::move(sectionChanged)) {
  ui::View& page = *list_->parent();
  const bool hasText = bool(sectionChanged_);
  QRectF frame = page.bounds().marginsRemoved(barInsets);
  frame.setLeft(frame.right() - kHandleWidth - (hasText ? kZVSliderHighlightedMoreWidth : 0));
  slider_ = page.add(std::make_shared<ZVSlider>(frame, hasText));
  slider_->setResizing(ui::kFlexibleLeft | ui::kFlexibleHeight);
  slider_->on(ui::ControlEvent::down,
              weakly([this](ui::Control&) { indicatorSliderDidChangeText(); }));
  slider_->on(ui::ControlEvent::valueChanged,
              weakly([this](ui::Control&) { indicatorSliderDidValueChanged(); }));
  list_->setShowsIndicators(false);
}

double FastScroller::scrollRange() const {
  return list_->largestOffset().y() - list_->smallestOffset().y();
}

void FastScroller::listWillBeginDragging() {
  // A notice above the list may have come or gone.
  QRectF frame = slider_->frame();
  frame.setTop(list_->frame().top() + topInset_);
  slider_->setFrame(frame);
  if (list_->contentSize().height() > 2 * list_->height()) slider_->showContentView();
}

void FastScroller::listDidScroll() {
  indicatorSliderDidChangeText();
  if (slider_->isHighlighted()) return;
  const bool scrolls = list_->contentSize().height() > list_->height();
  const double scrolled = list_->offset().y() - list_->smallestOffset().y();
  slider_->setValue(scrolls ? scrolled / scrollRange() : 0.5);
}

void FastScroller::listDidEndScroll() {
  indicatorSliderDidChangeText();
  slider_->hideContentViewWithDelay();
}

void FastScroller::indicatorSliderDidValueChanged() {
  if (!list_->window()) return;
  list_->stopScrolling();
  list_->setOffset(
      {list_->offset().x(), list_->smallestOffset().y() + slider_->value() * scrollRange()});
}

void FastScroller::indicatorSliderDidChangeText() {
  if (!sectionChanged_ || calls_.isPlanned("text")) return;
  calls_.later("text", kTextSeconds, [this] { indicatorSliderDidReloadText(); });
}

void FastScroller::indicatorSliderDidReloadText() {
  const double y = slider_->convert(slider_->contentView()->frame().topLeft(), list_.get()).y();
  if (y <= 0) return sectionChanged_(0);
  const QRectF beside(0, y - kWidestGap, list_->width(), kWidestGap + 1);
  int section = -1;
  for (const ui::ElementLook& look : list_->collectionLayout().elementsIn(beside)) {
    section = std::max(section, look.path.section);
  }
  if (section >= 0) sectionChanged_(section);
}
