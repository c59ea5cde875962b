#include "platform/ui/lists/CollectionView.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/Executor.h"
#include "platform/ui/Calls.h"
#include "platform/ui/lists/TransitionLayout.h"
#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Screen.h"

namespace ui {
namespace {

constexpr size_t kMostSpare = 60;     // hidden cells of one kind that wait for their next use
constexpr double kTapTolerance = 40;  // how far a finger may stray and still tap

}  // namespace

CollectionView::CollectionView(LayoutPtr layout, const QRectF& frame)
    : ScrollView(frame), layout_(std::move(layout)) {
  layout_->view_ = this;
  setBackgroundColor(Qt::white);
}

CollectionView::~CollectionView() {
  layout_->view_ = nullptr;
}

void CollectionView::setDelegate(Weak<CollectionDelegate> delegate) {
  delegate_ = delegate;
  if (const auto object = delegate.lock()) {
    ScrollView::setDelegate(std::shared_ptr<ScrollDelegate>(object));
  }
  invalidateLayout();
}

CollectionView::Key CollectionView::keyOf(ElementKind kind, IndexPath path) {
  return static_cast<Key>(kind) << 62 |
         static_cast<Key>(static_cast<uint32_t>(path.section)) << 31 |
         static_cast<Key>(static_cast<uint32_t>(path.item));
}

// --- Cells ---

CellPtr CollectionView::dequeueCell(const std::string& name) {
  auto& spare = spare_[name];
  if (!spare.empty()) {
    const CellPtr cell = spare.back();
    spare.pop_back();
    cell->prepareForReuse();
    return cell;
  }
  const auto maker = makers_.find(name);
  if (maker == makers_.end()) return nullptr;
  const CellPtr cell = maker->second();
  cell->reuseName_ = name;
  return cell;
}

void CollectionView::recycle(const CellPtr& cell) {
  cell->path_ = {};
  cell->stopAnimations();
  cell->setAlpha(1);
  cell->setHighlighted(false, false);
  cell->setSelected(false, false);
  auto& spare = spare_[cell->reuseName_];
  if (cell->reuseName_.empty() || spare.size() >= kMostSpare) return cell->removeFromParent();
  cell->setHidden(true);
  spare.push_back(cell);
}

void CollectionView::retire(const Shown& shown) {
  Screen::main().touches().letGo(*shown.cell);  // the cell shows another item next
  putAway(shown);
}

void CollectionView::putAway(const Shown& shown) {
  const auto delegate = delegate_.lock();
  if (delegate && shown.look.kind == ElementKind::cell) {
    delegate->didEndDisplayingCell(*this, *shown.cell, shown.look.path);
  }
  recycle(shown.cell);
}

/// A reload must not swallow a tap, neither on a cell nor on a button in it, nor give it to another
/// item. So a cell under a finger goes back to its own place.
void CollectionView::retireForReload(const Shown& shown) {
  if (!Screen::main().touches().isTouched(*shown.cell)) return retire(shown);
  const CellPtr& cell = shown.cell;
  touched_.push_back({keyOf(shown.look.kind, shown.look.path), cell, cell->itemHash()});
  putAway(shown);
  std::erase(spare_[cell->reuseName_], cell);
}

/// Ends the touches whose items are not found again.
void CollectionView::returnTouches() {
  for (const Touched& touched : std::exchange(touched_, {})) {
    const CellPtr& cell = touched.cell;
    const auto shown = shown_.find(touched.place);
    const bool isBack = shown != shown_.end() && shown->second.cell == cell;
    // A cell without a name is never used for another item.
    const bool isSameItem =
        cell->reuseName_.empty() || (touched.item != 0 && cell->itemHash() == touched.item);
    if (isBack && isSameItem) continue;
    Screen::main().touches().letGo(*cell);
    if (!cell->path_.isValid()) cell->removeFromParent();
  }
}

CellPtr CollectionView::make(const ElementLook& look) {
  const auto source = source_.lock();
  if (!source) return nullptr;
  const bool isCell = look.kind == ElementKind::cell;
  const auto touched = std::ranges::find(touched_, keyOf(look.kind, look.path), &Touched::place);
  if (touched != touched_.end() && !touched->cell->reuseName_.empty()) {
    spare_[touched->cell->reuseName_].push_back(touched->cell);
  }
  CellPtr cell = isCell ? Calls::current().cellForItem(*source, *this, look.path)
                        : source->viewForElement(*this, look.kind, look.path);
  if (!cell) return nullptr;
  cell->path_ = look.path;
  cell->setHidden(false);
  if (cell->parent() != this) {
    // Cells lie below whatever the page put into the list, section views between them.
    const auto lastCell =
        std::find_if(children().rbegin(), children().rend(),
                     [](const auto& view) { return dynamic_cast<CollectionCell*>(view.get()); });
    insert(cell, isCell ? 0 : static_cast<int>(children().rend() - lastCell));
  }
  if (isCell) cell->setSelected(look.path == selected_, false);
  return cell;
}

void CollectionView::apply(Shown& shown, const ElementLook& look, bool isNew) {
  shown.look = look;
  CollectionCell& cell = *shown.cell;
  if (!isNew) {
    cell.setFrame(look.frame);
    cell.setAlpha(1);
    if (isAnimating()) cell.layoutNow();
    return;
  }
  const bool fades = isAnimating();
  withoutAnimation([&] {
    cell.setFrame(look.frame);
    cell.setAlpha(fades ? 0 : 1);
    cell.layoutNow();
  });
  if (fades) cell.setAlpha(1);
  const auto delegate = delegate_.lock();
  if (delegate && look.kind == ElementKind::cell) delegate->willDisplayCell(*this, cell, look.path);
}

/// Makes the cells that have come into view and puts away those that have left it.
void CollectionView::placeCells() {
  if (placing_ || !prepared_) return;
  placing_ = true;
  const auto self = strong(this);
  QRectF area = bounds();
  if (const QRectF seen = seenBounds(); seen != area) area |= seen;
  const unsigned round = ++round_;
  const std::vector<ElementLook> looks = layout_->elementsIn(area);
  for (const ElementLook& look : looks) {
    const auto found = shown_.find(keyOf(look.kind, look.path));
    if (found != shown_.end()) found->second.round = round;
  }
  // Cells that have left go first: they are used again for the items that come.
  std::vector<Shown> gone;
  std::erase_if(shown_, [&](const auto& entry) {
    if (entry.second.round == round) return false;
    gone.push_back(entry.second);
    return true;
  });
  for (const Shown& shown : gone) retire(shown);
  for (const ElementLook& look : looks) {
    const Key key = keyOf(look.kind, look.path);
    auto found = shown_.find(key);
    const bool isNew = found == shown_.end();
    if (isNew) {
      const CellPtr cell = make(look);
      if (!cell) continue;
      found = shown_.emplace(key, Shown{cell, look, round}).first;
    }
    if (isNew || found->second.look.frame != look.frame) apply(found->second, look, isNew);
  }
  placing_ = false;
  returnTouches();
}

// --- Data ---

void CollectionView::invalidateLayout() {
  prepared_ = false;
  setNeedsLayout();
}

void CollectionView::prepare() {
  if (prepared_) return;
  const auto source = source_.lock();
  if (!loaded_) {
    counts_.clear();
    const int sections = source ? source->numberOfSections(*this) : 0;
    for (int i = 0; i < sections; ++i) counts_.push_back(source->numberOfItemsInSection(*this, i));
    loaded_ = source != nullptr;
  }
  layout_->prepare();
  prepared_ = true;
  setContentSize(layout_->contentSize());
}

void CollectionView::layout() {
  // Setting the content size may move the list, which places cells, which may ask again.
  prepare();
  placeCells();
}

void CollectionView::setBounds(const QRectF& bounds) {
  if (bounds.size() != size()) invalidateLayout();
  ScrollView::setBounds(bounds);
}

void CollectionView::scrolled() {
  if (prepared_) placeCells();
}

int CollectionView::numberOfItems(int section) const {
  return section >= 0 && section < numberOfSections() ? counts_[section] : 0;
}

void CollectionView::reload() {
  selected_ = {};
  loaded_ = false;
  for (const auto& [key, shown] : std::exchange(shown_, {})) retireForReload(shown);
  invalidateLayout();
}

void CollectionView::reloadItems(const std::vector<IndexPath>& paths) {
  for (const IndexPath& path : paths) {
    const auto found = shown_.find(keyOf(ElementKind::cell, path));
    if (found == shown_.end()) continue;
    const Shown shown = found->second;
    shown_.erase(found);
    retireForReload(shown);
  }
  invalidateLayout();
}

void CollectionView::update(const Batch& batch, Finished finished) {
  std::map<int, std::vector<int>> gone;
  for (const IndexPath& path : batch.deletedItems) gone[path.section].push_back(path.item);
  const auto moved = [&](IndexPath path) -> IndexPath {
    if (batch.deletedSections.contains(path.section)) return {};
    const auto items = gone.find(path.section);
    if (items != gone.end()) {
      const auto at = std::lower_bound(items->second.begin(), items->second.end(), path.item);
      if (at != items->second.end() && *at == path.item) return {};
      path.item -= static_cast<int>(at - items->second.begin());
    }
    path.section -= static_cast<int>(std::distance(
        batch.deletedSections.begin(), batch.deletedSections.lower_bound(path.section)));
    return path;
  };
  std::unordered_map<Key, Shown> before;
  std::vector<Shown> deleted;
  for (auto& [key, shown] : std::exchange(shown_, {})) {
    const IndexPath path = shown.look.kind == ElementKind::cell
                               ? moved(shown.look.path)
                               : IndexPath{moved({shown.look.path.section, -1}).section, 0};
    if (path.section < 0) {
      deleted.push_back(shown);
      continue;
    }
    shown.look.path = path;
    shown.cell->path_ = path;
    before.emplace(keyOf(shown.look.kind, path), shown);
  }
  if (selected_.isValid()) selected_ = moved(selected_);
  loaded_ = prepared_ = false;
  if (batch.layout) swapLayout(batch.layout);
  for (const Shown& shown : deleted) {
    Screen::main().touches().letGo(*shown.cell);
    animate(
        0.2, [&] { shown.cell->setAlpha(0); }, weakly([this, shown](bool) { retire(shown); }));
  }
  moveCells(before, std::move(finished));
}

/// Cells that were on the screen move to their new places, also to those off the screen.
void CollectionView::moveCells(const std::unordered_map<Key, Shown>& before, Finished finished) {
  placing_ = true;  // a shorter list may move its offset; the old cells are not back in place yet
  prepare();
  placing_ = false;
  const auto looks = layout_->elementsIn(bounds());
  std::vector<Shown> leaving;
  shown_.clear();
  for (const ElementLook& look : looks) {
    const Key key = keyOf(look.kind, look.path);
    if (const auto old = before.find(key); old != before.end()) shown_.emplace(key, old->second);
  }
  for (const auto& [key, shown] : before) {
    if (!shown_.contains(key)) leaving.push_back(shown);
  }
  // A reload that comes before these cells are gone doesn't tell them their new places.
  for (const Shown& shown : leaving) Screen::main().touches().letGo(*shown.cell);
  const auto change = [&] {
    placeCells();
    for (const Shown& shown : leaving) {
      if (const auto look = layout_->element(shown.look.kind, shown.look.path)) {
        shown.cell->setFrame(look->frame);
      }
      shown.cell->setAlpha(0);
    }
  };
  animate(0.3, change, weakly([this, leaving, finished = std::move(finished)](bool whole) {
            for (const Shown& shown : leaving) retire(shown);
            if (finished) finished(whole);
          }));
}

// --- Layouts ---

void CollectionView::swapLayout(LayoutPtr layout) {
  layout_->view_ = nullptr;
  layout_ = std::move(layout);
  layout_->view_ = this;
  prepared_ = false;
  setNeedsLayout();
}

void CollectionView::setLayout(LayoutPtr layout, bool animated, Finished finished) {
  if (!layout || layout == layout_) return;
  const auto anchor = visiblePaths();
  swapLayout(std::move(layout));
  const auto keepPlace = [&] {
    prepare();
    if (!anchor.empty() && offset().y() > smallestOffset().y() + 1) {
      scrollTo(anchor.front(), Position::top, false);
    }
  };
  if (!animated) {
    keepPlace();
    if (finished) base::postToMain([finished = std::move(finished)] { finished(true); });
    return;
  }
  const auto before = std::exchange(shown_, {});
  placing_ = true;  // only moveCells() places them
  keepPlace();
  placing_ = false;
  moveCells(before, std::move(finished));
}

std::shared_ptr<TransitionLayout> CollectionView::startTransition(LayoutPtr to, Finished finished,
                                                                  IndexPath anchor) {
  if (!to || dynamic_cast<TransitionLayout*>(layout_.get())) return nullptr;
  prepare();
  stopScrolling();
  to->view_ = this;
  to->prepare();
  const QPointF middle = offset() + QPointF(width() / 2, height() / 2);
  if (!anchor.isValid())
    anchor = selected_.isValid() && cellAt(selected_) ? selected_ : pathAt(middle);
  if (!anchor.isValid() && !visiblePaths().empty()) anchor = visiblePaths().front();
  QPointF target = offset();
  const auto from = layout_->element(ElementKind::cell, anchor);
  const auto end = to->element(ElementKind::cell, anchor);
  if (from && end) target.ry() += end->frame.center().y() - from->frame.center().y();
  const double highest =
      std::max(to->contentSize().height() + inset().bottom() - height(), -inset().top());
  target.setY(std::clamp(target.y(), -inset().top(), highest));
  const auto transition = std::make_shared<TransitionLayout>(layout_, to, bounds(), target);
  transitionDone_ = std::move(finished);
  layout_ = transition;
  layout_->view_ = this;
  invalidateLayout();
  return transition;
}

void CollectionView::finishTransition() {
  endTransition(true);
}
void CollectionView::cancelTransition() {
  endTransition(false);
}

void CollectionView::endTransition(bool finished) {
  const auto transition = std::dynamic_pointer_cast<TransitionLayout>(layout_);
  if (!transition || transitionClock_) return;
  const double from = transition->progress();
  const double to = finished ? 1 : 0;
  const double start = FrameClock::shared().now();
  const double seconds = 0.25 * std::abs(to - from);
  transitionClock_ = FrameClock::shared().start(weakly([=, this](double now) {
    const double share = seconds > 0 ? std::min((now - start) / seconds, 1.0) : 1;
    transition->setProgress(from + (to - from) * kEaseOut.at(share, seconds));
    if (share < 1) return true;
    transitionClock_ = nullptr;
    layout_ = finished ? transition->to() : transition->from();
    layout_->view_ = this;
    placing_ = true;
    prepared_ = false;
    prepare();
    if (finished) setOffset(transition->toOffset());
    placing_ = false;
    placeCells();
    if (const Finished done = std::exchange(transitionDone_, nullptr)) done(finished);
    return false;
  }));
}

// --- Questions ---

std::vector<IndexPath> CollectionView::visiblePaths() const {
  std::vector<IndexPath> paths;
  for (const auto& [key, shown] : shown_) {
    if (shown.look.kind == ElementKind::cell) paths.push_back(shown.look.path);
  }
  std::sort(paths.begin(), paths.end());
  return paths;
}

std::vector<CellPtr> CollectionView::visibleCells() const {
  std::vector<CellPtr> cells;
  for (const IndexPath& path : visiblePaths()) cells.push_back(cellAt(path));
  return cells;
}

CellPtr CollectionView::cellAt(IndexPath path) const {
  const auto found = shown_.find(keyOf(ElementKind::cell, path));
  return path.isValid() && found != shown_.end() ? found->second.cell : nullptr;
}

IndexPath CollectionView::pathAt(QPointF point) const {
  const_cast<CollectionView*>(this)->prepare();
  for (const ElementLook& look : layout_->elementsIn(QRectF(point, QSizeF(0.01, 0.01)))) {
    if (look.kind == ElementKind::cell && look.frame.contains(point)) return look.path;
  }
  return {};
}

QRectF CollectionView::frameOf(IndexPath path) const {
  const_cast<CollectionView*>(this)->prepare();
  const auto look = layout_->element(ElementKind::cell, path);
  return look ? look->frame : QRectF();
}

// --- Selection ---

void CollectionView::select(IndexPath path, bool animated) {
  if (path == selected_) return;
  const CellPtr old = cellAt(selected_);
  selected_ = path;
  if (old) old->setSelected(false, animated);
  if (const CellPtr cell = cellAt(path)) cell->setSelected(true, animated);
}

void CollectionView::deselect(bool animated) {
  select({}, animated);
}

void CollectionView::scrollTo(IndexPath path, Position position, bool animated) {
  const QRectF frame = frameOf(path);
  if (frame.isNull()) return;
  if (position == Position::nearest) return scrollToRect(frame, animated);
  const QRectF seen = QRectF(offset(), size()).marginsRemoved(inset());
  QPointF to = offset();
  switch (position) {
    case Position::top:
      to.ry() += frame.top() - seen.top();
      break;
    case Position::center:
      to += frame.center() - seen.center();
      break;
    case Position::bottom:
      to.ry() += frame.bottom() - seen.bottom();
      break;
    case Position::left:
      to.rx() += frame.left() - seen.left();
      break;
    case Position::right:
      to.rx() += frame.right() - seen.right();
      break;
    case Position::nearest:
      break;
  }
  const QPointF low = smallestOffset();
  const QPointF high = largestOffset();
  setOffset({std::clamp(to.x(), low.x(), high.x()), std::clamp(to.y(), low.y(), high.y())},
            animated);
}

void CollectionView::cellTapped(IndexPath path) {
  const auto delegate = delegate_.lock();
  select(path);
  if (delegate) Calls::current().didSelectItem(*delegate, *this, path);
}

void CollectionView::touchesBegan(const Touch& touch) {
  CellPtr pressed;
  for (View* view = touch.view; view && view != this; view = view->parent()) {
    const auto* cell = dynamic_cast<const CollectionCell*>(view);
    if (cell && cell->parent() == this && cellAt(cell->path_).get() == cell) {
      pressed = cellAt(cell->path_);
    }
  }
  pressed_ = pressed;
  pressedAt_ = touch.onScreen;
  if (!pressed) return ScrollView::touchesBegan(touch);
  // A flick must not make the cells under it flash.
  base::mainExecutor()->postAfter(base::Millis(80), weakly([this, round = ++pressRound_] {
                                    if (round != pressRound_) return;
                                    const CellPtr cell = pressed_.lock();
                                    if (cell && cell->path_.isValid()) {
                                      cell->setHighlighted(true, false);
                                    }
                                  }));
}

void CollectionView::touchesEnded(const Touch& touch) {
  ++pressRound_;
  const CellPtr cell = std::exchange(pressed_, {}).lock();
  if (!cell) return ScrollView::touchesEnded(touch);
  const auto self = strong(this);
  // Sideways it scrolls nothing, so that no drag has taken the finger from the cell.
  const QPointF strayed = touch.onScreen - pressedAt_;
  // The second of a double click would take back a selection.
  const bool isTap = touch.taps == 1 && std::hypot(strayed.x(), strayed.y()) < kTapTolerance;
  if (isTap && cellAt(cell->path_) == cell) cellTapped(cell->path_);
  cell->setHighlighted(false, true);
}

void CollectionView::touchesCancelled(const Touch& touch) {
  ++pressRound_;
  const CellPtr cell = std::exchange(pressed_, {}).lock();
  if (!cell) return ScrollView::touchesCancelled(touch);
  cell->setHighlighted(false, true);
}

}  // namespace ui
