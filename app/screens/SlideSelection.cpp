#include "app/screens/SlideSelection.h"

#include <algorithm>

#include "platform/ui/motion/FrameClock.h"

using ui::IndexPath;

namespace {

constexpr double kPointsPerSecond = 1500;

}  // namespace

bool SlideSelection::begin(QPointF onScreen) {
  const IndexPath path = list_.pathAt(list_.fromScreen(onScreen));
  end();
  if (!path.isValid()) return false;
  first_ = path;
  firstTop_ = list_.frameOf(path).top();
  finger_ = onScreen;
  selects_ = !selected_.contains(sections_[path.section][path.item]);
  range_ = {path, path};
  change(path, path, true);
  changed_();
  return true;
}

void SlideSelection::move(QPointF onScreen, int scrollDirection) {
  if (!isRunning()) return;
  finger_ = onScreen;
  resolve();
  if (scrollDirection == direction_) return;
  direction_ = scrollDirection;
  if (direction_ == 0) return clock_.reset();
  lastStep_ = ui::FrameClock::shared().now();
  clock_ = ui::FrameClock::shared().start(weakly([this](double now) { return scroll(now); }));
}

void SlideSelection::end() {
  clock_.reset();
  direction_ = 0;
  first_ = {};
  inRange_.clear();
  again_.clear();
}

bool SlideSelection::scroll(double now) {
  const double way = direction_ * kPointsPerSecond * (now - std::exchange(lastStep_, now));
  const double y = list_.offset().y();
  // The first step at an edge may begin beyond it.
  const double to = direction_ < 0 ? std::min(y, std::max(y + way, list_.smallestOffset().y()))
                                   : std::max(y, std::min(y + way, list_.largestOffset().y()));
  if (to == y && way != 0) {
    direction_ = 0;  // the next move of the finger may find more
    return false;
  }
  list_.setOffset({list_.offset().x(), to});
  resolve();
  return isRunning();
}

// --- Which item ---

/// On lines with items there is always one: gaps belong to the cell that the slide passed last, and
/// what lies right of an incomplete line to its last cell.
IndexPath SlideSelection::itemOnLine(QPointF point, bool goesUp) const {
  IndexPath last;
  for (const ui::ElementLook& look :
       list_.collectionLayout().elementsIn(QRectF(0, point.y(), list_.width(), 0.01))) {
    if (look.kind != ui::ElementKind::cell) continue;
    if (goesUp && look.frame.right() > point.x()) return look.path;
    if (!goesUp && last.isValid() && look.frame.left() > point.x()) return last;
    last = look.path;
  }
  return last;
}

IndexPath SlideSelection::itemAt(QPointF point, bool goesUp) const {
  if (const IndexPath path = list_.pathAt(point); path.isValid()) return path;
  if (const IndexPath path = itemOnLine(point, goesUp); path.isValid()) return path;
  // Between the lines, in headers and footers, and beyond the ends.
  IndexPath above;
  for (int section = 0; section < static_cast<int>(sections_.size()); ++section) {
    const int count =
        std::min(static_cast<int>(sections_[section].size()), list_.numberOfItems(section));
    if (count == 0) continue;
    if (list_.frameOf({section, 0}).top() > point.y()) {
      return goesUp || !above.isValid() ? IndexPath{section, 0} : above;
    }
    above = {section, count - 1};
    if (list_.frameOf(above).bottom() <= point.y()) continue;
    const auto* flow = dynamic_cast<const ui::FlowLayout*>(&list_.collectionLayout());
    const double gap = flow ? flow->lineSpacing() : 0;
    const IndexPath beside = itemOnLine(point + QPointF(0, goesUp ? gap : -gap), goesUp);
    return beside.isValid() ? beside : above;
  }
  return above;
}

void SlideSelection::resolve() {
  const QPointF point = list_.fromScreen(finger_);
  const IndexPath to = itemAt(point, point.y() <= firstTop_);
  if (to.isValid()) apply(to);
}

// --- The range ---

void SlideSelection::apply(IndexPath to) {
  const Range before = range_;
  range_ = {std::min(first_, to), std::max(first_, to)};
  if (range_.first == before.first && range_.last == before.last) return;
  // What leaves goes first, so that an item that the list shows twice ends as it should. Both
  // ranges hold the first item: they differ at their ends only.
  const auto between = [](IndexPath path, int items) {
    return IndexPath{path.section, path.item + items};
  };
  if (before.first < range_.first) change(before.first, between(range_.first, -1), false);
  if (before.last > range_.last) change(between(range_.last, 1), before.last, false);
  if (range_.first < before.first) change(range_.first, between(before.first, -1), true);
  if (range_.last > before.last) change(between(before.last, 1), range_.last, true);
  changed_();
}

/// From the one path to the other, both included. They may point beside the items of their section.
void SlideSelection::change(IndexPath from, IndexPath to, bool enters) {
  for (int section = from.section; section <= to.section; ++section) {
    const ListSection& items = sections_[section];
    const int begin = section == from.section ? from.item : 0;
    const int end = section == to.section ? to.item + 1 : static_cast<int>(items.size());
    if (enters && end > begin) inRange_.reserve(end - begin);
    for (int item = begin; item < end; ++item) enters ? take(items[item]) : giveBack(items[item]);
  }
}

void SlideSelection::take(const ListItem& item) {
  if (!inRange_.add(item)) {
    again_.insert(item);
    return;
  }
  selects_ ? selected_.add(item) : selected_.remove(item);
}

void SlideSelection::giveBack(const ListItem& item) {
  if (const auto again = again_.find(item); again != again_.end()) {
    again_.erase(again);
    return;
  }
  inRange_.remove(item);
  selected_.remove(item);
}
