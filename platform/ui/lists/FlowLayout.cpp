#include "platform/ui/lists/FlowLayout.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/lists/CollectionView.h"
#include "platform/ui/view/Screen.h"

namespace ui {
namespace {

/// Widths worked out by division may be a hair too large for their line.
constexpr double kTolerance = 0.5;

double onPixel(double value) {
  const double scale = Screen::main().scale();
  return std::round(value * scale) / scale;
}

}  // namespace

void CollectionLayout::invalidate() {
  if (view_) view_->invalidateLayout();
}

void FlowLayout::setRoom(double before, double after) {
  if (before == before_ && after == after_) return;
  before_ = before;
  after_ = after;
  invalidate();
}

double FlowLayout::room() const {
  if (!view()) return 0;
  const QMarginsF& inset = view()->inset();
  return sideways_ ? view()->height() - inset.top() - inset.bottom()
                   : view()->width() - inset.left() - inset.right();
}

double FlowLayout::roomIn(const Section& section) const {
  return room() - section.inset.left() - section.inset.right();
}

QRectF FlowLayout::placed(double across, double main, QSizeF size) const {
  return sideways_ ? QRectF(QPointF(main, across), size.transposed())
                   : QRectF(QPointF(across, main), size);
}

void FlowLayout::prepare() {
  sections_.clear();
  end_ = before_;
  if (!view()) return;
  sections_.resize(view()->numberOfSections());
  for (size_t i = 0; i < sections_.size(); ++i) fill(sections_[i], static_cast<int>(i));
  end_ += after_;
}

void FlowLayout::fill(Section& section, int index) {
  CollectionDelegate* delegate = view()->collectionDelegate();
  CollectionView& list = *view();
  const auto ask = [&]<class T>(
                       std::optional<T> (CollectionDelegate::*question)(CollectionView&, int),
                       const T& own) {
    return delegate ? (delegate->*question)(list, index).value_or(own) : own;
  };
  QMarginsF inset = ask(&CollectionDelegate::insetForSection, sectionInset_);
  if (sideways_) inset = QMarginsF(inset.top(), inset.left(), inset.bottom(), inset.right());
  section.inset = inset;
  section.start = end_;
  section.header = turned(ask(&CollectionDelegate::headerSizeForSection, headerSize_)).height();
  section.footer = turned(ask(&CollectionDelegate::footerSizeForSection, footerSize_)).height();
  section.count = list.numberOfItems(index);
  section.gap = ask(&CollectionDelegate::itemSpacingForSection, itemSpacing_);
  double length = 0;
  if (section.count > 0) {
    length = askForSizes(section, index) ? breakLines(section) : fillGrid(section);
  }
  end_ = section.end = section.top() + length + inset.bottom() + section.footer;
}

/// False when the delegate leaves the sizes to the layout.
bool FlowLayout::askForSizes(Section& section, int index) {
  CollectionDelegate* delegate = view()->collectionDelegate();
  if (!delegate) return false;
  const auto first = delegate->sizeForItemAtIndexPath(*view(), {index, 0});
  if (!first) return false;
  section.sizes.reserve(section.count);
  section.sizes.push_back(turned(*first));
  for (int item = 1; item < section.count; ++item) {
    const auto size = delegate->sizeForItemAtIndexPath(*view(), {index, item});
    section.sizes.push_back(turned(size.value_or(itemSize_)));
  }
  return true;
}

/// Items of one size stand in columns, which share what room is left. Returns the length of all.
double FlowLayout::fillGrid(Section& section) const {
  section.item = turned(itemSize_);
  const double room = roomIn(section);
  const double width = section.item.width();
  const double step = width + section.gap;
  section.columns = std::max(1, static_cast<int>((room + section.gap + kTolerance) / step));
  section.gap = section.columns > 1
                    ? std::max((room - width * section.columns) / (section.columns - 1), 0.0)
                    : 0;
  section.line = section.item.height() + lineSpacing_;
  const int lines = (section.count + section.columns - 1) / section.columns;
  return lines * section.line - lineSpacing_;
}

/// Items of different sizes follow each other like words. Returns the length of all.
double FlowLayout::breakLines(Section& section) const {
  const double room = roomIn(section);
  Line line{section.top(), 0, 0, 0};
  double width = 0;
  for (int item = 0; item < section.count; ++item) {
    const QSizeF size = section.sizes[item];
    const double wanted = width + (line.count > 0 ? section.gap : 0) + size.width();
    if (line.count > 0 && wanted > room + kTolerance) {
      section.lines.push_back(line);
      line = {line.start + line.length + lineSpacing_, 0, item, 0};
      width = size.width();
    } else {
      width = wanted;
    }
    ++line.count;
    line.length = std::max(line.length, size.height());
  }
  section.lines.push_back(line);
  return line.start + line.length - section.top();
}

QSizeF FlowLayout::contentSize() const {
  const QSizeF size(room(), end_);
  return turned(size);
}

QRectF FlowLayout::itemFrame(const Section& section, int item) const {
  const double left = section.inset.left();
  const double room = roomIn(section);
  if (section.sizes.empty()) {
    const int line = item / section.columns;
    const int column = item % section.columns;
    const double main = section.top() + line * section.line;
    const double across = section.columns == 1
                              ? left + std::max((room - section.item.width()) / 2, 0.0)
                              : left + column * (section.item.width() + section.gap);
    return placed(onPixel(across), main, section.item);
  }
  const auto after =
      std::upper_bound(section.lines.begin(), section.lines.end(), item,
                       [](int wanted, const Line& line) { return wanted < line.first; });
  const Line& line = *(after - 1);
  double across = left;
  for (int i = line.first; i < item; ++i) across += section.sizes[i].width() + section.gap;
  const QSizeF size = section.sizes[item];
  // An item too wide for a neighbour lies in the middle; the last of a grid stays in its column.
  const bool standsAlone = line.count == 1 && 2 * size.width() + section.gap > room + kTolerance;
  if (standsAlone) across += std::max((room - size.width()) / 2, 0.0);
  return placed(onPixel(across), line.start + (line.length - size.height()) / 2, size);
}

/// The items whose lines touch the stretch.
std::pair<int, int> FlowLayout::itemsBetween(const Section& section, double low,
                                             double high) const {
  if (section.count == 0) return {0, 0};
  if (section.sizes.empty()) {
    const double top = section.top();
    const double line = std::max(section.line, 0.01);
    const int first =
        std::clamp(static_cast<int>(std::floor((low - top) / line)), 0, section.count);
    const int last =
        std::clamp(static_cast<int>(std::floor((high - top) / line)), -1, section.count);
    return {std::min(first * section.columns, section.count),
            std::min((last + 1) * section.columns, section.count)};
  }
  const auto first = std::lower_bound(
      section.lines.begin(), section.lines.end(), low,
      [](const Line& line, double wanted) { return line.start + line.length < wanted; });
  const auto last =
      std::upper_bound(section.lines.begin(), section.lines.end(), high,
                       [](double wanted, const Line& line) { return wanted < line.start; });
  if (first >= last) return {0, 0};
  return {first->first, (last - 1)->first + (last - 1)->count};
}

ElementLook FlowLayout::header(int index) const {
  const Section& section = sections_[index];
  double at = section.start;
  if (pinsHeaders_ && view()) {
    const QPointF offset = view()->offset();
    const QMarginsF& inset = view()->inset();
    const double top = sideways_ ? offset.x() + inset.left() : offset.y() + inset.top();
    at = std::max(section.start, std::min(top, section.end - section.header));
  }
  return {ElementKind::header, {index, 0}, placed(0, at, {room(), section.header})};
}

std::vector<ElementLook> FlowLayout::elementsIn(const QRectF& rect) const {
  const double low = sideways_ ? rect.left() : rect.top();
  const double high = sideways_ ? rect.right() : rect.bottom();
  std::vector<ElementLook> elements;
  auto section =
      std::lower_bound(sections_.begin(), sections_.end(), low,
                       [](const Section& section, double wanted) { return section.end < wanted; });
  for (; section != sections_.end() && section->start <= high; ++section) {
    const int index = static_cast<int>(section - sections_.begin());
    if (section->header > 0) {
      ElementLook look = header(index);
      if (look.frame.intersects(rect)) elements.push_back(look);
    }
    const auto [first, last] = itemsBetween(*section, low, high);
    for (int item = first; item < last; ++item) {
      const QRectF frame = itemFrame(*section, item);
      if (frame.height() > 0 && frame.width() > 0 && frame.intersects(rect)) {
        elements.push_back({ElementKind::cell, {index, item}, frame});
      }
    }
    if (section->footer > 0) {
      const QRectF frame = placed(0, section->end - section->footer, {room(), section->footer});
      if (frame.intersects(rect)) elements.push_back({ElementKind::footer, {index, 0}, frame});
    }
  }
  return elements;
}

std::optional<ElementLook> FlowLayout::element(ElementKind kind, IndexPath path) const {
  if (path.section < 0 || path.section >= static_cast<int>(sections_.size())) return {};
  const Section& section = sections_[path.section];
  if (kind == ElementKind::header) return header(path.section);
  if (kind == ElementKind::footer) {
    return ElementLook{
        kind, {path.section, 0}, placed(0, section.end - section.footer, {room(), section.footer})};
  }
  if (path.item < 0 || path.item >= section.count) return {};
  return ElementLook{kind, path, itemFrame(section, path.item)};
}

}  // namespace ui
