#include "platform/ui/lists/ScrollView.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/text/TextInput.h"
#include "platform/ui/view/Screen.h"

namespace ui {
namespace {

constexpr double kIndicatorSeconds = 0.7;

/// Rounded to device pixels, so that a resting list is sharp.
QPointF onPixels(QPointF point) {
  const double scale = Screen::main().scale();
  return {std::round(point.x() * scale) / scale, std::round(point.y() * scale) / scale};
}

/// On one axis, the offset of the page that a drag from one offset to another leads to.
double pageAfter(double from, double to, double speed, double length, bool isByWheel) {
  if (length <= 0) return to;
  const double moved = to - from;
  const bool turns = std::abs(speed) > 250 || (isByWheel && std::abs(moved) > 15);
  if (!turns) return std::round(to / length) * length;
  // At the end, the wheel moves nothing.
  const double direction = isByWheel ? moved : speed;
  return (std::round(from / length) + (direction > 0) - (direction < 0)) * length;
}

}  // namespace

class ScrollView::Pan final : public PanGesture {
 public:
  explicit Pan(ScrollView& owner) : owner_(owner) {}
  bool follows(QPointF direction) const override { return owner_.takesDrag(direction); }
  bool takesWheel() const override { return true; }

 protected:
  void touchedDown() override {
    const bool moved = owner_.glide_ && !owner_.glide_->byCode;
    owner_.touchedDown();
    if (moved) keepTouches();  // the touch that stops a list does not press what lies there
  }
  void letGo() override { owner_.letGo(); }
  /// Where text is typed, a drag selects, also in a list that could scroll.
  bool startsOn(const Touch& touch) const override {
    TextInput* const typed = TextInput::current();
    return owner_.dragScrolls_ && !(typed && touch.view->isInside(&typed->inputView()));
  }

 private:
  ScrollView& owner_;
};

ScrollView::ScrollView(const QRectF& frame) : View(frame), pan_(std::make_shared<Pan>(*this)) {
  setClips(true);
  addGesture(pan_);
  pan_->addTarget([this](Gesture&) { drag(); });
}

ScrollView::~ScrollView() = default;

// --- Offset ---

QPointF ScrollView::smallestOffset() const {
  return {-inset_.left(), -inset_.top()};
}

QPointF ScrollView::largestOffset() const {
  const QPointF smallest = smallestOffset();
  return {std::max(contentSize_.width() + inset_.right() - width(), smallest.x()),
          std::max(contentSize_.height() + inset_.bottom() - height(), smallest.y())};
}

QPointF ScrollView::restingPlace(QPointF offset) const {
  const QPointF low = smallestOffset();
  const QPointF high = largestOffset();
  return {std::clamp(offset.x(), low.x(), high.x()), std::clamp(offset.y(), low.y(), high.y())};
}

void ScrollView::setBounds(const QRectF& bounds) {
  const QPointF before = offset();
  const QSizeF size = this->size();
  View::setBounds(bounds);
  if (size != this->size()) centerContent();
  if (before == offset()) return;
  placeIndicators();
  scrolled();
  if (const auto delegate = scrollDelegate_.lock()) delegate->didScroll(*this);
}

void ScrollView::setOffset(QPointF offset, bool animated) {
  if (!animated || !window()) {
    if (glide_) endGlide();
    return setBounds(QRectF(offset, size()));
  }
  const QPointF from = this->offset();
  start({.x = Flight(from.x(), offset.x()),
         .y = Flight(from.y(), offset.y()),
         .start = 0,
         .byCode = true,
         .clock = nullptr});
}

void ScrollView::setContentSize(QSizeF size) {
  if (size == contentSize_) return;
  contentSize_ = size;
  centerContent();
  placeIndicators();
  if (!dragging_ && !glide_ && !isZooming()) {
    const QPointF rest = restingPlace(offset());
    // Only what would lie beyond the end moves.
    if (rest.y() < offset().y() || rest.x() < offset().x()) setOffset(rest);
  }
}

void ScrollView::setInset(const QMarginsF& inset) {
  if (inset == inset_) return;
  addToInset(inset - inset_);
}

void ScrollView::addToInset(const QMarginsF& difference) {
  const bool atTop = std::abs(offset().y() + inset_.top()) < 0.5 && !dragging_;
  inset_ += difference;
  if (atTop && difference.top() != 0) {
    setBounds(QRectF(QPointF(offset().x(), -inset_.top()), size()));
  } else {
    setNeedsLayout();  // pinned headers lie below the inset
  }
  placeIndicators();
}

void ScrollView::scrollToRect(const QRectF& rect, bool animated) {
  const QRectF seen = QRectF(offset(), size()).marginsRemoved(inset_);
  QPointF to = offset();
  if (rect.top() < seen.top()) {
    to.ry() -= seen.top() - rect.top();
  } else if (rect.bottom() > seen.bottom()) {
    to.ry() += std::min(rect.bottom() - seen.bottom(), rect.top() - seen.top());
  }
  if (rect.left() < seen.left()) {
    to.rx() -= seen.left() - rect.left();
  } else if (rect.right() > seen.right()) {
    to.rx() += std::min(rect.right() - seen.right(), rect.left() - seen.left());
  }
  to = restingPlace(to);
  if (to != offset()) setOffset(to, animated);
}

// --- The finger ---

bool ScrollView::canMove(QPointF direction) const {
  const QPointF room = largestOffset() - smallestOffset();
  const bool upright = std::abs(direction.y()) >= std::abs(direction.x());
  if (upright) return room.y() > 0.5 || alwaysBounceY_;
  return room.x() > 0.5 || alwaysBounceX_;
}

/// Whether a finger that moves this way would only stretch it.
bool ScrollView::isAtEnd(QPointF direction) const {
  const QPointF low = smallestOffset();
  const QPointF high = largestOffset();
  const bool upright = std::abs(direction.y()) >= std::abs(direction.x());
  const double step = upright ? direction.y() : direction.x();
  const double at = upright ? offset().y() : offset().x();
  const double end = step > 0 ? (upright ? low.y() : low.x()) : (upright ? high.y() : high.x());
  return step > 0 ? at <= end + 0.5 : at >= end - 0.5;
}

/// At its end it leaves the drag to a scroll view around it that can go on.
bool ScrollView::takesDrag(QPointF direction) const {
  if (!canMove(direction)) return false;
  if (!isAtEnd(direction)) return true;
  for (const View* view = parent(); view; view = view->parent()) {
    const auto* outer = dynamic_cast<const ScrollView*>(view);
    if (outer && outer->isScrollEnabled() && outer->canMove(direction) &&
        !outer->isAtEnd(direction)) {
      return false;
    }
  }
  return true;
}

void ScrollView::touchedDown() {
  // A finger holds what it sees; a roll turns on from the page that is coming.
  if (glide_ && paging_ && pan_->isByWheel()) {
    const QPointF target(glide_->x.at(glide_->x.seconds()), glide_->y.at(glide_->y.seconds()));
    setBounds(QRectF(onPixels(target), size()));
  }
  if (glide_) endGlide();
}

void ScrollView::letGo() {
  if (dragging_ || glide_) return;
  // It was held while it swung back, or on the way to a page.
  QPointF rest = restingPlace(offset());
  if (paging_) {
    rest = {pageAfter(0, rest.x(), 0, width(), false), pageAfter(0, rest.y(), 0, height(), false)};
  }
  if ((rest - offset()).manhattanLength() > 1) endDrag();
}

void ScrollView::drag() {
  const auto self = strong(this);
  const auto delegate = scrollDelegate_.lock();
  switch (pan_->state()) {
    case GestureState::began:
      dragging_ = true;
      dragStart_ = offset();
      showIndicators();
      if (delegate) delegate->willBeginDragging(*this);
      return;
    case GestureState::changed: {
      if (!dragging_) return;
      const QPointF wanted = dragTarget();
      const QPointF low = smallestOffset();
      const QPointF high = largestOffset();
      const auto axis = [this](double now, double to, double from, double low, double high,
                               double room, bool moves) {
        if (!moves) return now;
        const double inside = std::clamp(to, low, high);
        // A drag that starts beyond the edge goes on from there.
        const double start = from - std::clamp(from, low, high);
        const double over = to - inside;
        return inside +
               (start * over > 0 ? stretched(over, room) + start * 0.45 : stretched(over, room));
      };
      const QPointF next(axis(offset().x(), wanted.x(), dragStart_.x(), low.x(), high.x(), width(),
                              canMove({1, 0})),
                         axis(offset().y(), wanted.y(), dragStart_.y(), low.y(), high.y(), height(),
                              canMove({0, 1})));
      setBounds(QRectF(onPixels(next), size()));
      return;
    }
    default:
      if (dragging_) endDrag();
  }
}

/// Where the drag wants the offset, before any stretching. What the wheel rolls on beyond the end
/// is dropped.
QPointF ScrollView::dragTarget() {
  const QPointF wanted = dragStart_ - pan_->translation(this);
  if (!pan_->isByWheel()) return wanted;
  if (paging_) {
    const QPointF page(width(), height());
    const QRectF reach(dragStart_ - page, dragStart_ + page);
    return restingPlace({std::clamp(wanted.x(), reach.left(), reach.right()),
                         std::clamp(wanted.y(), reach.top(), reach.bottom())});
  }
  const QPointF inside = restingPlace(wanted);
  dragStart_ += inside - wanted;  // so that rolling back takes effect at once
  return inside;
}

void ScrollView::endDrag() {
  const auto self = strong(this);
  const auto delegate = scrollDelegate_.lock();
  const bool cancelled = pan_->state() == GestureState::cancelled;
  QPointF finger = cancelled ? QPointF() : pan_->velocity(this);
  if (!canMove({0, 1})) finger.setY(0);
  if (!canMove({1, 0})) finger.setX(0);
  const QPointF speed = -finger;
  QPointF natural = restingPlace(offset() + speed * Flight::kReach);
  if (paging_) {
    const bool isByWheel = pan_->isByWheel();
    natural =
        restingPlace({pageAfter(dragStart_.x(), offset().x(), speed.x(), width(), isByWheel),
                      pageAfter(dragStart_.y(), offset().y(), speed.y(), height(), isByWheel)});
  }
  QPointF target = natural;
  const bool wasDragging = std::exchange(dragging_, false);
  if (delegate && wasDragging) delegate->willEndDragging(*this, finger, target);
  const bool chosen = paging_ || target != natural;
  const QPointF low = smallestOffset();
  const QPointF high = largestOffset();
  // A page is in its place soon, however slowly it was pushed.
  const QPointF pace = paging_ ? QPointF() : speed;
  Glide glide{.x = Flight(offset().x(), pace.x(), target.x(), low.x(), high.x(), !chosen),
              .y = Flight(offset().y(), pace.y(), target.y(), low.y(), high.y(), !chosen),
              .start = 0,
              .byCode = false,
              .clock = nullptr};
  const bool decelerates = std::max(glide.x.seconds(), glide.y.seconds()) > 0;
  decelerating_ = decelerates;
  if (delegate && wasDragging) delegate->didEndDragging(*this, decelerates);
  if (decelerates && decelerating_) start(std::move(glide));
}

// --- Without a finger ---

void ScrollView::start(Glide glide) {
  if (glide_) endGlide();
  decelerating_ = !glide.byCode;
  glide.start = FrameClock::shared().now();
  glide.clock = FrameClock::shared().start(weakly([this](double now) {
    if (!glide_) return false;
    const double passed = now - glide_->start;
    const double seconds = std::max(glide_->x.seconds(), glide_->y.seconds());
    const QPointF to = onPixels({glide_->x.at(passed), glide_->y.at(passed)});
    setBounds(QRectF(to, size()));
    if (!glide_) return false;
    if (passed < seconds) return true;
    endGlide();
    return false;
  }));
  glide_ = std::make_unique<Glide>(std::move(glide));
  showIndicators();
}

void ScrollView::endGlide() {
  const auto glide = std::move(glide_);
  const auto self = strong(this);
  const bool decelerated = std::exchange(decelerating_, false);
  const auto delegate = scrollDelegate_.lock();
  if (!delegate || !glide) return;
  if (glide->byCode) {
    delegate->didEndScrollAnimation(*this);
  } else if (decelerated) {
    delegate->didEndDecelerating(*this);
  }
}

void ScrollView::stopScrolling() {
  if (glide_) endGlide();
}

// --- Zoom ---

void ScrollView::setZoomRange(double smallest, double largest) {
  smallestZoom_ = smallest;
  largestZoom_ = std::max(smallest, largest);
  if (pinch_ || largestZoom_ <= smallestZoom_) return;
  pinch_ = std::make_shared<PinchGesture>();
  pinch_->addTarget([this](Gesture&) { pinched(); });
  addGesture(pinch_);
}

void ScrollView::setZoom(double zoom, bool animated) {
  zoom = std::clamp(zoom, smallestZoom_, largestZoom_);
  const QPointF middle = offset() + QPointF(width() / 2, height() / 2);
  const auto change = [&] {
    applyZoom(zoom, middle);
    setBounds(QRectF(restingPlace(offset()), size()));
  };
  animated ? animate(0.3, change) : change();
}

void ScrollView::zoomTo(const QRectF& rect, bool animated) {
  const auto delegate = scrollDelegate_.lock();
  View* inner = delegate ? delegate->viewForZooming(*this) : nullptr;
  if (!inner || rect.isEmpty()) return;
  const double zoom = std::clamp(std::min(width() / rect.width(), height() / rect.height()),
                                 smallestZoom_, largestZoom_);
  const auto change = [&] {
    applyZoom(zoom, offset());
    const QPointF middle = inner->frame().topLeft() + rect.center() * zoom;
    setBounds(QRectF(restingPlace(middle - QPointF(width() / 2, height() / 2)), size()));
  };
  animated ? animate(0.3, change) : change();
}

/// The point of the content under the fingers stays there.
void ScrollView::applyZoom(double zoom, QPointF anchor) {
  const auto delegate = scrollDelegate_.lock();
  View* inner = delegate ? delegate->viewForZooming(*this) : nullptr;
  if (!inner) return;
  const QPointF inContent = (anchor - inner->frame().topLeft()) / zoom_;
  zoom_ = zoom;
  inner->setTransform(QTransform::fromScale(zoom, zoom));
  contentSize_ = inner->size() * zoom;
  centerContent();
  const QPointF moved = inner->frame().topLeft() + inContent * zoom;
  setBounds(QRectF(offset() + moved - anchor, size()));
}

void ScrollView::centerContent() {
  const auto delegate = scrollDelegate_.lock();
  View* inner = delegate ? delegate->viewForZooming(*this) : nullptr;
  if (!inner) return;
  const QSizeF shown = inner->frame().size();
  const double x = std::max((width() - inset_.left() - inset_.right() - shown.width()) / 2, 0.0);
  const double y = std::max((height() - inset_.top() - inset_.bottom() - shown.height()) / 2, 0.0);
  inner->setCenter(QPointF(x + shown.width() / 2, y + shown.height() / 2));
}

void ScrollView::pinched() {
  if (pinch_->state() == GestureState::began) pinchStart_ = zoom_;
  const double wanted = pinchStart_ * pinch_->scale();
  const double inside = std::clamp(wanted, smallestZoom_, largestZoom_);
  if (pinch_->isRunning()) {
    // Beyond the limits it follows half-heartedly.
    applyZoom(inside * std::pow(wanted / inside, 0.4), pinch_->location(this));
    return;
  }
  animate(0.25, [&] {
    applyZoom(inside, pinch_->location(this));
    setBounds(QRectF(restingPlace(offset()), size()));
  });
  const auto delegate = scrollDelegate_.lock();
  if (delegate) delegate->didEndZooming(*this, delegate->viewForZooming(*this), zoom_);
}

// --- Indicators ---

void ScrollView::showIndicators() {
  if (!showsIndicators_) return;
  indicatorUntil_ = FrameClock::shared().now() + kIndicatorSeconds;
  for (auto* indicator : {&indicatorX_, &indicatorY_}) {
    if (*indicator) continue;
    *indicator = add(std::make_shared<View>());
    (*indicator)->setTakesTouches(false);
    (*indicator)->setBackgroundColor(QColor(0, 0, 0, 90));
    (*indicator)->setCornerRadius(1.5);
  }
  placeIndicators();
  if (indicatorClock_) return;
  indicatorClock_ = FrameClock::shared().start(weakly([this](double now) {
    if (dragging_ || glide_) indicatorUntil_ = now + kIndicatorSeconds;
    const double left = std::clamp((indicatorUntil_ - now) / 0.3, 0.0, 1.0);
    indicatorX_->setAlpha(left);
    indicatorY_->setAlpha(left);
    if (left > 0) return true;
    indicatorClock_ = nullptr;
    return false;
  }));
}

void ScrollView::placeIndicators() {
  if (!indicatorY_) return;
  const QRectF area = QRectF(offset(), size()).marginsRemoved(inset_).adjusted(3, 3, -3, -3);
  const auto bar = [](double offset, double low, double high, double content, double room) {
    const double length = std::max(room * std::min(room / std::max(content, 1.0), 1.0), 36.0);
    const double share = high > low ? std::clamp((offset - low) / (high - low), 0.0, 1.0) : 0;
    return std::pair((room - length) * share, length);
  };
  const QPointF low = smallestOffset();
  const QPointF high = largestOffset();
  const auto [y, length] =
      bar(offset().y(), low.y(), high.y(), contentSize_.height(), area.height());
  const auto [x, width] = bar(offset().x(), low.x(), high.x(), contentSize_.width(), area.width());
  withoutAnimation([&] {
    indicatorY_->setHidden(high.y() <= low.y());
    indicatorY_->setFrame(QRectF(area.right() - 3, area.top() + y, 3, length));
    indicatorX_->setHidden(high.x() <= low.x());
    indicatorX_->setFrame(QRectF(area.left() + x, area.bottom() - 3, width, 3));
  });
}

}  // namespace ui
