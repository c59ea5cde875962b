#include "app/shared/screens/list/SlideSelection.h"

#include <algorithm>

#include "platform/ui/motion/FrameClock.h"

using ui::IndexPath;

namespace {

constexpr double kPointsPerSecond = 1500;

}  // namespace

bool SlideSelection::begin(QPointF onScreen) {
  const IndexPath path = list_.pathAt(list_.fromScreen(onScreen));
  end();
  if (!exists(path)) return false;
  first_ = last_ = path;
  firstTop_ = list_.frameOf(path).top();
  finger_ = onScreen;
  range_ = {path, path};
  const ListItem& item = sections_[path.section][path.item];
  selects_ = !selected_.contains(item);
  selects_ ? selected_.add(item) : selected_.remove(item);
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

/// The list may not have heard of new data yet.
bool SlideSelection::exists(IndexPath path) const {
  return path.isValid() && path.section < static_cast<int>(sections_.size()) &&
         path.item < static_cast<int>(sections_[path.section].size());
}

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
  if (exists(to) && to != std::exchange(last_, to)) apply(to);
}

// --- The range ---

template <class Call>
void SlideSelection::forEach(const Range& range, const Call& call) const {
  for (int section = range.first.section; section <= range.last.section; ++section) {
    const ListSection& items = sections_[section];
    const int begin = section == range.first.section ? range.first.item : 0;
    const int end =
        section == range.last.section ? range.last.item + 1 : static_cast<int>(items.size());
    for (int item = begin; item < end; ++item) call(items[item]);
  }
}

/// Both ranges hold the first item, so they differ at their ends only.
void SlideSelection::apply(IndexPath to) {
  const Range old = range_;
  range_ = {std::min(first_, to), std::max(first_, to)};
  const auto before = [](IndexPath path) { return IndexPath{path.section, path.item - 1}; };
  const auto after = [](IndexPath path) { return IndexPath{path.section, path.item + 1}; };
  ItemSet gone;
  const auto leave = [&](const ListItem& item) {
    gone.add(item);
    selected_.remove(item);
  };
  if (old.first < range_.first) forEach({old.first, before(range_.first)}, leave);
  if (old.last > range_.last) forEach({after(range_.last), old.last}, leave);
  if (selects_ && !gone.isEmpty()) {
    // What the list shows twice may still be in the range.
    forEach(range_, [&](const ListItem& item) {
      if (gone.contains(item)) selected_.add(item);
    });
  }
  const auto enter = [&](const ListItem& item) {
    selects_ ? selected_.add(item) : selected_.remove(item);
  };
  if (range_.first < old.first) forEach({range_.first, before(old.first)}, enter);
  if (range_.last > old.last) forEach({after(old.last), range_.last}, enter);
  changed_();
}
